import type { ReactNode } from 'react';

export type EditorSurfaceProps = {
  /** The Markdown to edit, read once when the editor is created. */
  value: string;
  /** Writes the text; the surface waits for it and shows its failure. */
  onSave: (markdown: string) => Promise<void>;
  onCancel: () => void;
  /** The text is written: the host leaves the edit mode. */
  onSaved: () => void;
};

export function EditorSurface(_props: EditorSurfaceProps): ReactNode {
  throw new Error('not written yet');
}
