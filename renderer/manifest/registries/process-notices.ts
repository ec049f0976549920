/**
 * Holds the explanatory texts, in French and English, for the processes that handle documents,
 * search the library, answer questions and prepare SEO content. It is plain data looked up by
 * process id; nothing is computed. Each entry combines short and long descriptions with one notice
 * per language, made of a description, what goes in and what comes out. The lists of the two
 * languages run in parallel, item by item, but the types don't enforce this, so add, remove or
 * reorder items in both. The texts also state limits and guarantees that no code here checks, so
 * they must change along with the processes.
 */
export type ProcessNotice = { description: string; inputs: readonly string[]; outputs: readonly string[] };

/**
 * Every field is required, and `texts` needs both languages, so an entry without its English
 * notice doesn't compile. The compiler checks presence only: an empty sentence or an empty list
 * would be accepted. The long description exists in French alone, so code that shows an entry in
 * English has the short sentence and the notice to draw on. Adding a required field here means
 * filling it in for every entry below before the program compiles again.
 */
export type ProcessNotices = {
  /** One sentence: the role of the process. */
  description_courte: string;
  /**
   * The same sentence as `description_courte`, in English. The language is part of the field name
   * here, whereas `texts` is indexed by 'fr' or 'en', so code that picks a language has to handle
   * the two forms separately. Nothing compares the two sentences: when one changes, change the
   * other too.
   */
  description_courte_en: string;
  /** One paragraph: how the process works. */
  description_longue: string;
  /** For whoever invokes the process: when to, what it guarantees, what it doesn't do. */
  texts: { fr: ProcessNotice; en: ProcessNotice };
};

/**
 * `satisfies` checks each entry but keeps the exact keys, so `keyof typeof PROCESS_NOTICES` is the
 * union of the process ids and a misspelled lookup fails to compile; an annotation with
 * `Record<string, …>` would widen the keys to any string. Some facts appear in several entries and
 * must be changed together: when the model may date a document is told under both `semantic` and
 * `date_par_modele`, and the cost of redoing vectors under `hash`, `chunking` and `embeddings`.
 * The texts use the curved apostrophe, because a straight one would end the single-quoted string.
 */
export const PROCESS_NOTICES = {
  process_knowledge: {
    description_courte: 'Conduit chaque document déposé, étape par étape, jusqu’à ce qu’il soit classé et cherchable.',
    description_courte_en: 'Takes each deposited document, step by step, until it is filed and can be searched.',
    description_longue:
      'Le dépôt d’un document écrit un message dans la file d’import, que le serveur relève au moins toutes les quinze secondes. Les six étapes s’enchaînent ensuite dans l’ordre de leurs dépendances. L’identifiant de l’exécution, sa durée, son coût et son état lui sont rattachés, avec une ligne de journal par processus. Une relance ciblée ne rejoue que les étapes qui dépendent du processus choisi et conserve les autres, les vecteurs en premier lieu.',
    texts: {
      fr: {
        description:
          'À lancer en déposant un document : c’est lui que vous suivez pour savoir où en est le traitement. Il garantit que les six étapes passent dans l’ordre de leurs dépendances et que la durée, le coût et l’état de l’exécution lui sont attribués. Une relance ciblée ne refait pas ce qui précède le processus choisi.',
        inputs: ['Un document déposé, ou une nouvelle version d’un document'],
        outputs: ['Un document lisible, classé et cherchable', 'Un journal avec une ligne par processus'],
      },
      en: {
        description:
          'Start it by depositing a document: it is the process to follow to know how far the processing is. It guarantees that the six steps run in the order of their dependencies and that duration, cost and status of the run are attributed to it. A targeted rerun does not redo what comes before the chosen process.',
        inputs: ['A deposited document, or a new version of a document'],
        outputs: ['A document that can be read, filed and searched', 'A log with one line per process'],
      },
    },
  },
  hash: {
    description_courte: 'Calcule l’empreinte du document pour reconnaître un contenu qui est déjà dans le fonds.',
    description_courte_en: 'Computes the document’s fingerprint to recognise content that is already in the library.',
    description_longue:
      'L’étape lit les octets bruts du fichier, en calcule l’empreinte et l’enregistre avec le document. Elle lit la valeur en place avant d’écrire : recommencer sur le même contenu ne change donc rien. Le texte du document est tiré du fichier par l’extracteur qui convient à sa source. Une relance depuis cette étape rejoue toute la chaîne, vectorisation comprise.',
    texts: {
      fr: {
        description:
          'À relancer quand le fichier d’origine doit être relu depuis le début. Elle garantit une empreinte stable : le même contenu donne toujours la même valeur, et la recalculer ne modifie rien. Elle n’analyse pas le sens du texte. Attention au coût : toute la chaîne repart, vecteurs compris.',
        inputs: ['Les octets du fichier déposé'],
        outputs: ['L’empreinte du document', 'Le texte tiré du fichier'],
      },
      en: {
        description:
          'Rerun it when the original file must be read again from the start. It guarantees a stable fingerprint: the same content always gives the same value, and computing it again changes nothing. It does not analyse what the text means. Mind the cost: the whole chain starts again, vectors included.',
        inputs: ['The bytes of the deposited file'],
        outputs: ['The fingerprint of the document', 'The text taken from the file'],
      },
    },
  },
  source_extraction: {
    description_courte: 'Choisit l’extracteur qui convient au fichier : texte, PDF, Word ou HTML.',
    description_courte_en: 'Chooses the extractor that suits the file: text, PDF, Word or HTML.',
    description_longue:
      'Chaque source déclarée a son extracteur. Pour un PDF, une sonde distingue le document numérique, le document numérisé doublé d’un texte et le document numérisé sans texte. Les images et les courriels sont déclarés, mais aucun extracteur ne les prend encore en charge : ils sont refusés avec un motif qui nomme la source. Le routeur ne choisit aucun modèle d’IA.',
    texts: {
      fr: {
        description:
          'N’a pas à être lancé : la préparation du document l’appelle elle-même à chaque dépôt. Il garantit qu’un fichier de texte, PDF, Word ou HTML passe par l’extracteur déclaré pour sa source, et qu’une source non prise en charge est refusée avec son nom. Il ne tourne jamais seul et ne choisit aucun modèle.',
        inputs: ['Le fichier déposé, avec son extension et son type'],
        outputs: ['L’extracteur à employer', 'Ou un refus qui nomme la source'],
      },
      en: {
        description:
          'Not to be started: the preparation of a document calls it at every deposit. It guarantees that a text, PDF, Word or HTML file goes through the extractor declared for its source, and that a source without extractor is refused by name. It never runs alone and chooses no model.',
        inputs: ['The deposited file, with its extension and type'],
        outputs: ['The extractor to use', 'Or a refusal that names the source'],
      },
    },
  },
  structure: {
    description_courte: 'Relève les titres du document et en tire le plan qui sert à le lire et à le découper.',
    description_courte_en: 'Finds the document’s headings and builds the outline used to read and split it.',
    description_longue:
      'L’étape parcourt le texte Markdown du document et enregistre la hiérarchie de ses titres : c’est le plan du document. Le corps des sections n’est pas écrit : il reste en mémoire, à la disposition du découpage.',
    texts: {
      fr: {
        description:
          'À relancer quand le plan affiché à côté du document manque ou ne suit pas ses titres. Elle garantit un plan tiré du texte même du document. Elle ne réécrit pas ce texte et ne conserve pas le corps des sections, que le découpage reçoit directement.',
        inputs: ['Le texte Markdown du document'],
        outputs: ['Le plan des titres', 'Les sections, pour le découpage'],
      },
      en: {
        description:
          'Rerun it when the outline shown beside the document is missing or does not follow its headings. It guarantees an outline taken from the document’s own text. It does not rewrite that text and does not keep the section bodies, which chunking receives directly.',
        inputs: ['The Markdown text of the document'],
        outputs: ['The outline of headings', 'The sections, for chunking'],
      },
    },
  },
  semantic: {
    description_courte: 'Enchaîne les quatre traitements qui datent, classent et résument le document.',
    description_courte_en: 'Runs the four processes that date, classify and summarise the document.',
    description_longue:
      'L’étape fait travailler ses quatre sous-processus : la datation et les auteurs, la datation par le modèle lorsque aucune date sûre n’est trouvée ou que la date actuelle vient déjà du modèle, le classement par catégories et étiquettes, puis les thèmes et le résumé. Elle n’appelle elle-même aucun modèle. Une relance depuis cette étape conserve le découpage et les vecteurs.',
    texts: {
      fr: {
        description:
          'Ne se lance pas seule sur un document : relancez plutôt celui de ses quatre traitements dont le résultat est à refaire. Elle garantit leur ordre et ne touche ni au découpage ni aux vecteurs. Elle n’appelle aucun modèle : chaque traitement utilise le sien.',
        inputs: ['Le texte du document', 'Son plan'],
        outputs: ['La date et les auteurs', 'Le classement', 'Les thèmes et le résumé'],
      },
      en: {
        description:
          'Not launched by itself on a document: rerun the one of its four processes whose result must be redone. It guarantees their order and touches neither the chunks nor the vectors. It calls no model: each process uses its own.',
        inputs: ['The text of the document', 'Its outline'],
        outputs: ['The date and the authors', 'The classification', 'The themes and the summary'],
      },
    },
  },
  datation_auteurs: {
    description_courte: 'Relève la date et les auteurs que le document énonce lui-même, avec les extraits à l’appui.',
    description_courte_en: 'Finds the date and the authors that the document itself states, with supporting excerpts.',
    description_longue:
      'Le traitement lit les 10 000 premiers mots et les 5 000 derniers. Il retient les dates de publication ou de mise à jour écrites en toutes lettres, ainsi que les auteurs et les éditeurs nommés, chacun avec l’extrait qui le prouve. Quand la formulation ne permet pas de trancher, il s’abstient. Il suit des règles fixes et n’appelle aucun modèle de langage.',
    texts: {
      fr: {
        description:
          'À relancer quand la date ou les auteurs affichés ne correspondent pas à ce que dit le document. Il garantit un extrait à l’appui de chaque valeur et s’abstient dans le doute. Il ne devine rien et n’appelle aucun modèle de langage.',
        inputs: ['Le début et la fin du texte'],
        outputs: ['La date de publication ou de mise à jour', 'Les auteurs et les éditeurs', 'Les extraits à l’appui'],
      },
      en: {
        description:
          'Rerun it when the date or the authors shown do not match what the document says. It guarantees an excerpt in support of each value and abstains when in doubt. It guesses nothing and calls no language model.',
        inputs: ['The beginning and the end of the text'],
        outputs: ['The date of publication or update', 'The authors and publishers', 'The supporting excerpts'],
      },
    },
  },
  date_par_modele: {
    description_courte: 'Propose une date pour le document quand aucune règle ni personne ne l’a donnée.',
    description_courte_en: 'Proposes a date for the document when no rule and no person has given one.',
    description_longue:
      'Le traitement lit les 50 000 premiers caractères et demande au modèle la date du document. Il n’intervient que si aucune date n’est en place et que les règles n’en ont trouvé aucune, ou pour renouveler une date qui vient déjà du modèle. Une date saisie par une personne n’est jamais remplacée, pas plus qu’une date dont l’origine n’est pas connue.',
    texts: {
      fr: {
        description:
          'À lancer quand un document reste sans date, ou pour revoir une date proposée par le modèle. Il garantit qu’une date saisie par une personne, ou d’origine inconnue, reste en place. Il ne prouve pas la date qu’il propose : vérifiez-la quand un délai en dépend.',
        inputs: ['Le début du texte'],
        outputs: ['Une date proposée, ou aucune'],
      },
      en: {
        description:
          'Launch it when a document has no date, or to review a date that the model proposed. It guarantees that a date entered by a person, or of unknown origin, stays in place. It does not prove the date it proposes: check it when a deadline depends on it.',
        inputs: ['The beginning of the text'],
        outputs: ['A proposed date, or none'],
      },
    },
  },
  classement_categories_etiquettes: {
    description_courte: 'Propose les catégories du plan de classement du cabinet et les étiquettes utiles.',
    description_courte_en: 'Proposes categories from the firm’s filing plan, and useful tags.',
    description_longue:
      'Le traitement lit une partie bornée du texte et les types de classement déclarés pour la table du document. Il propose, dans l’ordre, des catégories du plan du cabinet et des étiquettes, puis les rapproche des valeurs en place dans la limite des plafonds en vigueur. Ce qu’une personne a saisi ou approuvé est conservé. Les étiquettes qui semblent équivalentes sont soumises à un administrateur et n’ont aucun effet avant son accord.',
    texts: {
      fr: {
        description:
          'À relancer après un changement du plan de classement, ou quand un document est mal rangé. Il garantit que ce qu’une personne a saisi ou approuvé reste en place et que les plafonds sont respectés. Il ne crée aucune catégorie et ne fusionne aucune étiquette sans l’accord d’un administrateur.',
        inputs: ['Le début du texte', 'Les catégories et les étiquettes du cabinet'],
        outputs: ['Des catégories et des étiquettes proposées', 'Des équivalences à approuver'],
      },
      en: {
        description:
          'Rerun it after a change of the classification plan, or when a document is filed in the wrong place. It guarantees that what a person entered or approved stays in place and that the caps are kept. It creates no category and merges no tag without the consent of an administrator.',
        inputs: ['The beginning of the text', 'The categories and tags of the firm'],
        outputs: ['Proposed categories and tags', 'Equivalences to approve'],
      },
    },
  },
  themes_resume: {
    description_courte: 'Rédige les thèmes, le résumé et la description du document, extraits à l’appui.',
    description_courte_en: 'Writes the themes, summary and description of the document, with supporting excerpts.',
    description_longue:
      'Le traitement lit séparément le début du texte, dans une limite fixée, et le plan des titres. Il en tire des thèmes, un résumé et une description. Chaque extrait cité à l’appui est recherché dans la partie lue : ce qui ne s’y trouve pas est écarté. Quand la matière manque, il s’abstient plutôt que d’inventer.',
    texts: {
      fr: {
        description:
          'À relancer quand le résumé manque ou ne reflète plus le document. Il garantit que chaque extrait cité figure dans la partie lue, et s’abstient quand la matière manque. Il ne lit pas un long document en entier : la fin peut ne pas être résumée.',
        inputs: ['Le début du texte', 'Le plan des titres'],
        outputs: ['Les thèmes', 'Le résumé et la description', 'Les extraits à l’appui'],
      },
      en: {
        description:
          'Rerun it when the summary is missing or no longer reflects the document. It guarantees that each quoted excerpt stands in the part that was read, and abstains when the material is lacking. It does not read a long document whole: its end may not be summarised.',
        inputs: ['The beginning of the text', 'The outline of headings'],
        outputs: ['The themes', 'The summary and the description', 'The supporting excerpts'],
      },
    },
  },
  chunking: {
    description_courte: 'Coupe le texte en passages de taille comparable, que la recherche pourra citer.',
    description_courte_en: 'Cuts the text into passages of similar size, which a search can quote.',
    description_longue:
      'L’étape reçoit en mémoire les sections relevées par l’extraction du plan et les coupe en passages calibrés. Deux passages voisins se recouvrent en partie, pour qu’une idée à cheval sur la coupure reste trouvable. Quand le document n’a pas de plan exploitable, le texte est découpé par une fenêtre glissante. L’étape n’écrit rien elle-même : les passages sont enregistrés à la mise en graphe.',
    texts: {
      fr: {
        description:
          'À relancer quand les passages cités commencent ou s’arrêtent au mauvais endroit. Elle garantit des passages de taille comparable, qui se recouvrent, même sans plan. Elle n’enregistre rien elle-même, et sa relance refait aussi les vecteurs, qui ont un coût.',
        inputs: ['Les sections du document'],
        outputs: ['Des passages qui se recouvrent'],
      },
      en: {
        description:
          'Rerun it when quoted passages begin or end at the wrong place. It guarantees overlapping passages of comparable size, even without an outline. It stores nothing itself, and rerunning it also redoes the vectors, which have a cost.',
        inputs: ['The sections of the document'],
        outputs: ['Overlapping passages'],
      },
    },
  },
  embeddings: {
    description_courte: 'Calcule pour chaque passage le vecteur qui permet de le trouver par le sens.',
    description_courte_en: 'Computes for each passage the vector by which it is found by meaning.',
    description_longue:
      'L’étape envoie les passages au fournisseur de vecteurs et garde un vecteur par passage. La version de l’espace vectoriel est notée à part du fournisseur : deux vecteurs ne se comparent que dans le même espace. La mise en graphe les enregistre. C’est la plus grosse dépense de la chaîne, d’où le soin mis à conserver les vecteurs lors des relances ciblées.',
    texts: {
      fr: {
        description:
          'À relancer quand le modèle de vectorisation a changé ou que des passages n’ont pas de vecteur. Elle garantit un vecteur par passage, dans un seul espace. Elle ne change pas le texte des passages. C’est l’étape la plus coûteuse : ne la relancez pas sans raison.',
        inputs: ['Les passages du document'],
        outputs: ['Un vecteur par passage', 'La version de l’espace vectoriel'],
      },
      en: {
        description:
          'Rerun it when the embedding model has changed or when passages have no vector. It guarantees one vector per passage, in a single space. It does not change the text of the passages. It is the most expensive step: do not rerun it without a reason.',
        inputs: ['The passages of the document'],
        outputs: ['One vector per passage', 'The version of the vector space'],
      },
    },
  },
  graph: {
    description_courte: 'Enregistre les passages, propose les relations que le texte appuie et clôt l’exécution.',
    description_courte_en: 'Stores the passages, proposes the relations that the text supports and closes the run.',
    description_longue:
      'Dernière étape de la chaîne, elle enregistre les passages et leurs vecteurs dans le fonds. Elle propose ensuite de relier le document aux fiches de l’annuaire qu’il nomme et aux documents dont il cite le titre, sans créer d’entité dans l’annuaire. Elle complète enfin la fiche du document et clôt l’exécution, qui reçoit alors son état final.',
    texts: {
      fr: {
        description:
          'À relancer quand une fiche que le document nomme a été créée après sa lecture. Elle garantit des passages enregistrés avec leurs vecteurs et ne propose que des relations que le texte appuie. Elle ne crée aucune personne ni société dans l’annuaire.',
        inputs: ['Les passages et leurs vecteurs', 'Les fiches de l’annuaire'],
        outputs: ['Les passages enregistrés', 'Des relations proposées', 'La fiche complétée du document'],
      },
      en: {
        description:
          'Rerun it when a record that the document names was created after it was read. It guarantees that passages are stored with their vectors, and proposes only relations that the text supports. It creates no person or company in the directory.',
        inputs: ['The passages and their vectors', 'The directory records'],
        outputs: ['The stored passages', 'Proposed relations', 'The completed document record'],
      },
    },
  },
  recherche: {
    description_courte: 'Trouve dans le fonds les passages qui répondent à une question, par le sens et par les mots.',
    description_courte_en: 'Finds the passages of the library that answer a question, by meaning and by words.',
    description_longue:
      'La question est vectorisée dans le même espace que les passages, et cherchée aussi par ses mots. Les deux listes sont fondues en une seule. Quand un modèle de reclassement est configuré, il remet en ordre les meilleurs candidats. La réponse donne des passages avec le document dont ils viennent. La recherche n’écrit aucun journal d’exécution.',
    texts: {
      fr: {
        description:
          'À appeler pour retrouver des passages du fonds à partir d’une question ou de quelques mots. Elle garantit que chaque résultat est un passage réel, cité avec son document. Elle ne rédige pas de réponse et ne laisse aucune ligne dans le journal des exécutions.',
        inputs: ['Une question ou quelques mots'],
        outputs: ['Des passages cités, du plus au moins pertinent'],
      },
      en: {
        description:
          'Call it to find passages of the library from a question or a few words. It guarantees that each result is a real passage, cited with its document. It writes no answer and leaves no line in the log of runs.',
        inputs: ['A question or a few words'],
        outputs: ['Cited passages, the most relevant first'],
      },
    },
  },
  converse: {
    description_courte: 'Répond en français à une question sur le fonds, en citant un passage à chaque affirmation.',
    description_courte_en: 'Answers a question about the library in French, quoting a passage for each statement.',
    description_longue:
      'L’assistant demande d’abord des passages à la recherche, puis rédige une réponse en français qui en cite un pour chaque affirmation. Une question qui fait suite à une autre est d’abord reformulée, par un second appel plus court. Quand la recherche ne rapporte rien, il le dit et n’appelle pas le modèle de rédaction. Les citations qui ne renvoient à aucun passage sont retirées. Le fil de la conversation est conservé.',
    texts: {
      fr: {
        description:
          'À appeler pour obtenir une réponse rédigée à partir des documents du cabinet. Il garantit que chaque citation renvoie à un passage réel, et dit quand le fonds ne contient rien. Il ne cherche pas hors du fonds et ne remplace pas la lecture des passages cités.',
        inputs: ['Une question', 'Les échanges précédents du fil'],
        outputs: ['Une réponse en français', 'Les passages cités'],
      },
      en: {
        description:
          'Call it for a written answer based on the documents of the firm. It guarantees that each citation refers to a real passage, and says when the library holds nothing. It does not search outside the library and does not replace reading the cited passages.',
        inputs: ['A question', 'The earlier exchanges of the thread'],
        outputs: ['An answer in French', 'The cited passages'],
      },
    },
  },
  seo_documents: {
    description_courte: 'Tire d’un document du fonds des idées d’articles et vérifie leur couverture.',
    description_courte_en: 'Draws article ideas from a document of the library and checks their coverage.',
    description_longue:
      'Un seul appel au modèle tire d’un document déjà traité une liste limitée de thèmes d’articles. Chaque thème devient une intention éditoriale, que la porte de couverture confronte au site du cabinet. Les verdicts sont ensuite réunis en un plan de couverture, qui montre ce qui est à créer et ce qui est à enrichir.',
    texts: {
      fr: {
        description:
          'À lancer sur un document traité dont vous voulez tirer des articles. Il garantit une liste limitée de thèmes, chacun passé par la porte de couverture. Il ne rédige et ne publie aucun article.',
        inputs: ['Un document traité', 'Le site du cabinet'],
        outputs: ['Des intentions éditoriales', 'Un plan de couverture'],
      },
      en: {
        description:
          'Launch it on a processed document from which you want to draw articles. It guarantees a bounded list of themes, each passed through the coverage gate. It writes and publishes no article.',
        inputs: ['A processed document', 'The website of the firm'],
        outputs: ['Editorial intentions', 'A coverage plan'],
      },
    },
  },
  seo_gate: {
    description_courte: 'Dit si un sujet est à créer sur le site, à enrichir, ou s’il entre en conflit avec une page.',
    description_courte_en: 'Says whether a subject is to be created on the site, enriched, or conflicts with a page.',
    description_longue:
      'Pour une intention éditoriale et un site, la porte parcourt des contrôles classés par rang et s’arrête au premier qui conclut. Elle enregistre un verdict : enrichir une page, en créer une, ou conflit avec une page en place. Le verdict conseille et ne bloque jamais la suite. Une panne technique est signalée à part, sans être prise pour un verdict.',
    texts: {
      fr: {
        description:
          'À appeler avant d’écrire sur un sujet, pour savoir si le site le traite déjà. Elle garantit un verdict motivé par le premier contrôle qui conclut, et distingue une panne d’un verdict. Elle ne bloque rien : la décision reste la vôtre.',
        inputs: ['Une intention éditoriale', 'Le site du cabinet'],
        outputs: ['Un verdict : enrichir, créer ou conflit'],
      },
      en: {
        description:
          'Call it before writing on a subject, to know whether the website covers it already. It guarantees a verdict founded on the first check that concludes, and tells a failure from a verdict. It blocks nothing: the decision stays yours.',
        inputs: ['An editorial intention', 'The website of the firm'],
        outputs: ['A verdict: enrich, create or conflict'],
      },
    },
  },
  seo_intentions: {
    description_courte: 'Crée une intention éditoriale à partir d’un mot-clé ou d’une idée en une phrase.',
    description_courte_en: 'Creates an editorial intention from a keyword or a one-sentence idea.',
    description_longue:
      'Une intention part d’un mot-clé ou d’une idée écrite en une phrase. Pour une idée, un appel au modèle en tire des mots-clés candidats, parmi lesquels vous choisissez. L’intention passe ensuite d’un état à l’autre selon des règles : un changement qui n’est pas prévu est refusé.',
    texts: {
      fr: {
        description:
          'À appeler pour noter un sujet d’article à suivre. Il garantit un état toujours cohérent : seuls les changements prévus sont acceptés. Il ne choisit pas le mot-clé à votre place et n’invente aucun volume de recherche.',
        inputs: ['Un mot-clé, ou une idée en une phrase'],
        outputs: ['Une intention éditoriale', 'Des mots-clés à choisir, pour une idée'],
      },
      en: {
        description:
          'Call it to record a subject for an article. It guarantees a consistent state: only the changes that are foreseen are accepted. It does not choose the keyword for you and invents no search volume.',
        inputs: ['A keyword, or an idea in one sentence'],
        outputs: ['An editorial intention', 'Keywords to choose from, for an idea'],
      },
    },
  },
  seo_rin: {
    description_courte: 'Confronte les contenus publiés du cabinet aux règles de déontologie de la profession.',
    description_courte_en: 'Checks the firm’s published content against the profession’s rules of conduct.',
    description_longue:
      'Des règles fixes traitent les cas nets. Un appel au modèle n’examine que les deux catégories que ces règles ne suffisent pas à trancher. Les signalements s’ajoutent à ceux qui existent et ne sont jamais effacés, ce qui garde la trace de ce qui a été relevé. Un document qui n’a pas changé depuis son dernier audit n’est pas analysé de nouveau.',
    texts: {
      fr: {
        description:
          'À lancer sur un document ou sur tout le site, avant une publication ou pour un contrôle régulier. Il garantit que chaque signalement est conservé et qu’un contenu inchangé n’est pas analysé deux fois. Il ne corrige aucun texte et ne remplace pas votre appréciation déontologique.',
        inputs: ['Un contenu publié, ou tous ceux du site'],
        outputs: ['Des signalements, avec la règle concernée'],
      },
      en: {
        description:
          'Launch it on one document or on the whole website, before publishing or as a regular check. It guarantees that every finding is kept and that unchanged content is not analysed twice. It corrects no text and does not replace your own judgement on professional conduct.',
        inputs: ['Published content, or all that of the website'],
        outputs: ['Findings, with the rule concerned'],
      },
    },
  },
} satisfies Record<string, ProcessNotices>;
