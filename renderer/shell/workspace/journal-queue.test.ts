/*
 * Runs the journal against a fake server that can be switched off and that parses each accepted
 * event with the contract's schema. The tests pass successive tab states to `show`, partly without
 * waiting, then compare the writes as one string. Awaiting the last `show` is enough, because its
 * promise settles after the writes queued before it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ConsultationEvent } from '#contract/workspace/journal-and-menu.ts';
import { type JournalState, open_journal } from './journal-queue.ts';

afterEach(() => vi.restoreAllMocks());

/** A journal whose writes are listed as "+target" and "-target", with "!" when automatic. */
function sample_journal() {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const server = { is_down: false, attempts: 0, events: [] as ConsultationEvent[] };
  const journal = open_journal(async (event) => {
    server.attempts += 1;
    // Makes each write end in a later task, so that calls made without waiting really overlap.
    await new Promise((resolve) => setTimeout(resolve));
    if (server.is_down) throw new Error('down');
    server.events.push(ConsultationEvent.parse(event));
  });
  const show = (...tabs: (string | JournalState['tabs'][number])[]) =>
    journal({
      tabs: tabs.map((tab) => (typeof tab === 'string' ? { id: tab, title: tab } : tab)),
      module_of: (target) => (target.startsWith('nouvel') ? undefined : 'annuaire'),
      on_written: () => {},
    });
  const written = () =>
    server.events
      .map(
        ({ action, cible, automatique }) => `${action.endsWith('sortie') ? '-' : '+'}${cible}${automatique ? '!' : ''}`,
      )
      .join(' ');
  return { server, show, written };
}

test('changes are written in their order, once for each target, and only the first tabs are automatic', async () => {
  const { show, written } = sample_journal();
  void show();
  void show('a');
  // `b` and its copy share one target and give a single `+b`; the target of 513 characters is over
  // the limit of 512 and is left out.
  void show('a', 'b', { id: 'copy', key: 'b', title: 'B' }, 'x'.repeat(513));
  void show('b');
  void show('a', 'b');
  // The key moves the first tab to target `c`, hence `-a +c`; the new title of `b` writes nothing.
  await show({ id: 'a', key: 'c', title: 'C' }, { id: 'b', title: 'Renamed' });
  expect(written()).toBe('+a! +b -a +a -a +c');
});

test('after a blank tab nothing is automatic, and any title fits the contract', async () => {
  const { server, show, written } = sample_journal();
  void show('nouvel-onglet-1');
  // In the last title, `x` and 99 folders take 199 units; the 200th would be half a folder and is
  // dropped.
  await show({ id: 'a', title: '  ' }, { id: 'b', title: 'x'.repeat(250) }, { id: 'c', title: `x${'📁'.repeat(150)}` });
  expect(written()).toBe('+a +b +c');
  expect(server.events.map(({ titre }) => titre)).toEqual(['Sans titre', 'x'.repeat(200), `x${'📁'.repeat(99)}`]);
});

test('an opening is tried three times, and no exit is logged if it failed; a failed exit is tried again', async () => {
  const { server, show, written } = sample_journal();
  server.is_down = true;
  for (let change = 0; change < 5; change += 1) await show('a');
  expect(server.attempts).toBe(3);

  server.is_down = false;
  // Closing the tab clears its failure count, so `a` may be tried again.
  await show();
  await show('a');
  server.is_down = true;
  // This exit fails, so `a` still counts as open and its exit goes out with the next change,
  // before `+b`.
  await show();
  server.is_down = false;
  await show('b');
  expect(written()).toBe('+a -a +b');
});
