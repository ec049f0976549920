import { expect, test } from 'vitest';
import { z } from 'zod';
import { SERVED_OPERATIONS } from './served-operations.ts';

const NAME_FIELD =
  /^(p_)?(titl|titre|label|libelle|nam|nom$|prenoms|denomination|designation|variant|download|tags|etiquettes|categories)/;
const OTHERS = [
  'classement/classification-data label', // Looks for a label as it is stored.
  'configure-provider libelle', // Refuses these marks, as the names of models do.
];

type Field = { name: string; schema: z.ZodString };

/** The text fields of a contract, at any depth. */
function text_fields(schema: unknown, name = ''): Field[] {
  if (schema instanceof z.ZodString) return [{ name, schema }];
  if (schema instanceof z.ZodObject) {
    return Object.entries(schema.shape).flatMap(([key, field]) => text_fields(field, key));
  }
  if (schema instanceof z.ZodUnion) return schema.options.flatMap((option) => text_fields(option, name));
  if (schema instanceof z.ZodPipe) return text_fields(schema.in, name);
  if (schema instanceof z.ZodArray) return text_fields(schema.element, name);
  const is_wrapper =
    schema instanceof z.ZodOptional || schema instanceof z.ZodNullable || schema instanceof z.ZodDefault;
  return is_wrapper ? text_fields(schema.unwrap(), name) : [];
}

test('no name that is accepted holds a mark that turns the reading direction, and none is refused for one', () => {
  const fields = SERVED_OPERATIONS.flatMap(({ name, operation }) =>
    text_fields(operation.request)
      .filter((field) => NAME_FIELD.test(field.name) && field.schema.safeParse('Bail').success)
      .map((field) => ({ ...field, name: `${name} ${field.name}` })),
  ).filter(({ name }) => !OTHERS.includes(name));
  expect(fields.length).toBeGreaterThan(40);

  const names = ['عقد إيجار تجاري', 'חוזה שכירות (2024)', 'Bail – Zoé & fils'];
  for (const { name, schema } of fields) {
    for (const text of names) expect([name, schema.safeParse(text).data]).toEqual([name, text]);
    for (const mark of '\u200e\u200f\u202a\u202b\u202c\u202d\u202e\u2066\u2067\u2068\u2069') {
      expect([name, schema.safeParse(`${mark} annexe${mark}fdp.exe`).data?.trim()]).toEqual([name, 'annexefdp.exe']);
    }
  }
});
