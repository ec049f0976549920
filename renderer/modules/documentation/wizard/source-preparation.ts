import type { ProcessFileSource } from '#renderer/core/processes/types.ts';
import { describe_message, type MessageDescriptor, type TextKey, translate } from '#renderer/i18n/translate.ts';
import { route_of_file } from '#renderer/manifest/registries/source-routes.ts';
import type { PreparedSourceRow, PreparedSources } from '#renderer/modules/processes/dialog/dialog-props.ts';
import { type ImportNature, max_bytes_of, megabytes, route_nature } from '../import/file-checks.ts';
import { build_import_row, type ImportRow, prepare_import_rows, refused_decision } from '../import/import-rows.ts';
import {
  as_import_source,
  type ImportSource,
  read_failure_motif,
  SOURCE_READERS,
  source_media_type,
  source_name,
  source_size,
} from '../import/import-sources.ts';
import { file_date_value } from './file-date.ts';

/** HTML has no text of its own that states its limit, and keeps the general one. */
const TOO_LARGE_KEYS: Partial<Record<ImportNature, TextKey>> = {
  texte: 'documentation.ingest_wizard.text_too_large',
  pdf: 'documentation.ingest_wizard.pdf_too_large',
  docx: 'documentation.ingest_wizard.docx_too_large',
};
const EMPTY_KEYS: Record<ImportNature, TextKey> = {
  texte: 'documentation.ingest_wizard.text_empty',
  pdf: 'documentation.ingest_wizard.pdf_empty',
  docx: 'documentation.ingest_wizard.docx_empty',
  html: 'documentation.ingest_wizard.html_empty',
};
const FILE_TYPES: Record<ImportNature, string> = { texte: 'text', pdf: 'pdf', docx: 'word', html: 'html' };

const route_of = (source: ImportSource) => route_of_file(source_name(source), source_media_type(source));
const refuse = (row: PreparedSourceRow, reason: MessageDescriptor) => ({ ...row, decision: refused_decision(reason) });

function nature_of(source: ImportSource): ImportNature | null {
  const route = route_of(source);
  return route?.status === 'routed' ? route_nature(route) : null;
}

function file_type_value(source: ImportSource): string | null {
  const nature = nature_of(source);
  if (nature === 'texte' && /\.(md|markdown)$/i.test(source_name(source))) return 'markdown';
  return nature && FILE_TYPES[nature];
}

/** Fills the read-only fields that describe each file. The duplicate check fills the verdict later. */
export function with_file_facts({ rows, notice }: PreparedSources): PreparedSources {
  const described = rows.map((row) => {
    const source = as_import_source(row.source);
    const facts = {
      file_date: file_date_value(source),
      file_type: file_type_value(source),
      file_size: source_size(source),
      duplicate_verdict: null,
    };
    return { ...row, values: { ...row.values, ...facts } };
  });
  return { rows: described, notice };
}

/** The rows for files dropped into the wizard. Only a file dropped alone is read ahead. */
export async function prepare_import(
  added: readonly ProcessFileSource[],
  listed: readonly ProcessFileSource[],
): Promise<PreparedSources> {
  const prepared = with_file_facts(await prepare_import_rows(added, listed, 'documentation.ingest_wizard.over_cap'));
  if (added.length > 1 || listed.length > 0) return prepared;
  return { ...prepared, rows: await Promise.all(prepared.rows.map(check_lone_file)) };
}

/** A new version is one text file. */
export async function prepare_version(added: readonly ProcessFileSource[]): Promise<PreparedSources> {
  const { rows } = await prepare_import_rows(added.slice(0, 1), []);
  const check = (row: PreparedSourceRow) =>
    nature_of(as_import_source(row.source)) === 'texte'
      ? check_lone_file(row)
      : refuse(row, describe_message('documentation.ingest_wizard.version_file_unavailable'));
  return { rows: await Promise.all(rows.map(check)) };
}

async function check_lone_file(prepared: PreparedSourceRow): Promise<PreparedSourceRow> {
  const checked = build_import_row(as_import_source(prepared.source), true);
  const { source, nature, titre, nom } = checked;
  if (!nature) return refuse(prepared, lone_refusal(checked));

  const row: PreparedSourceRow = {
    ...prepared,
    values: { ...prepared.values, title: titre },
    decision: { state: 'ready' },
  };
  try {
    const content = await SOURCE_READERS[nature === 'texte' ? 'texte' : 'base64'](source);
    if (!/\S/.test(content)) return refuse(row, describe_message(EMPTY_KEYS[nature]));
    if (nature === 'texte') return { ...row, preview_text: content };
    return {
      ...row,
      label: translate('documentation.ingest_wizard.file_badge', { title: nom, format: nature.toUpperCase() }),
    };
  } catch (failure) {
    return refuse(row, read_failure_motif(failure).motif_ref);
  }
}

function lone_refusal({ source, taille, motif_ref }: ImportRow): MessageDescriptor {
  const nature = nature_of(source);
  const too_large = nature && taille > max_bytes_of(nature) ? TOO_LARGE_KEYS[nature] : undefined;
  if (too_large) return describe_message(too_large, { size: megabytes(taille) });
  return route_of(source) && motif_ref ? motif_ref : describe_message('documentation.ingest_wizard.unsupported_format');
}
