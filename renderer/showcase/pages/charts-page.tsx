/*
 * Lays out a page that shows each chart type once or more, then the same rows as data views at
 * several widths. Most of it is fixed markup over constant data. Two demos hold state of their
 * own: one keeps a copy of the rows so that cells can be edited and rows deleted, the other keeps
 * a view configuration that its toolbar changes and its view reads. The views all start from one
 * shared source object and override what they need after spreading it, so the order of the props
 * matters.
 */
import { useState } from 'react';
import { StatWidget } from '#renderer/core/views/charts/stat-widget.tsx';
import { ViewToolbar } from '#renderer/core/views/host/view-toolbar.tsx';
import { ViewWidget } from '#renderer/core/views/host/view-widget.tsx';
import {
  available_templates,
  chart_axis_candidates,
  chart_measure_candidates,
  chart_split_candidates,
} from '#renderer/core/views/model/templates-and-pivots.ts';
import type { ViewConfig } from '#renderer/core/views/model/types.ts';
// biome-ignore lint/suspicious/noShadowRestrictedNames: the component, not the built-in of the same name.
import { DataView } from '#renderer/core/views/templates/data-view.tsx';
import { WIDTH_COMPACT_MIN, WIDTH_FULL_MIN } from '#renderer/ui/container-width.ts';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { WidgetGrid } from '#renderer/ui/widget-grid.tsx';
import { ChartWidget, SparklineWidget } from '../chart-widget.tsx';
import { Caption, do_nothing, fixture_row_id, PAGE_CLASSES, PAGE_TITLE_CLASSES } from '../showcase-section.tsx';
import {
  COUNT_SEGMENTS,
  DAY_CATEGORIES,
  DEMO_DESCRIPTORS,
  DEMO_ROWS,
  DEMO_SITE_SERIES,
  DEMO_TEMPLATES,
  DEMO_VIEW_CONFIG,
  HEATMAP_ROWS,
  LIBRARY_TREE,
  MONTH_CATEGORIES,
  SECOND_SITE,
  SOURCE_SEGMENTS,
  STATUS_BUCKETS,
  TREND_SERIES,
} from './chart-fixtures.ts';

const FRESHNESS = 'Fixtures — vitrine';
/**
 * Shared by all the views on the page. Being built once at module level, it gives them the same
 * descriptors, rows and id function on each render.
 */
const SOURCE = { descriptors: DEMO_DESCRIPTORS, data: DEMO_ROWS, getRowId: fixture_row_id };
/**
 * A template must be possible for these fields and also be listed in DEMO_TEMPLATES. The filter
 * keeps the order given by `available_templates`. It runs once at load, as the descriptors never
 * change.
 */
const OFFERED_TEMPLATES = available_templates(DEMO_DESCRIPTORS).filter((template) => DEMO_TEMPLATES.includes(template));
const SUBHEADING_CLASSES = 'font-semibold text-h3 leading-heading';
/**
 * Sets no height: each use adds its own, 24rem or 32rem. Content that outgrows that height is
 * clipped here unless an inner element scrolls.
 */
const FRAME_CLASSES = 'flex flex-col overflow-hidden rounded-md border border-border-subtle';

/**
 * The title doubles as the React key, so two entries may not share one. The first three widths are
 * capped by `max-w-full`, so on a page narrower than 720 px the first box is smaller than its
 * caption says. In the last one, `resize-x` needs an overflow other than visible to work; the box
 * starts at 560 px and can go from 260 px up to 860 px or the full width, whichever is less. Class
 * names are written out whole because Tailwind finds them by scanning the source text.
 */
const SIZE_WITNESSES = [
  {
    caption: 'Widget large — 720 px (palier attendu : full)',
    title: 'Palier full (720 px)',
    className: 'w-[720px] max-w-full',
  },
  {
    caption: 'Widget intermédiaire — 450 px (palier attendu : compact)',
    title: 'Palier compact (450 px)',
    className: 'w-[450px] max-w-full',
  },
  {
    caption: 'Widget étroit — 300 px (palier attendu : minimal)',
    title: 'Palier minimal (300 px)',
    className: 'w-[300px] max-w-full',
  },
  {
    caption:
      'Widget redimensionnable — glissez la poignée en bas à droite (transition full → compact → minimal en continu)',
    title: 'Redimensionnable',
    className: 'w-[560px] min-w-[260px] max-w-[min(860px,100%)] resize-x overflow-hidden pb-3',
  },
];

/** Every kind of chart, and one view at several widths. */
export function DatavizShowcase() {
  // The tooltip provider wraps the whole section, so all views below share the 300 ms delay. The
  // two views in the grid get their template and axes as fixed props, without a toolbar: a line
  // over the days with two measures, then bars by source with clics alone. The size witnesses
  // differ only in the class of their box and their title, which makes width the one thing being
  // compared.
  return (
    <Tooltip.Provider delayDuration={300}>
      <section aria-labelledby="dataviz-showcase-title" className={PAGE_CLASSES}>
        <h2 id="dataviz-showcase-title" className={PAGE_TITLE_CLASSES}>
          Dataviz — brique ChartWidget
        </h2>
        <Caption>
          Chaque graphique porte une légende aux séries décochables, une ligne de fraîcheur et la palette de huit
          couleurs. L’animation s’arrête quand le système demande moins de mouvement.
        </Caption>
        <Charts />

        <h3 className={SUBHEADING_CLASSES}>Dispositions « graphique » de la Vue</h3>
        <Caption>
          Les mêmes lignes en courbe, puis en barres : la vue associe ses champs aux axes. Ce sont des dispositions,
          comme le kanban et la frise.
        </Caption>
        <WidgetGrid label="Dispositions de Vue" minColumn="24rem">
          <div className={`${FRAME_CLASSES} h-[24rem]`}>
            <DataView {...SOURCE} template="line" chartXKey="jour" chartMeasureKeys={['clics', 'impressions']} />
          </div>
          <div className={`${FRAME_CLASSES} h-[24rem]`}>
            <DataView {...SOURCE} template="bars" chartCategoryKey="source" chartMeasureKeys={['clics']} />
          </div>
        </WidgetGrid>

        <h3 className={SUBHEADING_CLASSES}>Vue & tailles — widget à paliers, hors widget, dispositions basculables</h3>
        <Caption>
          La même vue dans des widgets de largeurs témoins, puis sans widget, en pleine largeur. La disposition
          (tableau, courbe, barres) se choisit dans la barre d’outils. Celle-ci se replie dans son menu de réglages
          quand la place manque : chaque ViewWidget mesure son propre cadre.
        </Caption>
        <ReviewChecklist />
        {SIZE_WITNESSES.map(({ caption, title, className }) => (
          <div key={title} className="flex flex-col gap-2">
            <Caption>{caption}</Caption>
            <div className={className}>
              <ViewWidget {...SOURCE} config={DEMO_VIEW_CONFIG} title={title} />
            </div>
          </div>
        ))}
        <div className="flex flex-col gap-2">
          <Caption>
            Affordances du tableau dans un widget — survolez une cellule (crayon d’édition) ou une ligne (colonne
            actions : ouvrir · nouvel onglet · supprimer · Aperçu)
          </Caption>
          <div className="w-[720px] max-w-full">
            <TableAffordancesDemo />
          </div>
        </div>
        <div className="flex flex-col gap-2">
          <Caption>
            Vue hors widget (plein écran) — ViewToolbar + DataView composés directement, sans cadre Widget
          </Caption>
          <FullWidthViewDemo />
        </div>
      </section>
    </Tooltip.Provider>
  );
}

/**
 * Returns a fragment, so its chart and grids become direct children of the page section and take
 * its spacing.
 */
function Charts() {
  // The second chart reuses the series of the first but starts with one of the three hidden,
  // leaving the first site and its comparison. Two texts are typed by hand and must follow their
  // data: the gauge label `87 %` matches the value 87 on a scale of 0 to 100, and the stat
  // footnote's 44 is the sum of STATUS_BUCKETS.
  return (
    <>
      <ChartWidget
        type="line"
        title="Courbe temporelle multi-séries (~130 pts × 3 séries + comparaison N-1)"
        series={DEMO_SITE_SERIES}
        freshness="Fixtures déterministes — vitrine, données non réelles"
        height={280}
      />
      <WidgetGrid label="États initiaux" minColumn="20rem">
        <ChartWidget
          type="line"
          title="Exemplaire aux séries PARTIELLEMENT décochées"
          series={DEMO_SITE_SERIES}
          defaultHiddenIds={[SECOND_SITE]}
          freshness={FRESHNESS}
        />
      </WidgetGrid>
      <WidgetGrid label="Types dataviz" minColumn="20rem">
        <ChartWidget
          type="bars"
          title="Barres empilées"
          segments={SOURCE_SEGMENTS}
          categories={MONTH_CATEGORIES}
          freshness={FRESHNESS}
        />
        <ChartWidget
          type="bars"
          title="Décompte à valeurs entières faibles (graduations entières)"
          segments={COUNT_SEGMENTS}
          categories={DAY_CATEGORIES}
          freshness={FRESHNESS}
        />
        <ChartWidget type="heatmap" title="Heatmap / matrice" rows={HEATMAP_ROWS} freshness={FRESHNESS} />
        <ChartWidget type="treemap" title="Treemap" root={LIBRARY_TREE} freshness={FRESHNESS} />
        <ChartWidget
          type="gauge"
          title="Jauge / compteur"
          value={87}
          min={0}
          max={100}
          valueLabel="87 %"
          freshness={FRESHNESS}
        />
        <StatWidget
          title="Stat (bloc scalaire autonome — StatWidget en direct)"
          buckets={STATUS_BUCKETS}
          footnote="Sur les 44 documents affichés — vitrine"
        />
        <div className="flex flex-col gap-2">
          <Caption>Sparkline (déclinaison compacte de la courbe — fiche article 9.15) :</Caption>
          <SparklineWidget serie={TREND_SERIES} />
        </div>
      </WidgetGrid>
    </>
  );
}

/**
 * The two thresholds are read from the width constants, so the text follows when they change. The
 * 24rem in the third point is plain text and has to be updated by hand.
 */
function ReviewChecklist() {
  return (
    <div className="rounded-md border border-border-subtle bg-surface-structure p-4 text-small">
      <p className="mb-2 font-semibold">À juger à l’œil, dans l’application de bureau</p>
      <ol className="list-decimal ps-5">
        <li>
          Les seuils : compact sous {WIDTH_FULL_MIN} px, minimal sous {WIDTH_COMPACT_MIN} px.
        </li>
        <li>Le pied de pagination suit les mêmes paliers que la barre d’outils.</li>
        <li>La hauteur par défaut du corps d’un widget : 24rem, que les témoins ne changent pas.</li>
        <li>La largeur du panneau de réglages replié, une fois qu’il contient les contrôles déplacés.</li>
        <li>Un constructeur de filtres ouvert depuis le panneau replié.</li>
        <li>À observer : redimensionner pendant qu’un menu replié est ouvert ferme ce menu.</li>
      </ol>
    </div>
  );
}

/**
 * Makes the table's editing props work on local state. DEMO_ROWS itself is never changed, so the
 * other views keep showing the original rows, and mounting this demo again brings back all twelve.
 */
function TableAffordancesDemo() {
  // The row type is inferred from the constant, which is how clics can be either a number or null
  // here.
  const [rows, set_rows] = useState(DEMO_ROWS);
  // Null means no active row. The change handler turns an absent row into null too, so the state
  // never holds undefined.
  const [active_id, set_active_id] = useState<string | null>(null);
  // `data` must come after the spread of SOURCE, or the constant rows would replace the edited
  // ones. Committing a cell copies the matching row with one field changed and leaves the other
  // row objects as they were: setting clics to 12 on row 3 yields a new object for row 3 alone.
  // Both updates start from the latest rows passed to the updater, so quick changes in a row do
  // not undo each other. The type argument lets the callbacks read `id` and `page` with their
  // types.
  return (
    <ViewWidget<(typeof DEMO_ROWS)[number]>
      {...SOURCE}
      data={rows}
      config={DEMO_VIEW_CONFIG}
      title="Affordances du tableau (crayon d'édition + colonne actions)"
      onCommitCell={({ id }, key, value) =>
        set_rows((all) => all.map((row) => (row.id === id ? { ...row, [key]: value } : row)))
      }
      onOpenRow={do_nothing}
      onDeleteRow={({ id }) => set_rows((all) => all.filter((row) => row.id !== id))}
      activeRowId={active_id}
      onActiveRowChange={(row) => set_active_id(row?.id ?? null)}
      openRowLabel={({ page }) => `Ouvrir ${page}`}
      deleteRowLabel={({ page }) => `Supprimer ${page}`}
    />
  );
}

/**
 * Joins a toolbar and a view without the widget around them. The whole configuration is one state
 * object: the toolbar reports a change, the setter replaces one key, and the next render hands the
 * result to both.
 */
function FullWidthViewDemo() {
  const [config, set_config] = useState(DEMO_VIEW_CONFIG);
  const { template, globalFilter, columnVisibility, chartXKey, chartCategoryKey, chartMeasureKeys, chartSplitKey } =
    config;
  // Passed to the toolbar and to the view alike, so the controls cannot show something other than
  // what is drawn. A new setting that both need belongs here.
  const shared = {
    template,
    globalFilter,
    columnVisibility,
    chartXKey,
    chartCategoryKey,
    chartMeasureKeys,
    chartSplitKey,
  };
  // These three go to the view alone. No toolbar handler below writes them, so they keep their
  // starting values for the life of the demo.
  const { dateDisplay, dateFormat, density } = config;
  // The type parameter ties the value to the chosen key, so `setter('template')` accepts a
  // template and refuses a list of measures.
  function setter<Key extends keyof ViewConfig>(key: Key) {
    // Builds on the current state and not on the `config` of this render, so two changes made in
    // the same event both survive. With `setter('template')('bars')`, the filter and the axes stay
    // as they were.
    return (value: ViewConfig[Key]) => set_config((current) => ({ ...current, [key]: value }));
  }
  // The candidates for axis, measures and split are worked out from the current template on each
  // render, so they change in the same step as the template. On the inner box, `min-h-0` lets the
  // view shrink below the height of its content; without it a long table would push past the 32rem
  // frame and be cut off.
  return (
    <div className={`${FRAME_CLASSES} h-[32rem]`}>
      <ViewToolbar
        {...shared}
        descriptors={DEMO_DESCRIPTORS}
        availableTemplates={OFFERED_TEMPLATES}
        axisCandidates={chart_axis_candidates(DEMO_DESCRIPTORS, template)}
        measureCandidates={chart_measure_candidates(DEMO_DESCRIPTORS, template)}
        splitCandidates={chart_split_candidates(DEMO_DESCRIPTORS, template)}
        onTemplateChange={setter('template')}
        onGlobalFilterChange={setter('globalFilter')}
        onColumnVisibilityChange={setter('columnVisibility')}
        onChartXKeyChange={setter('chartXKey')}
        onChartCategoryKeyChange={setter('chartCategoryKey')}
        onChartMeasureKeysChange={setter('chartMeasureKeys')}
        onChartSplitKeyChange={setter('chartSplitKey')}
      />
      <div className="flex min-h-0 flex-1 flex-col">
        <DataView {...SOURCE} {...shared} settings={{ dateDisplay, dateFormat, density }} />
      </div>
    </div>
  );
}
