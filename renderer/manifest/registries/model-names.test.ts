/*
 * Pins down which model names are accepted, which are refused, and the exact French message for
 * each refusal.
 */
import { expect, test } from 'vitest';
import { ModelName, model_text_allowed } from './model-names.ts';

/**
 * Written out in full instead of being built from the prefix constant, so that any change to the
 * displayed wording fails here.
 */
const LOOKS_LIKE_KEY = 'model ressemble à une clé (sk-… / Bearer …) — la clé va dans api_key';

// Each emoji takes two UTF-16 units, so 200 of them have a `length` of 400 and pass only if the
// limit counts whole characters. 'bearer' alone passes because the key rule needs white space
// after the word.
test.each([
  ['  gemma-4 ', 'gemma-4'],
  ['deepseek/deepseek-v4.1-flash', 'deepseek/deepseek-v4.1-flash'],
  ['😀'.repeat(201), new Error('model ne doit pas dépasser 200 caractères Unicode')],
  ['gemma\u202e-4', new Error('model ne doit contenir ni caractère de contrôle ni marque bidi')],
  ['SK-abc', new Error(LOOKS_LIKE_KEY)],
  ['bearer abc', new Error(LOOKS_LIKE_KEY)],
  ['😀'.repeat(200), '😀'.repeat(200)],
  ['bearer', 'bearer'],
])('a model name is trimmed or refused with its own text, case %#', (name, expected) => {
  // `safeParse` returns the refusal instead of throwing, so one body serves both outcomes.
  const result = ModelName.safeParse(name);
  // Comparing the whole list also proves that no second rule complained.
  if (expected instanceof Error) expect(result.error?.issues.map(({ message }) => message)).toEqual([expected.message]);
  else expect(result.data).toBe(expected);
});

// 'A1b2_' seven times makes 35 characters, over the threshold of 32 for a bare token, and no
// mistral model bears that name. 'gpt 5' contains a space, so it can't be a token.
test('a bare token is no model name, a registered name is', () => {
  expect(model_text_allowed('mmarco-mMiniLMv2-L12-H384-v1', 'bge_selfhost')).toBe(true);
  expect(model_text_allowed('A1b2_'.repeat(7), 'mistral')).toBe(false);
  expect(model_text_allowed(' sk-1 ', 'openai')).toBe(false);
  expect(model_text_allowed('gpt 5', 'openai')).toBe(true);
});
