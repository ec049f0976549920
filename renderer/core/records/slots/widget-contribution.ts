import type { ReactNode } from 'react';
import { resolve_module_id } from '#renderer/manifest/module-lookups.ts';
import { declared_widget_kind, is_accepted_widget_kind, type SlotContext } from '#renderer/manifest/slots.ts';
import type { WidgetKind } from '#renderer/manifest/types/widget-kinds.ts';
import type { GlyphComponent } from '#renderer/ui/icons/icon.tsx';
import type { RecordPanelEntry } from './record-panel-entry.ts';
import type { ViewSignature } from './view-signature.ts';

export const WIDGET_ID_SEPARATOR = ':';
/** "view:<uuid>" is a saved view shown as a block, so no module may register under this id. */
export const SAVED_VIEW_MODULE_ID = 'view';

/** In grid columns and rows. */
export type BlockSize = { span: number; rows: number };
const DEFAULT_BLOCK_SIZE: BlockSize = { span: 3, rows: 5 };

/** Labels and signatures may be getters that follow the language: read them on use, never copy them. */
export type WidgetCatalogEntry = Partial<BlockSize> & {
  /** Local to the module. */
  id: string;
  former_ids?: readonly string[];
  readonly label: string;
  readonly signature_vue?: ViewSignature;
};
export type DashboardBlockEntry = WidgetCatalogEntry;

export type WidgetRenderer = {
  /** Must equal the type that the manifest declares for the widget. */
  kind: WidgetKind;
  readonly label: string;
  icon?: GlyphComponent;
  readonly signature_vue?: ViewSignature;
  grid: BlockSize;
  /** False where `render` draws nothing, so that a host need not offer an empty tab. */
  applies_to?(context: SlotContext): boolean;
  render(context: SlotContext): ReactNode;
};

/** `id` is local, or qualified by the widget's own module; `former_ids` are qualified. */
export type SlotWidget = { id: string; former_ids?: readonly string[]; renderer: WidgetRenderer };

export type ContextualActionRenderer = {
  render(source: unknown): ReactNode;
  /** Wraps the whole surface that shows the action, for instance in a provider. */
  scope(children: ReactNode): ReactNode;
};
export type ContextualActionEntry = { id: string; renderer: ContextualActionRenderer };

/** The code that draws what one module declares in the manifest. */
export type WidgetContribution = {
  entries: readonly DashboardBlockEntry[];
  /** Returns nothing for an id that is not one of the module's dashboard blocks. */
  render(local_id: string, size: BlockSize): ReactNode;
  slot_widgets?: readonly SlotWidget[];
  record_panels?: readonly RecordPanelEntry[];
  contextual_actions?: readonly ContextualActionEntry[];
};

export function widget_id(module_id: string, local_id: string): string {
  return module_id + WIDGET_ID_SEPARATOR + local_id;
}

/** Splits at the first colon. A former module id becomes the current one; an unknown module gives null. */
export function parse_widget_id(id: string): { moduleId: string; localId: string } | null {
  const colon = id.indexOf(WIDGET_ID_SEPARATOR);
  if (colon <= 0 || colon === id.length - 1) return null;
  const moduleId = resolve_module_id(id.slice(0, colon));
  return moduleId === undefined ? null : { moduleId, localId: id.slice(colon + 1) };
}

export function qualified_slot_widgets(contribution: WidgetContribution, module_id: string): Required<SlotWidget>[] {
  return (contribution.slot_widgets ?? []).map(({ id, former_ids = [], renderer }) => ({
    id: parse_widget_id(id) ? id : widget_id(module_id, id),
    former_ids,
    renderer,
  }));
}

/** Turns a module's catalogue into slot widgets. An entry that the manifest does not declare is logged and left out. */
export function declare_slot_widgets(
  module_id: string,
  catalogue: readonly WidgetCatalogEntry[],
  render: (local_id: string) => ReactNode,
  signature_of?: (local_id: string) => ViewSignature | undefined,
): SlotWidget[] {
  return catalogue.flatMap((entry) => {
    const id = widget_id(module_id, entry.id);
    const kind = declared_widget_kind(id);
    if (kind === undefined || !is_accepted_widget_kind(kind)) {
      console.error(`Widget non déclaré : ${id}`);
      return [];
    }
    const renderer: WidgetRenderer = {
      kind,
      get label() {
        return entry.label;
      },
      get signature_vue() {
        return signature_of?.(entry.id) ?? entry.signature_vue;
      },
      grid: { span: entry.span ?? DEFAULT_BLOCK_SIZE.span, rows: entry.rows ?? DEFAULT_BLOCK_SIZE.rows },
      render: () => render(entry.id),
    };
    return { id: entry.id, former_ids: entry.former_ids, renderer };
  });
}
