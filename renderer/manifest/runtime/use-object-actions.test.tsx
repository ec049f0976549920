/*
 * Checks in a browser how object actions keep the screen and the server in step, then what the
 * real call functions send. For the first part a fake server and the test screens write to one
 * shared event log, so a test can compare the order of what was shown, asked and answered. Each
 * request takes the next entry of the plan, which may hold the response until the test releases
 * it, or refuse it. The last test replaces `fetch` instead and looks at paths and bodies.
 */
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render, renderHook } from 'vitest-browser-react';
import type { ObjectMenuActionRequest, ObjectMenuActionResponse } from '#contract/workspace/journal-and-menu.ts';
import { CapabilityError } from '#renderer/app/errors/capability-error.ts';
import { Toast } from '#renderer/ui/toast.tsx';
import type { ObjectActionHandlers, ObjectRef, ThreadRef, ViewRef } from './object-actions.ts';
import { documentation_menu_action, object_menu_action } from './object-menu-calls.ts';
import { type ObjectMenuCalls, useObjectActions } from './use-object-actions.ts';

/**
 * A personal view with a resource kind is one whose values are sent to the server; the rows
 * further down change one field to get the opposite.
 */
const VIEW: ViewRef = {
  kind: 'view',
  id: 'a',
  title: 'Contrats',
  resource_kind: 'documents',
  source: 'perso',
  can_manage: true,
};
const THREAD: ThreadRef = { kind: 'thread', id: 't', title: 'Bail', status: 'active', can_manage: true };

const refusal = (code: string, message: string) => new CapabilityError({ code, message });
/**
 * Serves both as the ordinary delay of a response and as a pause in which an unwanted change would
 * have time to appear.
 */
const a_moment = () => new Promise((resolve) => setTimeout(resolve, 20));

/** Everything that happened on both sides, in order. */
let events: string[];
/** How the server handles the next requests; the rest are accepted. A held response is sent once it is released. */
let plan: { held?: boolean; refuses?: Error }[];
/**
 * All held responses of a test wait on this one promise, so a single resolve releases them
 * together.
 */
let held: PromiseWithResolvers<void>;
let requests: unknown[];

const server: ObjectMenuCalls = {
  object_menu_action: (request) => answer(request),
  documentation_menu_action: async (request) => void (await answer(request)),
};

async function answer(request: Pick<ObjectMenuActionRequest, 'action_id'>): Promise<ObjectMenuActionResponse> {
  // The request is recorded before any wait, so a test can see that it was sent while its response
  // is still held.
  requests.push(request);
  events.push(`asked ${request.action_id}`);
  // Entries are used up in the order of the requests; once the plan is empty, a request is
  // accepted after the usual delay.
  const { held: is_held, refuses } = plan.shift() ?? {};
  await (is_held ? held.promise : a_moment());
  // Logged before the throw, so the hook has not yet handled the refusal when "refused" appears.
  // Tests that check its effect wait a little longer.
  events.push(refuses ? 'refused' : 'accepted');
  if (refuses) throw refuses;
  return { accepted: true };
}

beforeEach(() => {
  events = [];
  plan = [];
  held = Promise.withResolvers();
  requests = [];
});

/** A view whose density the user sets; a change can be taken back unless it was changed again since. */
function DensityScreen({ view }: { view: ViewRef }) {
  const [density, set_density] = useState('compact');
  const { actionsFor, errorToast } = useObjectActions('density-error', server);
  const choose = (value: unknown) => {
    events.push(`shown ${value}`);
    // Fails before the density changes, so there is nothing to take back.
    if (value === 'broken') throw new Error('no such density');
    set_density(String(value));
    // The function returned restores the density of the render in which the button was clicked:
    // choosing comfy after regular goes back to regular. For "fixed" it returns false, which tells
    // the hook that nothing was restored.
    return () => (value === 'fixed' ? false : set_density(density));
  };
  const actions = actionsFor(view, { object_actions: { 'view-density': (_view, _answer, value) => choose(value) } });
  const action = actions.find(({ id }) => id === 'view-density');
  return (
    <Toast.Provider>
      <p data-testid="density">{density}</p>
      {['regular', 'comfy', 'fixed', 'broken'].map((value) => (
        <button key={value} type="button" onClick={() => action?.run_value?.(view, value)}>
          {value}
        </button>
      ))}
      {errorToast}
      <Toast.Viewport />
    </Toast.Provider>
  );
}

/**
 * Finds the toast by the slot name that the screen gives to the hook; null means that no toast is
 * shown.
 */
const toast_text = () => document.querySelector('[data-slot="density-error"]')?.textContent ?? null;
const RESTORED = 'Réglage précédent rétabli.';
/**
 * The message is empty, so the text that the toast shows has to come from the code.
 */
const OFFLINE = refusal('network_error', '');
const OFFLINE_TEXT = 'Connexion indisponible. Réessayez.';

test('a value shows at once; the server is told afterwards', async () => {
  plan = [{ held: true }];
  const screen = await render(<DensityScreen view={VIEW} />);
  await screen.getByText('regular').click();
  await expect.element(screen.getByTestId('density')).toHaveTextContent('regular');
  // The list ends with the request: the new density is already visible although the server has not
  // answered.
  expect(events).toEqual(['shown regular', 'asked view-density']);
  held.resolve();
  await expect.poll(() => events.at(-1)).toBe('accepted');
  expect([requests, toast_text()]).toEqual([
    [{ kind: 'view', object_id: 'a', action_id: 'view-density', config: { menu_value: 'regular' } }],
    null,
  ]);
});

// When the second value is refused, it is the latest one, so the screen returns to regular and
// says so. When the first is refused, comfy has been sent since; going back would undo a newer
// choice, so the refusal is ignored.
test.each([
  { refused: 'second', plan: [{}, { held: true, refuses: OFFLINE }], left: 'regular', told: RESTORED + OFFLINE_TEXT },
  { refused: 'first', plan: [{ held: true, refuses: OFFLINE }, {}], left: 'comfy', told: null },
])('of two values in a row the $refused is refused: $left is left', async (row) => {
  // The fake server removes entries from the plan, so it gets a copy and the row stays intact.
  plan = [...row.plan];
  const screen = await render(<DensityScreen view={VIEW} />);
  await screen.getByText('regular').click();
  await screen.getByText('comfy').click();
  // The accepted response must come in before the held one is released; otherwise the order of the
  // two answers would be left to chance.
  await expect.poll(() => events).toContain('accepted');
  held.resolve();
  await expect.poll(() => events.at(-1)).toBe('refused');
  await a_moment();
  await expect
    .poll(() => [screen.getByTestId('density').element().textContent, toast_text()])
    .toEqual([row.left, row.told]);
});

test('a refusal that comes after the user went on to another view changes nothing', async () => {
  plan = [{ held: true, refuses: OFFLINE }];
  const screen = await render(<DensityScreen view={VIEW} />);
  await screen.getByText('comfy').click();
  // Rendering with another id makes the hook note view b as current, so the refusal for view a no
  // longer concerns the screen.
  await screen.rerender(<DensityScreen view={{ ...VIEW, id: 'b' }} />);
  held.resolve();
  await expect.poll(() => events.at(-1)).toBe('refused');
  await a_moment();
  await expect.poll(() => [screen.getByTestId('density').element().textContent, toast_text()]).toEqual(['comfy', null]);
});

// In turn: a rollback that reports failure, so the toast doesn't claim that the former value is
// back; a handler that throws before anything is sent; and two views whose values stay local, so
// the planned refusal is never reached.
test.each([
  { value: 'fixed', view: VIEW, asked: 1, told: OFFLINE_TEXT },
  { value: 'broken', view: VIEW, asked: 0, told: 'Cette action n’a pas pu être ouverte.' },
  { value: 'comfy', view: { ...VIEW, source: 'system' as const }, asked: 0, told: null },
  { value: 'comfy', view: { ...VIEW, resource_kind: '' }, asked: 0, told: null },
])('$value on a $view.source view of "$view.resource_kind" asks $asked times: $told', async (row) => {
  plan = [{ refuses: OFFLINE }];
  const screen = await render(<DensityScreen view={row.view} />);
  await screen.getByText(row.value).click();
  await expect.poll(toast_text).toBe(row.told);
  expect(requests).toHaveLength(row.asked);
  // Without a toast there is no button to close.
  if (!row.told) return;
  await screen.getByRole('button', { name: 'Fermer' }).click();
  await expect.poll(toast_text).toBeNull();
});

/**
 * Runs one action outside of any screen and returns the error that the hook holds afterwards. If
 * the menu doesn't offer the action, nothing runs and the event log stays empty.
 */
async function run_on(object: ObjectRef, action_id: string, handlers: ObjectActionHandlers) {
  const { result, act } = await renderHook(() => useObjectActions('menu-error', server));
  const action = result.current.actionsFor(object, handlers).find(({ id }) => id === action_id);
  await act(async () => action?.run(object));
  return result.current.error;
}

const archive: ObjectActionHandlers = {
  object_actions: { 'thread-archive': () => void events.push('archived') },
  on_object_outcome: (_thread, _id, error) => {
    events.push(error ? `outcome ${error.code}` : 'done');
    // Returning true tells the hook that the screen has shown the error itself, so no toast
    // follows.
    return error?.code === 'handled';
  },
};

// `prepared` has three cases: an object lets the write go ahead, null means that the user gave up
// and nothing is reported, and leaving it out means that the screen has no prepare handler, which
// fails before the server is asked.
test.each<{ name: string; refuses?: Error; prepared?: object | null; expected: string[]; error: string | null }>([
  { name: 'accepted', prepared: {}, expected: ['asked thread-archive', 'accepted', 'archived', 'done'], error: null },
  {
    name: 'refused',
    prepared: {},
    refuses: refusal('content_conflict', 'Déjà archivée.'),
    expected: ['asked thread-archive', 'refused', 'outcome content_conflict'],
    error: 'content_conflict',
  },
  {
    name: 'refused, and shown by the screen',
    prepared: {},
    refuses: refusal('handled', ''),
    expected: ['asked thread-archive', 'refused', 'outcome handled'],
    error: null,
  },
  { name: 'given up by the user', prepared: null, expected: [], error: null },
  { name: 'not prepared', expected: ['outcome internal_error'], error: 'internal_error' },
])('a write that is $name: the screen follows the server', async ({ refuses, prepared, expected, error }) => {
  plan = [{ refuses }];
  const prepare = prepared === undefined ? {} : { prepare_object_action: async () => prepared };
  const failure = await run_on(THREAD, 'thread-archive', { ...archive, ...prepare });
  expect([events, failure?.code ?? null]).toEqual([expected, error]);
});

test('a document asks under its table; a handler that fails late is reported', async () => {
  const document_ref: ObjectRef = { kind: 'document', id: 'd', title: 'Bail' };
  // The handler rejects only after a delay; the failure is still reported because the hook awaits
  // it.
  const openDocument = async () => {
    await a_moment();
    throw Object.assign(new Error('gone'), { code: 'not_found' });
  };
  expect(await run_on(document_ref, 'open', { openDocument })).toEqual({ code: 'not_found', message: 'gone' });
  // No preparation is needed, as opening is not a write. The table id comes from the manifest, not
  // from the test.
  expect(requests).toEqual([{ table_id: 'documents', action_id: 'open', document_id: 'd' }]);
});

afterEach(() => vi.unstubAllGlobals());

const ID = '11111111-1111-4111-8111-111111111111';
const rename = { kind: 'thread', object_id: ID, action_id: 'thread-rename', name: ' Bail ' } as const;
const set_dates = { kind: 'view', object_id: ID, action_id: 'view-dates', config: { menu_value: null } } as const;
const open = { table_id: 'documents', action_id: 'open', document_id: ID };

// The first row also shows that the name is trimmed and that the replaced value is not part of the
// body. Renaming a thread has an operation of its own, while the view dates go through a shared
// one.
test.each([
  [
    () => object_menu_action(rename, { replaced_value: 'former' }),
    'object-menu/thread-rename',
    { ...rename, name: 'Bail' },
  ],
  [() => object_menu_action(set_dates), 'object-menu/view-menu-action', set_dates],
  [() => documentation_menu_action(open), 'documents-read/menu-action', open],
])('%s goes to %s', async (call, operation, body) => {
  const sent: unknown[] = [];
  // A response body can be read only once, so each call below gets a new response through this
  // variable. The extra field must be tolerated.
  let reply = Response.json({ accepted: true, more: 1 });
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    sent.push([new URL(url).pathname, JSON.parse(String(init.body))]);
    return reply;
  });
  await call();
  expect(sent).toEqual([[`/functions/v1/${operation}`, body]]);

  // A successful status is not enough: the answer must also say that the action was accepted.
  reply = Response.json({ accepted: false });
  await expect(call()).rejects.toThrow('accepted');
  reply = Response.json({ error: { code: 'content_conflict', message: 'Ce nom est pris.' } }, { status: 409 });
  await expect(call()).rejects.toMatchObject({ capability_error: { code: 'content_conflict' } });
  // The malformed id is rejected before anything is sent, so the count stays at the three earlier
  // requests.
  await expect(object_menu_action({ ...rename, object_id: 'x' })).rejects.toThrow();
  expect(sent).toHaveLength(3);
});
