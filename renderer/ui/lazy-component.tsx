// biome-ignore-all lint/correctness/noComponentHookFactories: like `lazy`, this is called at module level.
import { type ComponentType, lazy, useLayoutEffect } from 'react';

/**
 * A component whose module is fetched at its first render. Use it in place of React's `lazy`, which keeps a failed
 * fetch for ever: here the failure goes to the nearest error boundary, and the next render fetches again.
 *
 * `const Chart = lazy_component(async () => (await import('./chart.tsx')).Chart);`
 */
export function lazy_component<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let Attempt = new_attempt();

  function new_attempt(): ComponentType<Props> {
    return lazy(async () => ({ default: await load().catch(failure) }));
  }

  function failure(error: unknown): ComponentType<Props> {
    return function LoadFailure() {
      // In an effect, because React repeats a render that throws: it would fetch in a loop and never show the error.
      useLayoutEffect(() => {
        Attempt = new_attempt();
        throw error;
      });
      return null;
    };
  }

  return function LazyComponent(props) {
    return <Attempt {...props} />;
  };
}
