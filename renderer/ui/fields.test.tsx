/*
 * Exercises the form controls in a real browser, where focus, layout and computed styles can be
 * measured. The tests cover the link between a label and its field, equal heights of field and
 * button, and a checkbox whose state is held by a small wrapper component.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Button } from './button.tsx';
import { Checkbox } from './checkbox.tsx';
import { Input, Textarea } from './input.tsx';
import { Label } from './label.tsx';

test('a label leads to its field and says that it is required', async () => {
  const screen = await render(
    <>
      <Label.Root htmlFor="email" required>
        Adresse e-mail
      </Label.Root>
      <Input id="email" type="email" />
      <Label.Root htmlFor="note" visuallyHidden>
        Note
      </Label.Root>
      <Textarea id="note" disabled placeholder="Rien" />
    </>,
  );
  // Typing goes to whatever has focus, so the value arrives only if clicking the label focused the
  // input.
  await screen.getByText('Adresse e-mail').click();
  await userEvent.keyboard('a@b.fr');
  await expect.element(screen.getByLabelText('Adresse e-mail (obligatoire)')).toHaveValue('a@b.fr');
  await userEvent.tab();
  // The disabled textarea can't take focus and nothing else follows, so Tab leaves the focus on
  // the body.
  expect(document.activeElement).toBe(document.body);
  // The hidden label keeps a box 1 px wide instead of being removed from the layout.
  expect(screen.getByText('Note').element().getBoundingClientRect().width).toBe(1);
});

test.each(['xcompact', 'compact', 'regular', 'comfy'])(
  'field and button line up in the density %s',
  async (density) => {
    // `items-start` matters: flex items stretch by default, which would make the heights equal
    // whatever the controls' own sizes.
    const screen = await render(
      <div data-density={density} className="flex w-[240px] items-start">
        <Input aria-label="Nom" />
        <Button size="field">Tout ajouter</Button>
      </div>,
    );
    const field = screen.getByRole('textbox').element().getBoundingClientRect();
    const button = screen.getByRole('button').element().getBoundingClientRect();
    expect(field.height).toBe(button.height);
  },
);

function Choice() {
  const [checked, set_checked] = useState<boolean | 'indeterminate'>('indeterminate');
  return (
    <>
      <Checkbox.Root id="all" checked={checked} onCheckedChange={set_checked} />
      <Label.Root htmlFor="all">Tout sélectionner</Label.Root>
    </>
  );
}

test('a checkbox answers to its label and to Space, and shows the mark of its state', async () => {
  const screen = await render(<Choice />);
  const box = screen.getByRole('checkbox', { name: 'Tout sélectionner' });
  // Marks are judged by computed display, as a path may be in the DOM yet hidden. One whose data
  // ends in "h7", a horizontal stroke, counts as the dash, any other as the tick.
  const marks = () =>
    [...box.element().querySelectorAll('path')]
      .filter((path) => getComputedStyle(path).display !== 'none')
      .map((path) => (path.getAttribute('d')?.endsWith('h7') ? 'dash' : 'tick'));

  await expect.element(box).toBePartiallyChecked();
  expect(marks()).toEqual(['dash']);
  await screen.getByText('Tout sélectionner').click();
  await expect.element(box).toBeChecked();
  expect(marks()).toEqual(['tick']);
  // Space acts on the focused element, so this also relies on the label click having moved focus
  // to the box.
  await userEvent.keyboard(' ');
  await expect.element(box).not.toBeChecked();
  expect(marks()).toEqual([]);
});
