/*
 * Measures how smoothly a window draws a large graph while its nodes settle, while the view is
 * moved or zoomed, and while a node is dragged. Windows are opened on first use and shared by all
 * measures with the same number of nodes, so what one measure changes is there for the next.
 * `getWindow` therefore waits for the graph to rest before handing out a window, and the order of
 * `measures` matters.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { centreOn } from '../../diagrams/view.ts';
import type { Document } from '../../model/document.ts';
import { createNetwork } from '../../testing/graphPlugin.ts';
import { openGraphWindow } from '../../testing/graphWindow.ts';
import { createPerson } from '../../testing/person.ts';
import { countPictures } from './countPictures.ts';
import { moveAround, spinWheel } from './hand.ts';
import { formatTime, type Measure } from './measure.ts';

/** Creates a tree with additional lines between its nodes, half as many as in the tree. */
const createLargeNetwork = (count: number): Document => {
  const names = Array.from({ length: count }, (_, index) => `node_${index}`);
  // Each node has up to four children, and every second one gets an additional line to an earlier
  // node. Index 6 stands for `node_7`: its parent is `node_1` (6 >> 2), and it also sees `node_4`
  // (6 - 42 % 40). `Math.max` keeps the target from falling below the first node.
  const edges = names
    .slice(1)
    .flatMap((name, index) => [
      `${names[index >> 2]} has_${index} ${name}`,
      ...(index % 2 === 0 ? [`${name} sees_${index} ${names[Math.max(0, index - ((index * 7) % 40))]}`] : []),
    ]);
  return createNetwork(names, edges);
};

/**
 * Holds promises instead of windows, so that a second request finds a window that is still
 * opening.
 */
const windows = new Map<number, ReturnType<typeof openGraphWindow>>();

const open = async (count: number): ReturnType<typeof openGraphWindow> => {
  const { HOME } = process.env;
  const home = mkdtempSync(join(tmpdir(), 'quorvelan-bench-'));
  process.env['HOME'] = home;
  // `HOME` applies to the whole process, so the temporary folder is only set while the window
  // opens. `finally` also runs if opening fails.
  return openGraphWindow(home, createLargeNetwork(count)).finally(() => Object.assign(process.env, { HOME }));
};

const getWindow = async (count = 800): ReturnType<typeof openGraphWindow> => {
  const opening = windows.get(count) ?? open(count);
  windows.set(count, opening);
  const opened = await opening;
  // Also applies to a window opened before, where nodes may still be moving after the last
  // measure.
  await opened.waitForRest();
  return opened;
};

const waitUntilStill = (count: number) => async (): Promise<string> => {
  const { page, waitForRest } = await getWindow(count);
  // Read before and after, to show how many steps to undo the movement has added to the history.
  const countSteps = () => page.evaluate(() => globalThis.measuring!.store.getState().history.undoable.length);
  const steps = await countSteps();
  // The key press goes to the focused input. Focusing it beforehand keeps that out of the time.
  await page.focus('.force-bar input');
  const start = performance.now();
  const pictures = await countPictures(page, async () => {
    await page.keyboard.press('PageUp');
    await waitForRest();
  });
  return `${formatTime(performance.now() - start)}, ${(await countSteps()) - steps} step to undo; ${pictures}`;
};

const turnWheel = (withControl: boolean) => async (): Promise<string> => {
  const { page } = await getWindow();
  // Starts with the whole graph in sight, whatever view the previous measure has left.
  await page.evaluate(() => window.graphBench?.fit());
  return spinWheel(page, { withControl });
};

const dragNode = (hasForces: boolean) => async (): Promise<string> => {
  const { page } = await getWindow();
  const person = createPerson(page);
  // The click toggles a state that the shared window keeps. `dragNode(false)` therefore has to
  // come after the measures that need forces, and can't be run twice in the same window.
  if (!hasForces) await person.click('Toggle force-directed layout');
  const [node] = (await person.getDocument()).layout.graphView?.erd ?? [];
  // `toJSON` turns the rectangle into a plain object, whose numbers survive the way out of the
  // page.
  const pane = await page.evaluate(() => window.graphBench!.getPlace().toJSON() as DOMRect);
  await page.evaluate(
    (view) => window.graphBench?.setView(view),
    centreOn({ x: 0, y: 0, ...node, width: 100, height: 100 }, pane, 0.5),
  );
  // The view was centred on the node, so the middle of the pane is where the mouse can grip it.
  const grip = { x: pane.x + pane.width / 2, y: pane.y + pane.height / 2 };
  await page.mouse.move(grip.x, grip.y);
  await page.mouse.down();
  const pictures = await countPictures(page, () => moveAround(page, grip));
  await page.mouse.up();
  return pictures;
};

/**
 * The wheel and drag measures use the window with 800 nodes, the default of `getWindow`. The 4,000
 * nodes get a window of their own.
 */
export const measures: readonly Measure[] = [
  { name: '800 nodes: come to rest', run: waitUntilStill(800) },
  { name: '800 nodes: move the whole graph', run: turnWheel(false) },
  { name: '800 nodes: zoom', run: turnWheel(true) },
  { name: '800 nodes: drag one at 50 %, with forces', run: dragNode(true) },
  { name: '800 nodes: drag one at 50 %, without', run: dragNode(false) },
  { name: '4,000 nodes: come to rest', run: waitUntilStill(4000) },
];
