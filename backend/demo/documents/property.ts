/*
 * Holds the papers of three property disputes, about a shop lease, a defective building and a
 * building permit, as pieces ready to be deposited. Most are fixed prose around amounts and dates;
 * the lease comes from a template shared by two versions, and the lots of the building are
 * generated by arithmetic. Dates are offsets from today, resolved once when the module loads, so
 * the stories keep their spacing whatever the day. Within a list the pieces run from oldest to
 * newest, and a text that quotes a title between « » refers to a piece placed before it.
 */
import { euros, on, piece } from './piece.ts';

/**
 * The full text of the lease, with the rent and the last line left open. The signed lease passes
 * 21,600 and a dated closing, the unsigned draft 22,800 and a plain notice. Everything else is
 * shared, so a change to an article reaches both and they remain near duplicates. Each line
 * becomes one block: a heading when it begins with "# " or "## ", a paragraph otherwise. An
 * article's text must therefore stay on a single line, and no blank line may slip in. The line
 * break that opens the template is trimmed when the file is written.
 */
const lease = (rent: number, closing: string) => `
# Bail commercial
Entre la SCI Les Trois Tilleuls, représentée par son gérant, Monsieur Anselme Durieuvre, ci-après « le bailleur », et la société Librairie Tournebise, représentée par sa gérante, Madame Solène Tournebise, ci-après « le preneur », il est convenu ce qui suit.
## Article 1 – Désignation
Le bailleur donne à bail, au 3 place de l’Encrier, 69001 Lyon, une boutique de 84 mètres carrés en rez-de-chaussée et la cave qui en dépend. Le preneur déclare les avoir visitées.
## Article 2 – Destination
Les lieux serviront à la vente de livres neufs et d’occasion et de papeterie. Toute autre activité suppose l’accord écrit du bailleur, sous réserve de la déspécialisation prévue aux articles L. 145-47 et suivants du code de commerce.
## Article 3 – Durée
Le bail commercial est consenti pour neuf années entières. Le preneur peut y mettre fin à l’expiration de chaque période triennale, en donnant congé six mois à l’avance.
## Article 4 – Loyer et indexation
Le loyer annuel est de ${euros(rent)} hors taxes, payable par trimestre et d’avance. Il varie chaque année, à la hausse comme à la baisse, selon l’indice des loyers commerciaux.
## Article 5 – Charges et travaux
Le preneur rembourse les charges locatives énumérées à l’inventaire annexé et assure l’entretien courant. Les grosses réparations de l’article 606 du code civil restent au bailleur.
## Article 6 – Dépôt de garantie
Le preneur verse un trimestre de loyer, qui lui sera restitué dans les trois mois de la remise des clés, déduction faite des sommes dues.
## Article 7 – Cession
La sous-location est interdite. Le preneur peut céder son droit au bail à l’acquéreur de son fonds ; il reste alors garant du cessionnaire pendant trois ans.
## Article 8 – Clause résolutoire
À défaut de paiement d’un seul terme, le bail sera résilié de plein droit un mois après un commandement de payer resté sans effet et rappelant ce délai.
${closing}`;

/**
 * The signed lease must stay first, because steps.ts takes the title at index 0 to name the
 * document that the draft duplicates. The offsets tell the story: lease at -3420, notice at -330,
 * reply at -300, pleading at -45, note at -20. The rents agree across the pieces: 21,600 at
 * signature, 25,900 after indexation, 26,400 offered by the tenant and 38,000 asked by the
 * landlord. The reply quotes the title of the notice and the pleading that of the lease, so a
 * renamed piece must be renamed in those texts as well.
 */
export const LEASE_PIECES = [
  piece(
    'Bail commercial du 3 place de l’Encrier',
    'pdf',
    lease(21_600, `Fait à Lyon, en deux exemplaires, le ${on(-3420)}.`),
  ),
  piece(
    'Congé avec offre de renouvellement',
    'pdf',
    `
# Congé avec offre de renouvellement
À la demande de la SCI Les Trois Tilleuls, je, Odile Carrefranc, commissaire de justice, donne congé à la société Librairie Tournebise des locaux qu’elle occupe au 3 place de l’Encrier, 69001 Lyon, pour le terme de son bail commercial.
## Offre du bailleur
Le bailleur offre le renouvellement du bail pour neuf ans, moyennant un loyer annuel porté à ${euros(38_000)}. Il invoque une modification notable des facteurs locaux de commercialité : la place a été rendue aux piétons et accueille un marché.
## Avertissement
Le locataire qui entend contester le congé ou demander une indemnité d’éviction doit saisir le tribunal dans les deux ans de la date pour laquelle le congé est donné.
Fait à Lyon, le ${on(-330)}.`,
  ),
  piece(
    'Réponse au congé',
    'docx',
    `
Lyon, le ${on(-300)}
N/Réf. : CA-Tournebise
À Maître Octave Vauquelune, Vauquelune Ostracan Avocats
Mon cher Confrère,
Ma cliente, la société Librairie Tournebise, a reçu le « Congé avec offre de renouvellement » délivré pour la SCI Les Trois Tilleuls. Elle accepte le principe du renouvellement du bail, mais non le prix.
Le loyer révisé s’élève aujourd’hui à ${euros(25_900)}. Rien ne justifie d’écarter le plafonnement : le marché se tient le lundi, jour de fermeture de la librairie, et la suppression du stationnement lui a fait perdre une partie de sa clientèle. Elle offre ${euros(26_400)} par an.
Cette lettre est officielle. Je vous prie de me croire votre bien dévouée.
Signé par Camille Aubry`,
  ),
  piece(
    'Mémoire en réponse sur le loyer du bail renouvelé',
    'docx',
    `
# Mémoire en réponse
Devant le juge des loyers commerciaux du Tribunal judiciaire de Lyon, pour la société Librairie Tournebise, contre la SCI Les Trois Tilleuls.
## Faits
Les parties sont liées par le « Bail commercial du 3 place de l’Encrier ». Elles s’accordent sur le renouvellement du bail et ne s’opposent que sur son prix.
## Le plafonnement est la règle
Selon l’article L. 145-34 du code de commerce, la variation du loyer ne peut excéder celle de l’indice, sauf modification notable des éléments de la valeur locative. Le bailleur qui demande le déplafonnement doit établir que cette modification est survenue pendant le bail expiré et qu’elle est de nature à profiter au commerce considéré. Il ne produit qu’un article de presse.
## À titre subsidiaire, le lissage
Même déplafonné, le loyer ne pourrait augmenter, pour une année, de plus de 10 % du loyer acquitté l’année précédente.
## Demandes
Fixer le loyer du bail renouvelé à ${euros(26_400)} par an ; subsidiairement, ordonner une expertise aux frais avancés du bailleur.
Fait à Lyon, le ${on(-45)}.`,
  ),
  piece(
    'Note sur l’indemnité d’éviction',
    'text',
    `
# Que risque la librairie si le bailleur change d’avis ?
Rédigé par Camille Aubry
Mis à jour le ${on(-20)}
## Le droit d’option
Dans le mois qui suit la signification de la décision fixant le loyer, le bailleur peut encore refuser le renouvellement. Il doit alors une indemnité d’éviction, et le locataire reste dans les lieux jusqu’à son paiement.
## Ordre de grandeur
L’indemnité d’éviction couvre la valeur du fonds, les frais de déménagement et de réinstallation. Monsieur Raoul Balancard estime le fonds à ${euros(190_000)}. Il est peu probable que Monsieur Anselme Durieuvre veuille débourser cette somme. À dire à Madame Solène Tournebise, qui s’en inquiète.`,
  ),
];

/** The lease before its last change: a near duplicate. */
export const LEASE_DRAFT = piece(
  'Projet de bail commercial (avant signature)',
  'docx',
  lease(22_800, 'Projet non signé.'),
);

/**
 * Indexed by the kind of flat, 0 to 3. The length must match the modulo 4 in lots_of, or some
 * kinds would print "undefined" or never appear.
 */
const FLATS = [
  'un studio',
  'un appartement de deux pièces',
  'un appartement de trois pièces',
  'un appartement de quatre pièces',
];
/**
 * Parallel to FLATS: the same index describes the same flat. Index 1, for instance, pairs two
 * rooms with a living room and one bedroom. Reorder or extend both lists together.
 */
const ROOMS = [
  'une pièce principale avec coin cuisine',
  'un séjour, une cuisine et une chambre',
  'un séjour, une cuisine et deux chambres',
  'un séjour, une cuisine, un cellier et trois chambres',
];
/**
 * The index is the level, 0 being the ground floor, and it also weighs the lift charges. Five
 * floors of eight doors make the 40 lots by which lots_of spaces the buildings. With a sixth floor
 * and the same spacing, lots 41 to 48 of the first building would take numbers of the second.
 */
const FLOORS = ['rez-de-chaussée', 'premier étage', 'deuxième étage', 'troisième étage', 'quatrième étage'];
/**
 * Chosen by door alone, so doors 1 and 5 face north on every floor, and a flat lies under others
 * with the same outlook.
 */
const SIDES = ['nord', 'est', 'sud', 'ouest'];

/**
 * Describes one building as a heading followed by 40 lines, one for each lot. `rank` is the
 * building's position from 0, and shifts its numbers so that they follow on from the previous
 * building: A has lots 1 to 40, B 41 to 80, E 161 to 200. Nothing is random, so the same arguments
 * give the same lots at each start, and the figures in a lot can be checked against one another.
 */
function lots_of(building: string, rank: number): string[] {
  // Floors outside and doors inside, so the lots come out in the order of their numbers.
  const lots = FLOORS.flatMap((floor, level) =>
    Array.from({ length: 8 }, (_, door) => {
      // `door` counts from 0, hence the + 1 that makes lots start at 1. Building B, level 2, door
      // index 3 gives 40 + 16 + 3 + 1 = 60. Adding the level to the door moves the kinds along by
      // one on each floor: door 1 is a studio on the ground floor and has two rooms on the first.
      const [number, kind] = [40 * rank + 8 * level + door + 1, (door + level) % 4];
      // Each kind adds 19 square metres and the number varies it by 0 to 4, so kinds never
      // overlap: studios measure 28 to 32, the next kind 47 to 51, the largest 85 to 89. Lot 60,
      // of kind 1, has 28 + 19 + 0 = 47.
      const area = 28 + 19 * kind + (number % 5);
      // Cellars share the lot's number and parking spaces add 200, which puts them at 201 to 400,
      // clear of the 200 lots. General shares are ten times the area. Lift shares are the area
      // times the level, so the ground floor pays none, in line with the article on charges, which
      // divides them by usefulness. Lot 60 thus gets space 260, 470 general shares and 94 for the
      // lift.
      return `Lot ${number}. Dans le bâtiment ${building}, au ${floor}, porte ${door + 1}, ${FLATS[kind]} de ${area} mètres carrés orienté ${SIDES[door % 4]}, comprenant une entrée, ${ROOMS[kind]} et une salle d’eau, avec la jouissance ${level === 0 ? 'd’un jardinet' : 'd’un balcon'}, la cave ${number} et l’emplacement de stationnement ${number + 200} au sous-sol. Il lui est attaché ${area * 10} tantièmes du sol et des parties communes générales, et ${area * level} tantièmes des charges de l’ascenseur.`;
    }),
  );
  // The "## " makes the building a second-level heading, below the "# " title that comes before
  // the lots.
  return [`## Bâtiment ${building}`, ...lots];
}

/**
 * The regulations are by far the longest piece: `flatMap` hands lots_of each letter with its
 * index, which serves as the rank, and the five buildings yield 205 lines. They run to many PDF
 * pages. The story then goes from acceptance of the works (-1500) to the insurance claim (-420),
 * the court order (-260), the draft report (-25) and the comments on it (-10), sent within the
 * month the report allows. Building B must exist among the letters, as the later pieces place the
 * defects there. The order quotes the title of the claim, and the comments that of the report.
 */
export const BUILDING_PIECES = [
  piece(
    'Règlement de copropriété et état descriptif de division',
    'pdf',
    `
# Règlement de copropriété de la résidence Les Gentianes
Établi à la demande de la SCCV Les Gentianes pour l’ensemble situé 27 chemin des Gentianes-Bleues, 69500 Bron, en application de la loi du 10 juillet 1965.
## Article 1 – Destination
L’immeuble est destiné à l’habitation. Une profession libérale peut y être exercée si elle ne trouble pas les autres occupants.
## Article 2 – Parties communes
Sont communs le sol, les fondations, les murs porteurs, les toitures-terrasses et le gros œuvre des balcons, étanchéité comprise. Le revêtement des balcons est privatif.
## Article 3 – Charges
Les charges de conservation et d’entretien se répartissent selon les tantièmes généraux ; celles de l’ascenseur, selon son utilité pour chaque lot.
## Article 4 – Syndic
La Régie Montaclair est syndic provisoire de la copropriété jusqu’à la première assemblée générale.
# État descriptif de division
${['A', 'B', 'C', 'D', 'E'].flatMap(lots_of).join('\n')}
Fait à Lyon, le ${on(-2100)}.`,
  ),
  piece(
    'Procès-verbal de réception des travaux',
    'pdf',
    `
# Procès-verbal de réception
La SCCV Les Gentianes, maître de l’ouvrage, représentée par Monsieur Norbert Casteljac et assistée de l’Atelier des Sept Équerres, chargé de la maîtrise d’œuvre, a examiné le gros œuvre exécuté par la société Maçonnerie Piscarelle.
## Réserves
La réception des travaux est prononcée avec deux réserves : une épaufrure dans l’escalier du bâtiment A et un seuil de garage à reprendre. L’entreprise les lèvera sous trente jours. Les balcons n’appellent aucune observation.
Fait à Bron, le ${on(-1500)}.`,
  ),
  piece(
    'Déclaration de sinistre dommages-ouvrage',
    'docx',
    `
Bron, le ${on(-420)}
Lettre recommandée avec avis de réception, aux Assurances du Vieux Cèdre
Madame, Monsieur,
Syndic de la résidence Les Gentianes, la Régie Montaclair vous déclare, au titre de la police dommages-ouvrage, des fissures traversantes et des infiltrations apparues cet automne au bâtiment B. L’eau pénètre à chaque pluie chez le docteur Awa Sorelmane et chez Monsieur Kenji Morvaud.
Vous disposez de soixante jours pour nous notifier votre position sur le principe de la garantie. Passé ce délai, nous la tiendrons pour acquise.
Signé par Géraldine Montaclair`,
  ),
  piece(
    'Ordonnance de référé désignant un expert',
    'pdf',
    `
# Ordonnance de référé du ${on(-260)}
RG n° 00/09114
Tribunal judiciaire de Lyon. Demandeurs : Madame Awa Sorelmane et Monsieur Kenji Morvaud, représentés par Maître Hugo Marcheterre. Défenderesses : la SCCV Les Gentianes, représentée par Maître Octave Vauquelune, et les Assurances du Vieux Cèdre.
## Motifs
Les photographies et la « Déclaration de sinistre dommages-ouvrage » rendent les désordres vraisemblables. Les demandeurs ont un motif légitime, au sens de l’article 145 du code de procédure civile, d’en faire établir la cause avant tout procès.
## Par ces motifs
Désignons Monsieur Lucien Ferrapied, avec mission de décrire les désordres, de dire s’ils rendent l’ouvrage impropre à sa destination et de chiffrer leur reprise. Fixons à ${euros(4000)} la provision à consigner. Laissons les dépens aux demandeurs.`,
  ),
  piece(
    'Pré-rapport d’expertise',
    'pdf',
    `
# Pré-rapport d’expertise
Établi par Lucien Ferrapied
## Constatations
Au bâtiment B, des fissures de deux à trois millimètres courent à la jonction des balcons et de la façade. Une mise en eau de vingt minutes provoque un écoulement dans le séjour de Madame Awa Sorelmane.
## Causes
Les sondages montrent des aciers placés quatre centimètres trop bas : le balcon fléchit et déchire l’étanchéité. Cette malfaçon d’exécution est le fait de la société Maçonnerie Piscarelle. L’Atelier des Sept Équerres n’a pas contrôlé le ferraillage avant coulage. La malfaçon n’était pas visible à la réception.
## Gravité et coût
La solidité des balcons est compromise ; j’en ai fait interdire l’accès. Il appartiendra au tribunal de dire si la garantie décennale est due. La reprise est évaluée à ${euros(148_500)} et durera quatre mois. Les parties ont un mois pour leurs dires.
Fait à Lyon, le ${on(-25)}.`,
  ),
  piece(
    'Dire à l’expert sur le préjudice de jouissance',
    'docx',
    `
Lyon, le ${on(-10)}
À Monsieur Lucien Ferrapied, expert
Monsieur l’Expert,
Mes clients approuvent votre « Pré-rapport d’expertise » sur la cause des désordres. Ils vous demandent de le compléter sur deux points.
Madame Awa Sorelmane est privée de son séjour à chaque forte pluie depuis plus d’un an ; Monsieur Kenji Morvaud devra se reloger pendant les travaux. Je joins deux avis de valeur locative et un devis de déménagement.
Le chiffrage omet par ailleurs les honoraires de maîtrise d’œuvre. Je vous remercie d’annexer ce dire à votre rapport, conformément à l’article 276 du code de procédure civile.
Signé par Hugo Marcheterre`,
  ),
];

/**
 * The site notice is recorded at -150, the request to the mayor follows at -140, the court
 * application at -60 and the internal note at -8. The application quotes the titles of the
 * articles of association and of the record of the notice, and relies on what they say: an
 * association registered long before, and a panel that hides the height. Twelve dwellings and the
 * missing height likewise recur from piece to piece, so a fact changed in one must be followed
 * through the others.
 */
export const PERMIT_PIECES = [
  piece(
    'Statuts de l’association Coteaux Vivants',
    'docx',
    `
# Statuts de l’association Coteaux Vivants
## Article 1 – Objet
L’association, régie par la loi du 1er juillet 1901, protège les paysages et les chemins ruraux de Givors, au besoin en agissant contre les autorisations d’urbanisme qui leur portent atteinte.
## Article 2 – Membres
Est membre toute personne qui adhère aux présents statuts et acquitte la cotisation votée par l’assemblée générale.
## Article 3 – Représentation
La présidente, Madame Colette Aubrespy, représente l’association en justice, sur autorisation du bureau.
Fait à Givors, le ${on(-2600)}.`,
  ),
  piece(
    'Constat d’affichage du permis de construire',
    'pdf',
    `
# Procès-verbal de constat
À la requête de l’association Coteaux Vivants, je, Odile Carrefranc, commissaire de justice, me suis rendue au lieu-dit Le Coteau aux Merles, à Givors.
## Constatations
Un panneau est fixé à une clôture, à quinze mètres de la voie publique, derrière une haie. Il annonce douze logements. La hauteur de la construction n’y figure pas, et la mention des voies de recours est illisible depuis le chemin.
Dressé à Givors, le ${on(-150)}.`,
  ),
  piece(
    'Recours gracieux contre le permis de construire',
    'docx',
    `
Lyon, le ${on(-140)}
Monsieur le Maire,
Pour l’association Coteaux Vivants et Monsieur Tomasz Wielgrad, voisin immédiat, je forme un recours gracieux contre le permis délivré pour douze logements au Coteau aux Merles.
Le projet atteint onze mètres là où le plan local d’urbanisme en autorise neuf, et sa seule desserte est un chemin rural de trois mètres de large. Je vous demande de le retirer.
Ce recours gracieux est notifié ce jour au bénéficiaire, comme le veut l’article R. 600-1 du code de l’urbanisme.
Signé par Camille Aubry`,
  ),
  piece(
    'Requête en annulation du permis de construire',
    'docx',
    `
# Requête pour excès de pouvoir
Au Tribunal administratif de Lyon, pour l’association Coteaux Vivants et Monsieur Tomasz Wielgrad.
## Recevabilité
Les « Statuts de l’association Coteaux Vivants » ont été déposés plus d’un an avant l’affichage de la demande. L’intérêt à agir de Monsieur Wielgrad tient à la perte de vue et d’ensoleillement de sa maison. Le « Constat d’affichage du permis de construire » montre que le délai de recours n’a pas couru.
## Moyens
Le permis méconnaît la règle de hauteur du plan local d’urbanisme. Le chemin ne permet pas le passage des engins de secours. Enfin, le dossier ne comporte aucun document montrant l’insertion du projet dans le coteau.
## Conclusions
Annuler le permis et le rejet du recours gracieux ; mettre ${euros(3000)} à la charge de la commune en application de l’article L. 761-1 du code de justice administrative.
Fait à Lyon, le ${on(-60)}.`,
  ),
  piece(
    'Note sur le référé-suspension',
    'text',
    `
# Faut-il demander la suspension du permis ?
Rédigé par Inès Lefortin
Mis à jour le ${on(-8)}
Madame Colette Aubrespy signale des piquets de géomètre sur le terrain. L’urgence est présumée en cette matière, mais le référé n’est plus recevable une fois les moyens cristallisés, deux mois après la communication du premier mémoire en défense.
Si le juge des référés ne voit pas de doute sérieux, il faudra confirmer la requête au fond dans le mois, à peine de désistement d’office.`,
  ),
];
