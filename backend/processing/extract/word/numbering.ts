import { format_number } from '../number-formats.ts';
import type { Style, Styles } from './styles.ts';
import { child, children, number_setting, setting, switch_setting, type XmlElement } from './xml.ts';

/** What Word prints before a paragraph of a list. The file doesn't hold it: it has to be counted. */
export type ListMarker = { kind: 'bullet'; depth: number; sign: string } | { kind: 'number'; text: string };

const LEVELS = 9;

type Level = {
  format: string;
  /** "%1.%2." stands for the counters of the first two levels. */
  pattern: string;
  start: number;
  /** The level starts again after a paragraph of a level above this one; 0: never. */
  restarts_above: number;
  /** Writes the numbers of all levels in digits. */
  is_legal: boolean;
  style_id: string | undefined;
};

type List = {
  levels: Level[];
  /** Shared by the lists that have the same definition: one goes on where the other stopped. */
  counters: (number | undefined)[];
  /** Levels at which this list starts again, the first time that it is used at them. */
  restarts: Set<number>;
};

/** Returns a function to call for every paragraph in document order: it counts, and gives the paragraph's marker. */
export function read_numbering(part: XmlElement | undefined, styles: Styles): (style: Style) => ListMarker | undefined {
  const lists = read_lists(part, styles);
  return ({ list_id, list_level, lineage }) => {
    const list = lists.get(list_id);
    if (!list) return undefined;
    const linked = lineage.map((id) => list.levels.findIndex(({ style_id }) => style_id === id));
    const depth = list_level ?? linked.find((index) => index !== -1) ?? 0;
    const level = list.levels[depth];
    if (!level) return undefined;
    count(list, depth);
    if (level.format === 'bullet') return { kind: 'bullet', depth, sign: level.pattern };
    const text = level.pattern.replace(/%([1-9])/g, (_, digit) => {
      const shown = list.levels[digit - 1];
      const format = level.is_legal && shown?.format !== 'decimalZero' ? 'decimal' : shown?.format;
      return format_number(list.counters[digit - 1] ?? shown?.start ?? 1, format ?? 'decimal');
    });
    return { kind: 'number', text };
  };
}

function count({ levels, counters, restarts }: List, depth: number): void {
  levels.forEach(({ start, restarts_above }, index) => {
    const counter = counters[index];
    // A level that was skipped counts as begun: after "1.1.1" comes "2.", not "1.".
    if (index < depth) counters[index] = counter ?? start;
    else if (index === depth) counters[index] = restarts.delete(index) || counter === undefined ? start : counter + 1;
    else if (depth < restarts_above) counters[index] = undefined;
  });
}

function read_lists(part: XmlElement | undefined, styles: Styles): Map<string | undefined, List> {
  const by = (name: string, key: string) => new Map(children(part, name).map((one) => [one.attributes[key], one]));
  const [definitions, instances] = [by('abstractNum', 'abstractNumId'), by('num', 'numId')];
  const definition_of = (id: string | undefined) => definitions.get(setting(instances.get(id), 'abstractNumId'));
  const shared_counters = new Map<XmlElement | undefined, List['counters']>();

  const lists = new Map<string | undefined, List>();
  for (const [id, instance] of instances) {
    // A definition may only point to a list style, whose own list has the levels.
    const list_style = setting(definition_of(id), 'numStyleLink');
    const definition = definition_of(list_style === undefined ? id : styles(list_style).list_id);
    if (id === undefined || id === '0' || !definition) continue;
    const counters = shared_counters.get(definition) ?? [];
    shared_counters.set(definition, counters);
    const restarts = new Set<number>();
    const levels = Array.from({ length: LEVELS }, (_, index) => {
      const is_this_level = ({ attributes }: XmlElement) => attributes['ilvl'] === String(index);
      const override = children(instance, 'lvlOverride').find(is_this_level);
      const level = read_level(child(override, 'lvl') ?? children(definition, 'lvl').find(is_this_level), index);
      const start = number_setting(override, 'startOverride');
      if (start !== undefined) restarts.add(index);
      return { ...level, start: start ?? level.start };
    });
    lists.set(id, { levels, counters, restarts });
  }
  return lists;
}

function read_level(level: XmlElement | undefined, index: number): Level {
  return {
    format: setting(level, 'numFmt') ?? setting(level, 'AlternateContent', 'Fallback', 'numFmt') ?? 'decimal',
    pattern: setting(level, 'lvlText') ?? '',
    start: number_setting(level, 'start') ?? 0,
    restarts_above: number_setting(level, 'lvlRestart') ?? index,
    is_legal: switch_setting(level, 'isLgl') ?? false,
    style_id: setting(level, 'pStyle'),
  };
}
