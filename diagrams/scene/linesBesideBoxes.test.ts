/*
 * Checks the paths of the lines that a scene draws between boxes. The first test arranges a large
 * generated model and looks for lines under boxes that they don't join. The second places three
 * boxes by hand and compares where two lines make their first turn. Both pass model and layout
 * through getDiagramContent to createScene.
 */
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
      // The boxes at both ends are left out, since a line has to touch them.
      return findBoxes(area).some((box) => box.id !== start.id && box.id !== end.id && intersects(box, area));
    });

  // Without enough lines, the next check would pass with nothing to look at.
  expect(lines.length).toBeGreaterThan(500);
  expect(lines.filter(isUnderBox)).toEqual([]);
});

// The last letter of an id decides where a line turns at first.
test.each(['a', 'b', 'c', 'd'])('lines from rows on the same level turn before they meet, at %s', (supplier) => {
  const { target, options, model } = createShopSource();
  // The child's id is also that of the relationship, so the two links differ: 'product' and
  // 'order'.
  const link = (parent: string, child: string) => ({
    id: child,
    name: '',
    parentCollection: parent,
    parentField: [[parent, `key of ${parent}`]],
    childCollection: child,
    childField: [[child, `end of ${child}`]],
  });
  // The supplier and the product start at the same height and leave a gap from x 300 to 390. Both
  // links start at the first row of their box, hence on the same level.
  const erd = [
    { id: supplier, x: 100, y: 100, width: 200, height: 80 },
    { id: 'product', x: 390, y: 100, width: 200, height: 80 },
    { id: 'order', x: 410, y: 550, width: 240, height: 80 },
  ];
  const collections = erd.map(({ id }) => ({
    id,
    type: 'object',
    collectionName: id,
    properties: [`key of ${id}`, `end of ${id}`].map((fieldId) => ({ id: fieldId, name: 'id', type: 'string' })),
  }));
  const relationships = [link(supplier, 'product'), link('product', 'order')];
  const changed = { ...model, buckets: [], views: [], collections, relationships };
  const layout = { ...emptyLayout, erd };
  const { lines } = createScene(getDiagramContent({ model: changed, layout, target, options }));
  const [toProduct, fromProduct] = lines.map(({ path }) => path);

  // Comparing the x values below says something about meeting lines only if both first turns are
  // on the same level.
  expect(toProduct![1]!.y).toBe(fromProduct![1]!.y);
  expect(toProduct![1]!.x).toBeLessThan(fromProduct![1]!.x);
});
