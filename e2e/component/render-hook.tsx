import type { ReactNode } from 'react';
import { type RenderScreenOptions, render_screen } from './render-screen.tsx';

/** Runs a hook inside the signed-in application. `now()` gives its latest result, and `draw` may show a part of it. */
export async function render_hook<Result>(
  useHook: () => Result,
  { draw, ...options }: RenderScreenOptions & { draw?: (result: Result) => ReactNode } = {},
) {
  const results: Result[] = [];
  const show = (result: Result) => {
    results[0] = result;
    return draw?.(result) ?? null;
  };
  const screen = await render_screen(<Probe useHook={useHook} show={show} />, options);
  function now(): Result {
    const [latest] = results;
    if (latest === undefined) throw new Error('The hook has not run yet.');
    return latest;
  }
  return { ...screen, now };
}

function Probe<Result>({ useHook, show }: { useHook: () => Result; show: (result: Result) => ReactNode }) {
  return show(useHook());
}
