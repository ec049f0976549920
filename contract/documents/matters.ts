/*
 * Describes two procedures on dossiers, creating one from a label and setting those of a document,
 * as paths with request and response schemas.
 */
import { z } from 'zod';
import { define_procedure } from '#contract/kit/call.ts';
import { closed, stripping } from '#contract/kit/object-modes.ts';
import { trimmed_text } from '#contract/kit/text-limits.ts';
import { UUID } from '#contract/kit/text-patterns.ts';

const LABEL_MAX = 500;
const MATTERS_MAX = 1000;

export const MATTER_CREATE_PROCEDURE = define_procedure({
  path: 'creer_dossier',
  request: closed(() => ({ p_label: trimmed_text(1, LABEL_MAX) })),
  response: z.array(stripping(() => ({ dossier_id: UUID, noeud_id: UUID }))),
  creates: true,
});

/**
 * An empty `p_dossier_ids` passes, since the array has an upper bound but no lower one.
 */
export const SET_DOCUMENT_MATTERS_PROCEDURE = define_procedure({
  path: 'set_document_dossiers',
  request: closed(() => ({ p_document_id: UUID, p_dossier_ids: z.array(UUID).max(MATTERS_MAX) })),
  response: z.null(),
  replaces: true,
});
