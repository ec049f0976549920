/*
 * Compares the calls that the contract modules export with the operations that the backend lists,
 * in both directions, then checks the verb registry against the same operations. The contract side
 * is found by reading the folder and importing its modules, so a new call is compared without
 * being added here.
 */
import { readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { FunctionCall, ProcedureCall } from '#contract/kit/call.ts';
import type { VerbEntry } from '#renderer/manifest/registries/verbs/verb-entry.ts';
import { VERB_REGISTRY } from '#renderer/manifest/registries/verbs/verb-registry.ts';
import type { Operation } from '../http/operation.ts';
import { FUNCTIONS } from './all-operations.ts';
import { PROCEDURES } from './procedures/operations.ts';

type DeclaredCall = FunctionCall | ProcedureCall;

const CONTRACTS = new URL('../../contract/', import.meta.url);

/**
 * A call is recognised by the end of its export name, `_CALL` or `_PROCEDURE`; an export with
 * another ending is not compared.
 */
async function declared_calls(): Promise<DeclaredCall[]> {
  const files = readdirSync(CONTRACTS, { recursive: true, encoding: 'utf8' });
  const sources = files.filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'));
  const modules = await Promise.all(sources.map((file) => import(new URL(file, CONTRACTS).href)));
  return modules
    .flatMap((module) => Object.entries<DeclaredCall>(module))
    .flatMap(([name, call]) => (/_(CALL|PROCEDURE)$/.test(name) ? [call] : []));
}

/**
 * The call's own kind picks the list, so a procedure with the same path cannot serve a function
 * call.
 */
const SERVED = { function: FUNCTIONS, procedure: PROCEDURES };

/** An operation may narrow the request of its call, so the request is not compared. */
const serves = (operation: Operation, call: DeclaredCall) =>
  SERVED[call.kind].includes(operation) &&
  operation.path === call.path &&
  operation.body_action === call.body_action &&
  operation.response === call.response;

test('every declared call is served, and every operation serves a declared call', async () => {
  const calls = await declared_calls();
  const operations = [...FUNCTIONS, ...PROCEDURES];
  const unserved = calls.filter((call) => !operations.some((operation) => serves(operation, call)));
  const undeclared = operations.filter((operation) => !calls.some((call) => serves(operation, call)));

  // Comparing paths, not counts, makes a failure name the calls concerned.
  expect(unserved.map(({ path }) => path)).toEqual([]);
  expect(undeclared.map(({ path }) => path)).toEqual([]);
});

test('every verb of the manifest is carried out by an operation', () => {
  const is_served = ({ api, capacite }: VerbEntry) => {
    // Without an `api`, a verb is matched by its `capacite` alone, and only among the procedures.
    if (api === null) return PROCEDURES.some(({ path, action }) => path === capacite || action === capacite);
    const [edge, name] = api.split('/');
    return FUNCTIONS.some(({ path, body_action, action }) => {
      if (path === api) return true;
      // For an `api` of 'edge/do-this', `edge` must be the path, and the operation's action must
      // equal `capacite` or its `body_action` must equal 'do_this'.
      return path === edge && (action === capacite || body_action === name?.replaceAll('-', '_'));
    });
  };
  expect(VERB_REGISTRY.filter((verb) => !is_served(verb)).map(({ verbe }) => verbe)).toEqual([]);
});
