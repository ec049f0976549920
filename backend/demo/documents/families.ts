/*
 * Supplies the texts of ten invented pieces for two family matters, an estate and a divorce, in
 * which later pieces calculate with figures or rely on decisions from earlier ones. A changed
 * amount therefore has to be followed through the other pieces of the same matter. Dates passed to
 * `on` are worked out when the module loads and move with the day of the start, whereas a date
 * typed into the text, such as that of the wedding, stays fixed. The blank start of a template is
 * only its opening line break; the lines after it begin at the margin so that no indentation gets
 * into the text.
 */
import { euros, on, piece } from './piece.ts';

/**
 * The division follows from the valuation and must be recalculated with it. The leased meadow
 * loses a fifth of 11,000 and counts for 8,800; with the farm at 265,000 the son receives 273,800.
 * The daughter's 98,200 brings the total to 372,000, so each half is 186,000. The son pays the
 * difference, 273,800 - 186,000 = 87,800, which also lifts the daughter to 186,000. The lease to
 * the son in the valuation is what justifies the reduction. The note at -12 is later than the
 * draft at -30, and its claim for unpaid work is not included in these figures.
 */
export const ESTATE_PIECES = [
  piece(
    'Testament olographe de Marthe Delorme (transcription)',
    'md',
    `
# Ceci est mon testament
Je soussignée Marthe Delorme, née Castan, saine d’esprit, révoque toute disposition antérieure.
Je souhaite que mon fils Paul Delorme garde le Pré Long, qu’il travaille depuis trente ans, à charge de dédommager sa sœur Agnès Riveau. Je lègue à ma petite-fille Lucie Delorme mon piano et dix mille euros pour ses études. Que le bois ne soit pas coupé du vivant de mes enfants.
Fait à Bourg-en-Bresse, le ${on(-1300)}.`,
  ),
  piece(
    'Acte de notoriété',
    'pdf',
    `
# Acte de notoriété
Maître Philibert Sauzet, de l’Office notarial Sauzet et Bellivierre, a reçu le présent acte authentique après le décès de Madame Marthe Delorme, veuve, survenu à Bourg-en-Bresse.
## Dévolution
La défunte laisse ses deux enfants, Monsieur Paul Delorme et Madame Agnès Riveau, héritiers réservataires, chacun pour moitié. Son testament contient un legs particulier au profit de Lucie Delorme, mineure.
## Option
Le présent acte n’emporte pas acceptation de la succession. Les héritiers sont avertis que la déclaration fiscale doit être déposée dans les six mois du décès.
Fait à Lyon, le ${on(-180)}.`,
  ),
  piece(
    'Estimation des parcelles de la succession',
    'pdf',
    `
# Avis de valeur
Établi par Côme Bornier
## Le Pré Long
Parcelle ZX 9001, 18 450 mètres carrés de pré. Elle est louée par bail rural à Monsieur Paul Delorme : sa valeur libre, ${euros(11_000)}, subit de ce fait une décote d’un cinquième.
## Bois Castan
Parcelle ZX 9002, 32 700 mètres carrés de chênes et de charmes, détenue par le GFA du Mas-Perché : ${euros(24_500)}, peuplement compris.
## La ferme
Parcelle ZX 9003, bâtiments d’habitation et grange, toiture à refaire : ${euros(265_000)}. La limite avec le chemin n’a jamais été bornée.
Fait à Bourg-en-Bresse, le ${on(-110)}.`,
  ),
  piece(
    'Projet de partage amiable',
    'docx',
    `
# Projet de partage de la succession de Marthe Delorme
## Masse à partager
L’indivision comprend la ferme, le Pré Long, les parts du GFA du Mas-Perché et des avoirs à la Banque des Deux Fleuves. Selon l’« Estimation des parcelles de la succession », et après délivrance du legs, l’actif net est de ${euros(372_000)}, soit ${euros(186_000)} pour chacun.
## Attributions
Monsieur Paul Delorme reçoit, par attribution préférentielle, la ferme et le pré, pour ${euros(273_800)}. Madame Agnès Riveau reçoit les parts et les avoirs, pour ${euros(98_200)}.
## Soulte
Monsieur Delorme versera à sa sœur une soulte de ${euros(87_800)}, moitié à la signature, moitié dans les deux ans. L’indivision prendra fin au jour de l’acte.
Fait à Lyon, le ${on(-30)}.`,
  ),
  piece(
    'Note sur le salaire différé de Paul Delorme',
    'text',
    `
# Créance de salaire différé
Rédigé par Hugo Marcheterre
Mis à jour le ${on(-12)}
Monsieur Paul Delorme dit avoir travaillé six ans sur l’exploitation de ses parents, après ses dix-huit ans, sans être payé. Le code rural lui ouvre alors une créance contre la succession, dans la limite de dix années, à réclamer avant le partage.
Cette créance réduirait la part de Madame Agnès Riveau, qui est aussi notre cliente. S’il la fait valoir, leurs intérêts s’opposeront et nous devrons nous retirer pour les deux.`,
  ),
];

/**
 * The list is not sorted by date: the notary's letter at -70 stands after the submissions at -40.
 * What counts is that the order at -170 follows the summons at -240 and precedes the submissions,
 * which quote it by title. The mother asks for 380 a month, but the order grants 180 with
 * alternating residence, and the calendar at -15 has to keep that weekly rhythm. The order gives
 * her the home against payment, hence the occupation indemnity in the letter. The flat is worth
 * 310,000 with 122,000 owed, which leaves 188,000 before the claims of either spouse.
 */
export const DIVORCE_PIECES = [
  piece(
    'Assignation en divorce',
    'docx',
    `
# Assignation en divorce
Devant le juge aux affaires familiales du Tribunal judiciaire de Lyon, à la demande de Madame Élodie Maréchal, contre Monsieur Fabrice Quintin.
## Situation de la famille
Les époux se sont mariés le 30 juin 2012 à Villeurbanne, sans contrat. Ils ont un fils, Noé Quintin, et vivent séparément depuis le printemps. Le fondement de la demande sera précisé dans les premières conclusions au fond.
## Mesures provisoires
Madame Maréchal demande la jouissance du logement, la résidence de l’enfant et une contribution de ${euros(380)} par mois à son entretien.
## Intérêts patrimoniaux
Elle propose de racheter la part de son mari dans l’appartement commun, Maître Irène Bellivierre étant chargée de la liquidation.
Fait à Lyon, le ${on(-240)}.`,
  ),
  piece(
    'Ordonnance sur mesures provisoires',
    'pdf',
    `
# Ordonnance sur mesures provisoires du ${on(-170)}
RG n° 00/09207
Tribunal judiciaire de Lyon. Entre Madame Élodie Maréchal, assistée de Maître Camille Aubry, et Monsieur Fabrice Quintin, assisté de Maître Sylvain Grandcorbier.
## Motifs
Les deux parents sont également attentifs à Noé Quintin et habitent à dix minutes de son école. Les gardes de nuit de la mère, connues un mois à l’avance, ne font pas obstacle à une résidence alternée.
## Par ces motifs
Attribuons à l’épouse la jouissance du logement, à titre onéreux. Fixons la résidence de l’enfant en alternance, une semaine sur deux. Fixons à ${euros(180)} par mois la pension alimentaire due par le père pour l’enfant.`,
  ),
  piece(
    'Conclusions sur la prestation compensatoire',
    'docx',
    `
# Conclusions au fond
Pour Madame Élodie Maréchal, contre Monsieur Fabrice Quintin.
## Le principe du divorce
Les époux ont accepté le principe de la rupture, sans considération des faits qui en sont l’origine.
## La prestation compensatoire
Elle compense la disparité que la rupture crée dans les conditions de vie, selon les articles 270 et 271 du code civil. Infirmière, Madame Maréchal a travaillé cinq ans à mi-temps pour élever l’enfant ; sa retraite en sera diminuée. Elle gagne ${euros(2350)} par mois, son mari ${euros(4900)}.
## Demandes
Prononcer le divorce, reconduire l’« Ordonnance sur mesures provisoires » quant à l’enfant et allouer à l’épouse un capital de ${euros(42_000)}.
Fait à Lyon, le ${on(-40)}.`,
  ),
  piece(
    'Lettre du notaire sur la liquidation de la communauté',
    'pdf',
    `
Lyon, le ${on(-70)}
Cher Maître,
J’ai reçu Madame Élodie Maréchal et Monsieur Fabrice Quintin. L’appartement vaut ${euros(310_000)} ; il reste ${euros(122_000)} à rembourser à la Banque des Deux Fleuves.
Monsieur Quintin réclame une récompense pour une donation de ses parents, employée selon lui à l’achat. L’acte ne contient pas de déclaration de remploi : je lui ai demandé ses relevés. Votre cliente devra de son côté une indemnité d’occupation.
Signé par Irène Bellivierre`,
  ),
  piece(
    'Calendrier de résidence de Noé',
    'html',
    `
# Organisation convenue entre les parents
Mis à jour le ${on(-15)}
## Période scolaire
Noé Quintin passe les semaines paires chez son père et les semaines impaires chez sa mère. Le changement a lieu le vendredi, à la sortie de l’école.
## Vacances
L’été est partagé par quinzaines. Noël se passe chez Élodie Maréchal les années paires, chez Fabrice Quintin les années impaires.
## Frais
La cantine, le judo et les soins non remboursés sont payés par moitié, sur justificatif.`,
  ),
];
