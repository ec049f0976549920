import { mark_headers, sorted_json } from '#contract/kit/request-marks.ts';
import { MCP_TOOL_REGISTRY, type McpToolEntry } from '#renderer/manifest/registries/mcp-tools.ts';
import { VERB_REGISTRY } from '#renderer/manifest/registries/verbs/verb-registry.ts';
import { sha256 } from '../database/sha256.ts';
import type { Member } from '../database/transaction.ts';
import { FUNCTIONS } from '../functions/all-operations.ts';
import { deposit_many } from '../functions/ingest-document/deposit.ts';
import type { Backend } from '../http/backend.ts';
import { BODY_MAX_BYTES, too_large } from '../http/json-body.ts';
import type { Operation } from '../http/operation.ts';
import { Refusal, refuse } from '../http/refusals.ts';
import type { Assistant } from './assistant.ts';
import { describe_input } from './input-schema.ts';
import { TOOL_DESCRIPTIONS } from './tool-descriptions.ts';

/** A tool reaches its own operations only, so that no shape of its arguments leads to one that is switched off. */
type Tool = McpToolEntry & { operations: Operation[] };

/** By the whole path, else among the operations of the function: by their `body_action`, else by their action's code. */
function operations_of({ id, edge, operation }: McpToolEntry): Operation[] {
  // An assistant's deposits always form a batch, which the firm can cancel as a whole.
  if (id === 'jur_zelu_ingest_documents') return [deposit_many];
  const capability = VERB_REGISTRY.find(({ mcp }) => mcp === id)?.capacite;
  return FUNCTIONS.filter(({ path, body_action, action }) => {
    if (path !== edge) return path === `${edge}/${operation}`;
    return body_action === undefined ? action === capability : body_action === operation?.replaceAll('-', '_');
  });
}

export const TOOLS: ReadonlyMap<string, Tool> = new Map(
  MCP_TOOL_REGISTRY.map((entry) => [entry.id, { ...entry, operations: operations_of(entry) }]),
);

/** Declared as a read, since it changes nothing. But an assistant's program may run read-only tools without asking. */
const REVEALS_SECRETS = ['ent_zelu_reveal_sensitive_attribute'];
/** Declared as harmless writes, because nothing is deleted. But the protocol then promises that they only add. */
const OVERWRITES = [
  ...['jur_zelu_thread_rename', 'notebook_zelu_rename_column', 'notebook_zelu_rename_table'],
  ...['notebook_zelu_update_row', 'ent_zelu_legal_system_change', 'cla_zelu_update_category'],
];

function describe_tool({ id, operations, ecriture, destructif, idempotent, monde_ouvert }: Tool) {
  const { schema, notes } = describe_input([...new Set(operations.map(({ request }) => request))]);
  return {
    name: id,
    description: [TOOL_DESCRIPTIONS[id], ...notes].join('\n\n'),
    inputSchema: schema,
    annotations: {
      readOnlyHint: !ecriture && !REVEALS_SECRETS.includes(id),
      destructiveHint: destructif || OVERWRITES.includes(id),
      idempotentHint: idempotent,
      openWorldHint: monde_ouvert,
    },
  };
}

const descriptions = new Map<Tool, ReturnType<typeof describe_tool>>();

/** The tools that this assistant may call now. */
export function list_tools({ role, withdrawn_tools }: Assistant) {
  const has_rights = ({ operations }: Tool) => operations.some(({ rights }) => rights === 'member' || role === 'admin');
  return [...TOOLS.values()]
    .filter((tool) => !withdrawn_tools.has(tool.id) && has_rights(tool))
    .map((tool) => {
      const description = descriptions.get(tool) ?? describe_tool(tool);
      descriptions.set(tool, description);
      return description;
    });
}

/** Two equal rows may be meant: two letters to one client on one day. */
const MAY_REPEAT = ['notebook_zelu_create_row'];
const REPEATED_WITHIN_MS = 3_600_000;

/** When each creation of the last hour was first asked for, the oldest first. */
const first_asked = new Map<string, number>();

/**
 * An assistant whose answer was lost sends the same call again. Within an hour, that must not make a second record: both
 * calls get the key that the page's forms draw for all their attempts. Undefined where a second one may be meant.
 */
function creation_key({ id }: Tool, { creates }: Operation, { user_id }: Member, body: object): string | undefined {
  if (!creates || MAY_REPEAT.includes(id)) return undefined;
  const now = Date.now();
  for (const [call, time] of first_asked) {
    if (now - time < REPEATED_WITHIN_MS) break;
    first_asked.delete(call);
  }
  const call = sha256(sorted_json([id, user_id, body]));
  const time = first_asked.get(call) ?? now;
  first_asked.set(call, time);
  // The hour still tells after a restart.
  return sha256(`${call} ${Math.floor(time / REPEATED_WITHIN_MS)}`);
}

const already_made = () =>
  refuse(
    'content_conflict',
    'Le même appel a déjà abouti il y a moins d’une heure, et ce qu’il a créé a été modifié ou mis à la corbeille depuis. Retrouvez-le ou restaurez-le au lieu de le créer à nouveau.',
  );

/** `note`: what the value alone would hide. */
type ToolAnswer = { value: unknown; note: string | undefined };

/** Arguments that are compared with whole values: nothing found doesn't mean that there is nothing. */
const WHOLE_VALUES = ['filter_value', 'facet_categories', 'facet_themes', 'facet_tags'];

function note_on(value: unknown, asked: object, limit: unknown): string | undefined {
  const items = Array.isArray(value) ? value : Object(value).rows;
  if (!Array.isArray(items)) return undefined;
  const compared = WHOLE_VALUES.filter((name) => Object(asked)[name]?.length > 0);
  if (items.length === 0 && compared.length > 0) {
    return `Rien ne correspond, mais \`${compared.join('`, `')}\` se compare à la valeur entière : « Durand » ne trouve pas « SARL Durand ». Avant de conclure, recommencer sans ce filtre et chercher parmi les résultats.`;
  }
  // A bare list can't say whether more would follow.
  return items === value && items.length === limit
    ? 'Cette liste s’arrête à `limit` éléments : il y en a peut-être d’autres. N’en tirez ni compte ni total.'
    : undefined;
}

/** Returns the operation's response, or throws its refusal. The operation checks the arguments and the rights. */
export async function call_tool(backend: Backend, assistant: Assistant, tool: Tool, body: object): Promise<ToolAnswer> {
  if (assistant.withdrawn_tools.has(tool.id)) {
    throw refuse('forbidden', 'Votre cabinet a désactivé cet outil, ou le module dont il dépend.');
  }
  // When none accepts the arguments, the last one says what is missing.
  const operation = tool.operations.find(({ when }) => !when || when(body)) ?? tool.operations.at(-1);
  if (!operation) throw new Error(`no operation serves ${tool.id}`);
  const { body_max_bytes = BODY_MAX_BYTES } = operation;
  if (Buffer.byteLength(JSON.stringify(body)) > body_max_bytes) throw too_large(body_max_bytes);

  const key = creation_key(tool, operation, assistant.member, body);
  const headers = new Headers(mark_headers({ creation_key: key }));
  const answer = await operation.perform(backend, assistant.member, body, headers).catch((error: unknown) => {
    // The refusal speaks of a form.
    throw key && error instanceof Refusal && error.code === 'content_conflict' ? already_made() : error;
  });
  if ('value' in answer) {
    const { value } = answer;
    const { limit } = Object(operation.request.safeParse(body).data);
    return { value, note: note_on(value, body, limit) };
  }
  answer.stop();
  throw new Error(`${tool.id} is served by a stream`);
}
