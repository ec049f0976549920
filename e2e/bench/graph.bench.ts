/*
 * Times a graph's layout alone and its complete drawing, by calling functions of a served page,
 * each time in a new page so that no run finds the state of an earlier one.
 */
import type { Bench } from './bench.ts';
import type { Subject } from './measure.ts';

export async function subjects(bench: Bench): Promise<Subject[]> {
  const address = await bench.serve_page('graph.ts');

  async function in_new_page(step: 'draw' | 'lay_out'): Promise<number> {
    const page = await bench.new_page();
    await page.goto(address);
    // The page's script defines these functions as globals, perhaps after the load event; calling
    // one earlier would fail.
    await page.waitForFunction(`globalThis.${step} !== undefined`);
    const time = await page.evaluate<number>(`${step}()`);
    await page.close();
    return time;
  }

  return [
    {
      name: 'graph of 200 nodes and 360 links',
      unit: 'ms',
      sides: [
        { name: 'laid out, drawn and fitted', measure: () => in_new_page('draw') },
        { name: 'the layout alone', measure: () => in_new_page('lay_out') },
      ],
    },
  ];
}
