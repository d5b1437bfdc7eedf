/*
 * Checks how the content of a diagram becomes boxes, lines, containers and notes, and how hits,
 * drags and sizes are worked out from them. Most tests spread their changes over one small model
 * of two entities, and a ruler with a fixed letter width lets the expected coordinates be worked
 * out by hand. Tests of hits must fill a grid from a scene before they ask it for a point. Parts
 * of scenes are remembered by object identity across tests, so the shared fixtures must be copied
 * for a change and not altered in place.
 */
import { expect, test } from 'vitest';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { RelationshipRecord, RelationshipStyles } from '../../model/relationship.ts';
import type { ErdBox } from '../../model/layout.ts';
import { getExpandedList, type FieldReader } from './fieldRows.ts';
import { calculateAnnotationSize, calculateSize } from './boxGeometry.ts';
import { createGrid } from './grid.ts';
import { hitTest } from './hitTest.ts';
import { findAffectedItems, moveItems } from './moveItems.ts';
import { createScene, type DiagramContent, type DiagramReader } from './scene.ts';
import { getUsualLines } from './spreadLines.ts';
import { createTextRuler } from './textRuler.ts';
import { findSizes } from './findSizes.ts';

/**
 * Reads names straight from the fields, without marks. Since getDefinition finds nothing,
 * references don't unfold unless a test replaces it.
 */
const fields: FieldReader = {
  getName: ({ field: { name = '' } }) => name,
  getType: ({ field: { type } }) => type,
  getKeys: ({ field: { primaryKey } }) => (primaryKey ? 'PK' : ''),
  getMarks: () => '',
  getFields: ({ properties = [] }) => properties,
  getDefinition: () => undefined,
  isPrimaryKey: ({ primaryKey = false }) => primaryKey,
};
/**
 * getFieldReader hands out the same object at each call, as DiagramReader demands; a new one per
 * call would look like a change of the fields. There is no findFault, so lines stay unmarked.
 */
const reader: DiagramReader = {
  getTitle: (item) => (item as Entity).collectionName,
  getFieldReader: () => fields,
};

/**
 * Each letter is 10 wide in every font, so expected widths don't depend on the fonts of the
 * machine.
 */
const ruler = createTextRuler(() => 10);

const field = (id: string, more: Partial<Field> = {}): Field => ({ id, name: id, type: 'string', ...more });
/**
 * Unfolded, this gives five rows: id is row 0, address 1, street 2, city 3 and customer 4. Tests
 * below count on these numbers, and on id being the one key, which puts a line of height 1 below
 * row 0.
 */
const orders: Entity = {
  id: 'orders',
  collectionName: 'orders',
  properties: [
    field('id', { primaryKey: true }),
    field('address', { type: 'object', properties: [field('street'), field('city')] }),
    field('customer'),
  ],
};
const customers: Entity = {
  id: 'customers',
  collectionName: 'customers',
  properties: [field('key', { primaryKey: true })],
};
/**
 * The height fits the five rows of orders: 32 for a box without rows, 5 × 18 for the rows and 1
 * for the line below the key make 123. Boxes at x 100 and 500 leave a gap from 300 to 500 for
 * lines.
 */
const box = (id: string, x: number): ErdBox => ({ id, x, y: 100, width: 200, height: 123 });
const content: DiagramContent = {
  model: {
    collections: [orders, customers],
    relationships: [
      {
        id: 'places',
        name: 'places',
        parentCollection: 'customers',
        parentField: [['customers', 'key']],
        childCollection: 'orders',
        childField: [['orders', 'customer']],
      },
    ],
  },
  boxes: [box('orders', 100), box('customers', 500)],
  annotations: [],
  containerBoxes: [],
  reader,
  erdConfig,
};

test('a line runs from row to row, and to the folded row that hides its field', () => {
  const path = (scene: ReturnType<typeof createScene>): unknown => scene.lines[0]?.path;
  // The path names the entity first and then each field down to city, so the line has to end at
  // row 3, or at address while that is folded.
  const nested = { ...content.model.relationships![0]!, childField: [['orders', 'address', 'city']] };
  const folded = {
    ...content,
    model: { ...content.model, relationships: [nested] },
    collapsedNodes: ['orders.address'],
  };

  // 100 + the header's 31 + four rows above + the line below the keys + half a row.
  expect(path(createScene(content))).toEqual([
    { x: 500, y: 140 },
    { x: 452, y: 140 },
    { x: 452, y: 213 },
    { x: 300, y: 213 },
  ]);
  // Folded, address is row 1: 100 + 31 for the header + 18 for the row above + 1 below the keys +
  // half a row of 9 = 159.
  expect(path(createScene(folded))).toMatchObject({ 3: { x: 300, y: 159 } });
});

// The second box is moved straight below the first, so left and right sides no longer face each
// other.
test('a straight line joins boxes above each other by the sides that face, and follows a change of its type', () => {
  const below = { ...box('customers', 100), y: 400 };
  const draw = (quorvelanStyles: RelationshipStyles): unknown => {
    const relationships = [{ ...content.model.relationships![0]!, quorvelanStyles }];
    return createScene({ ...content, boxes: [box('orders', 100), below], model: { ...content.model, relationships } })
      .lines[0]?.path;
  };
  const stepped = [
    { x: 150, y: 400 },
    { x: 150, y: 300 },
    { x: 250, y: 300 },
    { x: 250, y: 223 },
  ];
  const shaped = { autoPositioning: false, shape: stepped, sides: ['top', 'bottom'] };

  // No sides are given here. The line leaves the top of customers at y 400 and meets the bottom of
  // orders at 100 + 123 = 223, both at the middle of the boxes, x 200.
  expect(draw({ type: 'Oblique' })).toEqual([
    { x: 200, y: 400 },
    { x: 200, y: 223 },
  ]);
  expect(draw(shaped)).toEqual(stepped);
  // The type decides over the number of stored points: an oblique line keeps just the two ends of
  // a stepped shape, and a line without that type gets its corners back even if two points are
  // stored.
  expect(draw({ ...shaped, type: 'Oblique' })).toEqual([stepped[0], stepped[3]]);
  expect(draw({ ...shaped, shape: [stepped[0], stepped[3]] })).toHaveLength(4);
  // A shape that no longer reaches the boxes is given up.
  const astray = stepped.map(({ x, y }) => ({ x: x + 900, y }));
  // Moved by 900, the ends lie at x 1050 and 1150, while the boxes span 100 to 300. The result
  // must equal the route of a line that has no shape.
  expect(draw({ ...shaped, shape: astray })).toEqual(draw({}));
});

// No scene is passed as the one before, so the identity of the first box comes from what is
// remembered for its unchanged entity and box.
test('an edit leaves the records of everything else as they are', () => {
  const before = createScene(content);
  const renamed = { ...customers, collectionName: 'people' };
  const after = createScene({ ...content, model: { ...content.model, collections: [orders, renamed] } });

  expect(after.boxes[0]).toBe(before.boxes[0]);
  expect(after.boxes[1]).toMatchObject({ title: 'people' });
  // Going back to the first content, as an undo does, must not leave traces of the renamed entity
  // in the line.
  expect(createScene(content).lines[0]).toEqual(before.lines[0]);
});

const [usual] = content.model.relationships!;
const more = { ...usual!, id: 'pays', childField: [['orders', 'address', 'city']] };
const parcels: Entity = { id: 'parcels', collectionName: 'parcels' };
/**
 * The box spans x 360 to 420, inside the gap between the two entities. At y 900 it is out of the
 * way, but at y 190 it reaches down to 250 and covers the line's stretch at y 213.
 */
const smallBox = (y: number): ErdBox => ({ id: 'parcels', x: 360, y, width: 60, height: 60 });
/**
 * Besides two lines between fields, the third relationship has no fields at all, so taking over is
 * also checked for a line between whole entities.
 */
const wide: DiagramContent = {
  ...content,
  boxes: [...content.boxes, smallBox(900)],
  model: {
    ...content.model,
    collections: [orders, customers, parcels],
    relationships: [usual!, more, { ...more, id: 'entities', parentField: [], childField: [] }],
  },
};

test.each<[string, Partial<DiagramContent>, Partial<DiagramContent['model']>]>([
  [
    'a field comes first',
    {},
    { collections: [{ ...orders, properties: [field('new'), ...orders.properties!] }, customers] },
  ],
  ['an entity goes', {}, { collections: [orders] }],
  ['a box moves', { boxes: [box('orders', 100), box('customers', 700)] }, {}],
  ['a box moves into the way of lines', { boxes: [...content.boxes, smallBox(190)] }, {}],
  ['boxes change places', { boxes: [box('customers', 500), box('orders', 100)] }, {}],
  ['a relationship goes', {}, { relationships: wide.model.relationships!.slice(1) }],
  ['a diagram view colours a line', { relationshipStyles: [{ id: 'pays', color: 'red' }] }, {}],
])('what is taken over from the scene before is as if made anew: %s', (_name, changes, model) => {
  const edited = { ...wide, ...changes, model: { ...wide.model, ...model } };
  // The list of a box carries functions, which are equal only if they are the same object.
  // Comparing its rows instead checks the content.
  const show = ({ boxes, ...scene }: ReturnType<typeof createScene>): object => ({
    ...scene,
    boxes: boxes.map(({ list, ...look }) => ({ ...look, rows: list.rows })),
  });
  // The copied model has equal content in new objects, so results remembered for the old entities
  // and relationships can't hide a mistake in taking over.
  const anew = { ...edited, model: structuredClone(edited.model) };

  expect(show(createScene(edited, { before: createScene(wide) }))).toEqual(show(createScene(anew)));
});

// Both usual routes turn at x 452 and would partly run on top of each other. Spreading moves the
// second by 8 to 444.
test('lines have lanes of their own, and keep them when a drag begins', () => {
  const link = (parent: string, child: string): RelationshipRecord => ({
    ...usual!,
    id: parent,
    parentCollection: 'orders',
    parentField: [['orders', parent]],
    childCollection: 'parcels',
    childField: [['parcels', child]],
  });
  const collections = [orders, { ...parcels, properties: [field('order'), field('payer')] }];
  const place = { ...box('parcels', 500), y: 400 };
  const relationships = [link('id', 'order'), link('customer', 'payer')];
  const scene = createScene({ ...content, boxes: [box('orders', 100), place], model: { collections, relationships } });
  const affected = findAffectedItems(scene, new Set(['parcels']));
  // The box is moved to the place it already has, like a drag at its first moment. Any difference
  // in the paths would show as lines that jump when the drag starts.
  const items = moveItems({ affected, scene, moves: new Map([['parcels', place]]), measures: erdConfig });

  expect(getUsualLines(scene.lines).map(({ path }) => path[1]?.x)).toEqual([452, 452]);
  expect(scene.lines.map(({ path }) => path[1]?.x)).toEqual([452, 444]);
  expect(items).toMatchObject([...scene.lines.map(({ path }) => ({ path })), { kind: 'box' }]);
});

test('a container reaches around a line that a person has led around its members', () => {
  const shape = [
    { x: 500, y: 140 },
    { x: 450, y: 140 },
    { x: 450, y: 600 },
    { x: 350, y: 600 },
    { x: 350, y: 213 },
    { x: 300, y: 213 },
  ];
  const draw = (quorvelanStyles: RelationshipStyles) => {
    const relationships = [{ ...usual!, quorvelanStyles }];
    const buckets = [{ id: 'shop', name: 'shop', collectionIds: ['orders', 'customers'] }];
    // A bucket has no collectionName, which the shared reader uses as the title, so this test
    // brings its own.
    const named = { ...reader, getTitle: () => 'name' };
    return createScene({ ...content, reader: named, model: { ...content.model, buckets, relationships } })
      .containers[0];
  };

  // Members span x 100 to 700 and y 100 to 223, and the container adds 64 on each side: 100 − 64 =
  // 36, 600 + 128 = 728 and 123 + 128 = 251.
  expect(draw({})).toMatchObject({ x: 36, y: 36, width: 728, height: 251 });
  // The line's lowest point is at y 600 and gets a margin of 16 rather than 64, so the container
  // ends at 616 and is 616 − 36 = 580 high. Its other sides don't change, since the line stays
  // within the boxes there.
  expect(draw({ autoPositioning: false, shape, sides: ['left', 'right'] })).toMatchObject({
    x: 36,
    y: 36,
    width: 728,
    height: 580,
  });
});

test('a definition that refers to itself ends where it would begin again', () => {
  const node = field('next', { type: 'reference', ref: 'node' });
  const withNodes: FieldReader = { ...fields, getDefinition: () => ({ id: 'node', properties: [node] }) };
  const list: Entity = { id: 'orders', collectionName: 'list', properties: [node] };
  const scene = createScene({
    ...content,
    reader: { ...reader, getFieldReader: () => withNodes },
    model: { collections: [list] },
  });

  // The first row unfolds the definition. The second lies inside that same definition, so it has
  // no state to unfold; otherwise the rows would never end.
  expect(scene.boxes[0]?.list.rows.map(({ depth, isExpanded }) => [depth, isExpanded])).toEqual([
    [0, true],
    [1, undefined],
  ]);
  // The id of the definition is a step of the path too, which tells the inner field from the outer
  // one of the same name.
  expect(scene.boxes[0]?.list.rows[1]?.path).toEqual(['orders', 'next', 'node', 'next']);
});

test('a box is as high as its rows and as wide as its longest one', () => {
  const list = createScene(content).boxes[0]!.list;

  expect(calculateSize({ list, title: 'orders' }, ruler)).toEqual({ width: 202, height: 123 });
  // Without rows and keys the height is 32. The lastKeyRow of −1 matters, because a key row would
  // add the line below it.
  expect(calculateSize({ list: { ...list, rows: [], lastKeyRow: -1 }, title: '' }, ruler)).toEqual({
    width: 151,
    height: 32,
  });
  // All nine letters would take 90. Five letters and the ellipsis take exactly 60.
  expect(ruler.cut('customers', 'name', 60)).toBe('custo…');
});

// Lines of five letters need just 50, so the width stays at 150 and further lines add height. The
// last text has 21 × 9 = 189 characters, 1890 in one line, so it wraps at 400.
test('an annotation grows with its text, up to a width that reads well', () => {
  expect(calculateAnnotationSize('short', ruler)).toEqual({ width: 150, height: 50 });
  expect(calculateAnnotationSize('three\nshort\nlines', ruler)).toEqual({ width: 150, height: 60 });
  expect(calculateAnnotationSize('twenty letters here. '.repeat(9), ruler)).toEqual({ width: 400, height: 146 });
});

/**
 * Row 0 spans y 131 to 149 and the line below the key takes 1, so 150.5 is just inside row 1. The
 * corner and the dot lie outside the box, which ends at x 300 and y 223. Section 1 is the upright
 * part of the line between its two corners, counted from 0.
 */
const places: readonly [string, number, number, object][] = [
  ['the header', 150, 110, { kind: 'box', part: { name: 'header' } }],
  ['a button of the active box', 280, 110, { kind: 'box', part: { name: 'button', button: 'open' } }],
  ['the first row', 200, 140, { kind: 'box', part: { name: 'row', row: 0 } }],
  ['the row below the keys', 200, 150.5, { kind: 'box', part: { name: 'row', row: 1 } }],
  ['a toggle', 120, 160, { kind: 'box', part: { name: 'toggle', row: 1 } }],
  ['a corner', 301, 224, { kind: 'box', part: { name: 'edge', edges: ['right', 'bottom'] } }],
  ['the dot beside a row', 309, 140, { kind: 'box', part: { name: 'anchor', row: 0, side: 'right' } }],
  ['a line', 452, 200, { kind: 'line', section: 1 }],
  ['nothing', 400, 500, { kind: 'canvas' }],
];
// Passing orders as the hovered box matters for the button and the dots, which belong to the
// active box.
test.each(places)('finds %s', (_, x, y, expected) => {
  const scene = createScene(content);
  const grid = createGrid();
  grid.update([...scene.lines, ...scene.boxes]);

  expect(hitTest({ grid, point: { x, y }, zoom: 1, ruler, hoveredId: 'orders' })).toMatchObject(expected);
});

// The rectangle covers all three points and enters the grid last, yet it is hit only where neither
// a box nor a line lies.
test('what lies on a rectangle takes the press, and a note shows its name above its text', () => {
  const decorativeSymbols = [
    { id: 'area', type: 'rectangle', name: '' },
    { id: 'note', type: 'annotation', name: 'Title', value: 'body' },
  ] as const;
  const annotations = [{ id: 'area', x: 0, y: 0, width: 900, height: 900 }, box('note', 1000)];
  const scene = createScene({ ...content, model: { ...content.model, decorativeSymbols }, annotations });
  const grid = createGrid();
  grid.update([...scene.lines, ...scene.boxes, ...scene.annotations]);
  const getKind = (x: number, y: number) => hitTest({ grid, point: { x, y }, zoom: 1, ruler }).kind;

  expect([getKind(150, 110), getKind(452, 200), getKind(400, 500)]).toEqual(['box', 'line', 'annotation']);
  expect(scene.annotations[1]?.text).toBe('# Title\nbody');
});

// Each definition has its own id, so the check for a definition inside itself doesn't stop this.
// Unlimited, 2 + 4 + … + 2^30 would be more than two billion rows. The field after the references
// must still get its row.
test('definitions that double at each level unfold only so far', () => {
  const refer = (level: number) => ['a', 'b'].map((name) => field(name, { type: 'reference', ref: `${level}` }));
  const getDefinition: FieldReader['getDefinition'] = ({ ref = '' }) => ({
    id: ref,
    properties: +ref < 30 ? refer(+ref + 1) : [],
  });
  const request = { reader: { ...fields, getDefinition }, relationships: [], collapsed: new Set<string>() };
  const { rows } = getExpandedList({ id: 'entity', properties: [...refer(1), field('own')] }, request);

  expect(rows.length).toBeLessThan(1100);
  expect(rows.at(-1)?.field.id).toBe('own');
});

// Marks depend on the entity and not on a field, so even an empty list of indexes changes the
// texts of rows here. A new description makes a new entity too, but the rows keep their texts and
// no box is fitted.
test('a box is fitted again when its fields get marks', () => {
  const marking: FieldReader = { ...fields, getMarks: ({ entity }) => ('indexes' in entity ? 'I1' : '') };
  const show = (entity: Entity) =>
    createScene({ ...content, model: { collections: [entity] }, reader: { ...reader, getFieldReader: () => marking } });
  const findFitted = (entity: Entity) =>
    findSizes({ before: show(orders), scene: show(entity), boxesToFit: [], ruler });

  expect(findFitted({ ...orders, indexes: [] })).toMatchObject([{ id: 'orders' }]);
  expect(findFitted({ ...orders, description: 'Other' })).toEqual([]);
});

// The reach of a dot is meant in pixels of the screen: at half the zoom, 9 pixels are 18 in the
// diagram, so x is 319.
test('seen from far, the dots beside rows are as easy to hit', () => {
  const grid = createGrid();
  grid.update(createScene(content).boxes);
  const hit = hitTest({ grid, point: { x: 301 + 9 / 0.5, y: 140 }, zoom: 0.5, ruler, hoveredId: 'orders' });

  expect(hit).toMatchObject({ kind: 'box', part: { name: 'anchor', row: 0, side: 'right' } });
});

// The moved copy keeps its id, by which the grid has to drop the old place. Both find and count
// must report the box once at its new place.
test('the grid forgets where an item was before it moved', () => {
  const grid = createGrid();
  const [first] = createScene(content).boxes;
  grid.update([first!]);
  grid.update([{ ...first!, x: 5000 }]);

  expect(grid.find({ x: 0, y: 0, width: 900, height: 900 })).toEqual([]);
  expect(grid.find({ x: 4900, y: 0, width: 900, height: 900 })).toHaveLength(1);
  expect(grid.count({ x: 4900, y: 0, width: 900, height: 900 })).toBe(1);
});

// The small boxes end at x 4200, so the searched spot in the millions lies in the large one alone.
test('the grid finds a box that is larger than any diagram', () => {
  const grid = createGrid();
  const [first] = createScene(content).boxes;
  const small = [0, 1, 2, 3, 4].map((index) => ({ ...first!, x: 1000 * index }));
  grid.update([...small, { ...first!, width: 1e7, height: 1e7 }]);

  expect(grid.find({ x: 5e6, y: 5e6, width: 1, height: 1 })).toHaveLength(1);
});

// Reading the null field throws a TypeError. It is kept with the list of that box, which has no
// rows, instead of ending the whole scene.
test('a damaged entity is told, and the others are there', () => {
  const damaged = { ...orders, properties: [null] } as unknown as Entity;
  const { boxes } = createScene({ ...content, model: { ...content.model, collections: [damaged, customers] } });

  expect(boxes.map(({ list }) => [list.rows.length, list.getFailure() instanceof TypeError])).toEqual([
    [0, true],
    [1, false],
  ]);
});

// An edge with the id of a relationship splits its line in two at the edge's box. Both halves keep
// that id, so their roles and ends tell them apart.
test('a line goes through the box of an edge, and from an entity to those that lie in it', () => {
  const [places] = content.model.relationships!;
  const lines = ({ boxes = content.boxes, ...more }: Partial<DiagramContent>) =>
    createScene({ ...content, ...more, boxes }).lines.map(({ id, role, start, end }) => [id, role, start.id, end.id]);
  const graphConnections = [{ id: 'places' }] as DiagramContent['model']['graphConnections'];

  expect(
    lines({ boxes: [...content.boxes, box('places', 350)], model: { ...content.model, graphConnections } }),
  ).toEqual([
    [places!.id, 'graphConnection', 'customers', 'places'],
    [places!.id, 'graphConnection', 'places', 'orders'],
  ]);
  const collections = [{ ...orders, childCollection: ['customers'] }, customers];
  // Ids join the child's id and the parent's. The superclass entry begins and ends at the parent,
  // as it is the symbol there and not a connection.
  expect(lines({ nesting: 'subclass', model: { collections } })).toEqual([
    ['customersorders', 'subclass', 'orders', 'customers'],
    ['ordersorders', 'superclass', 'orders', 'orders'],
  ]);
});
