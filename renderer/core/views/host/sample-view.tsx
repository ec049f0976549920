/*
 * Supplies fixed fields and three rows, a ViewWidget already wired to them, and a reader that
 * turns the page back into titles. SampleView spreads the caller's props after its own, so a test
 * passes just what differs. shown_titles looks its answers up in ROWS, so it only works while the
 * widget shows these rows.
 */
import { WidgetPlacementContext } from '#renderer/ui/widget.tsx';
import { options } from '../model/sample-fields.ts';
import type { FieldDescriptor } from '../model/types.ts';
import { parse_view_config } from '../model/view-config.ts';
import { system_view_descriptors } from '../saved/saved-views.ts';
import { ViewWidget } from './view-widget.tsx';
import type { ViewWidgetProps } from './widget-props.ts';

// A small list of documents for the tests of this folder.

export const FIELDS: FieldDescriptor[] = [
  { key: 'title', label: 'Titre', type: 'text' },
  { key: 'status', label: 'Statut', type: 'enum', enumValues: options({ open: 'Ouvert', closed: 'Clos' }) },
  { key: 'due', label: 'Échéance', type: 'date' },
  { key: 'pages', label: 'Pages', type: 'number' },
  { key: 'fees', label: 'Honoraires', type: 'number' },
];

/**
 * A search for "bail" keeps rows 1 and 3 and one for "rural" keeps row 3 alone; the tests count on
 * these results.
 */
export const ROWS = [
  { id: '1', title: 'Bail commercial', status: 'open', due: '2026-03-14', pages: 12, fees: 900 },
  { id: '2', title: 'Acte de cession', status: 'closed', due: '2026-01-05', pages: 40, fees: 2400 },
  { id: '3', title: 'Bail rural', status: 'open', due: '2026-06-30', pages: 7, fees: 450 },
];

export const ALL_ID = 'system:pieces:all';
const SYSTEM_VIEWS = system_view_descriptors('pieces', [
  { slug: 'all', name: 'Toutes', config: parse_view_config({}) },
]);

/**
 * A prop passed as undefined still replaces the default: resourceKind={undefined} takes "pieces"
 * away.
 */
export function SampleView({ fullscreen = true, ...props }: Partial<ViewWidgetProps> & { fullscreen?: boolean }) {
  return (
    <WidgetPlacementContext value={fullscreen ? 'fullscreen' : 'embedded'}>
      <div style={fullscreen ? { height: 400 } : undefined}>
        <ViewWidget
          title="Pièces"
          descriptors={FIELDS}
          data={ROWS}
          resourceKind="pieces"
          viewId={ALL_ID}
          systemViews={SYSTEM_VIEWS}
          {...props}
        />
      </div>
    </WidgetPlacementContext>
  );
}

/** The titles of the rows on screen, in order. */
export function shown_titles(): string[] {
  const lines = [...document.querySelectorAll('[role="row"]')];
  // A row that holds none of the titles gives an empty array, which flatMap drops.
  return lines.flatMap((line) => ROWS.find(({ title }) => line.textContent?.includes(title))?.title ?? []);
}
