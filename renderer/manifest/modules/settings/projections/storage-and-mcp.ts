/*
 * Declares the projections for the firm's storage backend and for access through MCP. The storage
 * state appears twice with the same source and columns, once for reading and once with a writer
 * that sends the edited fields to an edge function. The two MCP lists, credentials and tools,
 * carry no writer.
 */
import type { ProjectionDeclaration, ProjectionSource } from '../../../types/projection.ts';
import { columns, compact_columns, EDITABLE, FILL } from '../../declare-columns.ts';
import { admin_writer } from './admin-writer.ts';

/**
 * Shared by the plain and the writable storage projections, so both describe the same state.
 */
const STORAGE: ProjectionSource = { kind: 'aggregate', name: 'storage_backends', selector: 'state' };

/**
 * The three EDITABLE columns are the ones that the writer below takes as inputs from a field. Keep
 * the two in step: an editable column without a matching input would have no way into the write.
 */
const STORAGE_COLUMNS = columns('settings.storage_fields', [
  ['fournisseur', 'text', 'backend'],
  ['endpoint_url', 'text', 'endpoint', EDITABLE],
  ['bucket', 'text', 'bucket', EDITABLE],
  ['region', 'text', 'region', EDITABLE],
  ['etat', 'enum', 'status'],
  ['cles', 'enum', 'keys'],
  ['routage', 'text', 'new_files'],
  ['updated_at', 'timestamp', 'updated'],
]);

/**
 * The writer takes its inputs from two places. Endpoint, bucket and region come from fields of the
 * record, while both parts of the access key come from the context, so the secret needs no column;
 * the list has just the enum `cles` about keys. Region and the two key parts may be null, but
 * endpoint and bucket are not marked nullable.
 */
export const STORAGE_AND_MCP_PROJECTIONS: readonly ProjectionDeclaration[] = [
  { id: 'storage_backend', source: STORAGE, columns: STORAGE_COLUMNS },
  {
    id: 'storage_backend_record',
    source: STORAGE,
    columns: STORAGE_COLUMNS,
    writer: admin_writer({
      operation: 'record',
      source: { kind: 'edge', name: 'configure-storage-backend', action: 'set_storage_backend' },
      inputs: [
        { name: 'endpoint_url', type: 'string', from: 'field', key: 'endpoint_url' },
        { name: 'bucket', type: 'string', from: 'field', key: 'bucket' },
        { name: 'region', type: 'string', from: 'field', key: 'region', nullable: true },
        { name: 'access_key_id', type: 'string', from: 'context', key: 'access_key_id', nullable: true },
        { name: 'secret_access_key', type: 'string', from: 'context', key: 'secret_access_key', nullable: true },
      ],
    }),
  },
  {
    id: 'mcp_credentials',
    source: { kind: 'capacity', name: 'list_mcp_user_credentials' },
    columns: compact_columns('settings.mcp_fields', [
      ['porteur', 'text', 'holder'],
      ['label', 'text', 'label', FILL],
      ['identifiant', 'text', 'identifier'],
      ['etat', 'enum', 'state'],
      ['jetons_30j', 'number', 'tokens_30_days'],
      ['created_at', 'timestamp', 'created_on'],
      ['last_used_at', 'timestamp', 'last_used'],
      ['rotated_at', 'timestamp', 'secret_changed_on'],
      ['revoked_at', 'timestamp', 'revoked_on'],
      ['id', 'uuid', 'technical_id'],
      ['user_id', 'uuid', 'holder_id'],
    ]),
  },
  {
    id: 'mcp_tools',
    source: { kind: 'aggregate', name: 'mcp_tool_registry', selector: 'tools' },
    columns: columns('settings.mcp_fields', [
      ['tool', 'text', 'tool'],
      ['famille', 'enum', 'family'],
      ['ecriture', 'enum', 'writes'],
      ['etat', 'enum', 'state'],
      ['desactive_le', 'timestamp', 'disabled_on'],
      ['desactive_par', 'text', 'disabled_by'],
      ['id', 'text', 'tool_id'],
    ]),
  },
];
