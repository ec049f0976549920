/** A disabled control is dimmed; one that only shows on hover stays hidden until then. */
export const DISABLED_CLASSES =
  'disabled:cursor-not-allowed disabled:opacity-[calc(var(--reveal,1)*0.6)] aria-disabled:cursor-not-allowed aria-disabled:opacity-[calc(var(--reveal,1)*0.6)]';
