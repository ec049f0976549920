import { resolve_module_id } from './module-lookups.ts';
import { MODULE_MANIFEST } from './modules/index.ts';
import type { ModuleManifestEntry, OpenedSlotDeclaration, WidgetDeclaration } from './types/module-entry.ts';
import { SLOT_REFERENCE_PATTERN, type SlotReference } from './types/slot-reference.ts';
import { ACCEPTED_WIDGET_KINDS, type WidgetKind } from './types/widget-kinds.ts';

type Modules = readonly ModuleManifestEntry[];

/** A place, declared by the shell or a module, where modules put their widgets. */
export type SlotDeclaration = Omit<OpenedSlotDeclaration, 'description_key'> & {
  /** "shell", or the id of the module. */
  opener: string;
  description?: string;
  description_key?: string;
};

const SHELL_SLOTS: readonly Omit<SlotDeclaration, 'opener'>[] = [
  {
    id: 'shell.record_panel',
    version: 1,
    accepts: ['view', 'custom_block', 'stat_tile', 'extension_surface', 'record_panel'],
    accepts_firm_layout: false,
    context: ['entity_id', 'entity_type', 'table'],
    description: 'The record panel: widgets published by modules for the selected record.',
  },
  {
    id: 'shell.action_menu',
    version: 1,
    accepts: ['custom_block'],
    accepts_firm_layout: false,
    context: ['selection', 'table'],
    description: 'The action menu bubble: declarative actions offered for the selection.',
  },
];

export function parse_slot_reference(
  text: string,
): { opener: string; name: string; id: string; major: number } | undefined {
  const [, opener, name, major] = SLOT_REFERENCE_PATTERN.exec(text) ?? [];
  if (!opener || !name) return undefined;
  return { opener, name, id: `${opener}.${name}`, major: Number(major) };
}

export function shell_slot_declarations(): SlotDeclaration[] {
  return SHELL_SLOTS.map((slot) => opened_slot('shell', slot));
}

function opened_slot(opener: string, slot: Omit<SlotDeclaration, 'opener'>): SlotDeclaration {
  return { ...slot, accepts: [...slot.accepts], context: [...slot.context], opener };
}

let compiled_declarations: readonly SlotDeclaration[] | undefined;

/** Every slot: those of the shell, then those that modules open in their own name. */
export function slot_declarations(modules: Modules = MODULE_MANIFEST): readonly SlotDeclaration[] {
  if (modules !== MODULE_MANIFEST) return collect_slots(modules);
  compiled_declarations ??= collect_slots(modules);
  return compiled_declarations;
}

function collect_slots(modules: Modules): SlotDeclaration[] {
  const of_modules = modules.flatMap((module) =>
    module.slots_opened
      .filter((slot) => slot.id.startsWith(`${module.id}.`))
      .map((slot) => opened_slot(module.id, slot)),
  );
  return [...shell_slot_declarations(), ...of_modules];
}

export class SlotResolutionCycleError extends Error {
  override readonly name = 'SlotResolutionCycleError';
  readonly code = 'SLOT_REPLACES_CYCLE';
  /** The chain of references, up to and including the repeated one. */
  readonly chain: readonly SlotReference[];

  constructor(chain: readonly SlotReference[]) {
    super(`slot replacement cycle: ${chain.join(' -> ')}`);
    this.chain = chain;
  }
}

export type SlotResolution = {
  requested: SlotReference;
  /** The reference of the declaration that was reached. */
  reference: SlotReference;
  declaration: SlotDeclaration;
  chain: readonly SlotReference[];
};

/** Follows the versions that replace each other, from the one asked for to the newest. */
// biome-ignore lint/style/useNamingConvention: callers use this camelCase name
export function resolveSlot(
  requested: SlotReference,
  declarations: readonly SlotDeclaration[] = slot_declarations(),
): SlotResolution | undefined {
  const parsed = parse_slot_reference(requested);
  if (!parsed) return undefined;

  const versions = declarations.filter(({ id }) => id === parsed.id);
  const chain: SlotReference[] = [];
  let version: number | undefined = parsed.major;
  while (version !== undefined) {
    const reached = `${parsed.id}@${version}`;
    if (chain.includes(reached)) throw new SlotResolutionCycleError([...chain, reached]);
    chain.push(reached);
    version = newest_replacement(versions, version);
  }
  const declaration = versions.findLast((slot) => reference_of(slot) === chain.at(-1));
  return declaration && { requested, reference: reference_of(declaration), declaration, chain };
}

function reference_of({ id, version }: SlotDeclaration): SlotReference {
  return `${id}@${version}`;
}

function newest_replacement(versions: readonly SlotDeclaration[], replaced: number): number | undefined {
  const replacements = versions.filter(({ replaces }) => replaces?.version === replaced);
  return replacements.length === 0 ? undefined : Math.max(...replacements.map(({ version }) => version));
}

/** Resolves a reference to its current version. There is none for an unknown or circular reference. */
export function current_slot_reference(
  reference: SlotReference,
  declarations: readonly SlotDeclaration[],
): SlotReference | undefined {
  try {
    return resolveSlot(reference, declarations)?.reference;
  } catch (error) {
    if (error instanceof SlotResolutionCycleError) return undefined;
    throw error;
  }
}

/** A module's widget in a slot. */
export type SlotPlacement = {
  /** The module's id, ":" and the widget's. */
  id: string;
  module_id: string;
  widget_id: string;
  /** Empty, like the source, when the module declares no such widget. */
  kind: WidgetKind | '';
  source: string;
  slot: SlotReference;
};

/** The widgets that modules put into the slot; each can place only its own. */
export function slot_placements(reference: SlotReference, modules: Modules = MODULE_MANIFEST): SlotPlacement[] {
  const declarations = slot_declarations(modules);
  const target = resolveSlot(reference, declarations)?.reference;
  if (target === undefined) return [];

  return modules.flatMap((module) =>
    module.slots_used.flatMap(({ slot, widget }) => {
      if (current_slot_reference(slot, declarations) !== target) return [];
      const named = split_widget_id(widget, modules);
      if (named?.module_id !== module.id) return [];
      const declared = module.widgets.find(({ id }) => id === named.widget_id);
      const id = `${module.id}:${named.widget_id}`;
      return { id, ...named, kind: declared?.type ?? '', source: declared?.source ?? '', slot };
    }),
  );
}

export type SlotContext = Record<string, string | number | boolean | null>;

export class SlotContextError extends Error {
  override readonly name = 'SlotContextError';
  readonly code = 'SLOT_CONTEXT_NOT_SERIALIZABLE';
  readonly field: string;

  constructor(field: string) {
    super(`slot context field « ${field} » is not a string, number, boolean or null`);
    this.field = field;
  }
}

/** Keeps only the context fields that the slot passes to its widgets. */
export function serialize_slot_context(
  { context: fields }: Pick<SlotDeclaration, 'context'>,
  context: Readonly<Record<string, unknown>>,
): SlotContext {
  const given = fields.filter((field) => Object.hasOwn(context, field) && context[field] !== undefined);
  return Object.fromEntries(given.map((field) => [field, plain_value(field, context[field])]));
}

function plain_value(field: string, value: unknown): SlotContext[string] {
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
  if (typeof value === 'number' && Number.isFinite(value)) return value;
  throw new SlotContextError(field);
}

/** Splits a whole widget id at its first colon; a former module id becomes the current one. */
export function split_widget_id(
  id: string,
  modules: Modules = MODULE_MANIFEST,
): { module_id: string; widget_id: string } | undefined {
  const colon = id.indexOf(':');
  if (colon <= 0 || colon === id.length - 1) return undefined;
  const module_id = id.slice(0, colon);
  return { module_id: resolve_module_id(module_id, modules) ?? module_id, widget_id: id.slice(colon + 1) };
}

export function canonical_widget_id(id: string, modules: Modules = MODULE_MANIFEST): string {
  const named = split_widget_id(id, modules);
  return named ? `${named.module_id}:${named.widget_id}` : id;
}

export function declared_widget_kind(
  id: string,
  modules: Modules = MODULE_MANIFEST,
): WidgetDeclaration['type'] | undefined {
  const named = split_widget_id(id, modules);
  const module = modules.find((candidate) => candidate.id === named?.module_id);
  return module?.widgets.find((widget) => widget.id === named?.widget_id)?.type;
}

export function is_manifest_module(id: string, modules: Modules = MODULE_MANIFEST): boolean {
  return modules.some((module) => module.id === id);
}

const RENDERABLE_WIDGET_KINDS: readonly string[] = ['view', 'custom_block', 'stat_tile'] satisfies WidgetKind[];

export function is_accepted_widget_kind(kind: string): kind is WidgetKind {
  return (ACCEPTED_WIDGET_KINDS as readonly string[]).includes(kind);
}

/** The other two kinds are accepted in declarations, but never drawn as widgets. */
export function is_renderable_widget_kind(kind: string): boolean {
  return RENDERABLE_WIDGET_KINDS.includes(kind);
}
