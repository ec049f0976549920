import type { PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { z } from 'zod';
import { storable } from '../encodings.ts';
import type { Font, Piece } from './lines.ts';
import { sheet_of } from './running-heads.ts';

const FORM_FONT: Font = { name: 'form', is_monospace: false };

const Annotation = z.object({
  subtype: z.string(),
  rect: z.tuple([z.number(), z.number(), z.number(), z.number()]),
  hidden: z.boolean().optional(),
  checkBox: z.boolean().optional(),
  radioButton: z.boolean().optional(),
  fieldValue: z.union([z.string(), z.array(z.string())]).nullish(),
  exportValue: z.string().nullish(),
  buttonValue: z.string().nullish(),
  contentsObj: z.object({ str: z.string() }).optional(),
});

/** What was typed into a form or onto the page isn't part of the page's text. It goes after its label. */
export async function with_form_values(page: PDFPageProxy, pieces: Piece[]): Promise<Piece[]> {
  for (const found of await page.getAnnotations()) {
    const annotation = Annotation.safeParse(found).data;
    const text = annotation && storable(typed_text(annotation)).replace(/\s+/g, ' ').trim();
    if (!annotation || !text) continue;
    const { left, bottom, right, top } = sheet_of({ view: annotation.rect, rotate: page.rotate });
    const is_beside = ({ y }: Piece) => y >= bottom - 2 && y <= top;
    const before = pieces.findLastIndex((piece) => is_beside(piece) && piece.x < left);
    const after = pieces.findIndex(is_beside);
    const place = before !== -1 ? before + 1 : after !== -1 ? after : pieces.findLastIndex(({ y }) => y > top) + 1;
    const neighbour = pieces[before] ?? pieces[after];
    const size = (neighbour ?? pieces[place - 1])?.size ?? 10;
    pieces.splice(place, 0, {
      text: ` ${text} `,
      x: left,
      y: neighbour?.y ?? bottom,
      width: right - left,
      size,
      font: FORM_FONT,
    });
  }
  return pieces;
}

function typed_text(annotation: z.infer<typeof Annotation>): string {
  const { subtype, hidden, checkBox, radioButton, fieldValue, exportValue, buttonValue, contentsObj } = annotation;
  if (subtype === 'FreeText') return contentsObj?.str ?? '';
  if (subtype !== 'Widget' || hidden) return '';
  if (checkBox || radioButton) return fieldValue && fieldValue === (exportValue ?? buttonValue) ? '☒' : '☐';
  return [fieldValue ?? []].flat().join(', ');
}
