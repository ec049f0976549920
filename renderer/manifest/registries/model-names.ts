import type { z } from 'zod';
import { text, within_char_limit } from '#contract/kit/text-limits.ts';
import { AI_MODEL_REGISTRY } from './ai-models.ts';

const SECRET_KEY_PREFIX = 'sk-';
const BARE_TOKEN = /^[A-Za-z0-9_-]{32,}$/;

/** Control characters, and marks that change the direction of writing and so hide what a name says. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
export const CONTROL_OR_BIDI_PATTERN = /[\u0000-\u001f\u007f\u200e\u200f\u202a-\u202e\u2066-\u2069]/;

export const MODEL_TEXT_REFUSED =
  'Le modèle contient un texte interdit ou ressemble à une clé. La clé va dans le champ dédié.';

export const ModelName = text({
  trim: true,
  min: 1,
  rules: [
    {
      holds: (name) => within_char_limit(name, 200),
      message: 'model ne doit pas dépasser 200 caractères Unicode',
    },
    {
      holds: (name) => !CONTROL_OR_BIDI_PATTERN.test(name),
      message: 'model ne doit contenir ni caractère de contrôle ni marque bidi',
    },
    {
      holds: (name) => !looks_like_key(name, { bare_token: false }),
      message: `model ressemble à une clé (${SECRET_KEY_PREFIX}… / Bearer …) — la clé va dans api_key`,
    },
  ],
});
export type ModelName = z.infer<typeof ModelName>;

/** With `bare_token`, a long text that doesn't look like a name also counts as a key. */
export function looks_like_key(value: string, { bare_token = true } = {}): boolean {
  const trimmed = value.trim();
  if (trimmed.toLowerCase().startsWith(SECRET_KEY_PREFIX) || /^bearer\s/i.test(trimmed)) return true;
  return bare_token && BARE_TOKEN.test(trimmed);
}

/** A text that could be a key is stored only when it is the name of one of the provider's models. */
export function model_text_allowed(model: string, provider_id: string): boolean {
  const name = model.trim();
  if (CONTROL_OR_BIDI_PATTERN.test(name) || looks_like_key(name, { bare_token: false })) return false;
  if (!looks_like_key(name)) return true;
  return AI_MODEL_REGISTRY.some(({ id, fournisseur }) => id === name && fournisseur === provider_id);
}

export function check_model_text(
  model: string | null | undefined,
  provider_id: string,
  context: z.RefinementCtx,
): void {
  if (model == null || model_text_allowed(model, provider_id)) return;
  context.addIssue({ code: 'custom', path: ['model'], message: MODEL_TEXT_REFUSED });
}
