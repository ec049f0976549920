/*
 * Writes an engagement letter and an invoice for a matter of the firm out of one table of facts,
 * and holds two pieces that belong to no matter. papers_of looks the matter up and fills both
 * templates from the same client and hours, so that the estimate, the invoice date and the fees
 * stay tied together. Dates are offsets from today, worked out when papers_of is called.
 */
import type { MATTERS } from '../matters.ts';
import { euros, on, type Piece, piece } from './piece.ts';

/**
 * `opened` is a negative offset in days from today. `mission` continues the sentence "Vous nous
 * chargez de", so it begins with a lower-case verb or pronoun, starts with a consonant (the "de"
 * is not elided) and has no full stop, which the template adds. `work` stands on a line of its own
 * and brings its own punctuation.
 */
type Engagement = { client: string; opened: number; hours: number; mission: string; work: string };

/**
 * In euros before tax; the letter quotes it and the invoice multiplies it, so both change
 * together.
 */
const HOURLY_RATE = 220;

/**
 * The Record type makes the compiler demand an entry for each matter of MATTERS. `client` ends up
 * in the titles of both papers, and steps.ts finds one invoice by its title, so renaming that
 * client means changing the title there too.
 */
const ENGAGEMENTS: Record<keyof typeof MATTERS, Engagement> = {
  bail: {
    ...{ client: 'Librairie Tournebise', opened: -320, hours: 11 },
    mission:
      'répondre au congé de la SCI Les Trois Tilleuls, négocier le prix du bail renouvelé et, faute d’accord, défendre le plafonnement devant le juge des loyers',
    work: 'Étude du bail et du congé, calcul de l’indexation sur neuf ans, visite de la boutique, lettre officielle au confrère, rédaction du mémoire.',
  },
  succession: {
    ...{ client: 'Paul Delorme et Agnès Riveau', opened: -195, hours: 8 },
    mission:
      'vous assister ensemble dans le partage amiable de la succession de votre mère, tant que vos intérêts ne divergent pas, en lien avec le notaire',
    work: 'Lecture du testament, deux rendez-vous à l’office notarial, échanges avec le géomètre, composition des lots et calcul de la soulte.',
  },
  licenciement: {
    ...{ client: 'Bastien Roquevert', opened: -250, hours: 9 },
    mission:
      'contester votre licenciement et réclamer vos rappels de salaire aux Transports Galvarin, devant le bureau de conciliation puis le bureau de jugement',
    work: 'Dépouillement de trente-six bulletins de paie et des relevés de conduite, décompte des heures, requête, audience de conciliation.',
  },
  divorce: {
    ...{ client: 'Élodie Maréchal', opened: -270, hours: 14 },
    mission:
      'vous représenter dans la procédure de divorce, des mesures provisoires au jugement, à l’exclusion d’un éventuel partage judiciaire',
    work: 'Assignation, audience d’orientation, examen des revenus et des droits à retraite des époux, conclusions au fond.',
  },
  cession: {
    ...{ client: 'Idriss Chaumeillan et Prune Chaumeillan', opened: -145, hours: 37 },
    mission:
      'préparer la vente de vos actions de la société Voltarille, répondre aux auditeurs de l’acquéreur et négocier le contrat ainsi que sa garantie',
    work: 'Classement des pièces de la société, revue des contrats et du brevet, trois réunions de négociation, annotation du projet adverse.',
  },
  redressement: {
    ...{ client: 'Boulangerie Miechaude', opened: -115, hours: 12 },
    mission:
      'déclarer la cessation des paiements, assister votre gérant à chaque audience, vérifier le passif et bâtir un plan de continuation',
    work: 'Inventaire des dettes avec le comptable, dépôt au greffe, audience en chambre du conseil, rendez-vous chez la mandataire.',
  },
  chantier: {
    ...{ client: 'Awa Sorelmane et Kenji Morvaud', opened: -340, hours: 16 },
    mission:
      'demander en référé une expertise des fissures et des infiltrations de vos logements, la suivre, puis agir contre les constructeurs et leurs assureurs',
    work: 'Assignation en référé, plaidoirie, deux réunions d’expertise sur place, dire sur le préjudice de jouissance.',
  },
  permis: {
    ...{ client: 'Coteaux Vivants', opened: -155, hours: 10 },
    mission:
      'demander au maire le retrait du permis accordé sur le Coteau aux Merles, puis son annulation au juge administratif',
    work: 'Consultation du dossier en mairie, analyse du règlement de zone, notifications au bénéficiaire, rédaction de la requête.',
  },
};

/** The engagement letter and the first invoice of a matter. */
export function papers_of(matter: keyof typeof MATTERS): Piece[] {
  // `hours` serves three times: doubled as the letter's estimate, as billed in the invoice, and
  // negated as the invoice's date offset. With 11 hours the letter foresees 22 and the invoice is
  // dated 11 days back. It must stay below the age of the matter, or the invoice would precede the
  // letter.
  const { client, opened, hours, mission, work } = ENGAGEMENTS[matter];
  // For 11 hours: 2,420 euros before tax and 2,904 with the 1.2 factor. As 220 × 1.2 is 264, whole
  // hours give whole euros in both sums.
  const fees = hours * HOURLY_RATE;
  return [
    piece(
      `Convention d’honoraires – ${client}`,
      'docx',
      `
# Convention d’honoraires
Client : ${client}.
Vous nous chargez de ${mission}.
Nos honoraires sont de ${euros(HOURLY_RATE)} hors taxes de l’heure, frais en sus. Nous prévoyons environ ${2 * hours} heures.
Fait à Lyon, le ${on(opened)}.`,
    ),
    piece(
      `Facture – ${client}`,
      'html',
      `
# Facture d’honoraires
Date : ${on(-hours)}
Client : ${client}.
${work}
${hours} heures, soit ${euros(fees)} hors taxes et ${euros(fees * 1.2)} avec la TVA, payables à trente jours.`,
    ),
  ];
}

/** Imported by mistake: their batch is cancelled, which puts them in the trash. */
export const MISTAKEN_PIECES = [
  piece(
    'Commande de fournitures',
    'md',
    '# Commande du mois\nDix ramettes, deux cartouches noires, cinquante chemises à sangle et un timbre dateur, à livrer à l’accueil.',
  ),
  piece(
    'Permanences d’été',
    'md',
    '# Permanences\nCamille Aubry assure juillet, Hugo Marcheterre la seconde quinzaine d’août. Inès Lefortin relève le courrier le mardi.',
  ),
];
