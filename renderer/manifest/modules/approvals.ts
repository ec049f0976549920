import { capability_action, labelled_actions, request_only } from './declare-actions.ts';
import { columns, READ_ONLY } from './declare-columns.ts';
import { declare_module } from './declare-module.ts';

/** The queue of what waits for a person's approval. It has a page of its own, shown only while it declares no table. */
export const APPROVALS_MODULE = declare_module({
  id: 'approvals',
  icone: 'CheckSquare',
  resume: "Tout ce que le logiciel ou un assistant propose et qu'une personne doit approuver ou refuser.",
  path: '/approbations',
  group: 'primary',
  core: false,
  label_key: 'approvals.module.label',
  labels: { en: 'Approvals', fr: 'Approbations' },
  version: '1.0.0',
  data_origin: 'own',
  dependencies: [{ module: 'documentation', version: '^1' }],
  projections: [
    {
      id: 'approval_queue',
      source: { kind: 'capacity', name: 'approvals.list' },
      columns: columns(
        'approvals.fields',
        [
          ['occurred_at', 'timestamp', 'date', { column_width: 'compact' }],
          ['proposal', 'text', 'proposal', { column_width: 'compact' }],
          ['kind_label', 'text', 'kind'],
          ['source_label', 'text', 'source'],
          ['provenance_label', 'text', 'provenance'],
          ['status_label', 'text', 'status'],
          ['object_id', 'uuid', 'reference'],
        ],
        READ_ONLY,
      ),
    },
  ],
  actions: [
    // A read, yet an action: the activity bar gives its count of proposals to the module that declares it here.
    capability_action('approvals.list', 'Lister les propositions', {
      labels: { en: 'List proposals', fr: 'Lister les propositions' },
      read_audit: {
        target_kind: 'classification',
        resource: request_only('La file mêle des propositions de plusieurs natures, dont le nombre n’est pas borné.'),
      },
    }),
    ...labelled_actions([['approvals.decide', 'Decide on a proposal', 'Décider d’une proposition']]),
  ],
});
