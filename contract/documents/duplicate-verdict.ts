import { z } from 'zod';
import { define_procedure } from '#contract/kit/call.ts';
import { COUNT } from '#contract/kit/numbers.ts';
import { closed, stripping } from '#contract/kit/object-modes.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

/** No duplicate; identical to an active document, to one still being processed, to one in the trash; nearly the same. */
export const DUPLICATE_VERDICTS = ['aucun', 'exact_actif', 'exact_en_cours', 'exact_en_corbeille', 'quasi'] as const;

/** Why text similarity could not be measured. */
export const DUPLICATE_UNAVAILABLE_REASONS = [
  'texte_indisponible',
  'texte_trop_court',
  'relance_de_document_existant',
] as const;

/** A document of the firm that resembles the compared one. */
export const DuplicateNeighbour = stripping(() => ({
  document_id: UUID,
  titre: z.string(),
  statut: z.string(),
  en_corbeille: z.boolean(),
  cree_le: z.string(),
  document_date: z.string().nullable(),
  similarite: z.number().nullable(),
  /** Only the beginnings of the two texts were compared: what follows may differ. */
  debut_seul: z.boolean().optional(),
}));
export type DuplicateNeighbour = z.infer<typeof DuplicateNeighbour>;

export const DuplicateMeasure = stripping(() => ({
  disponible: z.boolean(),
  motif: z.enum(DUPLICATE_UNAVAILABLE_REASONS).nullable(),
  candidats_examines: COUNT,
  /** The scan stopped at its cap, so there may be more. */
  scan_plafonne: z.boolean(),
}));
export type DuplicateMeasure = z.infer<typeof DuplicateMeasure>;

export const DuplicateVerdict = stripping(() => ({
  verdict: z.enum(DUPLICATE_VERDICTS),
  /** The similarity threshold for near-duplicates. */
  seuil: z.number(),
  mesure: DuplicateMeasure,
  voisins: z.array(DuplicateNeighbour),
}));
export type DuplicateVerdict = z.infer<typeof DuplicateVerdict>;

/** The details of a deposit refused with the code "document_doublon". */
export const DuplicateVerdictDetails = DuplicateVerdict.extend({
  /** What became of the uploaded source file. */
  fichier_origine: z.enum(['non_applicable', 'attache', 'deja_present', 'echec']).default('non_applicable'),
});
export type DuplicateVerdictDetails = z.infer<typeof DuplicateVerdictDetails>;

/** The bounds of the similarity from which a document is a near duplicate. */
export const SEUIL_MIN = 0.5;
export const SEUIL_MAX = 1;

export const SET_DUPLICATE_THRESHOLD_PROCEDURE = define_procedure({
  path: 'set_seuil_quasi_doublon',
  request: closed(() => ({ p_seuil: z.number().min(SEUIL_MIN).max(SEUIL_MAX) })),
  response: z.number(),
  replaces: true,
});
