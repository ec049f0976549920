export type WindowedRead<Item> = {
  /** `from` and `to` are row offsets, both inclusive. */
  fetchWindow: (from: number, to: number) => Promise<readonly Item[]>;
  windowSize: number;
  /** The most rows that the whole read may hold. */
  ceiling: number;
  signal?: AbortSignal;
  /** Receives the rows read so far after each full window. */
  onBatch?: (rows: Item[]) => void;
  /** Names the rows in the ceiling's message. */
  label?: string;
};

/** Reads a listing window by window. It throws past the ceiling: a cut list is never returned as complete. */
export async function fetch_all_windows<Item>(read: WindowedRead<Item>): Promise<Item[]> {
  const { fetchWindow, windowSize, ceiling, signal, onBatch, label = 'lignes' } = read;
  if (!Number.isInteger(windowSize) || windowSize < 1) {
    throw new Error(`fetch_all_windows : taille de fenêtre invalide (${windowSize}) — attendu un entier ≥ 1.`);
  }
  if (!Number.isInteger(ceiling) || ceiling < windowSize) {
    throw new Error(
      `fetch_all_windows : garde-fou invalide (${ceiling}) — attendu un entier ≥ à la fenêtre (${windowSize}).`,
    );
  }

  const rows: Item[] = [];
  for (let from = 0; ; from += windowSize) {
    signal?.throwIfAborted();
    const batch = await fetchWindow(from, from + windowSize - 1);
    if (batch.length > windowSize) {
      throw new Error(
        `fetch_all_windows : fenêtre non respectée (${batch.length} lignes rendues pour une fenêtre de ${windowSize}).`,
      );
    }
    for (const row of batch) rows.push(row);
    if (rows.length > ceiling) {
      throw new Error(
        `Chargement interrompu : plus de ${ceiling} ${label} à lister. Une pagination serveur est nécessaire à cette volumétrie — signalez-le.`,
      );
    }
    signal?.throwIfAborted();
    if (batch.length < windowSize) return rows;
    try {
      onBatch?.([...rows]);
    } catch (error) {
      console.error('FETCH_ALL_WINDOWS_ONBATCH', error);
    }
  }
}
