/*
 * Turns a compact table of tool rows into the full records that describe which operations outside
 * AI agents may call. Each row gives an id, a family, the name of an effect and a path. While the
 * module loads, the effect name is expanded into three flags, the path is cut into its two parts,
 * and any additional capabilities are looked up by id. The result then goes through the schema,
 * which refuses a malformed id or path part by throwing, so no importer ever receives a partly
 * valid registry. The order of the rows is kept.
 */
import { z } from 'zod';
import { closed } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';

/**
 * Serves twice: the schema checks `famille` against it at run time, and the type below is derived
 * from it for the compiler. A new family is therefore added here only, and before a row can use
 * it.
 */
export const MCP_TOOL_FAMILIES = ['classement', 'documentation', 'entites', 'notebook', 'relations', 'seo'] as const;
/**
 * `as const` on the array is what makes this a union of the six words. Without it the type would
 * be plain `string`, and a misspelled family in a row would be found only when the module loads.
 */
export type McpToolFamily = (typeof MCP_TOOL_FAMILIES)[number];

/**
 * One part of a path: lower-case ASCII letters, digits and hyphens, at least one of them. A slash,
 * an underscore or an empty part doesn't match, so 'duplicates-precheck' passes and
 * 'duplicates_precheck' doesn't. Tool ids follow the opposite habit, with underscores and no
 * hyphens.
 */
const PATH_SEGMENT = text({ pattern: /^[a-z0-9-]+$/ });

/** A tool that outside AI agents may call, and the operation of the back end that performs it. */
export const McpToolEntry = closed(() => ({
  id: text({ pattern: /^(?:[a-z]{3}|notebook)_zelu_[a-z0-9_]+$/ }),
  famille: z.enum(MCP_TOOL_FAMILIES),
  /** Changes stored data, or starts work. */
  ecriture: z.boolean(),
  /** Deletes something, overwrites existing results, or interrupts work. */
  destructif: z.boolean(),
  /** A second identical call changes nothing more. */
  idempotent: z.boolean(),
  /** Reaches beyond the firm's own data. */
  monde_ouvert: z.boolean(),
  edge: PATH_SEGMENT,
  operation: PATH_SEGMENT.nullable(),
  /** Additional capabilities that the tool may use. */
  sous_capacites: z
    .array(text({ trim: true, min: 1 }))
    .default([])
    .readonly(),
}));
/**
 * Shares its name with the schema, which TypeScript allows because types and values are named
 * separately; one import brings both. It describes an entry after parsing, so `sous_capacites` is
 * present even where the input left it out, and `operation` can be null.
 */
export type McpToolEntry = z.infer<typeof McpToolEntry>;

/**
 * Rows name an effect instead of spelling out three flags, which leaves contradictory combinations
 * without a name: whatever is destructive also writes, and a read is always idempotent. For
 * example, 'destroy_idempotent' suits moving a row to the trash: data changes and something is
 * removed, but a second identical call has no further effect.
 */
const EFFECTS = {
  read: { ecriture: false, destructif: false, idempotent: true },
  write: { ecriture: true, destructif: false, idempotent: false },
  write_idempotent: { ecriture: true, destructif: false, idempotent: true },
  destroy: { ecriture: true, destructif: true, idempotent: false },
  destroy_idempotent: { ecriture: true, destructif: true, idempotent: true },
};

/**
 * Keyed by the exact tool id. An id that isn't listed gives undefined, which the schema's default
 * turns into an empty list, so only tools with additional capabilities need a line. A key that
 * matches no row has no effect and raises no error, so rename it together with its tool.
 */
const SUB_CAPABILITIES: Readonly<Record<string, string[]>> = {
  ent_zelu_creer: ['entites.acquitter_doublon'],
};

/**
 * The labels are for the reader only; position decides. The compiler checks the family and the
 * effect, but `id` and `path` are both plain strings, so swapping them compiles. The id pattern
 * then stops it at load time, since a path contains a slash.
 */
type ToolRow = [id: string, family: McpToolFamily, effect: keyof typeof EFFECTS, path: string];

/** The settings list the tools in this order. */
const TOOL_ROWS: ToolRow[] = [
  ['jur_zelu_date_search', 'documentation', 'read', 'documents-read/dates'],
  ['jur_zelu_doc_get', 'documentation', 'read', 'documents-read/document'],
  ['jur_zelu_document_comparison', 'documentation', 'read', 'documents-read/comparison'],
  ['jur_zelu_documents_duplicates_precheck', 'documentation', 'read', 'documents-read/duplicates-precheck'],
  ['jur_zelu_fts_search', 'documentation', 'read', 'documents-read/fts'],
  ['jur_zelu_lots_import', 'documentation', 'read', 'documents-read/lots'],
  ['jur_zelu_passage_get', 'documentation', 'read', 'documents-read/passage'],
  ['jur_zelu_passages_du_fonds', 'documentation', 'read', 'documents-read/fonds'],
  ['jur_zelu_rag_chunks', 'documentation', 'read', 'documents-read/chunks'],
  ['jur_zelu_rag_search', 'documentation', 'read', 'search-rag/search-rag'],
  ['jur_zelu_thread_open', 'documentation', 'read', 'object-menu/thread-open'],
  ['jur_zelu_thread_archive', 'documentation', 'write_idempotent', 'object-menu/thread-archive'],
  ['jur_zelu_ingest_documents', 'documentation', 'write', 'ingest-document/ingest'],
  ['jur_zelu_thread_rename', 'documentation', 'write', 'object-menu/thread-rename'],
  ['jur_zelu_reprocess_document', 'documentation', 'destroy', 'ingest-document/reprocess'],
  ['jur_zelu_redetect_document_date', 'documentation', 'destroy', 'ingest-document/redetect-date'],
  ['notebook_zelu_check_duplicates', 'notebook', 'read', 'notebook/check-duplicates'],
  ['notebook_zelu_describe_schema', 'notebook', 'read', 'notebook/describe-schema'],
  ['notebook_zelu_get_row', 'notebook', 'read', 'notebook/get-row'],
  ['notebook_zelu_list_rows', 'notebook', 'read', 'notebook/list-rows'],
  ['notebook_zelu_restore_row', 'notebook', 'write_idempotent', 'notebook/restore-row'],
  ['notebook_zelu_add_column', 'notebook', 'write', 'notebook/add-column'],
  ['notebook_zelu_add_list_value', 'notebook', 'write', 'notebook/add-list-value'],
  ['notebook_zelu_create_row', 'notebook', 'write', 'notebook/create-row'],
  ['notebook_zelu_create_table', 'notebook', 'write', 'notebook/create-table'],
  ['notebook_zelu_create_value_list', 'notebook', 'write', 'notebook/create-value-list'],
  ['notebook_zelu_rename_column', 'notebook', 'write', 'notebook/rename-column'],
  ['notebook_zelu_rename_table', 'notebook', 'write', 'notebook/rename-table'],
  ['notebook_zelu_restore_table', 'notebook', 'write', 'notebook/restore-table'],
  ['notebook_zelu_update_row', 'notebook', 'write', 'notebook/update-row'],
  ['notebook_zelu_trash_row', 'notebook', 'destroy_idempotent', 'notebook/trash-row'],
  ['notebook_zelu_deprecate_column', 'notebook', 'destroy', 'notebook/deprecate-column'],
  ['notebook_zelu_trash_table', 'notebook', 'destroy', 'notebook/trash-table'],
  ['ent_zelu_civilites', 'entites', 'read', 'entites/civilites'],
  ['ent_zelu_legal_system_proposal', 'entites', 'read', 'entites/legal-system-proposal'],
  ['ent_zelu_cycle_de_vie', 'entites', 'read', 'entites/cycle-de-vie'],
  ['ent_zelu_detecter_doublons', 'entites', 'read', 'entites/detecter-doublons'],
  ['ent_zelu_formule_appel', 'entites', 'read', 'entites/formule-appel'],
  ['ent_zelu_historique', 'entites', 'read', 'entites/historique'],
  ['ent_zelu_natures', 'entites', 'read', 'entites/natures'],
  ['ent_zelu_name_variant_list', 'entites', 'read', 'entites/name-variant-list'],
  ['ent_zelu_rechercher', 'entites', 'read', 'entites/rechercher'],
  ['ent_zelu_reveal_sensitive_attribute', 'entites', 'read', 'entites/reveler-sensible'],
  ['ent_zelu_legal_system_change', 'entites', 'write_idempotent', 'entites/legal-system-change'],
  ['ent_zelu_creer', 'entites', 'write', 'entites/creer'],
  ['api_zelu_directory_restore_node', 'entites', 'write', 'entites/restaurer'],
  ['ent_zelu_name_variant_propose', 'entites', 'write', 'entites/name-variant-propose'],
  ['ent_zelu_concept_label_propose', 'entites', 'write', 'entites/concept-label-set'],
  ['api_zelu_directory_trash_node', 'entites', 'destroy', 'entites/corbeille'],
  ['seo_zelu_article_roi', 'seo', 'read', 'seo-h1/article-roi'],
  ['seo_zelu_brief_get', 'seo', 'read', 'seo-briefs/get'],
  ['seo_zelu_briefs_list', 'seo', 'read', 'seo-briefs/list'],
  ['seo_zelu_h1_counters', 'seo', 'read', 'seo-h1/h1-counters'],
  ['seo_zelu_intention_get', 'seo', 'read', 'seo-intentions/get'],
  ['seo_zelu_intentions_list', 'seo', 'read', 'seo-intentions/list'],
  ['seo_zelu_rin_findings_read', 'seo', 'read', 'seo-intentions/rin-findings-read'],
  ['seo_zelu_verdict_get', 'seo', 'read', 'seo-verdicts/get'],
  ['seo_zelu_verdicts_list', 'seo', 'read', 'seo-verdicts/list'],
  ['seo_zelu_brief_create', 'seo', 'write', 'seo-briefs/create'],
  ['seo_zelu_intention_check_gate', 'seo', 'write', 'seo-intentions/check-gate'],
  ['seo_zelu_intention_create', 'seo', 'write', 'seo-intentions/create'],
  ['cla_zelu_lister', 'classement', 'read', 'classement/lister'],
  ['cla_zelu_assigner', 'classement', 'write_idempotent', 'classement/assigner'],
  ['cla_zelu_attach_category_relation', 'classement', 'write_idempotent', 'classement/attach-category-relation'],
  ['cla_zelu_update_category', 'classement', 'write_idempotent', 'classement/update-category'],
  ['tag_zelu_propose_merge', 'classement', 'write_idempotent', 'classement/tag-merge-propose'],
  ['cla_zelu_create_category', 'classement', 'write', 'classement/create-category'],
  ['cla_zelu_delete_category', 'classement', 'destroy_idempotent', 'classement/delete-category'],
  ['cla_zelu_detach_category_relation', 'classement', 'destroy_idempotent', 'classement/detach-category-relation'],
  ['cla_zelu_retirer', 'classement', 'destroy_idempotent', 'classement/retirer'],
  ['rel_zelu_cibles', 'relations', 'read', 'relations/cibles'],
  ['rel_zelu_lire', 'relations', 'read', 'relations/lire'],
  ['rel_zelu_colonne', 'relations', 'read', 'relations/colonne'],
  ['rel_zelu_types_applicables', 'relations', 'read', 'relations/applicabilite'],
  ['rel_zelu_poser', 'relations', 'write_idempotent', 'relations/poser'],
  ['jur_zelu_interrupt_document_runs', 'documentation', 'destroy', 'ingest-document/interrupt-runs'],
  ['jur_zelu_reprocess_documents_bulk', 'documentation', 'destroy', 'ingest-document/reprocess-bulk'],
  ['jur_zelu_reprocess_estimate', 'documentation', 'read', 'ingest-document/reprocess-estimate'],
  ['jur_zelu_data_locations', 'documentation', 'read', 'settings-read/data-locations'],
  ['jur_zelu_alerts_list', 'documentation', 'read', 'alerts/list'],
  ['jur_zelu_alerts_mark_read', 'documentation', 'write_idempotent', 'alerts/mark-read'],
  ['jur_zelu_alerts_dismiss', 'documentation', 'write_idempotent', 'alerts/dismiss'],
  ['jur_zelu_cell_provenance', 'documentation', 'read', 'settings-read/cell-provenance'],
];

/** Validated at load time, so that a malformed row fails early. */
export const MCP_TOOL_REGISTRY: readonly McpToolEntry[] = TOOL_ROWS.map(([id, famille, effect, path]) => {
  // 'documents-read/fts' gives the edge 'documents-read' and the operation 'fts'. Write exactly
  // two parts: without a slash `operation` is undefined, which the schema refuses because
  // `nullable` admits null but not undefined, and anything after a second slash would be dropped
  // here before the schema could see it.
  const [edge, operation] = path.split('/');
  // `parse` throws at the first row that breaks a rule, which makes the import itself fail. Each
  // row is checked by itself and never compared with the others, so whoever adds a row must keep
  // its id unique. `monde_ouvert` is the same for every tool; a tool that needs another value
  // needs a new column in the rows.
  return McpToolEntry.parse({
    id,
    famille,
    ...EFFECTS[effect],
    monde_ouvert: false,
    edge,
    operation,
    sous_capacites: SUB_CAPABILITIES[id],
  });
});
