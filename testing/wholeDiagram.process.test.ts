/*
 * Opens a large diagram in a page, runs one command that shrinks all boxes, and undoes it. Each
 * step waits until the page has settled before the next begins.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../config/builtInTargets.ts';
import { createLargeModel } from './largeModel.ts';
import { openWindowOn } from './openWindowOn.ts';

test(
  'a switch that changes all boxes of a large diagram gives them their new size, and one undo the former one',
  { timeout: 60_000 },
  async () => {
    const { page, close } = await openWindowOn(createLargeModel(300), mongoDbTarget);
    // The inner function runs inside the page and cannot see variables of the test, so the height
    // is passed as an argument.
    const waitForHeight = (wanted: number) =>
      page.waitForFunction(
        (height) =>
          window.diagramBench?.sharp() &&
          !document.querySelector('.diagram-page progress') &&
          globalThis.measuring?.store.getState().layout.erd.every((box) => box.height === height),
        {},
        wanted,
      );
    try {
      await waitForHeight(393);
      await page.evaluate(() => {
        const { store, operations } = globalThis.measuring!;
        operations.runCommand(store, 'togglePrimaryKeysOnly');
      });
      await waitForHeight(51);
      await page.evaluate(() => globalThis.measuring!.store.dispatch(globalThis.measuring!.operations.undo));
      await waitForHeight(393);
      // The undo must also leave no collection noted as expanded; a missing list counts as empty.
      const left = await page.evaluate(() => globalThis.measuring!.store.getState().layout.expandCollections);
      expect(left ?? []).toEqual([]);
    } finally {
      await close();
    }
  },
);
