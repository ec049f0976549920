/** `query` is what the article is found by in the example search data. */
export type SiteArticle = { title: string; query?: string; text: string };

/**
 * Shared by two articles below so that they nearly repeat each other: one uses it unchanged, the
 * other adds a single sentence about an expert. Editing it changes both at once, and replacing it
 * in only one of them would remove the repetition that the screens are meant to show. The second
 * article also has no query, so it gets no search figures while the first does. The constant must
 * stay above the list, because the list reads it as soon as the module loads. The blank line
 * inside it separates two paragraphs and is kept in the stored text.
 */
const EVICTION = `Le bailleur qui refuse de renouveler un bail commercial doit en principe à son locataire une indemnité d’éviction, égale au préjudice que ce refus lui cause. Elle comprend la valeur marchande du fonds de commerce, les frais de déménagement et de réinstallation, et les droits de mutation d’un fonds de même valeur.

Le locataire reste dans les lieux jusqu’au paiement. Il doit agir dans les deux ans, faute de quoi son droit est prescrit.`;

/** Some break the profession's rules, compete for a query or repeat each other: the screens have something to show. */
export const SITE_ARTICLES: SiteArticle[] = [
  {
    title: 'Renouvellement du bail commercial',
    query: 'renouvellement bail commercial',
    text: `À l’échéance des neuf ans, le bail commercial ne s’arrête pas de lui-même : sans congé ni demande de renouvellement, il se prolonge tacitement. Le locataire peut demander le renouvellement dans les six mois qui précèdent le terme, ou à tout moment ensuite.

Le bailleur a trois mois pour répondre. Son silence vaut acceptation du principe du renouvellement, mais non du loyer.`,
  },
  {
    title: 'Demander le renouvellement d’un bail commercial',
    query: 'renouvellement bail commercial',
    text: `La demande de renouvellement se fait par acte de commissaire de justice ou par lettre recommandée. Elle reproduit la mention prévue par l’article L. 145-10 du code de commerce, à peine de nullité.

N’attendez pas : quand le bail commercial dépasse douze ans par tacite prolongation, le loyer du nouveau bail n’est plus plafonné.`,
  },
  { title: 'L’indemnité d’éviction du commerçant', query: 'indemnité éviction', text: EVICTION },
  {
    title: 'Refus de renouvellement : ce que doit le bailleur',
    text: `${EVICTION} Un expert est le plus souvent désigné.`,
  },
  {
    title: 'Révision triennale du loyer commercial',
    query: 'révision loyer commercial',
    text: `Chaque partie peut demander la révision du loyer trois ans au moins après sa dernière fixation. La demande indique le montant réclamé.

La hausse suit l’indice des loyers commerciaux, sauf si les facteurs locaux de commercialité ont fait varier la valeur locative de plus de dix pour cent.`,
  },
  {
    title: 'Clause résolutoire et loyers impayés',
    query: 'clause résolutoire loyers impayés',
    text: `La clause résolutoire ne joue qu’un mois après un commandement de payer resté sans effet. Le commandement doit rappeler ce délai.

Le juge peut accorder des délais de paiement et suspendre les effets de la clause, tant que la résiliation n’a pas été constatée par une décision définitive. Réagissez dans les meilleurs délais.`,
  },
  {
    title: 'Céder son droit au bail',
    query: 'cession droit au bail',
    text: `Le bail peut interdire la cession isolée du droit au bail, mais non sa cession à l’acquéreur du fonds de commerce. Un état des lieux est dressé à cette occasion.

La garantie solidaire du cédant ne peut être invoquée que pendant trois ans.`,
  },
  {
    title: 'Licenciement pour faute grave',
    query: 'licenciement faute grave',
    text: `La faute grave rend impossible le maintien du salarié dans l’entreprise. Elle le prive du préavis et de l’indemnité de licenciement, mais non de ses congés payés.

C’est à l’employeur de la prouver. Il engage la procédure dans un délai restreint, et au plus tard deux mois après avoir connu les faits.`,
  },
  {
    title: 'L’entretien préalable au licenciement',
    query: 'entretien préalable licenciement',
    text: `La convocation est envoyée en recommandé ou remise en main propre. Cinq jours ouvrables au moins la séparent de l’entretien, où le salarié peut se faire assister.

La lettre de licenciement ne part pas moins de deux jours ouvrables après l’entretien préalable.`,
  },
  {
    title: 'Saisir le conseil de prud’hommes',
    query: 'contester licenciement',
    text: `Le conseil de prud’hommes est saisi par une requête qui expose les demandes et énumère les pièces. L’affaire passe d’abord devant le bureau de conciliation et d’orientation.

Avec notre cabinet, la victoire est assurée. Le salarié dispose de douze mois pour agir contre la rupture de son contrat.`,
  },
  {
    title: 'Le barème des indemnités prud’homales',
    query: 'contester licenciement',
    text: `Quand un licenciement est sans cause réelle et sérieuse, le juge fixe l’indemnité entre un plancher et un plafond qui dépendent de l’ancienneté.

Le barème est écarté si le licenciement est nul, notamment pour harcèlement ou discrimination : l’indemnité atteint alors six mois de salaire au moins.`,
  },
  {
    title: 'La rupture conventionnelle, étape par étape',
    query: 'rupture conventionnelle',
    text: `La rupture conventionnelle suppose au moins un entretien, puis une convention signée dont le salarié reçoit un exemplaire. Chacun a quinze jours calendaires pour se rétracter.

L’administration dispose ensuite de quinze jours ouvrables pour homologuer la convention. Son silence vaut accord.`,
  },
  {
    title: 'Prouver ses heures supplémentaires',
    query: 'preuve heures supplémentaires',
    text: `Le salarié présente des éléments assez précis pour que l’employeur puisse y répondre : un tableau, un agenda, des courriels. L’employeur produit alors son propre décompte des heures.

Le rappel de salaire porte sur trois ans. Un avocat spécialisé en droit du travail vous aide à le chiffrer.`,
  },
  {
    title: 'Le divorce par consentement mutuel',
    query: 'divorce consentement mutuel',
    text: `Les époux d’accord sur tout divorcent par une convention que contresignent leurs deux avocats. Ils ne la signent qu’après quinze jours de réflexion.

Un notaire la dépose au rang de ses minutes. Le juge n’intervient que si un enfant mineur demande à être entendu.`,
  },
  {
    title: 'Calculer la prestation compensatoire',
    query: 'calcul prestation compensatoire',
    text: `La prestation compensatoire atténue l’écart de niveau de vie que crée le divorce. Aucun barème ne s’impose au juge, qui considère la durée du mariage, l’âge, la santé, les choix de carrière et les droits à la retraite.

Elle prend en principe la forme d’un capital, payable en huit ans au plus.`,
  },
  {
    title: 'La résidence alternée des enfants',
    query: 'résidence alternée',
    text: `Le juge aux affaires familiales fixe la résidence selon le meilleur intérêt de l’enfant. Il regarde son âge, la distance entre les domiciles et la capacité des parents à s’entendre.

La résidence alternée n’exclut pas une pension alimentaire quand les revenus sont inégaux.`,
  },
  {
    title: 'Sortir d’une indivision successorale',
    query: 'sortir indivision',
    text: `Nul n’est tenu de rester dans l’indivision. Les héritiers tentent d’abord un partage amiable devant notaire, puis saisissent le tribunal judiciaire.

L’assignation décrit les biens, les intentions du demandeur et les démarches déjà faites pour parvenir à un accord.`,
  },
  {
    title: 'La réserve héréditaire',
    query: 'réserve héréditaire',
    text: `La réserve est de la moitié de la succession pour un enfant, des deux tiers pour deux, des trois quarts au-delà. Le défunt dispose librement du reste.

L’héritier lésé par une donation ou un legs en demande la réduction, en principe dans les cinq ans du décès.`,
  },
  {
    title: 'Nos honoraires',
    text: `Une convention écrite précise, avant toute diligence, le mode de calcul des honoraires et les frais prévisibles. Aucun résultat garanti ne peut y figurer.

Votre assurance de protection juridique en prend peut-être une partie en charge.`,
  },
  {
    title: 'Le cabinet fête ses dix ans',
    query: 'cabinet aubry lyon',
    text: `Depuis dix ans, nous accompagnons des commerçants, des salariés et des familles. Faites confiance aux meilleurs avocats de Lyon.

« Merci à toute l’équipe pour son écoute. » — Odile Vernaison`,
  },
];
