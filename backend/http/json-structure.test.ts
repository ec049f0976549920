import { expect, test } from 'vitest';
import { open_structure_check, structure_fault } from './json-structure.ts';

test.each([
  ['{"a":[1,2,{"b":"[[[["}]}', undefined],
  [String.raw`{"a\"]":"\\","b":"\\\"]]"}`, undefined],
  ['{}]', 'unbalanced'],
  [`"]${String.raw`\"`}"${'['.repeat(65)}`, 'too_deep'],
  [`{"a":[${'{},'.repeat(200_000)}0]}`, 'too_many'],
])('%.40s is judged alike in one piece and in two', (text, fault) => {
  expect(structure_fault(text)).toBe(fault);
  const bytes = Buffer.from(text);
  for (let end = 0; end <= Math.min(bytes.length, 40); end += 1) {
    const find_fault = open_structure_check();
    expect(find_fault(bytes.subarray(0, end)) ?? find_fault(bytes.subarray(end)), `cut at ${end}`).toBe(fault);
  }
});
