import { process_declaration } from '#renderer/core/processes/process-labels.ts';
import type { TextKey } from '#renderer/i18n/translate.ts';

export type RunModel = { provider: string | null; model: string | null };

export function provider_model_text({ provider, model }: RunModel): string {
  return [provider, model].filter(Boolean).join(' · ');
}

/** What to say of a process that calls no model itself. Undefined when it does, or is not in the registry. */
export function modelless_texts(process_code: string): TextKey[] | undefined {
  const process = process_declaration(process_code);
  if (!process || process.modeles_requis.length > 0) return undefined;
  return process.kind === 'orchestrateur' ? [] : ['core.record_processes.no_ai'];
}
