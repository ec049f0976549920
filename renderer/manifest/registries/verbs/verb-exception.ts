/*
 * Defines the schema for one registered exception and layers two cross-field rules on its field
 * checks, so a parse reports every broken rule as an issue of its own.
 */
import { z } from 'zod';
import { closed, with_rules } from '#contract/kit/object-modes.ts';
import { text } from '#contract/kit/text-limits.ts';
import { DATE } from '#contract/kit/text-patterns.ts';
import { VERB_FACADES, VERB_NAME } from './verb-entry.ts';

/** An exception to a rule of the verb registry, for one facade of one verb. */
export const VerbException = with_rules(
  closed(() => ({
    verbe: VERB_NAME,
    facade: z.enum(VERB_FACADES),
    motif: text({ min: 20 }),
    regle: text({ min: 2 }),
    /** Who is responsible for the exception. */
    porteur: text({ min: 2 }).nullable(),
    permanent: z.boolean(),
    date: DATE,
    echeance: DATE.optional(),
    symbole_ui: text({ min: 1 }).optional(),
    input_mode: text({ pattern: /^[a-z][a-z0-9_]*$/ }).optional(),
  })),
  [
    {
      // A permanent exception may leave the owner null; a temporary one may not.
      holds: ({ permanent, porteur }) => permanent || porteur !== null,
      message:
        "Une exception TEMPORAIRE doit nommer son porteur — sinon c'est une exception permanente qui n'ose pas le dire.",
    },
    {
      // The owner named in the message is not tested here: a mode exception has to be temporary,
      // and the rule above already demands an owner for those.
      holds: ({ input_mode, facade, symbole_ui, permanent, echeance }) =>
        input_mode === undefined ||
        (facade === 'ui' && symbole_ui !== undefined && !permanent && echeance !== undefined),
      message: 'Une exception de mode exige une façade UI nommée, un porteur et une échéance temporaire.',
    },
  ],
);
export type VerbException = z.infer<typeof VerbException>;
