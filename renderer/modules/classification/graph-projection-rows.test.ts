/*
 * Checks how graph_projection_rows turns a raw description into displayed rows. Each case puts one
 * item into a small fixed description and compares the columns it names; two further calls expect
 * an error.
 */
import { expect, test } from 'vitest';
import { graph_projection_rows } from './graph-projection-rows.ts';

const collection = (...items: unknown[]) => ({ items, total: items.length, truncated: false });
/**
 * Category c hangs under root, so one case can check its label and its root together, while root
 * itself has no parent.
 */
const DESCRIPTION = {
  relationship_categories: collection({ id: 'root', label: 'Famille' }, { id: 'c', label: 'Union', parent_id: 'root' }),
  attribute_applicability: collection({ attribute_id: 'a', label: 'Prénom' }),
};
/**
 * Wraps the item as the sole rule, so the first row is its result.
 */
const row_of = (item: object, language = 'fr') =>
  graph_projection_rows({ ...DESCRIPTION, rules: collection(item) }, 'rules', language).rows[0];
const table = (table_code: string, table_label: string | null, module_id = 'notebook') => ({
  used_by: [{ kind: 'table', module_id, table_code, table_label }],
});

// toMatchObject ignores unnamed columns. In the format case, null disappears from the list and
// false reads "Non".
test.each([
  [{ label: 'siren', code: 'siren' }, { label: 'Libellé manquant (siren)' }],
  [{ label: 'cite', code: 'cite', label_fallback: 'none' }, { label: 'cite' }],
  [{ label: 'Champ', code: 'x', label_fallback: 'missing_generic' }, { label: 'Libellé manquant (x)' }],
  [{ attribute_id: 'a', legal_system: null }, { id: 'a::0' }],
  [{ category_id: 'c' }, { category_label: 'Union', category_root: 'Famille' }],
  [{ category_id: 'root' }, { category_root: 'Famille', parent_label: '' }],
  [
    { condition_value: true, format: { min: 1, of: ['a', null, false] } },
    { condition_value: 'Oui', format: 'min : 1 · of : a, Non' },
  ],
  [
    { origin: 'firm', declared_by: { kind: 'base_contract' } },
    { origin: 'Cabinet', declared_by: 'Plateforme' },
  ],
  [{ declared_by: { kind: 'module', module_id: 'gone' } }, { declared_by: 'Référence inconnue (gone)' }],
  [table('documentation.documents', null, 'documentation'), { used_by: 'Documents' }],
  [table('baux', 'Baux'), { used_by: 'Baux' }],
  [table('baux', ' '), { used_by: 'Table du cabinet ou non déclarée (baux)' }],
  [
    { used_by: [{ kind: 'attribute', attribute_id: 'a' }, 7, { kind: 'module', module_id: 'annuaire' }] },
    { used_by: 'Prénom, Annuaire' },
  ],
])('%j is shown as %j', (item, shown) => expect(row_of(item)).toMatchObject(shown));

test('a description of another shape is refused, not shown as an empty list', () => {
  // This description has no 'rules' collection; the next has one, but its item is a number.
  expect(() => graph_projection_rows(DESCRIPTION, 'rules', 'fr')).toThrow('GRAPH_PROJECTION_UNKNOWN: rules');
  expect(() => graph_projection_rows({ rules: collection(1) }, 'rules', 'fr')).toThrow('GRAPH_PROJECTION_ROW_INVALID');
});
