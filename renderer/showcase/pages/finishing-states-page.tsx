/*
 * Shows view components in fixed sections, fed with constant descriptors and rows: two empty
 * tables, a dashboard in editing mode, a kanban board and a wide table next to a side panel. The
 * component translates its few texts once and hands them to the empty tables, while the other
 * captions are literals. After the first commit an effect moves the board to its last column and
 * scrolls to the section that the address hash names, so the section ids and that effect depend on
 * each other. Layout changes go to do_nothing, and the wide table is told not to persist its
 * session.
 */
import { useEffect, useState } from 'react';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import type { FieldDescriptor, Row } from '#renderer/core/views/model/types.ts';
import { DEFAULT_VIEW_CONFIG } from '#renderer/core/views/model/view-config.ts';
// biome-ignore lint/suspicious/noShadowRestrictedNames: the component, not the built-in of the same name.
import { DataView } from '#renderer/core/views/templates/data-view.tsx';
import { KanbanView } from '#renderer/core/views/templates/kanban-view.tsx';
import { StatCard } from '#renderer/core/views/templates/stat-card.tsx';
import { translate } from '#renderer/i18n/translate.ts';
import { DashboardGrid } from '#renderer/modules/dashboard/grid-editor.tsx';
import { Button } from '#renderer/ui/button.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { do_nothing, fixture_row_id, PAGE_CLASSES, PAGE_TITLE_CLASSES, ShowcaseSection } from '../showcase-section.tsx';

const TABLE = 'Exemples';
const NAME_FIELD: FieldDescriptor = { key: 'nom', label: 'Nom', type: 'text' };
/**
 * Both empty sections spread this object, so they differ only in their description and in the
 * button that the first one adds. The const assertion keeps the template as the literal 'table'
 * instead of widening it to string.
 */
const EMPTY_TABLE = { descriptors: [NAME_FIELD], data: [], getRowId: fixture_row_id, template: 'table' } as const;

/**
 * The key 'statut' has to stay equal to the pivotKey given to KanbanView, and its enum values to
 * those used in KANBAN_ROWS.
 */
const KANBAN_DESCRIPTORS: readonly FieldDescriptor[] = [
  NAME_FIELD,
  {
    key: 'statut',
    label: 'Étape',
    type: 'enum',
    enumValues: [
      { value: 'nouveau', label: 'Nouveau' },
      { value: 'analyse', label: 'Analyse' },
      { value: 'validation', label: 'Validation' },
      { value: 'traite', label: 'Traité' },
    ],
  },
];
/**
 * One row for each enum value, so no stage is left without a card, including the last one that the
 * page scrolls to. The first row is also the base of WIDE_ROWS, so a change to it shows in the
 * wide table too.
 */
const KANBAN_ROWS: readonly Row[] = [
  { id: '1', nom: 'Élément Alpha', statut: 'nouveau' },
  { id: '2', nom: 'Élément Bêta', statut: 'analyse' },
  { id: '3', nom: 'Élément Gamma', statut: 'validation' },
  { id: '4', nom: 'Élément Delta', statut: 'traite' },
];

/**
 * Keys count from 0 and labels from 1: index 0 gives colonne_0 with the label Colonne 1, and index
 * 9 gives colonne_9 with Colonne 10.
 */
const EXTRA_COLUMNS = Array.from(
  { length: 10 },
  (_, index): FieldDescriptor => ({
    key: `colonne_${index}`,
    label: `Colonne ${index + 1}`,
    type: 'text',
    priorite_adaptative: 'secondaire',
  }),
);
const WIDE_DESCRIPTORS = [NAME_FIELD, ...EXTRA_COLUMNS];
/**
 * The cell keys are derived from EXTRA_COLUMNS, so columns and values cannot drift apart:
 * colonne_0 holds 'Valeur 1' and colonne_9 holds 'Valeur 10'. The spread also brings in statut,
 * which has no descriptor in WIDE_DESCRIPTORS.
 */
const WIDE_ROWS: readonly Row[] = [
  { ...KANBAN_ROWS[0], ...Object.fromEntries(EXTRA_COLUMNS.map(({ key }, index) => [key, `Valeur ${index + 1}`])) },
];

/**
 * The layout and the catalog are both built from this block, which keeps the id 'vue' the same in
 * the two lists.
 */
const BLOCK = { id: 'vue', span: 3, rows: 5 } as const;
const LAYOUT = { blocks: [BLOCK] };
const CATALOG = [{ ...BLOCK, label: 'Éléments' }];

/**
 * Runs after the sections are in the DOM. The sideways scroll of the board does not depend on the
 * hash; the jump to a section does.
 */
function scroll_finitions_targets(): void {
  const board = document.querySelector('#finitions-kanban [data-slot="kanban-view"]');
  // scrollWidth is more than the furthest possible offset, and the browser clamps it, so the board
  // ends at its right edge whatever its width.
  if (board) board.scrollLeft = board.scrollWidth;
  const id = window.location.hash.slice(1);
  // For '#finitions-kanban' the id is 'finitions-kanban' and the section scrolls into view. An
  // empty hash gives an empty id, which fails the prefix test, as does a hash that belongs to
  // something else.
  if (id.startsWith('finitions-')) document.getElementById(id)?.scrollIntoView();
}

/** States that are hard to reach in the application. */
export function FinitionsShowcase() {
  // The initializer runs on mount only, so these texts keep the language that was active then.
  const [texts] = useState(() => ({
    empty: translate('generated.table.empty', { table: TABLE }),
    can_create: translate('generated.table.empty_create_description', { table: TABLE }),
    cannot_create: translate('generated.table.empty_description', { table: TABLE }),
    add: translate('generated.actions.add'),
  }));
  useEffect(scroll_finitions_targets, []);

  return (
    <Tooltip.Provider>
      <main data-slot="finitions-showcase" className={PAGE_CLASSES}>
        <h1 className={PAGE_TITLE_CLASSES}>Campagne 0.2.23 — états de vitrine</h1>
        <ShowcaseSection id="finitions-table-vide-avec-creation" title="Table générée vide — création permise">
          <div className="flex h-[16rem] flex-col">
            <DataView
              {...EMPTY_TABLE}
              emptyTitle={texts.empty}
              emptyDescription={texts.can_create}
              emptyCta={<Button>{texts.add}</Button>}
            />
          </div>
        </ShowcaseSection>
        <ShowcaseSection id="finitions-table-vide-sans-creation" title="Table générée vide — création non permise">
          <div className="flex h-[16rem] flex-col">
            <DataView {...EMPTY_TABLE} emptyTitle={texts.empty} emptyDescription={texts.cannot_create} />
          </div>
        </ShowcaseSection>
        <ShowcaseSection id="finitions-dashboard-edition" title="Tableau de bord — édition">
          <DashboardGrid
            editing
            label="Tableau de bord"
            layout={LAYOUT}
            catalog={CATALOG}
            blockLabel={() => 'Éléments'}
            renderBlock={() => <StatCard title="Éléments ouverts" value={42} />}
            onLayoutChange={do_nothing}
          />
        </ShowcaseSection>
        <ShowcaseSection id="finitions-kanban" title="Kanban — dernière colonne">
          <div className="flex h-[calc(13*var(--dashboard-row-unit)+12*var(--dashboard-row-gap))] w-(--row-panel-width) max-w-full flex-col">
            <KanbanView
              descriptors={KANBAN_DESCRIPTORS}
              data={KANBAN_ROWS}
              getRowId={fixture_row_id}
              pivotKey="statut"
            />
          </div>
        </ShowcaseSection>
        <ShowcaseSection id="finitions-panneau-droit" title="Tableau — panneau droit ouvert">
          <div className="grid grid-cols-[minmax(0,1fr)_var(--row-panel-width)] gap-3">
            <ViewWidget
              title={TABLE}
              config={DEFAULT_VIEW_CONFIG}
              descriptors={WIDE_DESCRIPTORS}
              data={WIDE_ROWS}
              getRowId={fixture_row_id}
              largeurs_adaptatives
              persistSession={false}
            />
            <aside className="rounded-md border border-border-subtle bg-surface-structure p-3 text-text-secondary">
              Panneau droit ouvert
            </aside>
          </div>
        </ShowcaseSection>
      </main>
    </Tooltip.Provider>
  );
}
