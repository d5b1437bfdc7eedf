/*
 * Arranges generated and small handwritten models and judges the result by measures such as
 * overlaps, crossings, shape and distances between boxes, since exact coordinates would tie the
 * tests to details of the search. Many tests go through the local `arrange`, which calls
 * `arrangeBoxes` with an empty layout. Those that need options or a pane call `arrangeBoxes`
 * themselves, and two start from DDL and go through `placeNewObjects`. Inputs are the same in each
 * run, so a failure can be repeated.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { jsonTarget, polyglotTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { emptyLayout, type ErdBox, type Size } from '../../model/layout.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { createSchemaLikeRealOnes, judgePicture, placeInRows } from '../../testing/arrangements.ts';
import { modelOfDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { countOverlaps } from '../../testing/countOverlaps.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { createScene } from '../scene/scene.ts';
import { fitView, usualPane } from '../view.ts';
import { arrangeBoxes, showsOrder } from './arrange.ts';
import { placeNewObjects } from './placeNewObjects.ts';
import { findSharedStretches } from './widenGaps.ts';

const { options } = createShopSource();

/**
 * Passes neither a pane nor options. So `arrangeBoxes` assumes the usual pane, leaves empty
 * entities among the others and skips `widenGaps`. The ids of all buckets are handed over, because
 * a container without boxes gets a place only if it is listed in `containerIds`.
 */
const arrange = ({
  model,
  boxes,
  target = jsonTarget,
}: {
  readonly model: Partial<Model>;
  readonly boxes: readonly ErdBox[];
  readonly target?: TargetConfigs;
}) =>
  arrangeBoxes({
    target,
    model: { id: 'model', appTarget: 'JSON', modelName: '', ...model },
    layout: emptyLayout,
    boxes,
    containerIds: model.buckets?.map(({ id }) => id) ?? [],
  });

/**
 * Each box starts at the same point, so boxes that the arrangement forgot to move would be counted
 * as overlaps.
 */
const box = (id: string, width = 240, height = 100): ErdBox => ({ id, x: 0, y: 0, width, height });

// With 120 tables, the schema is above the limit of 50 boxes: just one shape is tried, and parents
// aren't kept to the left of their children.
test('a large schema is compact, the same each time, and its lines cross far less than in rows', async () => {
  const schema = createSchemaLikeRealOnes({ tables: 120 });
  const { boxes } = await arrange(schema);
  const picture = judgePicture(boxes, schema.links);
  const inRows = judgePicture(placeInRows(schema), schema.links);

  expect(picture.overlaps).toBe(0);
  // With 0 digits, `toBeCloseTo` accepts a difference below 0.5, so any shape between 0.6 and 1.6
  // passes.
  expect(picture.shape).toBeCloseTo(1.1, 0);
  expect(picture.filled).toBeGreaterThan(0.25);
  expect(picture.crossings).toBeLessThan(inRows.crossings / 4);
  expect((await arrange(schema)).boxes).toEqual(boxes);
});

test('lines between containers find the near sides of those, so that few more cross than without containers', async () => {
  const countCrossings = async (containers: number) => {
    const schema = createSchemaLikeRealOnes({ tables: 400, containers });
    return judgePicture((await arrange(schema)).boxes, schema.links).crossings;
  };
  expect(await countCrossings(2)).toBeLessThan(1.5 * (await countCrossings(0)));
});

// The two sizes lie on either side of the limit of 50 boxes, so that both ways of arranging are
// covered. The note counts as a box, but 31 is still below the limit.
test.each([
  ['in layers', 30],
  ['in a grid', 400],
])(
  'no boxes and no containers overlap, %s; a note stays in its container, an empty one gets a place',
  async (_, tables) => {
    const { model, boxes } = createSchemaLikeRealOnes({ tables, containers: 3 });
    const arranged = await arrange({
      model: {
        ...model,
        buckets: [...(model.buckets ?? []), { id: 'empty', name: '' }],
        decorativeSymbols: [{ id: 'note', type: 'annotation', name: '', bucketId: 'schema 0' }],
      },
      boxes: [...boxes, box('note')],
    });
    // Counts overlaps among boxes and frames together. For a note and its container, 1 means that
    // the note lies on the frame, whereas 0 would mean that it was placed elsewhere.
    const overlapsOf = (...ids: readonly string[]) =>
      countOverlaps([...arranged.boxes, ...arranged.containers].filter(({ id }) => ids.includes(id)));

    // The note is added to the tables, and the empty container to the three of the schema.
    expect([arranged.boxes.length, arranged.containers.length]).toEqual([tables + 1, 4]);
    expect([countOverlaps(arranged.boxes), countOverlaps(arranged.containers)]).toEqual([0, 0]);
    expect(overlapsOf('note', 'schema 0')).toBe(1);
  },
);

test('two containers together have the shape of a screen, and boxes that are joined across them stand near', async () => {
  const { model, boxes } = createSchemaLikeRealOnes({ tables: 100, containers: 2 });
  // This replaces the relationships of the schema, so the line between the containers is the only
  // one. Nothing inside of a container competes with its pull on the two boxes.
  const relationships = [{ id: 'across', name: '', parentCollection: 'table 30', childCollection: 'table 80' }];
  const arranged = await arrange({ model: { ...model, relationships }, boxes });
  const [left, right] = arranged.containers;
  const [parent, child] = arranged.boxes.filter(({ id }) => id === 'table 30' || id === 'table 80');

  expect(judgePicture(arranged.boxes, []).shape).toBeCloseTo(1.1, 0);
  // The limit is half of the average container width: for two frames of 1000, the boxes may be 500
  // apart horizontally.
  expect(Math.abs(child!.x - parent!.x)).toBeLessThan((left!.width + right!.width) / 4);
});

/** A shop as people draw it: two containers, one line between them. */
const shop = {
  catalog: ['supplier', 'category', 'product'],
  sales: ['customer', 'order', 'line', 'payment', 'refund', 'voucher'],
};
/**
 * Each string names the parent first and then the child, and serves as the id of the line too.
 * Only "product line" joins the two containers. Both containers have enough lines of their own for
 * parents to stand left: two for three boxes and five for six.
 */
const shopLines = ['supplier product', 'category product', 'customer order', 'order line', 'order payment']
  .concat('payment refund', 'customer voucher', 'product line')
  .map((ends) => {
    const [parentCollection = '', childCollection = ''] = ends.split(' ');
    return { id: ends, name: '', parentCollection, childCollection };
  });
const arrangeShop = (pane?: Size) =>
  arrangeBoxes({
    target: jsonTarget,
    model: {
      id: 'model',
      appTarget: 'JSON',
      modelName: '',
      buckets: Object.entries(shop).map(([id, collectionIds]) => ({ id, name: id, collectionIds })),
      relationships: shopLines,
    },
    layout: emptyLayout,
    boxes: Object.values(shop).flatMap((ids) => ids.map((id) => box(id, 190, 130))),
    pane,
  });

test.each([
  ['usual', usualPane, 0.7],
  ['wide', { width: 1600, height: 700 }, 0.65],
  ['narrow', { width: 366, height: 586 }, 0.35],
])('ten tables can be read in a %s pane, and no parent stands right of its children', async (_, pane, zoom) => {
  const { boxes, containers } = await arrangeShop(pane);
  const getPlace = (id: string) => boxes.find((each) => each.id === id)!.x;
  // A parent may be up to 100 units further right than its child, so boxes in about the same
  // column pass. The lines themselves are collected, so that a failure shows which ones are
  // turned.
  const turned = shopLines.filter((line) => getPlace(line.parentCollection) > getPlace(line.childCollection) + 100);

  expect(fitView(getBoundaries(containers), pane).zoom).toBeGreaterThan(zoom);
  expect([countOverlaps(boxes), turned]).toEqual([0, []]);
});

test('where two arrangements can be read as well, children stand to the right of their parents', async () => {
  const model = await modelOfDdl(readFileSync('examples/shop.sql', 'utf8'), 'postgres');
  const { layout } = await placeNewObjects({
    document: { model, layout: emptyLayout },
    target: exampleTarget,
    options,
  });
  const places = indexById(layout.erd);
  // The left edge of the child must be more than 100 units beyond that of its parent, so slightly
  // shifted boxes of one column don't count as ordered.
  const rightwards = model.relationships!.filter(
    ({ parentCollection = '', childCollection = '' }) =>
      places.get(parentCollection)!.x + 100 < places.get(childCollection)!.x,
  );
  expect(rightwards.length).toBeGreaterThan(model.relationships!.length / 2);
});

test.each([1, 2, 3])('no two lines run on top of each other unless they end at one field (%i)', async (seed) => {
  let state = seed * 7919 + 20;
  // A multiplicative generator instead of `Math.random`, so each seed gives the same tables in
  // every run. The products stay far below 2^53 and are therefore exact. Seed 1 starts with 7939,
  // the next state is 133430773, and modulo 5 that is 3, so the first table gets 2 + 3 columns.
  const pick = (count: number) => (state = (state * 16_807) % 2_147_483_647) % count;
  const tables = Array.from({ length: 20 }, (_table, number) => {
    // References point only to tables with a lower number, which exist already when the statement
    // is read, and can't form a circle. In each table but the first, the first column is a
    // reference, and the second is one in about half of the cases.
    const columns = Array.from({ length: 2 + pick(5) }, (_column, place) =>
      number > 0 && place < 1 + pick(2) ? `c${place} int REFERENCES t${pick(number)} (id)` : `c${place} int`,
    );
    return `CREATE TABLE t${number} (id int PRIMARY KEY, ${columns.join(', ')});`;
  });
  const request = { target: exampleTarget, options };
  const model = await modelOfDdl(tables.join('\n'));
  const document = await placeNewObjects({ ...request, document: { model, layout: emptyLayout } });
  const { lines, boxes } = createScene(getDiagramContent({ ...request, ...document }));

  expect(findSharedStretches(lines)).toEqual([]);
  // Without enough lines, the check for shared stretches would prove little. The first columns
  // alone give 19 references.
  expect([lines.length > 20, countOverlaps(boxes)]).toEqual([true, 0]);
});

/**
 * Places relative to one box, because the absolute ones also depend on the padding and on where
 * the rest of the diagram went.
 */
const getOffsets = (boxes: readonly ErdBox[], fromId: string) => {
  const from = boxes.find(({ id }) => id === fromId)!;
  return Object.fromEntries(boxes.map(({ id, x, y }) => [id, [x - from.x, y - from.y]]));
};

test('on a graph, an edge stands beside the first of its entities', async () => {
  const relationships = [{ id: 'knows', name: '', parentCollection: 'a', childCollection: 'b' }];
  const others = ['c', 'd', 'e', 'f'].map((id) => box(id));
  const { boxes } = await arrange({
    model: { relationships, graphConnections: [{ id: 'knows' }] },
    boxes: [box('a'), box('b'), box('knows', 120, 40), ...others],
  });

  // The edge is centred on the height of its entity: (100 - 40) / 2 = 30. Horizontally, it starts
  // 85 units after the entity, which is 240 wide.
  expect(getOffsets(boxes, 'a')).toMatchObject({ knows: [325, 30] });
  expect(countOverlaps(boxes)).toBe(0);
});

test('nested entities stand in a tree below their parent, also where a file nests them in a circle', async () => {
  const nest = (id: string, ...childCollection: string[]) => ({
    id,
    collectionName: id,
    type: 'object',
    childCollection,
  });
  // A child is listed before its parent here, so the tree can't depend on the order of the
  // entities. "hen" and "egg" nest each other, so neither is a root from which a walk down the
  // tree could start.
  const collections = [
    nest('left'),
    nest('root', 'left', 'right'),
    nest('right'),
    nest('hen', 'egg'),
    nest('egg', 'hen'),
  ];
  const { boxes } = await arrange({ model: { collections }, boxes: collections.map(({ id }) => box(id)) });

  // The children are 240 wide with 30 between them, so their left edges are 270 apart, half of
  // that on each side of the parent. They start 30 below its height of 100. The count of five
  // shows that the circle neither lost nor doubled a box.
  expect(getOffsets(boxes, 'root')).toMatchObject({ left: [-135, 130], right: [135, 130] });
  expect([boxes.length, countOverlaps(boxes)]).toEqual([5, 0]);
});

test('a target that can nest entities has its layers too, as long as none is nested', async () => {
  const { model, boxes } = createSchemaLikeRealOnes({ tables: 12 });
  expect(await arrange({ model, boxes, target: polyglotTarget })).toEqual(await arrange({ model, boxes }));
});

// By their numbers, 41 boxes with 40 relationships qualify for parents on the left. Forty boxes of
// height 100 in a single layer would be at least 4000 high, far from the expected shape.
test('the forty children of one parent stand around it, not in one long layer', async () => {
  const children = Array.from({ length: 40 }, (_, number) => `child ${number}`);
  const relationships = children.map((id) => ({
    id: `key of ${id}`,
    name: '',
    parentCollection: 'parent',
    childCollection: id,
  }));
  const { boxes } = await arrange({ model: { relationships }, boxes: ['parent', ...children].map((id) => box(id)) });

  expect(judgePicture(boxes, []).shape).toBeCloseTo(1.1, 0);
});

/**
 * Pairs around both limits: at most 50 boxes, and at least one relationship for four boxes. Eight
 * boxes need exactly 2, while nine need 2.25, so 2 are too few.
 */
const orders: readonly [number, number, boolean][] = [
  [51, 20, false],
  [50, 20, true],
  [9, 2, false],
  [8, 2, true],
  [3, 0, false],
];
test.each(orders)(
  '%i boxes with %i relationships have parents left of children: %s',
  (boxes, relationships, expected) => {
    expect(showsOrder({ graphDB: false, hasTrees: false, boxes, relationships })).toBe(expected);
    expect(showsOrder({ graphDB: true, hasTrees: false, boxes, relationships })).toBe(false);
  },
);

// Boxes in a vertical line share their x, those in a horizontal one their y.
test.each([
  ['vertical', 'x'],
  ['horizontal', 'y'],
] as const)('empty entities stand in one %s line beside the others', async (alignEmpty, side) => {
  const emptyIds = ['a', 'b', 'c', 'd', 'e'];
  const collections = [{ id: 'full', properties: [{ id: 'field' }] }, ...emptyIds.map((id) => ({ id }))];
  // Called directly because the alignment is read from the options. With options, `widenGaps` runs
  // afterwards as well, so the line must still be straight after gaps were widened.
  const { boxes } = await arrangeBoxes({
    target: jsonTarget,
    model: { id: 'model', appTarget: 'JSON', modelName: '', collections } as unknown as Model,
    layout: emptyLayout,
    boxes: collections.map(({ id }) => box(id)),
    options: { ...options, general: { ...options.general, alignEmptyEntities: alignEmpty } },
  });
  expect(new Set(boxes.filter(({ id }) => id !== 'full').map((each) => each[side])).size).toBe(1);
  expect([boxes.length, countOverlaps(boxes)]).toEqual([6, 0]);
});
