/*
 * Makes the data that both grids show: column descriptors, widths and 50 000 rows, with the `Grid`
 * type that each side implements. The rows come from a generator with a fixed seed, so each page
 * load yields the same ones and both sides can be held to the same expected titles. All the
 * helpers draw from that one sequence, so an added, removed or moved draw changes the values after
 * it.
 */
import type { EnumOption, FieldDescriptor, SortSpec } from '#renderer/core/views/model/types.ts';

const KINDS = ['Bail commercial', 'Avenant', 'Protocole de cession', 'État des lieux', 'Procès-verbal', 'Écritures'];
const NAMES = ['Morvan', 'Delaunay', 'Éluard', 'Castel', 'Orme', 'Lefèvre', 'Riou', 'Kerlann', 'Duval', 'Œhler'];
const CITIES = ['Rennes', 'Évry', 'Brest', 'Nîmes', 'Orléans', 'Lille', 'Angers', 'Sète'];
const AREAS = ['Droit immobilier', 'Droit des sociétés', 'Droit du travail', 'Droit rural', 'Droit fiscal'];
const TAGS = ['cession', 'garantie', 'urgent', 'signé', 'original', 'à relire'];

const STATUSES: EnumOption[] = [
  { value: 'done', label: 'Traité', tone: 'success' },
  { value: 'running', label: 'En traitement', tone: 'info' },
  { value: 'failed', label: 'Échec', tone: 'error' },
];

/**
 * The keys must match the fields of `make_row`. The widths add up to 1850 px: 280 for the title,
 * 200 for each of two lists and 130 for the other nine.
 */
export const DESCRIPTORS: FieldDescriptor[] = [
  { key: 'title', label: 'Titre', type: 'text' },
  { key: 'created', label: 'Créé le', type: 'date' },
  { key: 'areas', label: 'Catégories', type: 'text_array' },
  { key: 'status', label: 'Statut', type: 'enum', enumValues: STATUSES },
  { key: 'amount', label: 'Montant', type: 'number' },
  { key: 'client', label: 'Client', type: 'text' },
  { key: 'tags', label: 'Étiquettes', type: 'text_array' },
  { key: 'pages', label: 'Pages', type: 'number' },
  { key: 'due', label: 'Échéance', type: 'date' },
  { key: 'city', label: 'Ville', type: 'text' },
  { key: 'reference', label: 'Référence', type: 'text' },
  { key: 'hours', label: 'Heures', type: 'number' },
];

/** The same for both grids. */
export const COLUMN_WIDTHS: Record<string, number> = Object.fromEntries(
  DESCRIPTORS.map(({ key, type }) => [key, key === 'title' ? 280 : type === 'text_array' ? 200 : 130]),
);

let seed = 1;
function random(below: number): number {
  // The product stays below 2^53, so it is exact. From 1 the seed becomes 48 271, and 48 271 % 6 =
  // 1 makes the first kind "Avenant".
  seed = (seed * 48_271) % 2_147_483_647;
  return seed % below;
}
const pick = <Item>(items: readonly Item[]) => items[random(items.length)];
/**
 * One to three neighbours from a random place. Near the end there may be fewer, but never none:
 * from the last item on, only that one is left.
 */
const some = (items: readonly string[]) => items.slice(random(items.length)).slice(0, 1 + random(3));
/**
 * `Date.UTC` carries surplus days into later months: day 32 of January is 1 February.
 */
const day = () => new Date(Date.UTC(2020, 0, 1 + random(2400))).toISOString().slice(0, 10);

/**
 * The title's number differs in each row, because 7919 and 50 021 have no common factor and the
 * index stays below 50 021: index 1 gives 7919, index 7 gives 5412. So a title identifies its row.
 */
function make_row(index: number) {
  return {
    id: `row-${index}`,
    title: `${pick(KINDS)} ${pick(NAMES)} n° ${(index * 7919) % 50_021}`,
    created: day(),
    areas: some(AREAS),
    status: pick(STATUSES)?.value,
    amount: random(10_000_000) / 100,
    client: `${pick(NAMES)} et ${pick(NAMES)}`,
    tags: some(TAGS),
    pages: 1 + random(400),
    due: day(),
    city: pick(CITIES),
    reference: `D-${random(1_000_000)}`,
    hours: random(400) / 4,
  };
}

export type BenchRow = ReturnType<typeof make_row>;

/** Through JSON, as rows arrive from the server. */
export const ROWS: BenchRow[] = JSON.parse(
  JSON.stringify(Array.from({ length: 50_000 }, (_, index) => make_row(index))),
);

/** What the steps need of a grid. */
export type Grid = {
  /**
   * Must come before the other calls. No call reports when its result is visible; the steps watch
   * `title_at` for that.
   */
  open(host: HTMLElement): void;
  sort(sort: SortSpec): void;
  search(query: string): void;
  scroller(): Element | null;
  /** The title shown in the row at this position, from 0. */
  title_at(index: number): string | undefined;
};
