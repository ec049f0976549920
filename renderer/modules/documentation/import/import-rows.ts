import type { ImportFichiers } from '#bridge/protocol/objects.ts';
import type { DuplicateVerdictDetails } from '#contract/documents/duplicate-verdict.ts';
import type { DuplicateAcknowledgement } from '#contract/documents/ingest.ts';
import { type CapabilityErrorInfo, is_retryable } from '#renderer/app/errors/capability-error.ts';
import type { ProcessFileSource, RelationValue } from '#renderer/core/processes/types.ts';
import { compare_french } from '#renderer/core/views/model/french-order.ts';
import { get_locale } from '#renderer/i18n/locale.ts';
import {
  describe_message,
  format_message,
  type MessageDescriptor,
  type TextKey,
  translate,
} from '#renderer/i18n/translate.ts';
import type { RowDecision } from '#renderer/manifest/runtime/row-decision.ts';
import type { PreparedSourceRow, PreparedSources } from '#renderer/modules/processes/dialog/dialog-props.ts';
import { type ImportNature, resolve_long_name, validate_import_file } from './file-checks.ts';
import {
  as_import_source,
  type ImportSource,
  source_key,
  source_media_type,
  source_name,
  source_path,
  source_size,
} from './import-sources.ts';

export const LOT_MAX_ITEMS = 200;

export type ImportState =
  | 'en_attente'
  | 'refuse'
  | 'en_cours'
  | 'en_attente_service'
  | 'traite'
  | 'doublon_exact'
  | 'a_valider'
  | 'echec'
  | 'lot_annule';

export const LOT_IN_FLIGHT_STATES: readonly ImportState[] = ['en_attente', 'en_cours', 'en_attente_service'];
export const RESERVABLE_STATES: readonly ImportState[] = ['en_attente', 'refuse', 'echec'];
export const CANCELLABLE_STATES: readonly ImportState[] = ['en_attente', 'en_attente_service', 'echec', 'a_valider'];

/** One file of a batch. */
export type ImportRow = {
  cle: string;
  nom: string;
  taille: number;
  /** Null for a refused file. */
  nature: ImportNature | null;
  titre: string;
  /** Empty, or YYYY-MM-DD. */
  document_date: string;
  categories_primary: readonly string[];
  tags: readonly string[];
  relations: readonly RelationValue[];
  source: ImportSource;
  etat: ImportState;
  motif?: string;
  motif_ref?: MessageDescriptor;
  motif_error?: CapabilityErrorInfo;
  /** The reserved document, which the upload then fills. */
  document_id?: string;
  doublon?: DuplicateVerdictDetails;
  /** The user chose to add the file despite these documents. It goes with every send of the row. */
  acquittement?: DuplicateAcknowledgement;
};

export const NO_MOTIF = { motif: undefined, motif_ref: undefined, motif_error: undefined };

export function motif_of(key: TextKey) {
  return { ...NO_MOTIF, motif: translate(key), motif_ref: describe_message(key) };
}

/** The row's reason in the current language. */
export const row_reason = ({ motif, motif_ref }: ImportRow) =>
  motif_ref ? format_message(motif_ref, get_locale()) : motif;

export const is_retryable_failure = ({ etat, motif_error }: ImportRow) =>
  etat === 'echec' && (!motif_error || is_retryable(motif_error));

/** Whether the user has entered anything for the file. */
export function has_entries(row: ImportRow): boolean {
  const { titre, document_date, categories_primary, tags, relations } = row;
  const is_renamed = titre.trim() !== build_import_row(row.source).titre.trim();
  return is_renamed || document_date !== '' || [categories_primary, tags, relations].some(({ length }) => length > 0);
}

let keys_made = 0;

function new_lot_item_key(): string {
  keys_made += 1;
  return `lot-${Date.now().toString(36)}-${keys_made}`;
}

export function build_import_row(source: ImportSource, alone = false): ImportRow {
  const [nom, taille] = [source_name(source), source_size(source)];
  const check = validate_import_file(nom, taille, source_media_type(source), alone);
  const row = { cle: new_lot_item_key(), nom, taille, source };
  const blank = { document_date: '', categories_primary: [], tags: [], relations: [] };
  return check.ok
    ? { ...row, ...blank, etat: 'en_attente', nature: check.nature, titre: check.titre }
    : { ...row, ...blank, etat: 'refuse', nature: null, titre: nom, motif: check.motif, motif_ref: check.motif_ref };
}

/** Leaves out, and counts, the sources that are listed already and those beyond the cap of a batch. */
export function build_import_rows(sources: readonly ImportSource[], already = 0, known_keys: Iterable<string> = []) {
  const known = new Set(known_keys);
  const built = { items: [] as ImportRow[], au_dela_du_plafond: 0, doublons_ignores: 0, first_left: '' };
  for (const source of sources) {
    if (known.has(source_key(source))) built.doublons_ignores += 1;
    else if (already + built.items.length >= LOT_MAX_ITEMS) {
      built.au_dela_du_plafond += 1;
      built.first_left ||= source_name(source);
    } else built.items.push(build_import_row(source));
    known.add(source_key(source));
  }
  return built;
}

/** Undefined in a browser. */
const bridge_long_name_reader = () => globalThis.window?.importFichiers?.nomLong;

/** Checks a refused file again under its long name, when the desktop knows one. */
async function with_long_name(row: ImportRow): Promise<ImportRow> {
  if (row.etat !== 'refuse' || row.source.kind !== 'file') return row;
  const nom = await resolve_long_name(row.source.file, bridge_long_name_reader());
  return nom === row.source.file.name ? row : { ...build_import_row({ ...row.source, nom }), cle: row.cle };
}

export function refused_decision(detail_message: MessageDescriptor): RowDecision {
  const detail = format_message(detail_message, get_locale());
  return { state: 'refused', reason_code: 'source_refused', detail_message, detail };
}

function prepared_row(row: ImportRow): PreparedSourceRow {
  const { source, nom, titre, document_date, categories_primary, tags, relations, motif_ref } = row;
  return {
    source,
    label: nom,
    values: { title: titre, document_date, categories_primary, tags, relations },
    decision: motif_ref ? refused_decision(motif_ref) : { state: 'ready' },
  };
}

const join_notices = (...notices: (string | false | undefined)[]) => notices.filter(Boolean).join(' · ') || undefined;

/** The rows that the import dialog shows for newly chosen sources. */
export async function prepare_import_rows(
  inputs: readonly ProcessFileSource[],
  listed: readonly ProcessFileSource[],
  overflow_key: TextKey = 'core.file_input.overflow',
): Promise<PreparedSources> {
  const known_keys = listed.map((source) => source_key(as_import_source(source)));
  // Disks list a folder in any order: the files left for the next batch must be the last ones.
  const sources = inputs.map(as_import_source).sort((a, b) => compare_french(source_path(a), source_path(b)));
  const built = build_import_rows(sources, listed.length, known_keys);
  const { au_dela_du_plafond: over_cap, doublons_ignores: repeated, first_left: name } = built;
  return {
    rows: (await Promise.all(built.items.map(with_long_name))).map(prepared_row),
    notice: join_notices(
      over_cap > 0 && translate(overflow_key, { count: over_cap, max: LOT_MAX_ITEMS }),
      repeated > 0 && translate('documentation.ingest_wizard.duplicates_skipped', { count: repeated }),
      over_cap > 0 && translate('documentation.ingest_wizard.first_left', { name }),
    ),
  };
}

/** Asks the desktop for a folder and prepares a row for each of its files. */
export async function import_folder_rows(
  bridge: Pick<ImportFichiers, 'choisir'>,
  listed: readonly ProcessFileSource[],
): Promise<PreparedSources> {
  const { annule, entrees, plafond_atteint } = await bridge.choisir('dossier');
  if (annule) return { rows: [] };
  if (entrees.length === 0) return { rows: [], notice: translate('documentation.ingest_wizard.folder_empty') };
  const sources = entrees.map(({ chemin, nom, taille }) => ({ kind: 'chemin', chemin, nom, taille }) as const);
  const { rows, notice } = await prepare_import_rows(sources, listed);
  return { rows, notice: join_notices(notice, plafond_atteint && translate('documentation.ingest_wizard.folder_cap')) };
}

export function cancelled_row(row: ImportRow): ImportRow {
  const reason = motif_of('documentation.lot_import_table.batch_cancelled_reason');
  return { ...row, ...reason, etat: 'lot_annule', doublon: undefined };
}

/** Cancels the row of `key` and every row that has not been settled. */
export function cancel_lot_items(rows: readonly ImportRow[], key?: string): ImportRow[] {
  return rows.map((row) => (row.cle === key || CANCELLABLE_STATES.includes(row.etat) ? cancelled_row(row) : row));
}

/** The batch is not empty, and each of its rows has a document. */
export function lot_fully_created(rows: readonly { document_id?: string | null }[] | null | undefined): boolean {
  return Boolean(rows?.length && rows.every(({ document_id }) => document_id));
}
