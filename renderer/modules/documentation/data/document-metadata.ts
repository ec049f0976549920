/*
 * Reads display texts out of a document's loosely typed metadata and out of its file name. The
 * metadata readers accept unknown input and give null or undefined when a value is missing or of
 * the wrong type, so callers need no checks of their own. Labels for the AI provider and the stage
 * versions also pass through a cleaning step that removes control and direction marks and limits
 * the length.
 */
import { failure_reason_key } from '#renderer/core/processes/process-labels.ts';
import { is_record, own_entry } from '#renderer/core/views/model/unknown-values.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';
import { PIPELINE_STAGES, PROCESS_REGISTRY } from '#renderer/manifest/registries/processes.ts';

/** In characters. */
export const AI_TEXT_LIMITS = { provider: 64, model: 200, version: 32 } as const;

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the characters to remove
const CONTROL_AND_DIRECTION_MARKS = /[\u0000-\u001f\u007f\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

export function clean_label_text(value: unknown, maximum: number): string | null {
  if (typeof value !== 'string') return null;
  // The marks go first, so that spaces they were hiding at the ends get trimmed, and the cut comes
  // last, so that outer spaces do not use up the limit. A text with nothing left gives null.
  return value.replace(CONTROL_AND_DIRECTION_MARKS, '').trim().slice(0, maximum) || null;
}

/** Undefined unless `metadata` is an object. */
export function metadata_value(metadata: unknown, key: string): unknown {
  return is_record(metadata) ? metadata[key] : undefined;
}

export function metadata_text(metadata: unknown, key: string): string | null {
  const value = metadata_value(metadata, key);
  return typeof value === 'string' ? value.trim() || null : null;
}

/** Why the latest upload or processing of a failed document failed. */
export function document_failure_key({ status, metadata }: { status: string; metadata: unknown }): TextKey | undefined {
  // The code counts only while the status is `failed`; on a document in another status it is
  // ignored.
  const code = status === 'failed' ? metadata_text(metadata, 'pipeline_interruption_code') : null;
  return code === null ? undefined : failure_reason_key(code);
}

export function metadata_provider(metadata: unknown): string | null {
  return metadata_text(metadata, 'provider');
}

/** Null when the provider's place holds a version of the vectors instead. */
export function ai_provider_label(metadata: unknown): string | null {
  const read = (key: string) => clean_label_text(metadata_value(metadata, key), AI_TEXT_LIMITS.provider);
  const provider = read('provider');
  // `lexical-v2` is rejected by its version suffix, and `bge` when `embeddings_version` is also
  // `bge`. Both sides of the comparison are cleaned and cut alike.
  return provider === null || provider === read('embeddings_version') || /-v\d+$/.test(provider) ? null : provider;
}

export function pipeline_version(metadata: unknown): string | null {
  return metadata_text(metadata_value(metadata, 'pipeline'), 'version');
}

export function stage_versions_label(metadata: unknown): string | null {
  const stages = metadata_value(metadata_value(metadata, 'pipeline'), 'stages');
  return is_record(stages) ? stage_versions_text(stages) : null;
}

/**
 * The label falls back to the stage's id when the registry has no short name for it.
 */
const LISTED_STAGES = PIPELINE_STAGES.filter((stage) => stage !== 'semantic').map((stage) => ({
  stage,
  label: PROCESS_REGISTRY.find(({ id }) => id === stage)?.libelle_court ?? stage,
}));

/** Such as "préparation v1.0.0 · graphe v3". */
export function stage_versions_text(versions: Readonly<Record<string, unknown>>): string | null {
  // The order is that of the pipeline, whatever the order of keys in `versions`. Stages without a
  // usable version are left out, and keys that are not listed stages are not shown.
  const parts = LISTED_STAGES.flatMap(({ stage, label }) => {
    const version = clean_label_text(versions[stage], AI_TEXT_LIMITS.version);
    return version === null ? [] : [`${label} v${version}`];
  });
  return parts.join(' · ') || null;
}

/** Any other extension is shown in capitals. */
const FORMAT_LABELS = { md: 'Markdown', markdown: 'Markdown', htm: 'HTML', txt: 'Texte brut' };
const TEXT_EXTENSIONS = ['md', 'markdown', 'txt'];

export function file_format_label(name: string | null | undefined): string | null {
  const extension = extension_of(name);
  // `own_entry` matters here: a file named `a.constructor` must give `CONSTRUCTOR`, not a property
  // inherited by the label object.
  return extension === undefined ? null : (own_entry(FORMAT_LABELS, extension) ?? extension.toUpperCase());
}

/**
 * A name without an extension gives false, so false does not prove that the file is text.
 */
export function is_non_text_file(name: string | null | undefined): boolean {
  const extension = extension_of(name);
  return extension !== undefined && !TEXT_EXTENSIONS.includes(extension);
}

function extension_of(name: string | null | undefined): string | undefined {
  // The extension must reach the end of the name or a `?` or `#`. `pièces/Bail.PDF?v=2` gives
  // `pdf`, while `v1.2/sans extension` gives undefined because a slash follows the 2.
  return /\.([a-z0-9]+)(?:[?#].*)?$/is.exec(name ?? '')?.[1]?.toLowerCase();
}
