/*
 * Checks the verb registry and the list of agent tools against their schemas and against each
 * other. The first two tests run over the real registries, so they fail when an entry is added or
 * changed without its counterpart. The last two build one sound object and spoil it piece by piece
 * to see what the schemas refuse.
 */
import { expect, test } from 'vitest';
import { MCP_TOOL_REGISTRY, McpToolEntry } from '../mcp-tools.ts';
import { VerbEntry } from './verb-entry.ts';
import { VerbException } from './verb-exception.ts';
import { VERB_REGISTRY } from './verb-registry.ts';

/**
 * Keeps each value found at an index other than its first: ['a', null, 'a'] gives {'a'}. Null
 * counts as a value too.
 */
const repeated = (values: (string | null)[]) => new Set(values.filter((value, at) => values.indexOf(value) !== at));

test('every verb has a name of its own, and keeps to the contract', () => {
  // Comparing the parsed entry with the original also catches a value that parsing would alter.
  for (const verb of VERB_REGISTRY) expect(VerbEntry.parse(verb)).toEqual(verb);
  expect(repeated(VERB_REGISTRY.map(({ verbe }) => verbe))).toEqual(new Set());
  // The set is exact, so a new duplicate fails here, and so does an expected one that disappears.
  expect(repeated(VERB_REGISTRY.map(({ capacite }) => capacite))).toEqual(new Set(['shell_activity_record']));
  // Null repeats because several verbs have no edge function.
  expect(repeated(VERB_REGISTRY.map(({ api }) => api))).toEqual(
    new Set([null, 'object-menu/view-menu-action', 'shell-consultation']),
  );
});

test('each tool of the agents is one verb, which writes when the tool does', () => {
  const gate = 'evaluer_la_porte_d_une_intention_seo';
  for (const tool of MCP_TOOL_REGISTRY) {
    const verbs = VERB_REGISTRY.filter(({ mcp }) => mcp === tool.id);
    // Comparing whole lists proves that exactly one verb carries the tool's id.
    expect(verbs.map(({ api }) => api)).toEqual([`${tool.edge}/${tool.operation}`]);
    // The gate's tool must be marked as writing whatever class its verb has.
    expect(tool.ecriture).toBe(verbs[0]?.classe === 'ecriture' || verbs[0]?.verbe === gate);
    // Only tools that do not write are constrained here: they must be idempotent and not
    // destructive.
    expect(tool.ecriture ? true : !tool.destructif && tool.idempotent).toBe(true);
  }
});

test('a malformed tool is refused', () => {
  const tool = {
    id: 'notebook_zelu_list_rows',
    famille: 'notebook',
    ecriture: false,
    destructif: false,
    idempotent: true,
    monde_ouvert: false,
    edge: 'notebook',
    operation: null,
  };
  expect(McpToolEntry.parse(tool).sous_capacites).toEqual([]);
  expect(McpToolEntry.parse({ ...tool, sous_capacites: [' a.b '] }).sous_capacites).toEqual(['a.b']);
  const faults = [
    { id: 'note_zelu_list' },
    { id: 'ent-zelu-list' },
    { famille: 'settings' },
    { sous_capacites: [' '] },
  ];
  // Each fault is spread over the sound tool, so it is the sole reason for the refusal.
  for (const fault of [...faults, { monde_ouvert: undefined }, { extra: 1 }]) {
    expect(McpToolEntry.safeParse({ ...tool, ...fault }).success).toBe(false);
  }
});

test('an exception to the rules names its owner and its end date', () => {
  const exception = {
    verbe: 'open_thread',
    facade: 'ui',
    motif: 'Aucun écran ne propose encore ce geste.',
    regle: 'facade_ui',
    porteur: 'cabinet',
    permanent: false,
    date: '2026-10-01',
  };
  // Gives undefined when the parse succeeds, as there is no error then.
  const messages = (changes: object) =>
    VerbException.safeParse({ ...exception, ...changes }).error?.issues.map(({ message }) => message);
  expect(messages({})).toBeUndefined();
  expect(messages({ porteur: null, input_mode: 'voix' })).toEqual([
    "Une exception TEMPORAIRE doit nommer son porteur — sinon c'est une exception permanente qui n'ose pas le dire.",
    'Une exception de mode exige une façade UI nommée, un porteur et une échéance temporaire.',
  ]);
  expect(messages({ input_mode: 'voix', symbole_ui: 'useVoice', echeance: '2026-12-01' })).toBeUndefined();
});
