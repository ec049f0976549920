import type { Sides } from '../pdf/drawing.ts';
import type { Piece } from '../pdf/lines.ts';

/** What a table is made to have. All else is left to chance. */
export type Kind = {
  borders?: 'grid' | 'lines';
  /** Names that stand over two others. */
  has_upper_names?: boolean;
  /** Labels of several lines. */
  wraps?: boolean;
  /** Only numbers below 1,000, without cents. */
  is_whole?: boolean;
  order?: 'by column' | 'long labels last';
  /** Something else on the same page. */
  beside?: 'text' | 'boxes';
};
/** `upper` is the name over its column's name, if any. Figures in boxes have no label. */
export type Figure = { text: string; label: string; name: string; upper?: string };
export type ChanceTable = { pieces: Piece[]; sides: Sides; figures: Figure[]; names: string[]; labels: string[] };

type Align = 'left' | 'center' | 'right';
/** It reaches from the `first` to the `last` column. */
type Cell = { text: string; first: number; last: number; align: Align; is_name?: boolean; wraps?: boolean };

const NAMES = (
  'Qté,Prix unitaire HT,Remise,Total HT,Débit,Crédit,Solde,Appelé,Réglé,Base,Taux,TVA,Montant TTC,Devis Martin,' +
  'Devis Sotraba,Retenu,Tantièmes,Charges,Loyer,Dépôt de garantie,Exercice 2024,Exercice 2023,Écart,Honoraires,Frais,' +
  'Intérêts,Part salariale,Part patronale'
).split(',');
const UPPER_NAMES = ['Mouvements', 'Variation', 'Employeur'];
const BOX_NAMES = ['Durée', 'Échéance', 'Capital', 'Mensualité', 'Coût total'];
const LABELS = (
  'Loyer janvier,Ramette papier A4,Fissure en façade,Virement client,Enveloppes DL,Carte Leclerc,Prélèvement EDF,' +
  'Cotisation retraite,Entretien ascenseur,Eau froide,Garde-corps corrodé,Main-d’œuvre,Déplacement'
).split(',');
const LONG_LABELS = [
  'Réfection de la toiture du bâtiment B',
  'Honoraires du syndic pour travaux',
  'Remboursement de la taxe foncière au prorata',
  'Mme Françoise Kerbrat-Nguyen',
  'Fourniture et pose d’un receveur de douche',
];
const TOTALS = ['Total général', 'Acompte versé', 'Net à payer'];
const WORDS = 'la présente note est établie selon la convention que les parties ont signée et reste due'.split(' ');
const [BODY, BOLD] = ['body', 'bold'].map((name) => ({ name, is_monospace: false }));

/** The same choices for the same seed. */
function chance(seed: number) {
  let state = seed * 7919 + 13;
  const next = () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
  for (let turn = 0; turn < 5; turn += 1) next();
  const between = (from: number, to: number) => from + Math.floor(next() * (to - from + 1));
  const some = <T>(list: readonly T[], count: number) => {
    const rest = [...list];
    return Array.from({ length: count }, () => rest.splice(between(0, rest.length - 1), 1)).flat();
  };
  const pick = <T>(...list: [T, ...T[]]) => list[between(0, list.length - 1)] ?? list[0];
  return { is: (share: number) => next() < share, next, between, some, pick };
}
type Chance = ReturnType<typeof chance>;

/** About as wide as in a usual font without serifs. */
const width_of = (text: string, size: number) =>
  [...text].reduce((sum, sign) => {
    const width = /\d/.test(sign) ? 0.556 : /[ ,.’ilfjt-]/.test(sign) ? 0.278 : /[A-ZÉmw]/.test(sign) ? 0.72 : 0.53;
    return sum + width * size;
  }, 0);

function wrap(text: string, width: number, size: number): string[] {
  const lines: string[] = [];
  for (const word of text.split(' ')) {
    const longer = `${lines.at(-1)} ${word}`;
    if (lines.length > 0 && width_of(longer, size) <= width) lines.splice(-1, 1, longer);
    else lines.push(word);
  }
  return lines;
}

/** What the rows say, from above: names, labels with their figures, totals. The first column is that of the labels. */
function fill({ is, between, some, pick }: Chance, kind: Kind) {
  const figure_align = pick<Align>('right', 'right', 'right', 'right', 'center', 'left');
  const name_align = pick<Align>('left', 'center', 'right', figure_align, figure_align);
  const names = some(NAMES, between(kind.has_upper_names ? 3 : 2, 6));
  const columns = names.map((name, index) => {
    const may_differ = index < names.length - 1;
    return { name, is_count: kind.is_whole || (may_differ && is(0.25)), is_empty: may_differ && is(0.15) };
  });
  const rows: Cell[][] = [];
  const uppers = new Map<string, string>();
  if (kind.has_upper_names) {
    const align = pick<Align>('center', 'center', 'left');
    const row: Cell[] = [];
    for (let first = between(1, 2); first < names.length; first += between(2, 3)) {
      const text = UPPER_NAMES[row.length] ?? '';
      row.push({ text, first, last: first + 1, align, is_name: true });
      for (const name of names.slice(first - 1, first + 1)) uppers.set(name, text);
    }
    rows.push(row);
  }
  const label_name = is(0.9) ? ['Désignation'] : [];
  const heading = [
    ...label_name.map((text) => ({ text, column: 0 })),
    ...names.map((text, index) => ({ text, column: index + 1 })),
  ];
  rows.push(
    heading.map(({ text, column }) => {
      const align = column === 0 && name_align === 'right' ? 'left' : name_align;
      return { text, first: column, last: column, align, is_name: true, wraps: true };
    }),
  );

  const figures: Figure[] = [];
  const figure = (is_count: boolean | undefined, label: string, name: string): string => {
    const thousands = is(0.3) ? `${between(1, 12)} ` : '';
    const text = is_count ? String(between(1, 999)) : `${thousands}${between(100, 999)},${between(10, 99)}`;
    if (figures.some((other) => other.text === text)) return figure(is_count, label, name);
    figures.push({ text, label, name, upper: uppers.get(name) });
    return text;
  };
  const labels = some(kind.wraps ? [...LABELS.slice(0, 4), ...LONG_LABELS] : LABELS, between(2, 8));
  const blanks = pick(0, 0, 0.3, 0.5);
  for (const label of labels) {
    const row: Cell[] = [{ text: label, first: 0, last: 0, align: 'left', wraps: true }];
    columns.forEach(({ name, is_count, is_empty }, index) => {
      const is_needed = row.length === 1 && index === columns.length - 1;
      if (is_empty || (!is_needed && is(blanks))) return;
      row.push({ text: figure(is_count, label, name), first: index + 1, last: index + 1, align: figure_align });
    });
    rows.push(row);
  }
  const last = names.length;
  const total_column = pick(0, last - 1);
  for (const label of TOTALS.slice(0, is(0.5) ? between(1, 3) : 0)) {
    const text = figure(kind.is_whole, label, names[last - 1] ?? '');
    const align = total_column === 0 ? 'left' : 'right';
    // Over the empty cells before it.
    rows.push([
      { text: label, first: 0, last: total_column, align },
      { text, first: last, last, align: figure_align },
    ]);
  }
  return { names, rows, figures, uppers: [...uppers.values()], labels: [...labels, ...TOTALS], figure };
}

/** A page that is written from above; `y` is where its next line stands. */
function open_page({ between }: Chance, size: number) {
  const page = { size, leading: 1.2 * size, y: 780, pieces: [] as Piece[], sides: { upright: [], level: [] } as Sides };
  const put = (text: string, x: number, y: number, font = BODY) => {
    if (font) page.pieces.push({ text, x, y, width: width_of(text, size), size, font });
  };
  const write_prose = (x: number, width: number, count: number) => {
    const words = Array.from({ length: count }, () => WORDS[between(0, WORDS.length - 1)]).join(' ');
    for (const line of wrap(words, width, size)) {
      put(line, x, page.y);
      page.y -= page.leading;
    }
    page.y -= 2 * page.leading;
  };
  return Object.assign(page, { put, write_prose });
}
type Page = ReturnType<typeof open_page>;

/** Names with their figures under them, side by side. */
function draw_boxes({ is, between, some }: Chance, page: Page, figure: ReturnType<typeof fill>['figure']) {
  const { leading, sides, put, y } = page;
  const is_framed = is(0.5);
  some(BOX_NAMES, between(2, 4)).forEach((name, index) => {
    const left = 45 + 110 * index;
    put(name, left, y);
    put(figure(false, '', name), left, y - 1.3 * leading);
    if (!is_framed) return;
    const [from, to, bottom, top] = [left - 6, left + 94, y - 2 * leading, y + leading];
    sides.upright.push({ at: from, from: bottom, to: top }, { at: to, from: bottom, to: top });
    sides.level.push({ at: bottom, from, to }, { at: top, from, to });
  });
  page.y -= 5 * leading;
}

/** The edges of the columns. They are as wide as they must be, and share a part of what is free. */
function place_columns({ is, next, pick }: Chance, kind: Kind, names: string[], size: number, padding: number) {
  const names_wrap = is(0.3);
  const longest = kind.wraps ? pick('Kerbrat-Nguyen', 'Réfection de la toiture') : 'Garde-corps corrodé';
  const needed = [longest, ...names].map((name, index) => {
    const parts = names_wrap && index > 0 ? name.split(' ') : [name];
    return Math.max(...[...parts, '12 999,99'].map((text) => width_of(text, size))) + 2 * padding;
  });
  const free = Math.max(0, 500 - needed.reduce((sum, width) => sum + width, 0));
  const share = (next() * free) / names.length;
  const edges = [45];
  for (const [index, width] of needed.entries()) edges.push((edges[index] ?? 0) + width + (index > 0 ? share : 0));
  return edges;
}

function draw_rows({ pick }: Chance, kind: Kind, page: Page, rows: Cell[][], edges: number[], padding: number) {
  const { size, leading, sides, put } = page;
  const [left = 0, right = 0] = [edges[0], edges.at(-1)];
  const row_gap = 2 * pick(1, 2, 3, 4);
  // Where all lines are as far apart, only figures beside the first one tell which label is theirs.
  const place = row_gap < 0.5 * size ? 0 : pick(0, 0, 0.5, 1);
  const drawn: { turn: number; draw: () => void }[] = [];
  for (const row of rows) {
    const cells = row.map((cell) => {
      const [from = 0, to = 0] = [edges[cell.first], edges[cell.last + 1]];
      const width = to - from - 2 * padding;
      return { ...cell, from: from + padding, width, lines: cell.wraps ? wrap(cell.text, width, size) : [cell.text] };
    });
    const height = Math.max(...cells.map(({ lines }) => lines.length));
    const top = page.y + size;
    for (const { lines, from, width, align, is_name, first } of cells) {
      const start = page.y - place * (height - lines.length) * leading;
      const draw = () =>
        lines.forEach((line, index) => {
          const rest = width - width_of(line, size);
          const shift = align === 'left' ? 0 : align === 'center' ? rest / 2 : rest;
          put(line, from + shift, start - index * leading, is_name ? BOLD : BODY);
        });
      const is_late = kind.order === 'long labels last' && lines.length > 1;
      drawn.push({ draw, turn: kind.order === 'by column' ? first : Number(is_late) });
    }
    page.y -= height * leading + row_gap;
    if (kind.borders) sides.level.push({ at: top, from: left, to: right });
    if (kind.borders === 'grid') {
      const own = edges.filter((_, index) => !row.some(({ first, last }) => index > first && index <= last));
      sides.upright.push(...own.map((at) => ({ at, from: page.y + size, to: top })));
    }
  }
  if (kind.borders) sides.level.push({ at: page.y + size, from: left, to: right });
  for (const { draw } of drawn.toSorted((one, other) => one.turn - other.turn)) draw();
}

export function make_table(seed: number, kind: Kind): ChanceTable {
  const own = chance(seed);
  const page = open_page(own, own.pick(8, 9, 10, 11));
  const write_paragraph = () => page.write_prose(45, 480, own.between(8, 30));
  write_paragraph();
  const { names, rows, figures, uppers, labels, figure } = fill(own, kind);
  if (kind.beside === 'boxes') draw_boxes(own, page, figure);
  const padding = own.pick(3, 4, 6);
  const edges = place_columns(own, kind, names, page.size, padding);
  const [top, right = 0] = [page.y, edges.at(-1)];
  draw_rows(own, kind, page, rows, edges, padding);
  if (kind.beside === 'text' && right < 420) {
    page.y = top;
    page.write_prose(right + 25, 525 - right, own.between(20, 40));
  } else {
    page.y -= 2 * page.leading;
    write_paragraph();
  }
  return { pieces: page.pieces, sides: page.sides, figures, names: [...names, ...uppers], labels };
}
