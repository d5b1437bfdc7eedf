/*
 * Writes a model file whose layout has a box for one object only, opens it through readModel, and
 * checks the layout that comes back.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import { countOverlaps } from '../../../testing/countOverlaps.ts';
import { prepareModelContentForSave } from '../../../formats/modelFile/writeModelFile.ts';
import type { Rectangle } from '../../../model/layout.ts';
import { shopModel as model } from '../../../testing/exampleShop.ts';
import { findFaults } from '../../../testing/invariants.ts';
import { createWindowWithFiles } from '../../../testing/windowWithFiles.ts';
import { readModel } from './readModel.ts';

test('what has no box in a file is measured and arranged beside the rest', async () => {
  // The other objects of the shop model get no box here, so opening has to place them.
  const erd = [{ id: 'orders', x: 700, y: 300, width: 240, height: 100 }];
  const document = { model, layout: { erd, buckets: [], decorativeSymbols: [] } };
  const folder = mkdtempSync(join(tmpdir(), 'quorvelan-unplaced-'));
  writeFileSync(
    join(folder, 'shop.json'),
    prepareModelContentForSave({ document, target, applicationVersion: '0.1.0' }),
  );
  // readModel gives undefined where opening fails, so a failure ends the test here, at the
  // destructuring.
  const { document: opened } = (await createWindowWithFiles(folder).dispatch(readModel(join(folder, 'shop.json'))))!;
  const { layout } = opened;

  // Arranging may add boxes but must not move or resize one that the file has.
  expect(layout.erd[0]).toMatchObject({ id: 'orders', x: 700, y: 300, width: 240, height: 100 });
  // A height of 105, where the only box in the file has 100, shows that it isn't copied from
  // there.
  expect(layout.erd.find(({ id }) => id === 'customers')).toMatchObject({ height: 105 });
  expect(countOverlaps([...layout.erd, ...layout.decorativeSymbols])).toBe(0);
  expect(countOverlaps(layout.buckets as readonly Rectangle[])).toBe(0);
  expect(findFaults(opened.model, layout)).toEqual([]);
});
