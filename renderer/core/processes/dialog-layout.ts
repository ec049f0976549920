export const ASSISTANT_DIALOG_SIZE_CLASSES =
  'flex h-[round(90vh,1px)] max-h-[round(90vh,1px)] w-[round(var(--dialog-large-w),1px)] max-w-[round(var(--dialog-large-w),1px)] flex-col';

/** The two inspector tabs that the assistant shows together. */
export const ASSISTANT_INSPECTOR_SPLIT = ['meta', 'preview'] as const;

/** An action on the selected rows of a dialog, before anything is written. */
export type DraftVerb<Item> = { id: string; label: string; run: (rows: readonly Item[]) => void };

export function build_draft_verbs<Item>(verbs: readonly DraftVerb<Item>[]): DraftVerb<Item>[] {
  if (new Set(verbs.map(({ id }) => id)).size < verbs.length) throw new Error('Verbe de brouillon déclaré deux fois');
  return verbs.map((verb) => ({ id: verb.id, label: verb.label, run: (rows) => verb.run(rows) }));
}
