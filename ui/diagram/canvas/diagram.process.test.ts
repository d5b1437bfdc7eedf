/*
 * Plays real mouse, key and touch input to a diagram in a browser, and checks what it tells
 * through its actions. The page is built and served once, and all tests share the server, the
 * browser and the page. Each test loads the page anew, so selection, focus and the log of told
 * calls start afresh. Places come from `find` and calls from `getTold`; what follows a moment
 * later is polled or waited for.
 */
import react from '@vitejs/plugin-react';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'puppeteer-core';
import { build, preview, type InlineConfig, type PreviewServer } from 'vite';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { launchBrowser } from '../../../main/window/browser.ts';
import type {} from '../../../testing/diagramTrial/trial.tsx';
import type {} from './bench.tsx';

let server: PreviewServer;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  const root = join(import.meta.dirname, '../../..');
  // Bundled, since every test loads the page anew: file by file, that would take longer than the test.
  const config: InlineConfig = {
    root,
    configFile: false,
    plugins: [react()],
    logLevel: 'error',
    build: {
      outDir: mkdtempSync(join(tmpdir(), 'trial-')),
      minify: false,
      rolldownOptions: { input: join(root, 'testing/diagramTrial/trial.html') },
    },
    preview: { port: 0 },
  };
  // The build comes first, since the preview serves the folder it writes.
  await build(config);
  server = await preview(config);
  browser = await launchBrowser({});
  page = await browser.newPage();
  await page.setViewport({ width: 1600, height: 1000 });
}, 60_000);
afterAll(async () => {
  // Optional, because this also runs when the setup failed before there was a browser or a server.
  await browser?.close();
  await server?.close();
});

beforeEach(async () => {
  await page.goto(`${server.resolvedUrls!.local[0]}testing/diagramTrial/trial.html`);
  // The order matters: the diagram has to be there before its view can be set, and the names of
  // the boxes follow the picture. At zoom 1 a pixel of the window is a unit of the canvas, so the
  // tests can add offsets directly.
  await page.waitForFunction(() => window.diagramBench?.sharp());
  await page.evaluate(() => window.diagramBench!.show(1));
  await page.waitForSelector('[data-id="orders"]');
});

/**
 * Gives a point in the window: on the given row, or on the box itself without one.
 */
const find = (boxId: string, row?: number) => page.evaluate((id, index) => diagramTrial!.find(id, index), boxId, row);
/**
 * Each entry is the name of an action followed by its arguments, the latest one last.
 */
const getTold = () => page.evaluate(() => diagramTrial!.told as [string, ...unknown[]][]);
const click = async ({ x, y }: { x: number; y: number }) => page.mouse.click(x, y);
/**
 * Passes through the middle in small steps, so the diagram sees a moving pointer and not a single
 * leap.
 */
const drag = async (from: { x: number; y: number }, to: { x: number; y: number }) => {
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  await page.mouse.move((from.x + to.x) / 2, (from.y + to.y) / 2, { steps: 3 });
  await page.mouse.move(to.x, to.y);
  await page.mouse.up();
};
const shift = ({ x, y }: { x: number; y: number }, right: number, down: number) => ({ x: x + right, y: y + down });

test('a box moves with what is selected together with it, and stops at the edge of the canvas', async () => {
  // The click selects orders alone, and the one with Control adds payments. The drag then takes
  // hold of orders, and both must follow.
  await click(await find('orders'));
  await page.keyboard.down('Control');
  await click(await find('payments'));
  await page.keyboard.up('Control');
  const start = await find('orders');
  await drag(start, shift(start, 50, 40));

  // Both have moved by the same 50 and 40: payments, for one, from 144, 144 to 194, 184.
  expect((await getTold()).at(-1)).toEqual([
    'onMoveBoxes',
    {
      boxes: [
        { id: 'payments', x: 194, y: 184 },
        { id: 'orders', x: 486, y: 184 },
      ],
      containers: [],
    },
  ]);
  // The pointer goes far beyond what the boxes may follow. Both stop when payments reaches 64, and
  // the 292 between them are kept: 486 less 194 before, 356 less 64 after.
  await drag(await find('payments'), { x: 5, y: 5 });
  expect((await getTold()).at(-1)).toMatchObject([
    'onMoveBoxes',
    {
      boxes: [
        { x: 64, y: 64 },
        { x: 356, y: 64 },
      ],
    },
  ]);
});

test('an edge resizes, Escape takes a gesture back', async () => {
  // The found point lies 70 right of the box's left edge and 15 below its top. With 154 and 126
  // more this is the lower right corner of a box of 224 by 141, and the drag makes it 254 by 161.
  const corner = shift(await find('payments'), 154, 126);
  await drag(corner, shift(corner, 30, 20));
  expect((await getTold()).at(-1)).toMatchObject([
    'onResizeBoxes',
    [{ id: 'payments', x: 144, y: 144, width: 254, height: 161 }],
  ]);

  // Moves far enough to be a drag before Escape is pressed. Letting go of the button afterwards
  // must not finish the move after all.
  await page.mouse.move(...(Object.values(await find('payments')) as [number, number]));
  await page.mouse.down();
  await page.mouse.move(500, 500, { steps: 3 });
  await page.keyboard.press('Escape');
  await page.mouse.up();
  // The one entry is the resize from before.
  expect(await getTold()).toHaveLength(1);
});

test('a relationship is drawn from the dot beside a row to a field, or between two', async () => {
  const row = await find('orders', 0);
  // The pointer rests on the row first, as the dot belongs to the row it is over.
  await page.mouse.move(row.x, row.y);
  const dot = shift(row, 163, 0);
  // Nearly all of a row means that row.
  await drag(dot, shift(await find('products', 2), 0, 6));
  // Six pixels below the middle of the row still hits the field itself, so the path ends in it.
  expect((await getTold()).at(-1)).toEqual([
    'onConnect',
    { fromPath: ['orders', 'orders._id'], toPath: ['products', 'products.sku'], isAlternative: false },
  ]);

  // Two pixels further down means the gap after the row. Now the path names just the box, and the
  // index 3 is the place after row 2, as rows count from 0.
  await page.mouse.move(row.x, row.y);
  await drag(dot, shift(await find('products', 2), 0, 8));
  expect((await getTold()).at(-1)).toMatchObject(['onConnect', { toPath: ['products'], insertIndex: 3 }]);
});

test('a field is dropped at a place, and never into itself', async () => {
  // Row 7 lies within the field of row 5, so nothing at all may be told.
  await drag(await find('orders', 5), await find('orders', 7));
  expect(await getTold()).toEqual([]);

  // Five pixels above the middle of the row means the place before it, hence `top`. No key is
  // held, so it is a move and not a copy.
  await drag(await find('orders', 1), shift(await find('payments', 3), 0, -5));
  expect((await getTold()).at(-1)).toEqual([
    'onDropField',
    {
      path: ['orders', 'orders.order_number'],
      targetPath: ['payments', 'payments.amount'],
      position: 'top',
      isCopy: false,
    },
  ]);
});

test('a drag that begins on a button of the header moves the box', async () => {
  const title = await find('orders');
  // Measures the element that carries the name, not the painted picture.
  const getPlace = async () => (await (await page.$('[data-id="orders"]'))!.boundingBox())!;
  // The names follow the picture a moment later.
  await expect.poll(async () => Math.round((await getPlace()).x - title.x)).toBe(-70);
  // From the left edge, the full width less 15 lands on a button near the right end of the header.
  const button = { x: title.x - 70 + (await getPlace()).width - 15, y: title.y };
  // Takes the focus away first. Were the drag to leave it alone, the body would still be active
  // and the check below would fail.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  await drag(button, shift(button, 50, 40));
  // What is typed next is for the diagram, and not for the input that had the focus before.
  expect(await page.evaluate(() => document.activeElement === document.body)).toBe(false);
  // A press on the button counts as one only if the pointer stays; once it drags, the box moves
  // and the button stays silent.
  expect((await getTold()).map(([name]) => name)).toContain('onMoveBoxes');
  expect((await getTold()).map(([name]) => name)).not.toContain('onPressButton');
});

test.each(['Control', 'Shift'] as const)('%s selects several boxes, and a click one of them alone', async (key) => {
  const payments = await find('payments');
  await page.keyboard.down(key);
  await click(payments);
  await click(await find('orders'));
  await page.keyboard.up(key);
  // Counted in the page's elements, which follow the picture later, so the tests poll it.
  const countSelected = () => page.evaluate(() => document.querySelectorAll('[aria-selected="true"]').length);
  await expect.poll(countSelected).toBe(2);

  // Both are selected by now, and a plain click must reduce that to the one clicked.
  await click(payments);
  await expect.poll(countSelected).toBe(1);
  // Longer than a slow second click needs to open the name for editing. This click hit a box that
  // was already selected, yet it was meant to select and not to rename.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(await page.$('input')).toBeNull();
});

test('a drag with Shift draws a frame, also where it begins on a line', async () => {
  // Left of the box, where a relationship runs into it.
  const line = shift(await find('orders', 2), -92, 0);
  await page.keyboard.down('Shift');
  await drag(line, shift(line, 40, 10));
  await page.keyboard.up('Shift');
  // The frame is only 10 high and can't enclose orders, so touching a box is enough. Comparing the
  // whole log also shows that the line under the pointer got nothing.
  expect(await getTold()).toEqual([['onSelectBoxes', ['orders']]]);
});

test('a diagram that is closed while something is dragged to its edge comes to rest', async () => {
  const start = await find('orders');
  await page.mouse.move(start.x, start.y);
  await page.mouse.down();
  // Two pixels from the right edge of a window 1600 wide, where a drag makes the diagram scroll on
  // by itself. The button stays down, so the scrolling is under way when the diagram closes.
  await page.mouse.move(1598, start.y, { steps: 3 });
  const frames = await page.evaluate(async () => {
    diagramTrial!.close();
    // Frames that were already asked for may still run out; counting starts after them.
    await new Promise((resolve) => setTimeout(resolve, 100));
    const request = window.requestAnimationFrame;
    let count = 0;
    // Counts each request and passes it on, so whatever still draws would go on and be counted
    // again.
    window.requestAnimationFrame = (draw) => {
      count += 1;
      return request(draw);
    };
    await new Promise((resolve) => setTimeout(resolve, 100));
    window.requestAnimationFrame = request;
    return count;
  });
  await page.mouse.up();

  // A single request would mean that a loop outlived its diagram.
  expect(frames).toBe(0);
});

test('who asks for a menu keeps what is selected: it may be about all of it', async () => {
  await click(await find('orders'));
  const { x, y } = await find('payments');
  // The right button on a box that isn't selected: the menu is about payments, while orders stays
  // selected.
  await page.mouse.click(x, y, { button: 'right' });

  // Just the name and the subject are compared, not the arguments after them.
  expect((await getTold()).at(-1)?.slice(0, 2)).toEqual([
    'onContextMenu',
    { category: 'collection', path: ['payments'] },
  ]);
  await page.waitForSelector('[data-id="orders"][aria-selected="true"]');

  // With a key nobody points at anything.
  await click(shift(await find('customers'), 100, 385));
  // The key asks for a menu about what is selected, here the note that was just clicked.
  await page.keyboard.press('ContextMenu');
  expect((await getTold()).at(-1)?.slice(0, 2)).toEqual([
    'onContextMenu',
    { category: 'decorativeSymbol', path: ['note'] },
  ]);
  await click(await find('orders'));
  // From the selected box, the key l leads on to one of its relationships, and the menu is then
  // about that.
  for (const key of ['l', 'ContextMenu'] as const) await page.keyboard.press(key);
  expect((await getTold()).at(-1)?.[1]).toMatchObject({ category: 'relationship' });
});

test('on a Mac, the command key selects several boxes, and Ctrl asks for a menu', async () => {
  const session = await page.createCDPSession();
  // The platform has to be changed before the page loads, so the page is loaded again and the
  // waits of `beforeEach` are repeated.
  await session.send('Emulation.setUserAgentOverride', { userAgent: '', platform: 'MacIntel' });
  await page.reload();
  await page.waitForFunction(() => window.diagramBench?.sharp());
  await page.evaluate(() => window.diagramBench!.show(1));
  // The same click with two keys: Control must leave payments unselected, and Meta must select
  // orders.
  for (const [key, boxId] of [
    ['Control', 'payments'],
    ['Meta', 'orders'],
  ] as const) {
    await page.keyboard.down(key);
    await click(await find(boxId));
    await page.keyboard.up(key);
  }
  await page.waitForSelector('[data-id="orders"][aria-selected="true"]');
  expect(await page.$('[data-id="payments"][aria-selected="true"]')).toBeNull();
  // The pretended platform belongs to this session and ends with it, so the tests after this one
  // run on the real one.
  await session.detach();
});

test('a second, slow click edits the name; a double click opens the entity', async () => {
  const place = await find('orders');
  await click(place);
  // Too long for a double click, so the next click counts as a second, slow one on a selected box.
  await new Promise((resolve) => setTimeout(resolve, 600));
  await click(place);
  await page.waitForSelector('input.editable-entity-name__input');
  await page.keyboard.type('purchases');
  await page.keyboard.press('Enter');
  expect((await getTold()).at(-1)).toEqual(['onRename', ['orders'], 'purchases']);
  // The page carries the rename out, and the label that assistive tools read follows.
  await page.waitForSelector('[aria-label="purchases, 16 fields, 3 relationships"]');

  // Two clicks in quick succession open the entity, and must not leave an input for the name
  // behind.
  await page.mouse.click(place.x, place.y, { count: 2 });
  expect((await getTold()).at(-1)).toEqual(['onOpen', { category: 'collection', path: ['orders'] }]);
  expect(await page.$('input')).toBeNull();

  // Whoever goes on by keyboard didn't mean the name.
  await new Promise((resolve) => setTimeout(resolve, 600));
  // Orders is selected, so this click alone would open the input after a moment. The key comes
  // before that moment and has to call it off; the wait makes sure that nothing opens late.
  await click(place);
  await page.keyboard.press('Delete');
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(await page.$('input')).toBeNull();
});

test('after an edit only its place is painted, and the picture is as if all of it were', async () => {
  /** How much the picture differs from the last one: the greatest difference of a colour, out of 255. */
  const compareWithLast = async () => {
    // Without this wait a half-painted picture would be compared.
    await page.waitForFunction(() => window.diagramBench?.sharp());
    return page.evaluate(() => {
      const canvas = document.querySelector<HTMLCanvasElement>('[data-layer="still"]')!;
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
      // On the first call there is no last picture, so the new one is compared with itself and the
      // result is 0. It is kept in the page's global object, to outlast this call.
      const { lastPicture = data } = globalThis as { lastPicture?: typeof data };
      Object.assign(globalThis, { lastPicture: data });
      return data.reduce((most, value, index) => Math.max(most, Math.abs(value - lastPicture[index]!)), 0);
    });
  };
  // Each zoom gets a name of its own, so every round has something new to paint and to wait for.
  for (const [zoom, name] of [
    [1, 'purchases'],
    [0.45, 'bought'],
    [0.3, 'sold'],
  ] as const) {
    await page.evaluate((wanted) => window.diagramBench!.show(wanted), zoom);
    // Its result doesn't matter: it stores the picture before the rename.
    await compareWithLast();
    await page.evaluate((title) => diagramTrial!.rename('orders', title), name);
    await page.waitForSelector(`[aria-label^="${name}"]`);
    // Proves that the new name has reached the canvas. Without it, the next comparison could pass
    // with nothing painted at all.
    expect(await compareWithLast()).toBeGreaterThan(100);

    // With another appearance all is painted anew. Where lines are smoothed, a pixel may come out a shade different.
    await page.evaluate(() => document.documentElement.setAttribute('data-appearance', 'light'));
    // Gives the page time to notice the change. Asked at once, `sharp` could still speak of the
    // old picture.
    await new Promise((resolve) => setTimeout(resolve, 50));
    // Compares the picture patched in one place with the one painted as a whole.
    expect(await compareWithLast()).toBeLessThan(20);
  }
});

test('everything works by keyboard', async () => {
  const press = async (...keys: readonly Parameters<typeof page.keyboard.press>[0][]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // The label up to its first comma is the title of a box or the name of a field.
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel?.split(',')[0]);
  await page.focus('[data-id="payments"]');
  await press('ArrowRight');
  expect(await focused()).toBe('orders');
  // Enter goes from the box into its rows, to the first one, and the arrow to the second.
  await press('Enter', 'ArrowDown');
  expect(await focused()).toBe('order_number');
  // The first Escape leaves the rows, the second one the relationship.
  await press('r', 'Escape', 'Escape', 'Enter');
  // The first r starts a relationship at the row, and Escape leaves the rows while it is still
  // under way. The arrows then walk to another box, where the second r completes it. Which box
  // that is isn't checked, only that it began at `_id`.
  await press('r', 'Escape', 'ArrowDown', 'ArrowLeft', 'ArrowDown', 'ArrowDown', 'r');
  expect((await getTold()).at(-1)).toMatchObject(['onConnect', { fromPath: ['orders', 'orders._id'] }]);

  await page.focus('[data-id="payments"]');
  await page.keyboard.down('Alt');
  // With Alt the arrow moves the box instead of the focus, here by 10: from 144 to 154.
  await press('ArrowDown');
  await page.keyboard.up('Alt');
  expect((await getTold()).at(-1)).toMatchObject(['onMoveBoxes', { boxes: [{ id: 'payments', x: 144, y: 154 }] }]);

  // Arrows reach notes as well as entities, and Alt moves a note through the same action.
  await page.focus('[data-id="customers"]');
  await press('ArrowDown');
  expect(await focused()).toBe('note');
  await page.keyboard.down('Alt');
  await press('ArrowRight');
  await page.keyboard.up('Alt');
  expect((await getTold()).at(-1)).toMatchObject(['onMoveBoxes', { boxes: [{ id: 'note' }] }]);

  const countSelected = () => page.evaluate(() => document.querySelectorAll('[aria-selected="true"]').length);
  // Without Alt an arrow also selects what it goes to, and Escape clears the selection.
  await press('ArrowUp');
  await expect.poll(countSelected).toBe(1);
  await press('Escape');
  await expect.poll(countSelected).toBe(0);
});

test('after a click on a row, the keys mean that row', async () => {
  // The click puts the focus on the row, so the keys that follow act on the field and not on its
  // box.
  await click(await find('orders', 1));
  await page.keyboard.down('Alt');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.up('Alt');
  expect((await getTold()).at(-1)).toMatchObject([
    'onDropField',
    { path: ['orders', 'orders.order_number'], targetPath: ['orders', 'orders._id'], position: 'top' },
  ]);

  // Those that are selected together go past the next one together.
  await page.keyboard.down('Control');
  // Rows 1 and 2 are selected now. The next one above both is row 0, so the target is `_id` and
  // not the selected row between.
  await click(await find('orders', 2));
  await page.keyboard.up('Control');
  await page.keyboard.down('Alt');
  await page.keyboard.press('ArrowUp');
  await page.keyboard.up('Alt');
  expect((await getTold()).at(-1)).toMatchObject(['onDropField', { targetPath: ['orders', 'orders._id'] }]);

  await click(await find('orders', 1));
  await page.keyboard.press('ArrowUp');
  // The arrow goes from row 1 to row 0, which is still `_id`: the drops were told, but not carried
  // out here.
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toMatch(/^_id,/);
});

test('the wheel zooms at the pointer, and the picture is sharp again', async () => {
  const place = await find('orders');
  await page.mouse.move(place.x, place.y);
  await page.keyboard.down('Control');
  await page.mouse.wheel({ deltaY: -200 });
  await page.keyboard.up('Control');
  // Both are asked at once, since the picture may still count as sharp before the wheel takes
  // effect.
  await page.waitForFunction(() => window.diagramBench!.zoom() > 1.1 && window.diagramBench!.sharp());
  expect(await page.evaluate(() => window.diagramBench!.zoom())).toBeLessThan(1.15);
  const after = await find('orders');

  // The pointer stands on this point, so zooming must leave it where it was, give or take a
  // fraction of a pixel.
  expect([Math.round(after.x), Math.round(after.y)]).toEqual([Math.round(place.x), Math.round(place.y)]);
});

test('two fingers on two boxes zoom, and move neither', async () => {
  const [one, other] = [await find('orders'), await find('customers')];
  const getWidth = () => page.$eval('[data-id="orders"]', (name) => name.getBoundingClientRect().width);
  const width = await getWidth();
  const distance = { x: other!.x - one!.x, y: other!.y - one!.y };
  // The first finger alone already moves by 10, which could begin a drag of the box. The second
  // finger has to turn that into a zoom.
  const first = await page.touchscreen.touchStart(one!.x, one!.y);
  await first.move(one!.x + 10, one!.y);
  const second = await page.touchscreen.touchStart(other!.x, other!.y);
  await first.move(one!.x, one!.y);
  // The second finger comes halfway towards the first, so the zoom falls to about a half; the
  // check below allows up to 0.6.
  await second.move(one!.x + distance.x / 2, one!.y + distance.y / 2);
  await second.end();
  // One finger is left, and it moves on by 50. This must not be taken for a drag of the box
  // beneath it.
  await first.move(one!.x + 50, one!.y + 50);
  await first.end();

  expect((await getTold()).map(([name]) => name)).not.toContain('onMoveBoxes');
  // The elements are resized after the picture, so their width is polled.
  await expect.poll(async () => (await getWidth()) / width).toBeLessThan(0.6);
});
