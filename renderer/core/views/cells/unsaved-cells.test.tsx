import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { FieldType } from '#renderer/manifest/types/field-type.ts';
import { FIELD_TYPES } from '../model/field-types.ts';
import { SAMPLE_TYPES, SAMPLES, StoredCell, sample_descriptor } from './sample-fields.tsx';

/** A choice or a tick is sent at once. */
const TYPING_TYPES = SAMPLE_TYPES.filter(
  (type) => !['none', 'select', 'checkbox'].includes(FIELD_TYPES[type].inlineEditor),
);
const TYPED: Partial<Record<FieldType, string>> = { number: '7', date: '2026-05-01', date_precision: '2026-05' };

function window_asks(): boolean {
  const leaving = new Event('beforeunload', { cancelable: true });
  window.dispatchEvent(leaving);
  return leaving.defaultPrevented;
}

test.each(TYPING_TYPES)('leaving the window asks about a %s from the first key until it is stored', async (type) => {
  const answers = [Promise.withResolvers<boolean>(), Promise.withResolvers<boolean>()] as const;
  let sent = 0;
  const cell = { descriptor: sample_descriptor(type), value: SAMPLES[type].value };
  await render(
    <>
      <StoredCell {...cell} onCommit={() => answers[sent++]?.promise} />
      <p style={{ margin: '0 0 0 600px' }}>Ailleurs</p>
    </>,
  );
  const editor = () => document.querySelector('input, textarea');
  async function type_in() {
    await expect.poll(() => editor() === document.activeElement).toBe(true);
    await userEvent.fill(editor() ?? document.body, TYPED[type] ?? 'avenant');
  }

  await userEvent.tab();
  await userEvent.keyboard('{F2}');
  await expect.poll(editor).not.toBeNull();
  expect(window_asks()).toBe(false);
  await type_in();
  expect(window_asks()).toBe(true);
  await userEvent.keyboard('{Escape}');
  await expect.poll(editor).toBeNull();
  expect(window_asks()).toBe(false);

  await userEvent.keyboard('{F2}');
  await type_in();
  // Among several values, what was only typed may be a search.
  if (type === 'text_array') await userEvent.keyboard('{Enter}');
  await userEvent.click(page.getByText('Ailleurs'));
  await expect.poll(() => sent).toBe(1);
  expect(window_asks()).toBe(true);
  // Refused, the value is kept, and its editor opens again.
  answers[0].resolve(false);
  await expect.poll(editor).not.toBeNull();
  expect(window_asks()).toBe(true);
  await userEvent.click(page.getByText('Ailleurs'));
  await expect.poll(() => sent).toBe(2);
  answers[1].resolve(true);
  await expect.poll(window_asks).toBe(false);
});
