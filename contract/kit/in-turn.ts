/** Lets at most `at_once` works with the same key go on at the same time; the others wait, in order. */
export function limit_each(at_once: number) {
  const lines = new Map<string, { running: number; waiting: (() => void)[] }>();

  return async function in_turn<T>(key: string, work: () => Promise<T>): Promise<T> {
    const line = lines.get(key) ?? { running: 0, waiting: [] };
    lines.set(key, line);
    if (line.running < at_once) line.running += 1;
    else await new Promise<void>((begin) => line.waiting.push(begin));
    try {
      return await work();
    } finally {
      const next = line.waiting.shift();
      if (next) next();
      else line.running -= 1;
      if (line.running === 0) lines.delete(key);
    }
  };
}
