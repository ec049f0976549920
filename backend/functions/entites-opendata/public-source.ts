import { OPENDATA_RESULTS_MAX } from '#contract/directory/open-data.ts';
import type { Work } from '../../database/open.ts';
import type { FirmTransaction } from '../../database/transaction.ts';
import { OutgoingError, outgoing_fetch } from '../../http/outgoing-guard.ts';

export type SourceAnswer<T> = { disponible: true; motif: null; data: T } | { disponible: false; motif: string };
export type Json = Record<string, unknown>;

const TIMEOUT_MS = 10_000;
const KEPT_MS = 60 * 60_000;
const KEPT_MAX = 100;
const ANSWER_MAX_BYTES = 2_000_000;

const SWITCHED_OFF = 'L’enrichissement par les registres publics est désactivé pour ce cabinet.';
const NO_ANSWER = 'La source publique n’a pas répondu.';

const kept = new Map<string, { until: number; data: Json }>();

/**
 * Queries a public register and caches its response for an hour. An unreachable register is a result, not an error.
 * Each firm has its own answers: a quick one would tell it what another firm has looked up.
 */
export async function read_source(
  company_id: string,
  address: string,
  parameters: Record<string, unknown> = {},
): Promise<SourceAnswer<Json>> {
  const url = new URL(address);
  for (const [name, value] of Object.entries(parameters)) {
    if (value !== undefined && value !== '') url.searchParams.set(name, String(value));
  }
  const key = `${company_id} ${url.href}`;
  const known = kept.get(key);
  if (known && known.until > Date.now()) return { disponible: true, motif: null, data: known.data };
  try {
    const answer = await outgoing_fetch(url.href, {
      headers: { accept: 'application/json' },
      timeout_ms: TIMEOUT_MS,
      max_bytes: ANSWER_MAX_BYTES,
    });
    const data: unknown = answer.ok ? await answer.json() : undefined;
    if (!is_object(data)) return { disponible: false, motif: NO_ANSWER };
    if (kept.size >= KEPT_MAX) kept.clear();
    kept.set(key, { until: Date.now() + KEPT_MS, data });
    return { disponible: true, motif: null, data };
  } catch (error) {
    if (!(error instanceof OutgoingError || error instanceof SyntaxError)) throw error;
    return { disponible: false, motif: NO_ANSWER };
  }
}

type Transact = <T>(work: Work<FirmTransaction, T>) => Promise<T>;

/** Like `read_source`, unless the firm has disabled open-data lookups. */
export async function read_allowed_source(transact: Transact, address: string, parameters: Record<string, unknown>) {
  const { company_id, is_on } = await transact(async (tx) => {
    const settings = await tx.row<{ is_on: boolean }>(
      'select opendata_enrichissement_actif as is_on from company_settings',
    );
    return { company_id: tx.identity.company_id, is_on: settings?.is_on };
  });
  if (is_on === false) return { disponible: false, motif: SWITCHED_OFF } as const;
  return read_source(company_id, address, parameters);
}

export const is_object = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** No call asks for more results than this, whatever a register sends. */
export const objects_in = (value: unknown): Json[] =>
  Array.isArray(value) ? value.slice(0, OPENDATA_RESULTS_MAX).filter(is_object) : [];

const TEXT_MAX = 300;

/** Returns a bounded text for a string or a number, and null for anything else. */
export function text_or_null(value: unknown): string | null {
  if (typeof value === 'number') return String(value);
  return typeof value === 'string' ? value.trim().slice(0, TEXT_MAX) || null : null;
}

export const number_or_null = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null);

/** Marks a value of a draft with the source that it comes from. */
export function sourced<T extends string | number>(source: string, values: Record<string, T | null>) {
  const filled = Object.entries(values).filter((entry): entry is [string, T] => entry[1] !== null);
  const origin = { provenance: 'enrichie', source } as const;
  return {
    payload: Object.fromEntries(filled),
    provenance_champs: Object.fromEntries(filled.map(([code]) => [code, origin])),
    ...origin,
  };
}
