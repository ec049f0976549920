import { z } from 'zod';
import journal from './release-journal.json' with { type: 'json' };

const NOTE_MAX_LENGTH = 280;
const NOTES_MAX = 10;

const Note = z
  .string()
  .trim()
  .min(1)
  .max(NOTE_MAX_LENGTH)
  .refine((note) => !/<[/!?a-z]/i.test(note), 'une note ne porte aucune balise')
  .refine(
    (note) => [...note].every((character) => character >= ' ' && character !== '\u007f'),
    'une note tient sur une ligne, sans caractère de contrôle',
  );

const VersionEntry = z.strictObject({
  version: z.string().regex(/^\d{1,4}\.\d{1,4}\.\d{1,6}$/),
  date: z.string().regex(/^\d{4}-\d{2}-\d{2}$/),
  notes: z.array(Note).min(1).max(NOTES_MAX),
});
export type VersionEntry = z.infer<typeof VersionEntry>;

const ReleaseJournal = z
  .array(VersionEntry)
  .min(1)
  .refine(
    (entries) =>
      entries.slice(1).every(({ version }, index) => compare_versions(entries[index]?.version ?? '', version) > 0),
    'versions uniques, de la plus récente à la plus ancienne',
  );

/** The notes of every version, newest first, not yet validated. A release adds its entry to the JSON file. */
export const RELEASE_JOURNAL: unknown = journal;

/** Returns the journal with its notes trimmed, or null when any entry is invalid. */
export function parse_release_journal(value: unknown): VersionEntry[] | null {
  return ReleaseJournal.safeParse(value).data ?? null;
}

/** Positive when `a` is newer. The comparison is numeric: 0.10.0 is newer than 0.9.9. */
export function compare_versions(a: string, b: string): number {
  const component = (version: string, index: number) => Number(version.split('.')[index] ?? 0);
  return (
    [0, 1, 2].map((index) => component(a, index) - component(b, index)).find((difference) => difference !== 0) ?? 0
  );
}
