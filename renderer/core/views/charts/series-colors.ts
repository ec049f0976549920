import { is_one_of } from '../model/unknown-values.ts';

export const DATAVIZ_SERIES_VARS = [
  '--color-dataviz-serie-1',
  '--color-dataviz-serie-2',
  '--color-dataviz-serie-3',
  '--color-dataviz-serie-4',
  '--color-dataviz-serie-5',
  '--color-dataviz-serie-6',
  '--color-dataviz-serie-7',
  '--color-dataviz-serie-8',
] as const;

export const SERIES_COLOR_COUNT = DATAVIZ_SERIES_VARS.length;

const FNV_OFFSET_BASIS = 0x811c9dc5;
const FNV_PRIME = 0x01000193;

/** Chosen by a hash of the id (FNV-1a), so that a series has the same colour in every chart. */
export function series_color_var(id: string): (typeof DATAVIZ_SERIES_VARS)[number] {
  let hash = FNV_OFFSET_BASIS;
  for (let index = 0; index < id.length; index += 1) hash = Math.imul(hash ^ id.charCodeAt(index), FNV_PRIME);
  return DATAVIZ_SERIES_VARS[(hash >>> 0) % SERIES_COLOR_COUNT] ?? DATAVIZ_SERIES_VARS[0];
}

/** The declared colour counts only when it names one of the series variables. */
export function series_color_token(declared: string | undefined, id: string): string {
  return is_one_of(DATAVIZ_SERIES_VARS, declared) ? declared : series_color_var(id);
}

/** For use in a style. */
export function series_color(declared: string | undefined, id: string): string {
  return `var(${series_color_token(declared, id)})`;
}

/**
 * Gives the series of one chart different colours, as far as there are enough. A series keeps the colour of its id
 * unless another one has it; it then takes the next free one. The order of the list plays no part.
 */
export function with_distinct_colors<Series extends { id: string }>(series: readonly Series[]) {
  const colors = new Map<string, string>();
  const taken = new Set<string>();
  const assign = (id: string, color: string | undefined) => {
    if (color === undefined || colors.has(id) || taken.has(color)) return;
    colors.set(id, color);
    taken.add(color);
  };
  const ids = series.map(({ id }) => id).sort();
  for (const id of ids) assign(id, series_color_var(id));
  for (const id of ids) {
    const start = DATAVIZ_SERIES_VARS.indexOf(series_color_var(id));
    const following = [...DATAVIZ_SERIES_VARS.slice(start), ...DATAVIZ_SERIES_VARS];
    assign(
      id,
      following.find((color) => !taken.has(color)),
    );
  }
  return series.map((item) => ({ ...item, color: colors.get(item.id) }));
}
