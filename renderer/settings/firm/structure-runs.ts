import { z } from 'zod';
import { read_pipeline_logs } from '#renderer/app/clients/documents-read.ts';
import { projection_column_descriptors } from '#renderer/core/processes/projection-columns.ts';
import { local_time } from '#renderer/core/views/model/date-patterns.ts';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import type { Translate } from '#renderer/i18n/use-translate.ts';
import { merge_column_presentations } from '#renderer/manifest/runtime/declared-projections.ts';

/** Metrics are free-form: a member that is absent or of another type reads as null. */
const or_null = <Schema extends z.ZodType>(schema: Schema) => schema.nullable().catch(null);
const TEXT = or_null(z.string());
const NUMBER = or_null(z.number());

const Veto = z.object({
  kept: NUMBER,
  vetoed: NUMBER,
  vetoed_titles: or_null(z.array(z.object({ title: TEXT, char_start: NUMBER }))),
  batches_skipped: NUMBER,
  llm_error: z.unknown().optional(),
});

/** The log of an outline detection that kept at least one heading pattern. */
const StructureCapture = z.object({
  id: z.string(),
  document_id: TEXT,
  documents: or_null(z.object({ title: TEXT })),
  started_at: TEXT,
  status: TEXT,
  metrics: z.object({
    patterns: z.array(z.object({ pattern: TEXT, level: NUMBER, count: NUMBER, example: TEXT })).min(1),
    method: TEXT,
    model: TEXT,
    sampled: z.boolean().catch(false),
    headings_matched: NUMBER,
    sections_count: NUMBER,
    veto: or_null(Veto),
  }),
});
type StructureCapture = z.infer<typeof StructureCapture>;

/** Keeps the first log with patterns of each document. The logs come newest first. */
export function structure_captures(logs: readonly unknown[]): StructureCapture[] {
  const by_document = new Map<string, StructureCapture>();
  for (const log of logs) {
    const { data } = StructureCapture.safeParse(log);
    if (!data) continue;
    const key = data.document_id ?? data.id;
    if (!by_document.has(key)) by_document.set(key, data);
  }
  return [...by_document.values()];
}

export const lire_captures_structure = async () => structure_captures(await read_pipeline_logs({ scope: 'structure' }));

function note_de_veto(veto: z.infer<typeof Veto> | null, t: Translate): string | null {
  const parts = [
    veto?.batches_skipped && t('settings.structure_regex_settings.skipped_batches', { count: veto.batches_skipped }),
    veto?.llm_error && t('settings.structure_regex_settings.partial_judgment'),
  ];
  return parts.filter(Boolean).join(' · ') || null;
}

export function structure_rows(captures: readonly StructureCapture[], t: Translate) {
  const rows: Record<'runs' | 'patterns' | 'vetoed', Row[]> = { runs: [], patterns: [], vetoed: [] };
  for (const { id, documents, status, started_at, metrics } of captures) {
    const { patterns, veto, method, ...measures } = metrics;
    const document = documents?.title ?? t('settings.structure_regex_settings.deleted_document');
    rows.runs.push({
      ...measures,
      id,
      document,
      status,
      method: method ?? '—',
      patterns_count: patterns.length,
      veto_kept: veto?.kept ?? null,
      veto_rejected: veto?.vetoed ?? null,
      veto_note: note_de_veto(veto, t),
      started_at: started_at && local_time(started_at),
    });
    for (const [index, { count, ...pattern }] of patterns.entries()) {
      rows.patterns.push({ ...pattern, id: `${id}:${index}`, document, matched: count });
    }
    for (const [index, heading] of (veto?.vetoed_titles ?? []).entries()) {
      rows.vetoed.push({ ...heading, id: `${id}:veto:${index}`, document });
    }
  }
  return rows;
}

export function structure_fields(t: Translate) {
  const declared = (projection_id: string) => projection_column_descriptors('documentation', projection_id);
  const plain = () => ({});
  const detection = () => ({ group: 'detection' });
  const veto = () => ({ group: 'veto' });
  return {
    runs: merge_column_presentations<FieldDescriptor>(declared('structure_runs'), {
      document: plain,
      method: () => ({
        enumValues: [
          { value: 'markdown', label: t('settings.structure_regex_fields.method_headings') },
          { value: 'motifs', label: t('settings.structure_regex_fields.method_patterns') },
        ],
      }),
      model: plain,
      status: () => ({
        enumValues: [
          { value: 'success', label: t('settings.structure_regex_fields.successful'), tone: 'success' },
          { value: 'degraded', label: t('settings.structure_regex_fields.degraded'), tone: 'warning' },
          { value: 'failed', label: t('settings.structure_regex_fields.failed'), tone: 'error' },
          { value: 'in_progress', label: t('settings.structure_regex_fields.in_progress'), tone: 'info' },
          { value: 'pending', label: t('settings.structure_regex_fields.pending'), tone: 'info' },
        ],
      }),
      sampled: () => ({ defaultHidden: true }),
      patterns_count: detection,
      headings_matched: detection,
      sections_count: detection,
      veto_kept: veto,
      veto_rejected: veto,
      veto_note: veto,
      started_at: () => ({ group: 'audit_trail' }),
    }),
    patterns: merge_column_presentations<FieldDescriptor>(declared('structure_patterns'), {
      pattern: plain,
      document: plain,
      level: () => ({ numberFormat: 'raw' }),
      matched: plain,
      example: plain,
    }),
    vetoed: declared('structure_vetoed'),
  };
}
