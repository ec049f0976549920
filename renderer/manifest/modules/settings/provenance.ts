/*
 * Lists, for the two classification tables of the settings, the fields whose provenance is
 * tracked. Each table has one field that a process fills, followed by three approval fields built
 * by a shared function.
 */
import type { CellProvenanceDeclaration, CellProvenanceField } from '../../types/module-entry.ts';

/** Provenance fields that people set on a record's classifications. */
function approval_fields(approval: string, approved_by: string, approved_at: string): CellProvenanceField[] {
  // Paths and codes are the same for both tables, so callers pass just the ids. All three
  // parameters are strings: the compiler won't notice a swap, and the order must stay approval,
  // approver, date.
  return [
    { code: 'approval', path: ['approbation'], processes: [], id: approval },
    { code: 'approved_by', path: ['approuvee_par'], processes: [], id: approved_by },
    { code: 'approved_at', path: ['approuvee_le'], processes: [], id: approved_at },
  ];
}

/**
 * Both tables name the same process, so renaming it means changing both entries.
 */
export const SETTINGS_CELL_PROVENANCE: readonly CellProvenanceDeclaration[] = [
  {
    module: 'settings',
    table: 'classement_categories',
    id: '68870237-c08e-894b-a49d-ed87aa35b52d',
    fields: [
      {
        code: 'category',
        path: ['categorie_id'],
        processes: ['classement_categories_etiquettes'],
        id: '201349af-13bb-8617-a1e1-fb6e2aed76f1',
      },
      ...approval_fields(
        '81ea1d50-73a4-8947-a925-14707f3d3bad',
        '6ece4e16-6165-8b13-a489-ea4e805f2147',
        '82c8c909-7bbc-8653-ac38-69cb8fe7b113',
      ),
    ],
  },
  {
    module: 'settings',
    table: 'classement_etiquettes',
    id: '4edc3261-9263-82de-aa00-d4d86f9cfd87',
    fields: [
      {
        code: 'tag',
        path: ['etiquette_id'],
        processes: ['classement_categories_etiquettes'],
        id: 'c3e66ca5-751f-8353-a972-f0048a49f939',
      },
      ...approval_fields(
        '333e7bb1-95b7-8295-a602-d74dfe3e905c',
        '8408de28-4a6f-8dc3-ac4d-490f33a0d027',
        'd5f68ca8-90dc-8a36-a221-99ff919230b1',
      ),
    ],
  },
];
