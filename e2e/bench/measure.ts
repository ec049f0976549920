export type Subject = { name: string; unit: 'ms' | 'MB' | 'kB' | '/s'; measure: () => Promise<number> | number };

/** Milliseconds that a piece of work takes. */
export async function time_of(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The middle of several runs, which one slow moment of the machine doesn't move. */
export async function median_time(runs: number, work: () => unknown): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < runs; run += 1) times.push(await time_of(work));
  return times.sort((a, b) => a - b)[Math.floor(runs / 2)] ?? 0;
}
