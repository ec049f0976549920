import { provider_models } from '#renderer/manifest/registries/ai-models.ts';
import { row_provider, type UsedModelRow } from './used-model-rows.ts';

/** Nothing to do; wait for the model to be typed; write at once; write after the re-vectorisation is confirmed. */
export type ModelChoiceDecision =
  | { kind: 'rien' }
  | { kind: 'attente'; provider: string }
  | { kind: 'ecrire' | 'confirmer'; provider: string; model: string };

const NOTHING = { kind: 'rien' } as const;

/** What an edit of a row's provider or model leads to. */
export function model_choice_decision(row: UsedModelRow, key: string, entered: unknown): ModelChoiceDecision {
  const value = typeof entered === 'string' ? entered.trim() : '';
  if (value === '' || (key !== 'fournisseur' && key !== 'modele')) return NOTHING;
  if (value === row[key] && !row.fournisseur_en_attente) return NOTHING;

  if (key === 'fournisseur') {
    const [first] = provider_models(value, row.usage);
    return first ? write_or_confirm(row, value, first.id) : { kind: 'attente', provider: value };
  }
  const provider = row_provider(row);
  return provider ? write_or_confirm(row, provider, value) : NOTHING;
}

/** Only a library that is known to be empty has nothing to lose. */
function write_or_confirm(row: UsedModelRow, provider: string, model: string): ModelChoiceDecision {
  return { kind: row.est_vectorisation && row.fonds_passages !== 0 ? 'confirmer' : 'ecrire', provider, model };
}
