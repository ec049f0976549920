/*
 * Renders `Message` several times from one descriptor whose count is 1200, each time with other
 * values laid over it, and compares the resulting text. It then switches the language to see the
 * mounted component follow. The language is module state, so the test puts it back to French
 * itself.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { set_locale } from './locale.ts';
import { Message } from './message.tsx';
import { describe_message } from './translate.ts';

test('placeholders take nodes, numbers and nothing, and the text follows the language', async () => {
  const pending = describe_message('approvals.queue.pending_count', { count: 1200 });
  const screen = await render(
    <>
      <p data-testid="node">
        <Message value={pending} parametres={{ count: <strong>beaucoup</strong> }} />
      </p>
      <p data-testid="number">
        <Message value={pending} />
      </p>
      <p data-testid="empty">
        <Message value={pending} parametres={{ count: false }} />
      </p>
      <p data-testid="string">
        <Message value="{count}" parametres={{ count: 1 }} />
      </p>
    </>,
  );
  const text_of = (id: string) => screen.getByTestId(id).element().textContent;
  // The plural form follows the descriptor's own count, 1200, and not the node that replaces it on
  // screen.
  expect(text_of('node')).toBe('Approbations : beaucoup éléments à décider');
  expect(screen.getByText('beaucoup').element().tagName).toBe('STRONG');
  expect(text_of('number')).toBe('Approbations : 1\u202F200 éléments à décider');
  // `false` is a given value that renders nothing, so the placeholder goes and the spaces on both
  // sides of it stay.
  expect(text_of('empty')).toBe('Approbations :  éléments à décider');
  expect(text_of('string')).toBe('{count}');

  set_locale('en');
  // Polled because the new text appears only once React has rendered again.
  await expect.poll(() => text_of('number')).toContain('1,200');
  set_locale('fr');
});
