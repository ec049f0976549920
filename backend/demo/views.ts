/*
 * Turns a list of demo views into steps, each of which asks the object menu to save one view. An
 * entry gives the name, table and scope of a view and only those settings in which it differs; the
 * mapping at the end adds the common ones and builds the request body when the step runs.
 */
import type { Step } from './step.ts';

type View = { name: string; table: string; scope: 'tenant' | 'perso'; config: object };

/**
 * One condition under an `and` root. The field name can serve as the condition's id because there
 * is only one. An operator without operand, such as `is_not_empty`, sends null.
 */
const where = (field: string, operator: string, value: string | string[] | null = null) => ({
  filterTree: {
    ...{ id: 'root', conjunction: 'and' },
    children: [{ id: field, field, operator, value }],
  },
});

/** Settings that a view omits come from its table. */
const VIEWS: View[] = [
  {
    ...{ name: 'Confrères', table: 'natural_persons', scope: 'tenant' },
    config: { ...where('profession', 'is', 'avocat'), sorts: [{ key: 'nom', desc: false }] },
  },
  {
    ...{ name: 'Sociétés en difficulté', table: 'legal_persons', scope: 'tenant' },
    config: {
      ...where('procedure_collective', 'is_not_empty'),
      sorts: [{ key: 'date_jugement_ouverture', desc: true }],
    },
  },
  {
    ...{ name: 'Sociétés par forme', table: 'legal_persons', scope: 'tenant' },
    config: { groupKeys: [{ key: 'forme_juridique' }], sorts: [{ key: 'designation', desc: false }] },
  },
  {
    ...{ name: 'Mes notaires et experts', table: 'natural_persons', scope: 'perso' },
    config: where('profession', 'is_any_of', ['notaire', 'expert_judiciaire', 'expert_comptable', 'geometre_expert']),
  },
  {
    ...{ name: 'Lieux par commune', table: 'places', scope: 'perso' },
    config: { groupKeys: [{ key: 'localite' }] },
  },
];

export const VIEW_STEPS: Step[] = VIEWS.map(({ name, table, scope, config }) => ({
  ...{ name: `Vue ${name}`, path: 'object-menu/view-menu-action' },
  // The entry's `config` is spread last, so a `template` set there would win over `table`.
  body: () => ({
    ...{ kind: 'view', object_id: 'system:view:create', action_id: 'view-save' },
    ...{ scope, resource_kind: table, name, config: { template: 'table', ...config } },
  }),
}));
