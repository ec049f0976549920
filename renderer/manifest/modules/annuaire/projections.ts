/*
 * Describes three views of directory data as columns: public notices, the variants of a concept's
 * label, and one attribute being edited. Each names the capability that feeds it, and `columns`
 * expands the short rows into full columns. The first view is read-only throughout and the second
 * only in its status, origin and revision. The third alone declares a writer, which saves through
 * the same capability that it names as its source.
 */
import type { ProjectionDeclaration } from '../../types/projection.ts';
import { ALWAYS_SHOWN, columns, enum_column, READ_ONLY } from '../declare-columns.ts';

/**
 * A label without a dot gets the prefix given to `columns`, so 'match_mismatch' becomes
 * 'directory.public_notice_fields.match_mismatch'. In the writer, the record and the attribute
 * code come from the context and only `valeur` from the edited field. It alone is nullable: null
 * can be sent as a value, but not for the two inputs that say where to write.
 */
export const DIRECTORY_PROJECTIONS: readonly ProjectionDeclaration[] = [
  {
    id: 'public_notices',
    source: { kind: 'capacity', name: 'entites_opendata.annonces_publiques', selector: 'annonces' },
    columns: columns(
      'directory.public_notice_fields',
      [
        ['type_avis', 'text', 'notice_type'],
        ['url', 'link', 'link'],
        ['texte', 'long_text', 'text'],
        enum_column('concordance_siren', 'match', [
          ['concordant', 'match_confirmed', 'neutral'],
          ['non_verifiable', 'match_unverified', 'neutral'],
          ['divergent', 'match_mismatch', 'warning'],
        ]),
        ['date_parution', 'date', 'date'],
        ['famille', 'text', 'family'],
        ['tribunal', 'text', 'place'],
      ],
      READ_ONLY,
    ),
  },
  {
    id: 'concept_label_variants',
    source: { kind: 'capacity', name: 'concept_labels.variants_read' },
    columns: columns('settings.concept_labels', [
      ['label', 'text', 'label', ALWAYS_SHOWN],
      ['language', 'text', 'language'],
      ['legal_system', 'text', 'legal_system'],
      ['gloss', 'text_multiline', 'gloss'],
      enum_column(
        'status_label',
        'status',
        [
          ['proposed', 'proposed', 'warning'],
          ['approved', 'approved', 'neutral'],
          ['rejected', 'rejected', 'neutral'],
        ],
        READ_ONLY,
      ),
      enum_column(
        'origin_label',
        'origin',
        [
          ['human', 'human', 'neutral'],
          ['agent', 'agent', 'neutral'],
          ['process', 'process', 'neutral'],
          ['pack', 'pack', 'neutral'],
        ],
        READ_ONLY,
      ),
      ['revision', 'number', 'revision', READ_ONLY],
    ]),
  },
  {
    id: 'entity_attribute_edit',
    source: { kind: 'capacity', name: 'directory.update_entity_attribute' },
    columns: columns('notebook.assistant', [['valeur', 'jsonb', 'status_value']]),
    writer: {
      operation: 'record',
      source: { kind: 'capacity', name: 'directory.update_entity_attribute' },
      guard: 'member',
      locked_reason_key: 'core.field_contract.locked',
      inputs: [
        { name: 'noeud_id', type: 'string', from: 'context', key: 'noeud_id' },
        { name: 'attribut_code', type: 'string', from: 'context', key: 'attribut_code' },
        { name: 'valeur', type: 'json', from: 'field', key: 'valeur', nullable: true },
      ],
    },
  },
];
