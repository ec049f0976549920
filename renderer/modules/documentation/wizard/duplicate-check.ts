/*
 * Compares the files chosen in the import wizard with the documents already held and with each
 * other, and turns the result into row decisions and a spoken-style announcement. A check hashes
 * the files one by one, asks about the contents that have no remembered answer, then derives a
 * finding for each source. Records are kept by source key, answers by content hash, so a file can
 * be forgotten without its content being asked about again. Refusals and restores reported by the
 * caller update the same state, which later checks and `record_of` read.
 */
import type { DuplicatesPrecheckItem } from '#contract/documents/comparison-and-duplicates.ts';
import type { DuplicateVerdictDetails } from '#contract/documents/duplicate-verdict.ts';
import type { ProcessFileSource } from '#renderer/core/processes/types.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import type { RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { ClientEnrich } from '#renderer/modules/processes/dialog/dialog-props.ts';
import {
  out_of_trash,
  type PrecheckAnswer,
  precheck_duplicates,
  precheck_in_chunks,
  text_fingerprint,
  verdict_after_restore,
  verdict_from_precheck,
} from '../import/duplicate-precheck.ts';
import {
  duplicate_acknowledgement,
  duplicate_candidates_total,
  duplicate_description,
  duplicate_details,
} from '../import/duplicate-verdicts.ts';
import { build_import_row } from '../import/import-rows.ts';
import { as_import_source, type ImportSource, read_hash, source_key, source_name } from '../import/import-sources.ts';

type Verdict = 'exact' | 'quasi' | 'none' | 'unknown';
type Finding = { verdict: Verdict; decision?: RowDecision };

/**
 * `none` has no label, so a file that turns out to have no twin is not announced.
 */
const ANNOUNCED_LABELS: Partial<Record<Verdict, TextKey>> = {
  exact: 'documentation.lot_import_fields.duplicate_exact',
  quasi: 'documentation.lot_import_fields.duplicate_near',
  unknown: 'documentation.lot_import_fields.duplicate_unknown',
};
const ANNOUNCED_ONE_BY_ONE_MAX = 3;

const IN_BATCH_DECISION: RowDecision = {
  state: 'duplicate',
  reason_code: 'duplicate_in_batch',
  duplicate_verdict: 'exact',
  choices: ['skip'],
};

const key_of = (source: ProcessFileSource) => source_key(as_import_source(source));

export function duplicate_decision(record: DuplicateVerdictDetails, extra_sentence?: string | null): RowDecision {
  // A record whose verdict is `aucun` still makes a duplicate row here, with the verdict
  // `unknown`; the two exact verdicts, active or in the trash, both become `exact`.
  return {
    state: 'duplicate',
    reason_code: 'duplicate',
    duplicate_verdict: record.verdict === 'quasi' ? 'quasi' : record.verdict === 'aucun' ? 'unknown' : 'exact',
    detail: [duplicate_description(record), ...duplicate_details(record), extra_sentence].filter(Boolean).join(' '),
    choices: duplicate_acknowledgement(record) ? ['skip', 'import_anyway'] : ['skip'],
  };
}

/** Finds which of the wizard's files are twins, of each other or of the firm's documents, and remembers the verdicts. */
export class DuplicateCheck {
  /** From refused deposits, by source key. They hold over the verdicts of the pre-check. */
  private readonly server_records = new Map<string, DuplicateVerdictDetails>();
  /**
   * From the pre-check, by source key. Each completed check rewrites the entries of its sources.
   */
  private readonly client_records = new Map<string, DuplicateVerdictDetails>();
  /** By content hash: no content is asked about twice. */
  private readonly answers = new Map<string, PrecheckAnswer>();
  /**
   * The last verdict seen for each source, so that a repeated check announces changes only.
   */
  private readonly announced = new Map<string, Verdict>();
  private readonly announce: (text: string) => void;
  private readonly precheck: typeof precheck_duplicates;

  constructor(announce: (text: string) => void, precheck = precheck_duplicates) {
    this.announce = announce;
    this.precheck = precheck;
  }

  record_of(source: ProcessFileSource): DuplicateVerdictDetails | undefined {
    return this.server_records.get(key_of(source)) ?? this.client_records.get(key_of(source));
  }

  note_refusal(source: ProcessFileSource, record: DuplicateVerdictDetails): void {
    this.server_records.set(key_of(source), record);
  }

  forget(source: ProcessFileSource): void {
    // `answers` is left alone: it belongs to the content, and another source may have the same.
    this.server_records.delete(key_of(source));
    this.client_records.delete(key_of(source));
  }

  /** The trashed twin is active again, so the file can only be skipped. */
  note_restored(source: ProcessFileSource, record: DuplicateVerdictDetails, document_id: string): RowDecision {
    const restored = { ...record, verdict: 'exact_actif', voisins: out_of_trash(record.voisins, document_id) } as const;
    const key = key_of(source);
    // Written back where the record came from. `record_of` reads the server's map first, so a copy
    // in the other map would stay hidden behind the old record.
    (this.server_records.has(key) ? this.server_records : this.client_records).set(key, restored);
    // The next check rebuilds the client records from these answers; left as they are, they would
    // bring back the verdict of a twin in the trash.
    for (const [hash, answer] of this.answers) {
      const is_twin = answer.verdict === 'exact_en_corbeille' && answer.candidates[0]?.document_id === document_id;
      if (is_twin) this.answers.set(hash, verdict_after_restore(answer, document_id));
    }
    return duplicate_decision(restored);
  }

  /** The dialog aborts `signal` as soon as the sources change; an overtaken check changes nothing. */
  readonly client_enrich: ClientEnrich = async (given, keys, decisions, signal) => {
    const sources = given.map(as_import_source);
    const hashes: (string | undefined)[] = [];
    // One file at a time, so that a batch of large files is never in memory at once.
    for (const [index, source] of sources.entries()) {
      // Sources that are not files, and rows already refused, get no hash. They keep their place
      // in the array, since `hashes`, `sources` and `keys` are matched by index.
      const is_compared = source.kind === 'file' && decisions[index]?.state !== 'refused';
      hashes.push(is_compared ? await read_hash(source.file) : undefined);
      if (signal.aborted) return new Map();
    }
    await this.ask_collection(sources, hashes, signal);
    if (signal.aborted) return new Map();

    // Nothing is awaited from here on, so an abort cannot fall between the update of the records,
    // the announcement and the returned map.
    const findings = sources.map((source, index) => this.finding(source, hashes, index));
    this.announce_changes(sources, findings);
    return new Map(
      findings.map(({ verdict, decision }, index) => [
        keys[index] ?? '',
        { values: { duplicate_verdict: verdict }, decision },
      ]),
    );
  };

  private async ask_collection(sources: ImportSource[], hashes: (string | undefined)[], signal: AbortSignal) {
    const items = new Map<string, DuplicatesPrecheckItem>();
    for (const [index, source] of sources.entries()) {
      const hash = hashes[index];
      // Twins within the batch share one request item, because the hash is its key.
      if (!hash || this.answers.has(hash) || items.has(hash) || source.kind !== 'file' || signal.aborted) continue;
      const text = build_import_row(source, true).nature === 'texte' ? await text_fingerprint(source) : undefined;
      items.set(hash, { client_key: hash, file_sha256: hash, text });
    }
    // After a failure the files have no answer, and are shown as not verified.
    const answers = await precheck_in_chunks([...items.values()], this.precheck, signal).catch(() => []);
    // Stored without another look at `signal`: an answer holds for a content, whatever the list of
    // files has become. After a failure nothing is stored, so the next check asks again.
    for (const [hash, answer] of answers) this.answers.set(hash, answer);
  }

  private finding(source: ImportSource, hashes: (string | undefined)[], index: number): Finding {
    const hash = hashes[index];
    const answer = hash ? this.answers.get(hash) : undefined;
    // Removed first, so that a source whose new answer is no duplicate does not keep the record of
    // an earlier check.
    this.client_records.delete(source_key(source));
    if (answer && answer.verdict !== 'aucun') {
      const record = verdict_from_precheck(answer);
      const { candidates_total, candidates_total_is_lower_bound, candidates } = answer;
      const total = duplicate_candidates_total(candidates_total, candidates_total_is_lower_bound, candidates.length);
      this.client_records.set(source_key(source), record);
      const decision = duplicate_decision(record, total);
      return { verdict: decision.duplicate_verdict ?? 'unknown', decision };
    }
    // Reached only when the collection has no known twin. For hashes `[a, b, a]`, index 2 finds
    // its first occurrence at 0 and can only be skipped; index 0 finds a later one at 2 and is
    // marked `exact` without a decision, so one copy can still be imported.
    if (hash && hashes.indexOf(hash) < index) return { verdict: 'exact', decision: IN_BATCH_DECISION };
    if (hash && hashes.lastIndexOf(hash) > index) return { verdict: 'exact' };
    // `none` needs an actual answer. A file without a hash, or whose request failed, stays
    // `unknown`.
    return { verdict: answer ? 'none' : 'unknown' };
  }

  private announce_changes(sources: ImportSource[], findings: Finding[]): void {
    const sentences = sources.flatMap((source, index) => {
      const verdict = findings[index]?.verdict ?? 'none';
      // A change to `none` is remembered though not announced, so a file that goes from `exact` to
      // `none` and back is announced again.
      const label = this.announced.get(source_key(source)) === verdict ? undefined : ANNOUNCED_LABELS[verdict];
      this.announced.set(source_key(source), verdict);
      if (!label) return [];
      const parameters = { name: source_name(source), verdict: translate(label) };
      return translate('documentation.ingest_wizard.duplicate_result_announcement', parameters);
    });
    // Three sentences are read out as a list, four become a summary with their count. The callback
    // also runs when nothing changed, with an empty text.
    this.announce(
      sentences.length > ANNOUNCED_ONE_BY_ONE_MAX
        ? translate('documentation.ingest_wizard.duplicate_results_summary', { count: sentences.length })
        : new Intl.ListFormat(get_locale()).format(sentences),
    );
  }
}
