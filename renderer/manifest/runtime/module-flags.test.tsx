/*
 * Tests how module flags are read, written and shown, and how a path finds its module. A stubbed
 * fetch stands between the code and the server: each test sets the answer, and the stub records
 * the path and body of every request. The result functions are tested directly first, then the
 * hook runs with a real query cache to check what remains visible when a read fails.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query';
import type { ReactNode } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { CompanyIdProvider } from '#renderer/app/backend/company-id.tsx';
import type { CallResult } from '#renderer/app/errors/capability-error.ts';
import type { ModuleFlags } from '../module-lookups.ts';
import { MODULE_MANIFEST } from '../modules/index.ts';
import { module_by_path, module_label, module_path } from './module-entries.ts';
import { is_core_module, read_module_graph, useModules, write_module_active } from './module-flags.ts';

/**
 * A function rather than a Response, because the body of a Response can be read only once and a
 * test may make several requests.
 */
let answer: () => Response;
let requests: unknown[];

beforeEach(() => {
  requests = [];
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    requests.push([new URL(url).pathname, JSON.parse(String(init.body))]);
    return answer();
  });
});
afterEach(() => vi.unstubAllGlobals());

type Graph = { core_contract?: string; modules?: unknown };
/**
 * A sound graph holds every module of the manifest, all valid and all active but seo. The cases
 * below spoil one aspect of it at a time.
 */
const MODULES = MODULE_MANIFEST.map(({ id }) => ({ id, is_active: id !== 'seo', is_valid: true }));
const graph = (changes: Graph = {}) => Response.json({ core_contract: '3.0.0', modules: MODULES, ...changes });
const failure = (code: string, status = 400) => Response.json({ code, message: 'relation "x" is gone' }, { status });

/** The flags, or the code of the refusal and the key of its message. */
const outcome = (result: CallResult<ModuleFlags>) =>
  result.ok ? result.value : `${result.error.code} ${result.error.message_ref?.cle.replace(/^app\./, '')}`;

const OTHER_VERSION = 'internal_error module_settings.core_contract_incompatible';
const NOT_SOUND = 'internal_error module_settings.graph_invalid';

// The version must be equal, so even 3.0.1 is refused against 3.0.0. A bare list has no version
// and fails at that same check, before its modules are looked at. A module that the manifest lacks
// is accepted even when invalid, as it cannot affect this application.
test.each<[string, () => Response, string | object]>([
  ['a sound graph', () => graph(), { seo: false, documentation: true }],
  [
    'a module that the application lacks',
    () => graph({ modules: [...MODULES, { id: 'new', is_active: false, is_valid: false }] }),
    { new: false },
  ],
  ['a newer contract', () => graph({ core_contract: '3.0.1' }), OTHER_VERSION],
  ['a bare list', () => Response.json(MODULES), OTHER_VERSION],
  ['no list', () => graph({ modules: {} }), NOT_SOUND],
  ['a module twice', () => graph({ modules: [...MODULES, MODULES[0]] }), NOT_SOUND],
  ['a missing module', () => graph({ modules: MODULES.slice(1) }), NOT_SOUND],
  ['an invalid module', () => graph({ modules: MODULES.map((m) => ({ ...m, is_valid: m.id !== 'seo' })) }), NOT_SOUND],
  ['a state that is no boolean', () => graph({ modules: [...MODULES, { id: 'new', is_active: 1 }] }), NOT_SOUND],
  ['an older server', () => failure('PGRST202', 404), 'internal_error module_settings.server_unavailable'],
  ['a refusal', () => failure('42501', 403), 'no_tenant module_settings.read_failed'],
  ['a crash', () => failure('XX000', 500), 'internal_error module_settings.read_failed'],
])('%s', async (_name, answered, expected) => {
  answer = answered;
  // An expected string stands for a refusal, an expected object for part of the flags.
  const result = outcome(await read_module_graph());
  if (typeof expected === 'string') expect(result).toBe(expected);
  else expect(result).toMatchObject(expected);
  // One request in each case, so a failed read is not repeated at this level.
  expect(requests).toEqual([['/rest/v1/rpc/resolve_module_graph', {}]]);
});

// Members that are not boolean are dropped, so the note disappears. A reply that is no plain
// object still counts as a success, with no flags.
test.each<[string, () => Response, string | object]>([
  ['the new flags', () => Response.json({ seo: true, note: 'x' }), { seo: true }],
  ['something else', () => Response.json([true]), {}],
  ['a refusal', () => failure('42501', 403), 'no_tenant errors.admin_only_firm'],
  ['an older server', () => failure('42P01', 404), 'internal_error errors.setting_unavailable'],
  ['a crash', () => failure('XX000', 500), 'internal_error errors.save_setting'],
])('switching a module on, answered by %s', async (_name, answered, expected) => {
  // The crash case logs its error; the mock keeps that out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  answer = answered;
  expect(outcome(await write_module_active('seo', true))).toEqual(expected);
  expect(requests).toEqual([['/rest/v1/rpc/set_module_active', { p_module: 'seo', p_active: true }]]);
});

test('a core module is never switched off', async () => {
  const refused = await write_module_active('documentation', false);
  expect(outcome(refused)).toBe('invalid_input module_settings.core_module');
  expect(refused).toMatchObject({ error: { message: expect.stringContaining('« documentation »') } });
  // The empty list shows that the refusal comes before any request.
  expect([requests, is_core_module('documentation')]).toEqual([[], true]);
});

// Goes through three reads in order: a first failure, a success, then a failure with flags already
// known. Each step relies on the cache that the one before left behind.
test('every module is there until the first read; a later read that fails changes nothing', async () => {
  // Without retries, one failed answer puts the query in its error state at once.
  const cache = new QueryClient({ defaultOptions: { queries: { retry: false } } });
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={cache}>
      <CompanyIdProvider company_id="firm">{children}</CompanyIdProvider>
    </QueryClientProvider>
  );
  const UNREAD = 'Impossible de lire les modules actifs du cabinet.';
  // Set before the hook is rendered, because mounting it starts the first read.
  answer = () => failure('XX000', 500);
  const { result } = await renderHook(useModules, { wrapper });
  expect(result.current).toMatchObject({ isLoading: true, error: null, flags: {} });
  // No flags are known yet, so no module is hidden.
  expect(result.current.modules).toHaveLength(MODULE_MANIFEST.length);
  await expect.poll(() => result.current).toMatchObject({ isLoading: false, error: UNREAD });

  answer = () => graph();
  result.current.retry();
  await expect.poll(() => result.current.isActive('seo')).toBe(false);
  expect(result.current.modules.map(({ id }) => id)).not.toContain('seo');

  answer = () => failure('XX000', 500);
  result.current.retry();
  // The hook does not reveal this failure, so the test waits on the cache itself. Without that
  // wait, the check below could pass before the failed read had ended.
  await expect.poll(() => cache.getQueryCache().getAll()[0]?.state.status).toBe('error');
  expect(result.current).toMatchObject({ error: null, flags: { seo: false } });
});

test('a module owns its path and what lies below it', () => {
  const owner = (path: string) => module_by_path(path)?.id;
  // The third path shares only its first letters with the module's path, and the root belongs to
  // none.
  expect(['/documentation', '/documentation/a', '/documentations', '/'].map(owner)).toEqual([
    'documentation',
    'documentation',
    undefined,
    undefined,
  ]);
  expect(module_label('nowhere')).toBe('nowhere');
  expect(() => module_path('nowhere')).toThrow('Module absent du manifeste : nowhere');
});
