import type { BrowserContext, CDPSession, Page } from 'playwright-core';

const DOCUMENTS = { patterns: [{ resourceType: 'Document' as const }] };

/** The browser's ids of the windows that the application opened itself. */
const own_windows = new Set<string>();

/**
 * The bridge intercepts the page's own navigations. A frame, or a link in the PDF viewer, could still navigate the
 * whole window, even to another address of our own origin: everything but a reload is blocked here. The returned
 * function lets the application load its page.
 */
export async function guard_window(page: Page, session: CDPSession, leave: (address: string) => void) {
  const { targetId } = (await session.send('Target.getTargetInfo')).targetInfo;
  own_windows.add(targetId);
  page.on('close', () => own_windows.delete(targetId));
  let own_address: string | undefined;
  let is_loading = false;

  function is_allowed(address: string): boolean {
    if (own_address === undefined) return true;
    // The page's server may redirect.
    if (is_loading) return new URL(address).origin === new URL(own_address).origin;
    return [new URL(own_address).href, page.url()].some((known) => known.split('#')[0] === address);
  }

  session.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    const may_pass = frameId !== targetId || is_allowed(request.url);
    answer_request(session, requestId, may_pass, 'Aborted');
    if (!may_pass) leave(request.url);
  });
  await session.send('Fetch.enable', DOCUMENTS);

  return async (address: string, load: () => Promise<void>) => {
    own_address = address;
    is_loading = true;
    await load().finally(() => {
      is_loading = false;
    });
  };
}

/**
 * Chromium opens a window by itself for a dropped file, or for a middle click in the PDF viewer. Closing it comes too
 * late to keep its page from running, so such a window may load nothing.
 */
export async function guard_other_windows(context: BrowserContext): Promise<void> {
  const session = await context.browser()?.newBrowserCDPSession();
  if (!session) throw new Error('the browser gives no session of its own');
  session.on('Fetch.requestPaused', async ({ requestId, frameId, request }) => {
    // A frame inside a page may be no target at all. The print preview is a page of the browser's own scheme.
    const found = await session.send('Target.getTargetInfo', { targetId: frameId }).catch(() => undefined);
    const is_other_window = found?.targetInfo.type === 'page' && !own_windows.has(frameId);
    answer_request(session, requestId, !is_other_window || !/^(https?|file):/.test(request.url), 'BlockedByClient');
  });
  await session.send('Fetch.enable', DOCUMENTS);
}

/** "Aborted" leaves a window as it is. "BlockedByClient" shows an error page, by which a new window is noticed. */
type Refusal = 'Aborted' | 'BlockedByClient';

function answer_request(session: CDPSession, request_id: string, may_pass: boolean, refusal: Refusal): void {
  const answer = may_pass
    ? session.send('Fetch.continueRequest', { requestId: request_id })
    : session.send('Fetch.failRequest', { requestId: request_id, errorReason: refusal });
  answer.catch(() => {});
}
