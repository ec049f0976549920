/*
 * Checks a module's contribution against itself and against the other registrations, and throws at
 * the first ambiguous id. The module's own lists are examined first, so that a repetition inside
 * it gets its specific message before the general collision check runs over all modules together.
 * Nothing is stored here; the functions only compare the ids they are given.
 */
import {
  parse_widget_id,
  qualified_slot_widgets,
  SAVED_VIEW_MODULE_ID,
  type WidgetContribution,
  widget_id,
} from './widget-contribution.ts';

type Registration = readonly [module_id: string, contribution: WidgetContribution];

/** Throws at the first id that is ambiguous within the contribution or against the other modules. */
export function verify_contribution(added: Registration, others: readonly Registration[]): void {
  const [module_id, { record_panels = [], contextual_actions = [] }] = added;
  if (module_id === SAVED_VIEW_MODULE_ID) {
    throw registry_error(
      "l'id de module « view » est RÉSERVÉ à l'espace des vues enregistrées. Un bloc « view:<uuid> » du tableau de bord transverse désigne une vue, jamais un widget de module.",
    );
  }
  if (first_repeated(record_panels)) throw new Error(`Panneau déclaré deux fois : ${module_id}`);
  if (first_repeated(contextual_actions)) throw new Error(`Action contextuelle déclarée deux fois : ${module_id}`);
  verify_own_widgets(added);
  verify_no_collision([...others, added]);
}

function verify_own_widgets(added: Registration): void {
  const [module_id, contribution] = added;
  const widgets = qualified_slot_widgets(contribution, module_id);

  // An id that cannot be parsed, or that names no module, counts as the module's own and passes.
  const foreign = widgets.find(({ id }) => (parse_widget_id(id)?.moduleId ?? module_id) !== module_id);
  if (foreign) throw registry_error(`id courant étranger « ${foreign.id} »`);

  // Blocks and slot widgets share one id space, so both are compared in their qualified form.
  const blocks = block_ids(added);
  const ambiguous = widgets.find(({ id }) => blocks.includes(id));
  if (ambiguous) {
    throw registry_error(
      `l'id « ${ambiguous.id} » désigne à la fois un bloc de tableau de bord et un widget d'emplacement (24-4 lot A) : un même id agrégé ne peut pas désigner deux rendus.`,
    );
  }
  const repeated = first_repeated(widgets);
  if (repeated) {
    throw registry_error(
      `le widget d'emplacement « ${repeated.id} » est déclaré deux fois dans le catalogue du module (24-4 lot A) : le second rendu serait masqué en silence.`,
    );
  }
}

function verify_no_collision(registrations: readonly Registration[]): void {
  const widgets = registrations.flatMap(([module_id, contribution]) => qualified_slot_widgets(contribution, module_id));
  // Collected from every module before the loop, so that a former id is also caught when the
  // widget or block now using it comes later in the list.
  const current_ids = new Set([...widgets.map(({ id }) => id), ...registrations.flatMap(block_ids)]);
  const seen = new Set<string>();
  for (const { id, former_ids } of widgets) {
    if (seen.has(id)) throw registry_error(`id courant en collision « ${id} »`);
    for (const former of former_ids) {
      // Also throws when a widget lists its own current id as a former one, or the same former id
      // twice.
      if (current_ids.has(former) || seen.has(former)) throw registry_error(`ancien id en collision « ${former} »`);
      seen.add(former);
    }
    // From here on `seen` holds the current and former ids of the widgets already passed, so two
    // widgets can share neither kind.
    seen.add(id);
  }
}

function block_ids([module_id, { entries }]: Registration): string[] {
  return entries.map(({ id }) => widget_id(module_id, id));
}

function first_repeated(items: readonly { id: string }[]): { id: string } | undefined {
  // Returns the second occurrence: for ids `a`, `b`, `a` the item at index 2, whose first match is
  // at index 0.
  return items.find((item, index) => items.findIndex(({ id }) => id === item.id) < index);
}

function registry_error(message: string): Error {
  return new Error(`widget-registry : ${message}`);
}
