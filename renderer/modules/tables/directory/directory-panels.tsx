import type { ComponentType } from 'react';
import { type SlotWidget, widget_id } from '#renderer/core/records/slots/widget-contribution.ts';
import { type TextKey, translate } from '#renderer/i18n/translate.ts';
import { table_has_natures } from '#renderer/manifest/module-lookups.ts';
import { MODULE_MANIFEST } from '#renderer/manifest/modules/index.ts';
import { get_projection } from '#renderer/manifest/projection-lookups.ts';
import { declared_widget_kind, is_accepted_widget_kind, type SlotContext } from '#renderer/manifest/slots.ts';
import type { ModuleManifestEntry } from '#renderer/manifest/types/module-entry.ts';
import type { WidgetKind } from '#renderer/manifest/types/widget-kinds.ts';
import { lazy_component } from '#renderer/ui/lazy-component.tsx';

const EntityHistoryWidget = lazy_component(async () => (await import('./entity-history.tsx')).EntityHistoryWidget);
const EntityLifecycleWidget = lazy_component(
  async () => (await import('./entity-lifecycle.tsx')).EntityLifecycleWidget,
);
const PublicNoticesPanel = lazy_component(async () => (await import('./public-notices.tsx')).PublicNoticesPanel);

const MODULE_ID = 'annuaire';
const PANEL_SIZE = { span: 12, rows: 9 };

/** The tables of the directory that list entities. */
export function directory_entity_tables(modules: readonly ModuleManifestEntry[] = MODULE_MANIFEST) {
  return (modules.find(({ id }) => id === MODULE_ID)?.tables ?? [])
    .filter((table) => table.type === 'entites' && table_has_natures(table))
    .map(({ id, label, icone, natures = [] }) => ({ id, label, icone, natures }));
}

export function is_directory_entity_table({ table }: SlotContext): boolean {
  return directory_entity_tables().some(({ id }) => id === table);
}

export function context_entity_id({ entity_id }: SlotContext): string | null {
  return typeof entity_id === 'string' && entity_id !== '' ? entity_id : null;
}

export function supported_widget_kind(id: string): WidgetKind {
  const kind = declared_widget_kind(id);
  if (kind !== undefined && is_accepted_widget_kind(kind) && kind !== 'extension_surface') return kind;
  throw new Error(`Type de widget non pris en charge : ${id}`);
}

/** The notices table shows the `annonces` of this one call, so the manifest must not declare another source. */
function assert_public_notices_source(): void {
  const { source } = get_projection(MODULE_ID, 'public_notices');
  const is_expected =
    source.kind === 'capacity' &&
    source.name === 'entites_opendata.annonces_publiques' &&
    source.selector === 'annonces';
  if (!is_expected) throw new Error('Source de la vue des annonces publiques incohérente.');
}
assert_public_notices_source();

/** The read-only panels under the sheet of an entity of the directory. */
export const DIRECTORY_RECORD_PANELS: readonly SlotWidget[] = [
  entity_panel('entity_history', 'directory.panel.history', HistoryPanel),
  entity_panel('entity_lifecycle', 'directory.panel.lifecycle', EntityLifecycleWidget),
  entity_panel('public_notices', 'directory.panel.public_notices', PublicNoticesPanel, 'personne_morale'),
];

function entity_panel(
  id: string,
  label_key: TextKey,
  Panel: ComponentType<{ entity_id: string }>,
  only_nature?: string,
): SlotWidget {
  const applies_to = (context: SlotContext) =>
    is_directory_entity_table(context) && (!only_nature || context.entity_type === only_nature);
  return {
    id,
    renderer: {
      kind: supported_widget_kind(widget_id(MODULE_ID, id)),
      get label() {
        return translate(label_key);
      },
      grid: PANEL_SIZE,
      applies_to,
      render(context) {
        const entity_id = context_entity_id(context);
        return entity_id !== null && applies_to(context) ? <Panel entity_id={entity_id} /> : null;
      },
    },
  };
}

function HistoryPanel({ entity_id }: { entity_id: string }) {
  return <EntityHistoryWidget noeudId={entity_id} />;
}
