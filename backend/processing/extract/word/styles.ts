import { children, number_setting, setting, switch_setting, type XmlElement } from './xml.ts';

/** What a style says of its paragraphs, with all that it inherits. */
export type Style = {
  /** 0 for the document's title, then 1 to 9. */
  heading_rank?: number;
  is_contents_entry?: boolean;
  is_bold?: boolean;
  list_id?: string;
  list_level?: number;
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
      is_bold: switch_setting(element, 'rPr', 'b') ?? base.is_bold,
      lineage: [id, ...base.lineage],
    };
    known.set(id, style);
    return style;
  };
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
  };
}
