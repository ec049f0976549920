/*
 * Browser tests of the components that tell the user about a state: work in progress, messages,
 * alerts and text that is cut short. They check what assistive technologies receive, by role,
 * name, busy state and announcements, and what is really visible, by measured heights and by the
 * element found at a point. Several tests render the same component again with other props,
 * because what matters is the change from one state to the next.
 */
import type { ReactNode } from 'react';
import { expect, test } from 'vitest';
import { render, renderHook } from 'vitest-browser-react';
import { AnnouncerContext, useAnnounceOnChange } from './announcer.ts';
import { ExpandableContent } from './expandable-content.tsx';
import { InlineAlert } from './inline-alert.tsx';
import { PendingState, type PendingStateProps } from './pending-state.tsx';
import { Skeleton } from './skeleton.tsx';

test('a pending region stays in the page while idle and is filled when work starts', async () => {
  const region = (active: boolean) => (
    <PendingState active={active} label="Vérification…" indicator="●">
      <Skeleton className="h-6" />
    </PendingState>
  );
  const screen = await render(region(false));
  // The element itself is kept, to be compared after the new render. A live region is announced
  // reliably when it is already in the page before its content changes, so it must be filled and
  // not replaced.
  const status = screen.getByRole('status').element();
  expect([status.getAttribute('aria-busy'), status.textContent]).toEqual(['false', '']);
  expect(status.querySelector('[data-slot="skeleton"]')).toBeNull();

  await screen.rerender(region(true));
  await expect.element(screen.getByRole('status', { name: 'Vérification…' })).toHaveAttribute('aria-busy', 'true');
  expect(screen.getByRole('status').element()).toBe(status);
});

// Each row gives the props, the expected accessible name and the expected `aria-busy`, where null
// means that the attribute is absent. A status is not named by its own content, so a visible label
// names it only where the component links the two.
test.each<[string, PendingStateProps, string, string | null]>([
  ['a label alone', {}, '', null],
  ['a label that names', { labelled: true }, 'Lecture', null],
  ['placeholders under a text', { children: <Skeleton /> }, 'Lecture', null],
  ['placeholders under a node', { label: <b>Lecture</b>, children: <Skeleton /> }, 'Lecture', null],
  ['an inline region', { density: 'inline' }, 'Lecture', 'true'],
])('%s: accessible name and busy state', async (_, props, name, busy) => {
  // The row's props come last, so one of them can replace the text label by a node.
  const screen = await render(<PendingState label="Lecture" {...props} />);
  const status = screen.getByRole('status');
  await expect.element(status).toHaveAccessibleName(name);
  expect(status.element().getAttribute('aria-busy')).toBe(busy);
});

test('a message is announced when it first shows and when it changes, not at every render', async () => {
  const spoken: string[] = [];
  // Makes the hook to render; `first` decides whether the message present at mounting is
  // announced.
  const say = (first: boolean) => (message?: string) => useAnnounceOnChange(message ?? '', 'polite', first);
  // The announcer is replaced by one that records, so the test sees each message with its
  // politeness.
  const wrapper = ({ children }: { children: ReactNode }) => (
    <AnnouncerContext value={(message, politeness) => spoken.push(`${politeness}: ${message}`)}>
      {children}
    </AnnouncerContext>
  );
  const later = await renderHook(say(false), { initialProps: 'un', wrapper });
  // "un" is there from the start and stays silent. "deux" is spoken when it replaces it, not when
  // it is repeated, and once more after the message has changed in between: two announcements in
  // all.
  for (const message of ['un', 'deux', 'deux', '', 'deux']) await later.rerender(message);
  expect(spoken).toEqual(['polite: deux', 'polite: deux']);

  await renderHook(say(true), { initialProps: 'trois', wrapper });
  expect(spoken.at(-1)).toBe('polite: trois');
});

test('errors and urgent alerts interrupt, others wait', async () => {
  await render(
    <>
      <InlineAlert tone="error" slot="a" density="inline" messageId="field-error" />
      <InlineAlert tone="warning" slot="b" />
      <InlineAlert tone="info" slot="c" urgent icon={false} />
    </>,
  );
  const role_of = (slot: string) => document.querySelector(`[data-slot="${slot}-message"]`)?.getAttribute('role');
  // The tone decides for the first two; `urgent` turns the third, a mere info, into an alert.
  expect(['a', 'b', 'c'].map(role_of)).toEqual(['alert', 'status', 'alert']);
  expect(document.querySelector('#field-error')?.getAttribute('role')).toBe('alert');
  // Three alerts, one of them without its icon.
  expect(document.querySelectorAll('svg')).toHaveLength(2);
});

test('long content is cut after three lines, on demand whole, and asks only when something is hidden', async () => {
  const lines = (count: number) => (
    <div className="text-small">
      <ExpandableContent>
        {Array.from({ length: count }, (_, index) => `ligne ${index + 1}`).map((line) => (
          <p key={line}>{line}</p>
        ))}
      </ExpandableContent>
    </div>
  );
  const screen = await render(lines(2));
  const toggle = screen.getByRole('button');
  const height = () => document.querySelector('[data-slot="expandable-content-body"]')?.clientHeight;
  await expect.element(toggle).not.toBeInTheDocument();

  await screen.rerender(lines(10));
  await expect.element(toggle).toHaveTextContent('Afficher plus');
  // The height in pixels of the folded text at this font size; it moves with the type styles.
  expect(height()).toBe(67);
  await toggle.click();
  await expect.element(toggle).toHaveTextContent('Afficher moins');
  expect(height()).toBeGreaterThan(150);
  await toggle.click();
  // Polled, since the height may settle only after the click has returned.
  await expect.poll(height).toBe(67);

  // The same component gets shorter content, so it must measure again and take its button away.
  await screen.rerender(lines(2));
  await expect.element(toggle).not.toBeInTheDocument();
});

test('a folded text shows three lines and nothing of the fourth', async () => {
  const lines = ['un', 'deux', 'trois', 'quatre', 'cinq'].map((word) => (
    <p key={word} className="text-small leading-chrome">
      {word}
    </p>
  ));
  const screen = await render(<ExpandableContent>{lines}</ExpandableContent>);
  // A line that is cut off is still in the page and has a position, so finding it proves nothing.
  // The point just inside its top left corner belongs to it only if it is really shown there.
  const shows = (word: string) => {
    const line = screen.getByText(word).element();
    const { left, top } = line.getBoundingClientRect();
    return document.elementFromPoint(left + 4, top + 4) === line;
  };
  // The lines have their own line height, so the cut must follow it: a strip of "quatre" left
  // showing at that point would make the second value true.
  expect(['trois', 'quatre'].map(shows)).toEqual([true, false]);
});
