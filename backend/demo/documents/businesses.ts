/*
 * Supplies the texts of fifteen invented pieces for three business matters, each given to `piece`
 * with a title and a format. Within a matter the pieces answer one another, so a name, sum or date
 * changed in one usually has to be changed in others, and a title quoted between « » must stay
 * equal to the title of the piece it refers to. The templates are filled in once, when the module
 * loads, so the dates made by `on` stay as they were then. Text lines start at the margin because
 * indentation inside a template would become part of the text.
 */
import { euros, on, piece } from './piece.ts';

/**
 * The offsets keep the story in order: contract at -4100, dismissal at -280, witness statement at
 * -190, claim at -160, defence at -35. The statement must stay older than the claim, which quotes
 * it by title. The claim calls the non-compete clause void for lack of payment, so Article 3 of
 * the contract must not mention any. Its argument about redeployment needs the forklift jobs at
 * Galvarin Entrepôts from the statement, and the defence replies to the same jobs. The test of
 * deleted data also relies on the witness, as an employee of the company and a witness in this
 * matter.
 */
export const DISMISSAL_PIECES = [
  piece(
    'Contrat de travail de Bastien Roquevert',
    'pdf',
    `
# Contrat de travail à durée indéterminée
Entre la société Transports Galvarin, 88 rue des Aiguilleurs-du-Sud, 69800 Saint-Priest, représentée par Madame Coralie Galvarin, et Monsieur Bastien Roquevert.
## Article 1 – Emploi
Le salarié est engagé comme conducteur de poids lourd. La convention collective des transports routiers s’applique. La période d’essai est d’un mois.
## Article 2 – Durée du travail et salaire
Le salaire brut est de ${euros(2180)} pour 169 heures par mois. Les heures supplémentaires sont décomptées d’après le chronotachygraphe ; le travail de nuit ouvre droit à la prime conventionnelle.
## Article 3 – Clause de non-concurrence
Pendant un an après son départ, le salarié s’interdit de conduire pour un transporteur établi dans le Rhône, l’Ain ou l’Isère.
Fait à Saint-Priest, le ${on(-4100)}.`,
  ),
  piece(
    'Lettre de licenciement pour motif économique',
    'pdf',
    `
Saint-Priest, le ${on(-280)}
À Monsieur Bastien Roquevert, 4 impasse des Bateliers-d’Hier, 69100 Villeurbanne
Monsieur,
À la suite de notre entretien, nous vous notifions votre licenciement économique. La perte de notre principal client a fait baisser le chiffre d’affaires de la société Transports Galvarin pendant trois trimestres, et votre poste est supprimé. Aucun reclassement n’a pu être trouvé.
Votre préavis de deux mois court à compter de la présentation de cette lettre. Vous bénéficierez pendant un an d’une priorité de réembauche si vous en faites la demande.
Signé par Yvan Pestrel`,
  ),
  piece(
    'Attestation de Malo Kerguestin',
    'md',
    `
# Attestation de témoin
Je soussigné Malo Kerguestin, chauffeur, salarié des Transports Galvarin, atteste ce qui suit.
Trois semaines après le départ de Bastien Roquevert, sa tournée a été reprise par un intérimaire, avec le même camion. À la même époque, Galvarin Entrepôts affichait deux postes de cariste. Nous chargions avant six heures, et on nous demandait de laisser l’appareil sur repos pendant ce temps.
Je sais que cette attestation sera produite en justice et qu’une fausse déclaration m’expose à des sanctions pénales.
Fait à Vénissieux, le ${on(-190)}.`,
  ),
  piece(
    'Requête devant le conseil de prud’hommes',
    'docx',
    `
# Requête
Au Conseil de prud’hommes de Lyon, pour Monsieur Bastien Roquevert, contre la société Transports Galvarin.
## Le licenciement est sans cause réelle et sérieuse
Le poste n’a pas été supprimé : l’« Attestation de Malo Kerguestin » établit qu’un intérimaire l’occupe. L’article L. 1233-4 du code du travail imposait en outre de chercher un reclassement dans le groupe, où Galvarin Entrepôts recrutait. Le licenciement économique ne peut donc tenir.
## Les heures supplémentaires
Le salarié produit un décompte de 412 heures supplémentaires sur trois ans. Il revient à l’employeur d’y répondre par ses propres éléments.
## La clause de non-concurrence
Dépourvue de contrepartie financière, elle est nulle.
## Demandes
Condamner l’employeur à ${euros(24_000)} d’indemnité en application de l’article L. 1235-3, ${euros(7400)} de rappel de salaire, outre les congés payés, et ${euros(2500)} de frais de procédure.
Fait à Lyon, le ${on(-160)}.`,
  ),
  piece(
    'Conclusions des Transports Galvarin',
    'pdf',
    `
# Conclusions en défense
Pour la société Transports Galvarin, ayant pour avocat Maître Bérénice Ostracan, contre Monsieur Bastien Roquevert.
## Sur le motif économique
Les comptes attestés par Balancard Expertise montrent un recul de 18 %. L’intérimaire n’a fait que remplacer un conducteur malade. Les postes de cariste exigeaient un certificat que le demandeur n’a pas.
## Sur le temps de travail
Le décompte a été dressé après coup et contredit les relevés que le salarié signait chaque mois. La concluante demande le rejet de toutes les prétentions.
Fait à Lyon, le ${on(-35)}.`,
  ),
];

/**
 * The articles come first, at -900, because the shareholders' agreement of -890 quotes them by
 * title. The letter of intent at -130 grants five months of exclusivity, about 150 days, so it
 * still runs for some twenty days after the day of loading, and the audit at -75 falls within it.
 * The guarantee is a draft and carries no date. Its figures must fit the offer: 15 % of 5,400,000
 * is 810,000 before net debt is deducted, well above both the threshold of 25,000 and the 300,000
 * held in escrow.
 */
export const SALE_PIECES = [
  piece(
    'Statuts de Voltarille',
    'pdf',
    `
# Statuts de la société Voltarille
## Article 1 – Forme et objet
La société Voltarille, anciennement Chaumeillan Éclairage, est une société par actions simplifiée. Elle conçoit et vend des luminaires pour l’éclairage public.
## Article 2 – Siège et capital
Son siège est au 17 quai des Mille-Lanternes, 69007 Lyon. Le capital de ${euros(120_000)} est divisé en 12 000 actions.
## Article 3 – Agrément
Toute cession de titres à un tiers est soumise à l’agrément des associés, à la majorité des deux tiers. Une cession faite en violation de cette clause est nulle.
## Article 4 – Présidence
Monsieur Idriss Chaumeillan est président pour une durée illimitée.
Mis à jour le ${on(-900)}.`,
  ),
  piece(
    'Pacte d’associés de Voltarille',
    'docx',
    `
# Pacte d’associés
Entre Monsieur Idriss Chaumeillan, Madame Prune Chaumeillan et la société Orsinvel Participations, en complément des « Statuts de Voltarille ».
## Article 1 – Préemption
L’associé qui veut vendre notifie le prix aux autres, qui ont trente jours pour acheter aux mêmes conditions.
## Article 2 – Sortie conjointe
Si les fondateurs cèdent le contrôle, l’investisseur peut exiger le rachat de ses actions au même prix.
## Article 3 – Durée
Le pacte d’associés est conclu pour dix ans. Il demeure confidentiel.
Fait à Lyon, le ${on(-890)}.`,
  ),
  piece(
    'Lettre d’intention du groupe Orsinvel',
    'pdf',
    `
Villeurbanne, le ${on(-130)}
À Madame Prune Chaumeillan et Monsieur Idriss Chaumeillan
Le Groupe Orsinvel vous confirme son intérêt pour toutes les actions de la société Voltarille, sur la base d’une valeur de ${euros(5_400_000)}, dette nette déduite.
Cette lettre d’intention ne vaut pas offre ferme. Elle suppose un audit juridique et comptable satisfaisant. Seuls nous engagent la confidentialité et l’exclusivité de négociation, que vous nous accordez pour cinq mois.
Signé par Gaspard Orsinvel`,
  ),
  piece(
    'Synthèse de l’audit juridique de Voltarille',
    'html',
    `
# Audit juridique : points à régler avant la vente
Rédigé par Camille Aubry
Mis à jour le ${on(-75)}
## Brevet
Le brevet du réflecteur est déposé au nom de Madame Prune Chaumeillan, non de la société. Il doit être cédé et la cession inscrite avant la signature.
## Contrats
Le contrat du principal distributeur peut être résilié en cas de changement de contrôle. Un nantissement du fonds profite encore à la Banque des Deux Fleuves, bien que le prêt soit remboursé.
## Salariés
Le comité social et économique et les salariés doivent être informés du projet en temps utile.`,
  ),
  piece(
    'Projet de garantie d’actif et de passif',
    'docx',
    `
# Convention de garantie
Accessoire à la cession de titres de la société Voltarille au Groupe Orsinvel. Projet transmis par Maître Nadège Pelleranne.
## Article 1 – Étendue
Au titre de la garantie de passif, les cédants indemnisent l’acquéreur de toute dette dont la cause est antérieure à la cession et qui ne figure pas dans les comptes de référence.
## Article 2 – Seuil et plafond
Rien n’est dû en dessous de ${euros(25_000)}. La garantie de passif est plafonnée à 15 % du prix.
## Article 3 – Durée
Elle expire après vingt-quatre mois ; en matière fiscale et sociale, trente jours après la prescription.
## Article 4 – Réclamations
L’acquéreur informe les cédants dans les vingt jours de la découverte d’un fait, à peine de déchéance. Une somme de ${euros(300_000)} reste sous séquestre.`,
  ),
];

/**
 * Several periods must keep fitting the offsets. The judgment at -95 gives creditors two months
 * from its publication, and the bank declares its claim at -62, 33 days after the judgment. The
 * observation period of six months is still open at -5, when the plan is drafted. The sums fit
 * too: 1,900 a month is 22,800 a year, or 182,400 over eight instalments, against debts of 96,000.
 * The guarantee of 78,000 is more than three and a half times the yearly income of 21,000 that its
 * giver declares, which is what lets the draft call it disproportionate.
 */
export const RECOVERY_PIECES = [
  piece(
    'Cautionnement de Théodore Miechaude',
    'pdf',
    `
# Acte de cautionnement solidaire
Monsieur Théodore Miechaude se porte caution de la société Boulangerie Miechaude envers la Banque des Deux Fleuves, pour le prêt destiné à l’achat d’un four.
## Étendue
Le cautionnement est limité à ${euros(78_000)}, intérêts et pénalités compris, et à sept ans. La caution renonce aux bénéfices de discussion et de division.
## Conjoint
Madame Rosa Miechaude n’intervient pas à l’acte. La caution déclare un revenu annuel de ${euros(21_000)} et aucun patrimoine immobilier.
Fait à Lyon, le ${on(-1050)}.`,
  ),
  piece(
    'Mise en demeure des Moulins de Sarrazelle',
    'docx',
    `
Sarrazelle, le ${on(-135)}
À la société Boulangerie Miechaude, 6 rue du Levain-Perdu, 69004 Lyon
Monsieur le Gérant,
Malgré deux rappels, sept factures de farine restent impayées, pour ${euros(18_640)}. La société Moulins de Sarrazelle vous adresse la présente mise en demeure de les régler sous huit jours.
À défaut, nous cesserons nos livraisons et ferons jouer la clause de réserve de propriété de nos conditions générales.`,
  ),
  piece(
    'Jugement d’ouverture du redressement judiciaire',
    'pdf',
    `
# Jugement du ${on(-95)}
RG n° 00/09342
Tribunal des activités économiques de Lyon. Greffier : Madame Pauline Entraygon.
## Motifs
La société Boulangerie Miechaude emploie sept salariés. Son passif exigible, ${euros(96_000)} dont quatre mois de loyers impayés, excède de loin sa trésorerie : elle est en cessation des paiements. La clientèle demeure et un redressement paraît possible.
## Par ces motifs
Ouvre une procédure de redressement judiciaire et une période d’observation de six mois. Nomme Madame Judith Valcourbe juge-commissaire et Maître Viviane Charpentrel mandataire judiciaire. Rappelle que les créances doivent être déclarées dans les deux mois de la publication du jugement.`,
  ),
  piece(
    'Déclaration de créance de la Banque des Deux Fleuves',
    'pdf',
    `
Lyon, le ${on(-62)}
À Maître Viviane Charpentrel, mandataire judiciaire
# Déclaration de créance
La Banque des Deux Fleuves déclare au passif du redressement judiciaire de la société Boulangerie Miechaude ${euros(41_250)} à échoir au titre du prêt, outre intérêts au taux de 3,9 %, à titre privilégié en vertu d’un nantissement du fonds, et ${euros(6180)} échus au titre du découvert, à titre chirographaire.
Elle se réserve d’invoquer le « Cautionnement de Théodore Miechaude ».`,
  ),
  piece(
    'Esquisse du plan de redressement',
    'text',
    `
# Plan de redressement : premières hypothèses
Rédigé par Camille Aubry
Mis à jour le ${on(-5)}
## Capacité de remboursement
Depuis l’ouverture de la période d’observation, la Boulangerie Miechaude dégage ${euros(1900)} par mois. Le passif pourrait être payé en huit annuités progressives, sans licenciement.
## La caution
Les poursuites contre Monsieur Théodore Miechaude sont suspendues jusqu’au jugement arrêtant le plan. Son cautionnement paraît manifestement disproportionné à ses revenus : à soulever si la banque agit.`,
  ),
];
