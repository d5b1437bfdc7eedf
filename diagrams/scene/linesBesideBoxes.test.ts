import { expect, test } from 'vitest';
import { createShopSource } from '../../testing/exampleShop.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { emptyLayout } from '../../model/layout.ts';
import { placeNewObjects } from '../arrange/placeNewObjects.ts';
import { indexByCell } from '../geometry/cells.ts';
import { getSections } from '../geometry/line.ts';
import { enlarge, getPointBoundaries, intersects } from '../geometry/rectangles.ts';
import { getDiagramContent } from './diagramContent.ts';
import { createScene } from './scene.ts';

test('no line of an arranged diagram runs under a box that it has nothing to do with, however far it leads', async () => {
  const { target, options } = createShopSource();
  const { model } = createLargeModel(300);
  const { layout } = await placeNewObjects({ document: { model, layout: emptyLayout }, target, options });
  const { boxes, lines } = createScene(getDiagramContent({ model, layout, target, options }));
  const findBoxes = indexByCell(boxes);
  const isUnderBox = ({ start, end, path }: (typeof lines)[number]): boolean =>
    getSections(path).some((section) => {
      const area = enlarge(getPointBoundaries(section)!, 1);
      return findBoxes(area).some((box) => box.id !== start.id && box.id !== end.id && intersects(box, area));
    });

  expect(lines.length).toBeGreaterThan(500);
  expect(lines.filter(isUnderBox)).toEqual([]);
});
