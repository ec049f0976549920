import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';

type Schema = z.core.JSONSchema.JSONSchema;
type Property = Schema | boolean;

const JsonProperties = z.record(z.string(), z.json());

export type InputSchema = {
  type: 'object';
  properties: z.infer<typeof JsonProperties>;
  required: string[];
  additionalProperties?: false;
};

/**
 * The JSON Schema of a tool's arguments, and what its contracts say in words. Assistants refuse a schema whose root is
 * not one object: where a request has several forms, their fields are merged, and the notes list the forms.
 */
export function describe_input(contracts: z.ZodType[]): { schema: InputSchema; notes: string[] } {
  const forms = contracts.flatMap((contract) =>
    forms_of(z.toJSONSchema(contract, { io: 'input', unrepresentable: 'any' })),
  );
  const names = [...new Set(forms.flatMap(({ properties = {} }) => Object.keys(properties)))];
  const property = (name: string) => one_of(forms.flatMap<Property>(({ properties }) => properties?.[name] ?? []));
  const schema: InputSchema = {
    type: 'object',
    properties: JsonProperties.parse(Object.fromEntries(names.map((name) => [name, property(name)]))),
    required: names.filter((name) => forms.every(({ required }) => required?.includes(name))),
    ...(forms.every(({ additionalProperties }) => additionalProperties === false) && { additionalProperties: false }),
  };
  const notes = forms.flatMap(({ description }) => description ?? []);
  if (forms.length > 1) notes.push(`Formes admises (? = facultatif) :\n${forms.map(form_line).join('\n')}`);
  return { schema, notes };
}

const forms_of = (schema: Schema): Schema[] => (schema.oneOf ?? schema.anyOf)?.flatMap(forms_of) ?? [schema];

function one_of(variants: Property[]): Property {
  const distinct = variants.filter(
    (variant, index) => variants.findIndex((other) => isDeepStrictEqual(other, variant)) === index,
  );
  return distinct.length > 1
    ? { anyOf: distinct.filter((variant) => typeof variant === 'object') }
    : (distinct[0] ?? {});
}

/** `- mode = "history", target, limit?` */
function form_line({ properties = {}, required = [] }: Schema): string {
  const fields = Object.entries(properties).map(([name, field]) => {
    if (typeof field === 'object' && field.const !== undefined) return `${name} = ${JSON.stringify(field.const)}`;
    return required.includes(name) ? name : `${name}?`;
  });
  return `- ${fields.join(', ')}`;
}
