/** A disabled control is dimmed; one that only shows on hover stays hidden until then. */
export const DISABLED_CLASSES = 'disabled:cursor-not-allowed disabled:opacity-[calc(var(--reveal,1)*0.6)]';
