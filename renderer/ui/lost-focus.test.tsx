/*
 * Removes, hides or blurs the focused element of a small page and checks where the focus lands.
 * Each test starts from the same markup and a newly installed listener. That listener acts one
 * frame and 50 ms after the focus leaves, so an expected move is polled for, while a focus that
 * must stay is checked after 200 ms.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { install_lost_focus } from './lost-focus.ts';

/**
 * The separator can take the focus but must be passed over, so that leaving the list backwards
 * reaches `before`.
 */
const SCREEN = `
  <div id="screen">
    <button id="before"></button>
    <div role="separator" tabindex="0"></div>
    <ul id="list">
      <li id="row1"><button id="open1"></button></li>
      <li id="row2"><span>2</span><button id="open2"></button><button id="delete2"></button></li>
      <li id="row3"><button id="open3"></button></li>
    </ul>
  </div>`;

const TABS = `
  <button role="tab" aria-selected="false" id="closed_tab"></button>
  <button role="tab" aria-selected="true" id="open_tab"></button>`;

const find = (id: string) => document.getElementById(id);
const focused = () => document.activeElement?.id;
let stop: () => void;

beforeEach(() => {
  document.body.innerHTML = SCREEN;
  stop = install_lost_focus();
});
afterEach(() => {
  stop();
  document.body.innerHTML = '';
});

// Later siblings come first, then earlier ones, then the level above. Without row2, `delete2`
// leads to row3; row3 is the last row, so `open3` leads back to the first button of row2.
test.each([
  ['delete2', () => find('row2')?.remove(), 'open3'],
  ['open3', () => find('row3')?.remove(), 'open2'],
  ['delete2', () => find('delete2')?.remove(), 'open2'],
  ['open1', () => find('list')?.replaceChildren('Aucun élément'), 'before'],
  ['open1', () => find('list')?.toggleAttribute('hidden'), 'before'],
  ['open1', () => find('list')?.toggleAttribute('inert'), 'before'],
  ['open1', () => find('list')?.setHTMLUnsafe(TABS), 'open_tab'],
])('when %s leaves the screen, its neighbour gets the focus (%#)', async (id, change, expected) => {
  find(id)?.focus();
  change();
  await expect.poll(focused).toBe(expected);
});

test('after a dialog whose opener is gone, the focus returns near it', async () => {
  find('delete2')?.focus();
  const portal = document.createElement('div');
  portal.innerHTML = '<div role="dialog"><button id="confirm"></button></div>';
  document.body.append(portal);
  // Entering another child of the body stores the neighbours of `delete2` for that layer.
  find('confirm')?.focus();
  find('row2')?.remove();
  portal.remove();
  await expect.poll(focused).toBe('open3');
});

test('a dialog that a menu opens keeps the focus, and gives it to a neighbour only of its own', async () => {
  const in_portal = (html: string) => {
    const portal = document.createElement('div');
    portal.innerHTML = html;
    document.body.append(portal);
    return portal;
  };
  find('open1')?.focus();
  const menu = in_portal('<div role="menu"><button id="item"></button></div>');
  find('item')?.focus();
  menu.remove();
  in_portal(
    '<div role="dialog" id="dialog" tabindex="-1"><button id="first"></button><button id="next"></button></div>',
  );
  find('dialog')?.focus();
  // The removed menu's restore has run by now: the dialog lies outside the menu's layer, so its
  // focus is not taken as lost.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(focused()).toBe('dialog');

  find('first')?.focus();
  find('first')?.remove();
  // This dialog is in the layer of the removed button, so focus on it counts as lost.
  find('dialog')?.focus();
  await expect.poll(focused).toBe('next');
});

test('a screen takes the focus in its main part, and a focus that the user or a screen moved stays there', async () => {
  find('open1')?.focus();
  find('list')?.replaceChildren();
  // The marked paragraph wins over the button before it.
  find('list')?.insertAdjacentHTML('beforeend', '<button></button><p id="text" tabindex="0" data-main-focus></p>');
  await expect.poll(focused).toBe('text');

  find('text')?.remove();
  find('before')?.focus();
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(focused()).toBe('before');
  // `before` is still shown, so its blur is left alone.
  find('before')?.blur();
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(document.activeElement).toBe(document.body);
});
