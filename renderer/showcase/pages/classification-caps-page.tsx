/*
 * Renders one editable cell per case to show how a field behaves around its limit on selected
 * values. Two builders make the descriptors: categories have a hard cap that varies by case, tags
 * have a fixed limit plus an optional advised count. Each case pairs a descriptor with the first
 * few labels of one shared list, and the page lays the cases out in a grid.
 */
import { FieldCell } from '#renderer/core/views/cells/field-cell.tsx';
import type { FieldDescriptor, ValueProvenances } from '#renderer/core/views/model/types.ts';
import { Icon } from '#renderer/ui/icons/icon.tsx';
import { Tooltip } from '#renderer/ui/tooltip.tsx';
import { do_nothing, PAGE_CLASSES, PAGE_TITLE_CLASSES } from '../showcase-section.tsx';
import { proposal_provenance } from './chip-fixtures.ts';

/**
 * Twelve labels, two more than the tag limit of 10, so options remain to choose from even when the
 * limit is reached. Cases take their values from the start, so the order decides which ones are
 * selected.
 */
const CAP_OPTION_LABELS = [
  'Alpha',
  'Bravo',
  'Cèdre',
  'Delta',
  'Écho',
  'Foxtrot',
  'Golf',
  'Hôtel',
  'Indigo',
  'Juliet',
  'Kilo',
  'Lima',
];

function category_cap_descriptor(max: number): FieldDescriptor {
  // Each option uses its label as its value, because the cases pass plain labels as the selected
  // values and the two must match.
  return {
    key: 'cat',
    label: 'Catégories',
    type: 'text_array',
    icon: Icon.Star,
    editable: true,
    dynamicOptions: CAP_OPTION_LABELS.map((label) => ({ value: label, label })),
    maxSelected: max,
    capDisplay: 'hard',
  };
}

/**
 * Without an argument `capSoft` is undefined, which is the case where the advised count has not
 * been read yet.
 */
function tag_cap_descriptor(soft?: number): FieldDescriptor {
  // The limit is 10 whatever the advice. With an advised count of 5, seven tags are past the
  // advice but still under the limit. Here the labels are given as plain suggestions, where
  // categories list them as options.
  return {
    key: 'tag',
    label: 'Étiquettes',
    type: 'text_array',
    icon: Icon.Tag,
    editable: true,
    suggestions: CAP_OPTION_LABELS,
    maxSelected: 10,
    capDisplay: 'soft',
    capSoft: soft,
  };
}

/**
 * Keyed by the label of the value it describes. It covers the first three labels, and the case
 * that uses it selects exactly three, so all of its selected values are proposed.
 */
const PROPOSED_TAG_PROVENANCE: ValueProvenances = Object.fromEntries(
  CAP_OPTION_LABELS.slice(0, 3).map((label, index) => [
    label,
    proposal_provenance(`fixture-${index}`, 'Extraite du document'),
  ]),
);

/**
 * Takes the first `count` labels: 3 gives Alpha, Bravo and Cèdre. A count above twelve would
 * quietly give twelve.
 */
const cap_case = (id: string, title: string, descriptor: FieldDescriptor, count: number) => ({
  id,
  title,
  descriptor,
  value: CAP_OPTION_LABELS.slice(0, count),
});

/**
 * The figures in the titles are typed by hand and must follow the arguments: the third case passes
 * a cap of 2 and a count of 3, hence 3 sur 2. That excess can only come from the starting value,
 * which shows how a cell treats values already over its cap.
 */
const CAP_CASES = [
  cap_case('cat-sous', 'Catégories — sous le plafond (1 sur 2)', category_cap_descriptor(2), 1),
  cap_case('cat-plafond', 'Catégories — au plafond (2 sur 2)', category_cap_descriptor(2), 2),
  cap_case('cat-exces', 'Catégories — excédent hérité (3 sur 2)', category_cap_descriptor(2), 3),
  cap_case('tag-sous', 'Étiquettes — sous le conseillé (4)', tag_cap_descriptor(5), 4),
  cap_case('tag-entre', 'Étiquettes — entre conseillé et limite (7)', tag_cap_descriptor(5), 7),
  cap_case('tag-limite', 'Étiquettes — limite atteinte (10)', tag_cap_descriptor(5), 10),
  cap_case(
    'tag-propose',
    'Étiquettes — valeurs proposées dans le sélecteur (3)',
    { ...tag_cap_descriptor(5), provenance_valeurs: PROPOSED_TAG_PROVENANCE },
    3,
  ),
  cap_case('tag-sans-conseil', 'Étiquettes — conseil pas encore lu (2)', tag_cap_descriptor(), 2),
];

/** Classification fields below, at and above their caps. The cap shows in the picker of each cell. */
export function PlafondShowcase() {
  // Values are constants and committing does nothing, so an edit is not kept by the page. The id
  // also goes into `data-case`, which gives each case a stable hook in the DOM.
  return (
    <Tooltip.Provider>
      <main id="plafond-showcase" data-density="compact" className={PAGE_CLASSES}>
        <h1 className={PAGE_TITLE_CLASSES}>Plafond de classification — vitrine</h1>
        <div className="grid grid-cols-[repeat(auto-fill,minmax(360px,1fr))] gap-4">
          {CAP_CASES.map(({ id, title, descriptor, value }) => (
            <section key={id} data-case={id} className="flex flex-col gap-1">
              <h2 className="font-semibold text-small">{title}</h2>
              <div className="w-[288px] rounded-sm border border-border-subtle">
                <FieldCell descriptor={descriptor} value={value} onCommit={do_nothing} />
              </div>
            </section>
          ))}
        </div>
      </main>
    </Tooltip.Provider>
  );
}
