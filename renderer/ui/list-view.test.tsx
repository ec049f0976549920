/*
 * Checks the list in a real browser, where rows have true heights and scrolling is real. The
 * helpers build rows of given heights and read what stands at the top of the visible part and how
 * far the bottom is. The virtualized form is tested for the rows it draws, for following output at
 * the bottom and for keeping its place while hidden; the plain form for its markup. Rows are
 * measured after drawing, so many positions are polled rather than read once.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ListView } from './list-view.tsx';

type Row = { id: number; height: number };

/**
 * The id is the position in the array: appending a height adds a row, and changing one resizes the
 * row with the same key.
 */
const rows = (heights: number[]): Row[] => heights.map((height, id) => ({ id, height }));
const draw = ({ id, height }: Row) => <div style={{ height }}>{`ligne ${id}`}</div>;
const scroller = () => document.querySelector<HTMLElement>('[data-slot="list-view"]') ?? document.body;
/**
 * What a reader sees first: the element just inside the top left corner, its exact offset, and the
 * full scroll height, which changes if measured heights are lost.
 */
const reading_place = () => {
  const { left, top } = scroller().getBoundingClientRect();
  const first = document.elementFromPoint(left + 5, top + 1);
  return { text: first?.textContent, top: first?.getBoundingClientRect().top, height: scroller().scrollHeight };
};
/** Waits until nothing has moved for a while: rows are measured after they are drawn. */
async function settled() {
  // Samples every 50 ms and ends after four repeats in a row, so about 200 ms without movement.
  // Any change sets the count back to 0.
  for (let [before, quiet] = ['', 0]; quiet < 4; ) {
    await new Promise((resolve) => setTimeout(resolve, 50));
    const now = JSON.stringify(reading_place());
    quiet = now === before ? quiet + 1 : 0;
    before = now;
  }
}
const distance_to_bottom = () => scroller().scrollHeight - scroller().scrollTop - scroller().clientHeight;

test('a list of 50,000 rows holds only those near the visible part, and scrolling draws only new ones', async () => {
  const renderItem = vi.fn(draw);
  const items = rows(Array.from({ length: 50_000 }, () => 30));
  await render(
    <ListView
      items={items}
      getItemKey={(row) => row.id}
      renderItem={renderItem}
      estimateSize={30}
      role="list"
      itemRole="listitem"
      ariaLabel="Dossiers"
      className="h-[300px]"
      itemClassName="relative px-2"
      itemProps={(row) => ({ className: 'px-3', style: { top: 5, color: 'red' }, 'data-row': row.id })}
    />,
  );
  const list = page.getByRole('list', { name: 'Dossiers' });
  // 300px hold 10 rows of 30px, and the default overscan adds 8 below; above the first row there
  // is nothing to add.
  expect(list.getByRole('listitem').elements()).toHaveLength(10 + 8);
  // 50,000 rows × 30px: the inner element has the full height, so the scrollbar is true to the
  // list.
  expect(list.element().clientHeight).toBe(1_500_000);

  const row = page.getByText('ligne 3', { exact: true }).element().parentElement;
  // The row's own `px-3` replaces the `px-2` shared by the items, while `relative` stays.
  expect(row?.className).toBe('relative px-3');
  // The caller's colour is kept but its `top: 5` is not, since the list places rows itself: row 3
  // starts at 3 × 30 = 90px.
  expect(row?.style).toMatchObject({ position: 'absolute', top: '0px', color: 'red', transform: 'translateY(90px)' });
  expect(row?.dataset).toMatchObject({ row: '3', index: '3' });

  // Forgets the first drawing, so that the calls counted below come from scrolling.
  renderItem.mockClear();
  await userEvent.wheel(page.getByText('ligne 5', { exact: true }), { delta: { y: 300 } });
  await expect.element(page.getByText('ligne 25')).toBeInTheDocument();
  // After 300px rows 10 to 19 are visible, and the overscan reaches row 27. Rows up to 17 were
  // drawn before and are memoised, which leaves 18 to 27.
  expect(renderItem.mock.calls.map(([drawn]) => drawn.id)).toEqual(
    Array.from({ length: 10 }, (_, index) => 18 + index),
  );

  scroller().scrollTop = scroller().scrollHeight;
  await expect.element(page.getByText('ligne 49999')).toBeVisible();
});

/**
 * The estimate of 120 differs from the heights used below, so following the bottom has to cope
 * with rows that change size once measured.
 */
function Conversation({ heights, stream = 0, thread = 1 }: { heights: number[]; stream?: number; thread?: number }) {
  return (
    <ListView
      items={rows(heights)}
      getItemKey={(row) => row.id}
      renderItem={draw}
      estimateSize={120}
      gap={16}
      className="h-[300px]"
      followOutput
      followOutputKey={stream}
      followOutputResetKey={thread}
      footer={<p>Rédaction en cours</p>}
    />
  );
}

test('a conversation stays at its bottom until the reader scrolls up, and starts there when it is another one', async () => {
  const heights = [400, 40, 700, 60];
  const view = await render(<Conversation heights={heights} />);
  await expect.poll(distance_to_bottom).toBe(0);
  await expect.element(page.getByText('Rédaction en cours')).toBeVisible();

  // A message higher than the threshold, then one that grows while it is written.
  await view.rerender(<Conversation heights={[...heights, 500]} />);
  await expect.poll(distance_to_bottom).toBe(0);
  await expect.element(page.getByText('ligne 4')).toBeInTheDocument();
  // No row is added here: the last one grows from 500 to 900, and the new `stream` value announces
  // the output.
  await view.rerender(<Conversation heights={[...heights, 900]} stream={1} />);
  await expect.poll(distance_to_bottom).toBe(0);

  // 50px from the bottom still counts as being there, so the next output is followed; the 100px
  // further down do not.
  await userEvent.wheel(page.getByText('Rédaction en cours'), { delta: { y: -50 } });
  await expect.poll(distance_to_bottom).toBe(50);
  await view.rerender(<Conversation heights={[...heights, 920]} stream={2} />);
  await expect.poll(distance_to_bottom).toBe(0);

  await userEvent.wheel(page.getByText('Rédaction en cours'), { delta: { y: -100 } });
  await expect.poll(distance_to_bottom).toBe(100);
  const reading_position = scroller().scrollTop;
  await view.rerender(<Conversation heights={[...heights, 1200, 80]} stream={3} />);
  // The last row grows by 280, and a new one adds 80 and a gap of 16: with the 100 already
  // scrolled, about 476px.
  await expect.poll(distance_to_bottom).toBeGreaterThan(400);
  expect(scroller().scrollTop).toBe(reading_position);

  // Heights and stream are unchanged, so the new `thread` alone sends the list to its bottom.
  await view.rerender(<Conversation heights={[...heights, 1200, 80]} stream={3} thread={2} />);
  await expect.poll(distance_to_bottom).toBe(0);
});

test('what the reader unfolds at the bottom is not scrolled away', async () => {
  // The heights given to `rows` are not used by this renderer: a row is as high as its summary
  // until it is unfolded.
  await render(
    <ListView
      items={rows([300, 300])}
      getItemKey={(row) => row.id}
      renderItem={(row) => (
        <details>
          <summary>{`sources ${row.id}`}</summary>
          <div style={{ height: 600 }} />
        </details>
      )}
      estimateSize={300}
      className="h-[100px]"
      followOutput
      footer={<div style={{ height: 90 }} />}
    />,
  );
  // Unfolding adds 600px without a new item or output key. Following that growth would push the
  // summary just clicked out of view.
  await page.getByText('sources 1').click();
  await expect.poll(distance_to_bottom).toBeGreaterThan(500);
  await expect.element(page.getByText('sources 1')).toBeVisible();
});

function Tab({ hidden }: { hidden: boolean }) {
  // Heights run from 20 to 60, averaging 40, against an estimate of 100: if measurements were
  // lost, the place and the total height would visibly shift.
  return (
    <div hidden={hidden}>
      <ListView
        items={rows(Array.from({ length: 200 }, (_, index) => 20 + (index % 5) * 10))}
        getItemKey={(row) => row.id}
        renderItem={draw}
        estimateSize={100}
        className="h-[300px]"
      />
    </div>
  );
}

test('a list hidden for a moment keeps the heights of its rows and its place', async () => {
  const view = await render(<Tab hidden={false} />);
  await userEvent.wheel(page.getByText('ligne 1', { exact: true }), { delta: { y: 900 } });
  // Rows that are measured on the way may take back a part of it.
  await expect.poll(() => scroller().scrollTop).toBeGreaterThan(700);
  await settled();
  const before = reading_place();
  await view.rerender(<Tab hidden />);
  // Leaves time for the hidden rows to be reported with a height of 0, which must not replace
  // their measured heights.
  await settled();
  await view.rerender(<Tab hidden={false} />);
  await expect.poll(reading_place).toEqual(before);
});

test('the plain form is a real list; a tree refuses a line that is no item of it', async () => {
  // `as const` keeps `virtualized` as the literal false, by which the props type tells the plain
  // form from the virtual one.
  const plain = {
    virtualized: false,
    items: rows([20, 20]),
    getItemKey: (row: Row) => row.id,
    renderItem: draw,
  } as const;
  const view = await render(
    <ListView
      {...plain}
      trailingItem="Voir plus"
      trailingItemProps={{ className: 'suite' }}
      itemClassName="p-1"
      itemProps={() => ({ className: 'p-2' })}
      footer="2 sur 9"
    />,
  );
  const items = page.getByRole('list').getByRole('listitem');
  // A row's own `p-2` replaces the shared `p-1`. The trailing line is a list item too, but takes
  // its class from `trailingItemProps` alone.
  expect(items.elements().map((item) => [item.textContent, item.className])).toEqual([
    ['ligne 0', 'p-2'],
    ['ligne 1', 'p-2'],
    ['Voir plus', 'suite'],
  ]);
  await expect.element(page.getByText('2 sur 9')).toBeVisible();

  // The same text is accepted in a tree as `footer`, which is drawn outside the element with the
  // role.
  await view.rerender(<ListView {...plain} role="tree" itemRole="treeitem" footer="Voir plus" />);
  await expect.element(page.getByRole('tree')).toBeVisible();
  // React logs an error thrown while rendering, and this one is expected.
  const silence = vi.spyOn(console, 'error').mockImplementation(() => {});
  await expect(render(<ListView {...plain} role="tree" trailingItem="Voir plus" />)).rejects.toThrow(
    /^ListView : .*trailingItem.*tree.*treeitem.*group.*footer/,
  );
  silence.mockRestore();
});
