/*
 * Publishes the real bridge on a platform made of plain functions and checks what a page would
 * see. `open_bridge` collects the published objects, `tell` plays a message from the main process,
 * and `request` records each request and gives the outcome that the test chose. A new bridge is
 * opened for each scenario, so no remembered value carries over.
 */
import { expect, test, vi } from 'vitest';
import { type BridgePlatform, publish_bridge } from './bridge.ts';
import type { BridgeObjects } from './protocol/objects.ts';
import type { RequestOutcome } from './protocol/outcome.ts';

/** A bridge whose main process is played by the test. */
function open_bridge(answer: (channel: string) => RequestOutcome = () => ({ ok: true, reply: null })) {
  // One listener per channel is enough here: `publish_bridge` listens once to each update channel,
  // and the tests send on no others.
  const listeners = new Map<string, (...values: unknown[]) => void>();
  const page: Partial<BridgeObjects> = {};
  const request = vi.fn(async (channel: string) => answer(channel));
  const platform: BridgePlatform = {
    send: () => {},
    request,
    listen: (channel, listener) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    },
    // The empty path plays a file made in memory, as `BridgePlatform` describes it.
    path_of_file: (file) => (file.name === 'mémoire.txt' ? '' : `C:\\${file.name}`),
    publish: (name, object) => Object.assign(page, { [name]: object }),
  };
  publish_bridge(platform);
  const tell = (channel: string, value: unknown) => listeners.get(channel)?.(value);
  return { ...(page as BridgeObjects), tell, request };
}

test('an update announced earlier reaches a screen that opens later, until it unsubscribes', async () => {
  const { misesAJour, tell } = open_bridge();
  tell('updates:ready', { version: '1.2.3', notes: ['Une note'] });
  const heard = vi.fn();
  const stop = misesAJour.surPrete(heard);
  // The remembered value is delivered in a microtask, so the test has to give way once before it
  // looks.
  await Promise.resolve();
  expect(heard.mock.calls).toEqual([['1.2.3', ['Une note']]]);
  tell('updates:ready', { version: '1.2.4', notes: [] });
  stop();
  tell('updates:ready', { version: '1.2.5', notes: [] });
  expect(heard.mock.calls.slice(1)).toEqual([['1.2.4', []]]);
});

test('screens that open later learn of a running installation, and of a failed one only once', async () => {
  const { misesAJour, tell } = open_bridge();
  const [during, after] = [vi.fn(), vi.fn()];
  tell('updates:state', { etat: 'installation' });
  misesAJour.surEtat(during);
  await Promise.resolve();
  // `during` is subscribed and hears the failure at once. The failure also clears the remembered
  // installation, so `after` has nothing to catch up on.
  tell('updates:state', { etat: 'echec', motif: 'annulee' });
  misesAJour.surEtat(after);
  await Promise.resolve();
  expect(during.mock.calls.flat()).toEqual([{ etat: 'installation' }, { etat: 'echec', motif: 'annulee' }]);
  expect(after).not.toHaveBeenCalled();
});

test('nomLong never fails and asks nothing about a file made in memory', async () => {
  const named = open_bridge(() => ({ ok: true, reply: 'rapport final.docx' }));
  expect(await named.importFichiers.nomLong(new File([], 'RAPPOR~1.DOC'))).toBe('rapport final.docx');
  expect(await named.importFichiers.nomLong(new File([], 'mémoire.txt'))).toBeNull();
  expect(named.request).toHaveBeenCalledTimes(1);
  // An empty reply and a refused request must both end as null, not as an empty string or a
  // rejection.
  for (const outcome of [{ ok: true, reply: '' } as const, { ok: false, message: 'non' } as const]) {
    expect(await open_bridge(() => outcome).importFichiers.nomLong(new File([], 'A~1.DOC'))).toBeNull();
  }
});

test('the page names only the channels meant for it, and sees failures word for word', async () => {
  const { messageBridge, secureCache, request } = open_bridge(() => ({ ok: false, message: 'refus' }));
  await expect(secureCache.decrypt('x')).rejects.toThrow(/^refus$/);
  // @ts-expect-error a channel with a function of its own
  await expect(messageBridge.invoke('import:read', '/etc/passwd')).rejects.toThrow('Canal inconnu : import:read');
  // @ts-expect-error the same for one-way messages
  expect(() => messageBridge.send('updates:install')).toThrow('Canal inconnu');
  // Only `decrypt` got through; the unknown channels were stopped before they reached the
  // platform.
  expect(request).toHaveBeenCalledTimes(1);
});
