import { expect, test } from 'vitest';
import { z } from 'zod';
import { SERVED_OPERATIONS } from './served-operations.ts';

/** The places of lists without a limit in a JSON schema. */
function unlimited_lists(schema: unknown, place: string): string[] {
  if (typeof schema !== 'object' || schema === null) return [];
  const is_unlimited =
    'type' in schema && schema.type === 'array' && !('maxItems' in schema || 'prefixItems' in schema);
  const inside = Object.entries(schema).flatMap(([key, part]) => unlimited_lists(part, `${place} ${key}`));
  return is_unlimited ? [place, ...inside] : inside;
}

test('every list in a request has an upper limit, so that no contract judges a hundred thousand items', () => {
  const schema_of = (request: z.ZodType) => z.toJSONSchema(request, { io: 'input', unrepresentable: 'any' });
  expect(unlimited_lists(schema_of(z.object({ ids: z.array(z.string()) })), 'sample')).toHaveLength(1);
  const found = SERVED_OPERATIONS.flatMap(({ name, operation }) => unlimited_lists(schema_of(operation.request), name));
  expect(found).toEqual([]);
});
