/** In the last resort the first column gives up its protection down to this width. */
const IDENTITY_SHRINK_CAP = 160;

export type WidthItem = {
  key: string;
  /** The desired width. */
  largeur: number;
  /** The width that the column shrinks to first, and the one that it shrinks to last. */
  plancher: number;
  minimum: number;
  /** The first column, which names the row and shrinks after all the others. */
  identite: boolean;
  protection_identite?: number;
  /** A column of long texts, which shrinks after the ordinary ones. */
  longue: boolean;
  /** Its share of the spare width; 0 never grows. */
  poids: number;
};

const is_ordinary = (item: WidthItem) => !item.identite && !item.longue;
const is_long = (item: WidthItem) => !item.identite && item.longue;
const is_identity = (item: WidthItem) => item.identite;

const SHRINK_PHASES: { applies: (item: WidthItem) => boolean; target: (item: WidthItem) => number }[] = [
  { applies: is_ordinary, target: (item) => item.plancher },
  { applies: is_long, target: (item) => item.plancher },
  { applies: is_ordinary, target: (item) => item.minimum },
  { applies: is_long, target: (item) => item.minimum },
  { applies: is_identity, target: (item) => Math.max(item.minimum, item.protection_identite ?? item.plancher) },
  {
    applies: is_identity,
    target: (item) => Math.max(item.minimum, Math.min(item.protection_identite ?? item.minimum, IDENTITY_SHRINK_CAP)),
  },
];

export const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

/** Grows or shrinks the columns towards the available width. They may still exceed it; the grid then scrolls. */
export function distribute_column_widths(items: readonly WidthItem[], available: number): Map<string, number> {
  let excess = sum(items.map((item) => item.largeur)) - available;
  if (excess <= 0) {
    const weights = sum(items.map((item) => item.poids));
    return new Map(items.map(({ key, largeur, poids }) => [key, largeur - (poids && (excess * poids) / weights)]));
  }

  const columns = items.map((item) => ({ item, width: item.largeur }));
  for (const { applies, target } of SHRINK_PHASES) {
    const spare = ({ item, width }: (typeof columns)[number]) =>
      applies(item) ? Math.max(0, width - target(item)) : 0;
    const reducible = sum(columns.map(spare));
    if (reducible <= 0 || excess <= 0) continue;
    const part = Math.min(1, excess / reducible);
    for (const column of columns) column.width -= part * spare(column);
    excess -= Math.min(excess, reducible);
  }
  return new Map(columns.map(({ item, width }) => [item.key, width]));
}

export type FillFloor = { key: string; plancher: number };

/** Shares the remaining width equally, except that no column goes under its floor. */
export function share_fill_width(fills: readonly FillFloor[], remaining: number): Map<string, number> {
  const widths = new Map<string, number>();
  let left = Number.isFinite(remaining) ? remaining : 0;
  let share: number | undefined;
  for (const { key, plancher } of [...fills].sort((a, b) => b.plancher - a.plancher)) {
    const equal_share = Math.floor(left / (fills.length - widths.size));
    if (share === undefined && plancher <= equal_share) share = equal_share;
    widths.set(key, share ?? plancher);
    left -= plancher;
  }
  return widths;
}
