// Articles written in the application. The last two are long enough to go to review.

export const SHORT_DRAFT = `# Changer l’activité d’un local commercial

Le locataire qui veut ajouter une activité à celle que prévoit son bail en avertit d’abord le bailleur.

## À développer

- Activités connexes ou complémentaires
- Changement complet d’activité
- Effets sur le loyer`;

/**
 * Becomes the text of the intention "licenciement pour inaptitude", a subject of the example map,
 * and is then sent to the publishing operation as a dry run only. It is therefore the example of
 * an article that is ready but not online. The text is Markdown: one top heading for the title, an
 * introduction, then five second-level sections. Its lines start at the margin because a template
 * literal keeps indentation, and four leading spaces would turn a paragraph into a code block.
 * Cutting it down is more than a change of wording, given the length required for review.
 */
export const FINISHED_DRAFT = `# Licenciement pour inaptitude : les étapes à respecter

Un salarié que son état de santé empêche de reprendre son poste ne peut pas être licencié pour ce seul motif. Il faut un avis du médecin du travail, puis une recherche de reclassement. Chaque étape compte, car un oubli suffit à priver le licenciement de cause réelle et sérieuse.

## L’avis du médecin du travail

Seul le médecin du travail constate l’inaptitude. Il examine le salarié, étudie le poste et les conditions de travail, et échange avec l’employeur. Son avis écrit indique les tâches qui restent possibles. Le salarié et l’employeur ont quinze jours pour le contester devant le conseil de prud’hommes.

## La recherche d’un autre poste

L’employeur cherche un emploi adapté aux capacités du salarié, aussi proche que possible du précédent, dans l’entreprise et dans les sociétés françaises de son groupe. Il consulte le comité social et économique avant de faire une proposition. Il n’est dispensé de cette recherche que si l’avis dit expressément que tout maintien dans un emploi nuirait gravement à la santé du salarié, ou que son état fait obstacle à tout reclassement.

## Le délai d’un mois

Si le salarié n’est ni reclassé ni licencié un mois après l’examen, l’employeur reprend le versement du salaire. Ce délai ne l’oblige pas à rompre le contrat, mais il ne peut pas laisser le salarié sans ressources.

## Les indemnités

Le salarié reçoit l’indemnité de licenciement et celle des congés payés. Quand l’inaptitude vient d’un accident du travail ou d’une maladie professionnelle, l’indemnité légale est doublée, et il s’y ajoute une somme égale à celle du préavis.

## Ce qu’il faut conserver

Gardez l’avis d’inaptitude, les offres de reclassement, vos réponses et vos bulletins de paie. Ces pièces permettront à votre avocat de vérifier la procédure et de chiffrer vos demandes, dans les douze mois qui suivent la notification de la rupture.`;

/**
 * Becomes the text of the intention "renonciation à une succession", which goes furthest of the
 * eight: its text is deposited, it moves to the status "deploye", and a publication row is then
 * added for it. The slug of that publication is written by hand in the steps and is not derived
 * from the heading here, so a new title does not change the address. The layout matches the
 * finished draft, with one title, an introduction and five sections. The accents and curly
 * apostrophes are part of the content and are sent as they stand.
 */
export const PUBLISHED_DRAFT = `# Renoncer à une succession

Un héritier n’est jamais obligé de recueillir ce que laisse un proche. Il peut accepter la succession, l’accepter à concurrence de l’actif net, ou y renoncer. Ce choix mérite réflexion, surtout quand les dettes du défunt sont mal connues.

## Le temps de choisir

Pendant les quatre mois qui suivent le décès, personne ne peut contraindre l’héritier à se décider. Passé ce délai, un créancier, un autre héritier ou l’État peut le sommer de prendre parti. Il a alors deux mois pour répondre, ou pour demander au juge un délai supplémentaire. S’il se tait, il est réputé avoir accepté. Sans sommation, il garde son choix pendant dix ans.

## Les gestes à éviter

Vendre un meuble du défunt ou puiser sur son compte peut valoir acceptation. En revanche, régler les frais d’obsèques, payer un loyer urgent ou faire réparer une toiture qui fuit sont des actes de simple conservation, qui laissent le choix ouvert. Dans le doute, demandez conseil avant d’agir et gardez chaque justificatif.

## La démarche

La renonciation est adressée au greffe du tribunal judiciaire du dernier domicile du défunt, ou faite devant un notaire. On y joint l’acte de décès, un acte de naissance et une pièce d’identité. Pour un enfant mineur, il faut d’abord obtenir l’autorisation du juge.

## Les conséquences

Celui qui renonce est censé n’avoir jamais été héritier. Il ne reçoit rien et ne paie pas les dettes, mais il peut rester tenu de contribuer aux frais d’obsèques d’un parent, selon ses moyens. Sa part revient à ses propres enfants, qui devront choisir à leur tour.

## Revenir sur sa décision

Tant que les dix ans ne sont pas écoulés et que personne d’autre n’a accepté, il reste possible de changer d’avis. L’héritier accepte alors purement et simplement, et reprend la succession dans l’état où elle se trouve.`;
