/*
 * Times the first rows and the scrolling of each scene at two sizes, in one browser page that all
 * measures share. The page offers a global function, and a measure only calls it with a scene, a
 * step and a number of rows. Five scenes and two steps make ten subjects.
 */
import type { Bench } from './bench.ts';
import type { Subject } from './measure.ts';

/** The scenes of `pages/templates.tsx`. */
const SCENES = ['board', 'gallery', 'grouped gallery', 'timeline', 'stacked timeline'];
const STEPS = { open: 'first rows on screen', scroll: 'scrolling, work of the 95th percentile frame' };

/** Each template with 10,000 rows against itself with 1,000: the time should hardly depend on their number. */
export async function subjects(bench: Bench): Promise<Subject[]> {
  const address = await bench.serve_page('templates.tsx');
  const page = await bench.new_page();
  await page.goto(address);
  // The function is set by the page's own script, so no measure may run before it exists.
  await page.waitForFunction('globalThis.run_scene !== undefined');

  const side = (scene: string, step: string, count: number) => ({
    name: `${count.toLocaleString('en')} rows`,
    // The text is evaluated in the page, and the number it yields is the figure.
    measure: () => page.evaluate<number>(`run_scene('${scene}', '${step}', ${count})`),
  });

  return SCENES.flatMap((scene) =>
    Object.entries(STEPS).map(
      ([step, name]): Subject => ({
        name: `${scene}: ${name}`,
        unit: 'ms',
        runs: 3,
        sides: [side(scene, step, 10_000), side(scene, step, 1000)],
      }),
    ),
  );
}
