import { with_ordinal_first } from '#contract/kit/full-dates.ts';
import { working_day } from '../days.ts';

/**
 * A document of the demonstration firm. Its text has one block a line: "# " and "## " begin headings, anything else is a
 * paragraph. It is deposited as a file of that format, or as a typed text.
 */
export type Piece = { title: string; format: 'text' | 'md' | 'pdf' | 'docx' | 'html'; text: string };

/** The working day so many days from today, as "14 mars 2026". */
export const on = (offset: number) =>
  with_ordinal_first(new Date(`${working_day(offset)}T12:00`).toLocaleDateString('fr-FR', { dateStyle: 'long' }));

export const euros = (amount: number) => `${amount.toLocaleString('fr-FR').replace(/\s/g, ' ')} €`;

export const piece = (title: string, format: Piece['format'], text: string): Piece => ({ title, format, text });
