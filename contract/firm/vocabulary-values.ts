import { z } from 'zod';
import { define_call } from '#contract/kit/call.ts';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text, trimmed_text } from '#contract/kit/text-limits.ts';
import { RELATION_TYPE_CODE_PATTERN, RESOURCE_CODE } from '#contract/kit/text-patterns.ts';

const VALUE_CODE = text({ max: 60, pattern: RELATION_TYPE_CODE_PATTERN });
export const VALUE_LABEL_MAX = 200;
export const VALUE_DESCRIPTION_MAX = 1000;
const VALUE_LABEL = trimmed_text(1, VALUE_LABEL_MAX);
const VALUE_DESCRIPTION = text({ max: VALUE_DESCRIPTION_MAX });

/** Adds a value of the firm's own to a value list. The back end gives it its code. */
export const VocabularyAddValueRequest = closed(() => ({
  /** The manifest's table that shows the list. */
  table_id: RESOURCE_CODE,
  label: VALUE_LABEL,
  description: VALUE_DESCRIPTION.optional(),
}));
export type VocabularyAddValueRequest = z.infer<typeof VocabularyAddValueRequest>;

/** Writes only the given fields; a null description clears it. */
export const VocabularyUpdateValueRequest = with_rules(
  closed(() => ({
    table_id: RESOURCE_CODE,
    code: VALUE_CODE,
    label: VALUE_LABEL.optional(),
    description: VALUE_DESCRIPTION.nullish(),
    /** Offered for new entries. */
    actif: z.boolean().optional(),
  })),
  [
    {
      holds: ({ label, description, actif }) => [label, description, actif].some((change) => change !== undefined),
      message: 'Au moins un champ doit être modifié.',
    },
  ],
);
export type VocabularyUpdateValueRequest = z.infer<typeof VocabularyUpdateValueRequest>;

export const VocabularyValueResponse = closed(() => ({
  code: VALUE_CODE,
  label: text({ min: 1, max: 200 }),
  actif: z.boolean(),
}));
export type VocabularyValueResponse = z.infer<typeof VocabularyValueResponse>;

export const VOCABULARY_ADD_VALUE_CALL = define_call({
  path: 'entites/vocabulaire-ajouter-valeur',
  request: VocabularyAddValueRequest,
  response: VocabularyValueResponse,
  creates: true,
});

export const VOCABULARY_UPDATE_VALUE_CALL = define_call({
  path: 'entites/vocabulaire-modifier-valeur',
  request: VocabularyUpdateValueRequest,
  response: VocabularyValueResponse,
  replaces: true,
});
