import { SaxesParser } from 'saxes';
import { decode_text } from '../encodings.ts';

/** Names are without their namespace prefix: "p" for `w:p`. */
export type XmlElement = { name: string; attributes: Record<string, string>; children: XmlElement[]; text: string };

const local_name = (name: string) => name.slice(name.indexOf(':') + 1);

/** Throws on XML that isn't well formed. Entities that a file declares are never expanded. */
export function parse_xml(bytes: Uint8Array): XmlElement {
  const document: XmlElement = { name: '', attributes: {}, children: [], text: '' };
  const open = [document];
  const parser = new SaxesParser({ position: false });
  const add_text = (text: string) => {
    const element = open.at(-1);
    if (element) element.text += text;
  };
  parser.on('opentag', (tag) => {
    const attributes: Record<string, string> = {};
    for (const [name, value] of Object.entries(tag.attributes)) attributes[local_name(name)] = String(value);
    const element = { name: local_name(tag.name), attributes, children: [], text: '' };
    open.at(-1)?.children.push(element);
    open.push(element);
  });
  parser.on('closetag', () => open.pop());
  parser.on('text', add_text);
  parser.on('cdata', add_text);
  parser.write(decode_text(bytes)).close();
  return document.children[0] ?? document;
}

/** The first element along a path of names. */
export function child(element: XmlElement | undefined, ...path: string[]): XmlElement | undefined {
  return path.reduce((parent, name) => parent?.children.find((candidate) => candidate.name === name), element);
}

export const children = (element: XmlElement | undefined, name: string) =>
  element?.children.filter((candidate) => candidate.name === name) ?? [];

/** Word keeps nearly every setting in an attribute `val`. */
export const setting = (element: XmlElement | undefined, ...path: string[]) =>
  child(element, ...path)?.attributes['val'];

export function number_setting(element: XmlElement | undefined, ...path: string[]): number | undefined {
  const number = Number.parseInt(setting(element, ...path) ?? '', 10);
  return Number.isNaN(number) ? undefined : number;
}

/** A switch is on when its element is there, unless its value says otherwise. Undefined when it isn't stated. */
export function switch_setting(element: XmlElement | undefined, ...path: string[]): boolean | undefined {
  const found = child(element, ...path);
  return found && !['0', 'false', 'off'].includes(found.attributes['val'] ?? '');
}
