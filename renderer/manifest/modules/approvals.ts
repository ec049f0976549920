import { capability_action, labelled_actions, request_only } from './declare-actions.ts';
import { columns, READ_ONLY } from './declare-columns.ts';
import { declare_module } from './declare-module.ts';

/** The approvals queue. Its custom page is shown only as long as the module declares no table. */
export const APPROVALS_MODULE = declare_module({
  id: 'approvals',
  icone: 'CheckSquare',
  resume: "Tout ce que le logiciel ou un assistant propose et qu'une personne doit approuver ou refuser.",
  resume_en: 'Everything that the software or an assistant proposes and that a person must approve or refuse.',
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
    // Declared as an action although it is a read: the activity bar shows the proposal count on the module that
    // declares it.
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
