/*
 * Declares the tables that hold the firm's secrets, all built by one function so that they expose
 * the same minimal shape.
 */
import type { LocalizedText } from '../../types/localized-text.ts';
import type { TableDeclaration } from '../../types/table.ts';

/** A table of secrets. The firm can see and change its name, but no screen reads its rows. */
function secret_table(id: string, icone: string, labels: LocalizedText): TableDeclaration {
  // The hidden `id` is the sole declared column, and it can be neither sorted nor filtered. A
  // column added here would appear in the declaration of every secret table.
  return {
    id,
    label: labels.fr,
    label_key: `settings.declared_tables.${id}`,
    labels,
    type: 'entites',
    natures: [],
    classification: [],
    vue_par_defaut: { colonnes: ['id'] },
    disposition_colonnes: { layout: [], relationship_type_order: [], variants: [] },
    colonnes: 'sql',
    regime: 'settings',
    champs_sql: [
      {
        key: 'id',
        label_key: 'settings.mcp_fields.technical_id',
        type: 'uuid',
        sensitive: false,
        sortable: false,
        filterable: false,
        hidden: true,
      },
    ],
    icone,
  };
}

/**
 * The first argument also forms the label key, so `storage_backends` needs a text at
 * `settings.declared_tables.storage_backends`.
 */
export const SETTINGS_TABLES: readonly TableDeclaration[] = [
  secret_table('provider_credentials', 'Lock', {
    en: 'Firm provider keys',
    fr: 'Clés des fournisseurs du cabinet',
  }),
  secret_table('storage_backends', 'Save', {
    en: 'Firm storage backends',
    fr: 'Backends de stockage du cabinet',
  }),
  secret_table('mcp_credentials', 'Link', { en: 'Firm MCP credentials', fr: 'Identifiants MCP du cabinet' }),
];
