const LATE_MS = 5000;

/**
 * Calls `pass_limit` after this time, unless the returned function is called before. A process that was frozen meanwhile,
 * as on a machine that slept, begins anew: the answer may be there, and wait to be read.
 */
export function limit_time(ms: number, pass_limit: () => void): () => void {
  let timer: NodeJS.Timeout;
  function begin() {
    const due = performance.now() + ms;
    timer = setTimeout(() => (performance.now() > due + LATE_MS ? begin() : pass_limit()), ms);
  }
  begin();
  return () => clearTimeout(timer);
}
