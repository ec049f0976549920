// biome-ignore-all lint/correctness/noComponentHookFactories: like `lazy`, this is called at module level.
import { type ComponentType, lazy, useEffect, useState } from 'react';
import { LazyLoadFailure } from './lazy-boundary.tsx';
import { load_again } from './load-again.ts';

/**
 * A component whose module is fetched at its first render. Use it in place of React's `lazy`, which keeps a failed
 * fetch for ever and takes everything inside the nearest error boundary down with it. Here only the component gives way
 * to a message, so that what was typed around it stays; the next mount fetches again.
 *
 * `const Chart = lazy_component(async () => (await import('./chart.tsx')).Chart);`
 */
export function lazy_component<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let next_attempt = new_attempt(load);

  function new_attempt(fetch_module: typeof load): ComponentType<Props> {
    return lazy(async () => ({ default: await fetch_module().catch(failure) }));
  }

  function failure(error: unknown): ComponentType<Props> {
    console.error('[chargement]', error);
    return function LoadFailure(props) {
      const [is_over, set_is_over] = useState(false);
      // In an effect, because React repeats a first render that waits: it would fetch in a loop.
      useEffect(() => {
        next_attempt = new_attempt(load);
      }, []);

      function reload() {
        next_attempt = new_attempt(() => load_again(load));
        set_is_over(true);
      }
      return is_over ? <LazyComponent {...props} /> : <LazyLoadFailure reload={reload} />;
    };
  }

  function LazyComponent(props: Props) {
    const [Attempt] = useState(() => next_attempt);
    return <Attempt {...props} />;
  }
  return LazyComponent;
}
