import { read_stops, type Stops } from './tabbed-tables.ts';
import { child, children, number_setting, setting, switch_setting, type XmlElement } from './xml.ts';

/** How letters look. What isn't stated is left to the style, or to Word. */
export type Letters = {
  is_bold?: boolean;
  is_hidden?: boolean;
  /** "superscript" or "subscript". */
  position?: string;
  is_white?: boolean;
  /** In half-points. */
  size?: number;
  /** Something is painted under them, or around them: white ones can be seen. */
  has_ground?: boolean;
};

/** What a style says of its paragraphs, with all that it inherits. */
export type Style = Letters & {
  /** 0 for the document's title, then 1 to 9. */
  heading_rank?: number;
  is_contents_entry?: boolean;
  list_id?: string;
  list_level?: number;
  stops?: Stops;
  /** Its own id, then those of the styles that it is based on. */
  lineage: string[];
};

export type Styles = (id: string | undefined) => Style;

const BODY_TEXT_LEVEL = 9;

export function read_styles(part: XmlElement | undefined): Styles {
  const elements = new Map(children(part, 'style').map((style) => [style.attributes['styleId'], style]));
  const known = new Map<string, Style>();
  return function style_of(id): Style {
    const element = elements.get(id);
    if (id === undefined || !element) return { lineage: [] };
    const found = known.get(id);
    if (found) return found;
    // Set first, so that styles which are based on each other come to an end.
    known.set(id, { lineage: [] });
    const base = style_of(setting(element, 'basedOn'));
    // Built-in styles keep their English names in every language.
    const name = setting(element, 'name')?.toLowerCase() ?? '';
    const named_rank = name === 'title' ? '0' : /^(?:heading|titre) ?([1-9])$/.exec(name)?.[1];
    const own = with_properties(base, element);
    const style = {
      ...own,
      heading_rank: named_rank ? Number(named_rank) : own.heading_rank,
      is_contents_entry: /^toc \d/.test(name),
      ...lay_over(base, read_letters(element)),
      ...(paints_cells(element) && { has_ground: true }),
      lineage: [id, ...base.lineage],
    };
    known.set(id, style);
    return style;
  };
}

/** The type size of letters for which none is stated, in half-points. */
export function read_usual_size(part: XmlElement | undefined): number {
  const usual = children(part, 'style').find(({ attributes: { type, default: is_default } }) => {
    return type === 'paragraph' && ['1', 'true', 'on'].includes(is_default ?? '');
  });
  return number_setting(usual, 'rPr', 'sz') ?? number_setting(part, 'docDefaults', 'rPrDefault', 'rPr', 'sz') ?? 20;
}

/** A style with the paragraph properties of `element`, a paragraph or another style, laid over it. */
export function with_properties(style: Style, element: XmlElement): Style {
  const outline_level = number_setting(element, 'pPr', 'outlineLvl');
  const outline_rank = outline_level !== undefined && outline_level < BODY_TEXT_LEVEL ? outline_level + 1 : undefined;
  return {
    ...style,
    heading_rank: outline_level === undefined ? style.heading_rank : outline_rank,
    list_id: setting(element, 'pPr', 'numPr', 'numId') ?? style.list_id,
    list_level: number_setting(element, 'pPr', 'numPr', 'ilvl') ?? style.list_level,
    stops: read_stops(style.stops, element),
  };
}

/** A table's style may paint only some of its rows. */
const paints_cells = (style: XmlElement) =>
  [style, ...children(style, 'tblStylePr')].some(
    (part) => is_shaded(child(part, 'tcPr')) || is_shaded(child(part, 'tblPr')),
  );

const OUTLINES = ['outline', 'shadow', 'emboss', 'imprint', 'textOutline', 'textFill', 'glow', 'bdr'];

/** What a run, a paragraph or a style itself states. */
export function read_letters(element: XmlElement): Letters {
  const own = child(element, 'rPr');
  const colour = setting(own, 'color');
  const highlight = setting(own, 'highlight');
  const is_outlined = own?.children.some(({ name }) => OUTLINES.includes(name)) || undefined;
  const is_highlighted = highlight !== undefined && !['none', 'white'].includes(highlight) ? true : undefined;
  return {
    is_bold: switch_setting(own, 'b'),
    is_hidden: switch_setting(own, 'vanish'),
    position: setting(own, 'vertAlign'),
    is_white: colour === undefined ? undefined : /^(?:f[a-f]){3}$/i.test(colour),
    size: number_setting(own, 'sz'),
    has_ground: is_outlined ?? is_highlighted ?? (is_shaded(own) || is_shaded(child(element, 'pPr')) || undefined),
  };
}

export function lay_over(below: Letters, above: Letters): Letters {
  return {
    is_bold: above.is_bold ?? below.is_bold,
    is_hidden: above.is_hidden ?? below.is_hidden,
    position: above.position ?? below.position,
    is_white: above.is_white ?? below.is_white,
    size: above.size ?? below.size,
    has_ground: above.has_ground ?? below.has_ground,
  };
}

/** Whether properties give a ground of any colour but white. */
export function is_shaded(properties: XmlElement | undefined): boolean {
  const shading = child(properties, 'shd')?.attributes;
  const is_plain = ['clear', 'nil', undefined].includes(shading?.['val']);
  return shading !== undefined && !(is_plain && /^(?:auto|ffffff)?$/i.test(shading['fill'] ?? ''));
}
