import type { RequestMarks } from '#contract/kit/request-marks.ts';
import { entites_modifier_attribut } from './directory.ts';

type WriterInputs = Readonly<Record<string, unknown>>;

/** By the name of a declared writer: what a record sheet runs when a field of the directory is edited. */
export const entity_attribute_writer_adapters = (marks: RequestMarks) => ({
  'directory.update_entity_attribute': ({ noeud_id, attribut_code, valeur }: WriterInputs) =>
    entites_modifier_attribut({ noeud_id: String(noeud_id), attribut_code: String(attribut_code), valeur }, marks),
});
