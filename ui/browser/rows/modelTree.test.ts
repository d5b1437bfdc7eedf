/*
 * Checks the tree of rows that getModelRows builds from a model and a target: which rows appear,
 * in what order and depth, and with which keys, sizes and selections. Where the visible result
 * matters, getRows flattens the tree into plain rows and draw turns them into indented text to
 * compare with a literal. Where collapsing, reuse or counting matters, the tests keep the
 * unflattened RowList, since its closed pieces and its scope are lost once it is flattened. The
 * tests share no state of their own beyond the example shop model, which they copy and change but
 * don't write to.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { shopModel } from '../../../testing/exampleShop.ts';
import { collapseData } from './collapsing.ts';
import { classesTarget } from '../../../testing/nestingPlugins.ts';
import { getModelRows } from './modelTree.ts';
import { getRowAt, listRows, type ClosedRows, type RowList } from './rowList.ts';
import { getRowTexts } from './rowTexts.ts';
import type { TreeRow } from './treeRow.ts';
import type { TreeRequest } from './treeScope.ts';

/** The tree as a person sees it, a line for each row. */
const draw = (request: Partial<TreeRequest>, rows: readonly TreeRow[] = getRows(request)): string => {
  // The request is needed even when rows are passed in: the texts are looked up in its model and
  // target, so these must be the ones that the rows were made from.
  const { model = shopModel, target = mongoDbTarget } = request;
  const reader = { target, model, displayName: 'business', enableAbbreviationMode: false } as const;

  return rows
    .map((row) => {
      const { name, keys, type, hasError } = getRowTexts(reader, row);
      // A count of 0 becomes '0' and stays, as in "Relationships 0", while a row without a count
      // gives an empty word that is dropped.
      const words = [name, keys, type, String(row.count ?? ''), hasError ? '!' : ''].filter((word) => word !== '');
      // A row's lines hold one character per level, so their length is the depth: '' for the root,
      // '111' for an entity that is indented by six spaces.
      return `${'  '.repeat(row.lines.length)}${words.join(' ')}`;
    })
    .join('\n');
};

const getRows = (request: Partial<TreeRequest>): readonly TreeRow[] =>
  listRows(getModelRows({ target: mongoDbTarget, model: shopModel, ...request }));

test('shows a model from its containers down to the fields', () => {
  expect(draw({})).toBe(`Shop
  ER Diagram Views 1
    overview
  sales
    Collections 2
      customers
        customerId PK, RK oid
        address doc
          street str
          city str
      orders
        orderId PK oid
        buyer FK oid
    Views 1
      openOrders
  archive
  Relationships 1
    places
  Definitions 1
    money decimal128
  Decorative Symbols 1
    note`);
});

test('relationships between fields stay in sight when their target begins to connect entities, too', () => {
  const relationships = { connectOnEntityLevel: true, connectOnFieldLevel: true };
  const target = { ...mongoDbTarget, featuresConfigJSON: { ...mongoDbTarget.featuresConfigJSON, relationships } };

  // The leading spaces belong to the check: the group has to stand right below the root, with its
  // relationship one level deeper.
  expect(draw({ target })).toContain('  Relationships 1\n    places');
});

test('shows only what a diagram view shows', () => {
  // The view names one entity, so the relationship loses an end and the count falls to 0. The
  // container and the symbol that the view doesn't name vanish, whereas definitions aren't
  // filtered by view.
  expect(draw({ diagramId: 'overview' })).toBe(`Shop
  ER Diagram Views 1
    overview
  sales
    Collections 1
      customers
        customerId PK, RK oid
        address doc
          street str
          city str
  Relationships 0
  Definitions 1
    money decimal128`);

  // With both ends in the view, the same relationship counts again.
  const diagramViews = [{ id: 'overview', name: 'overview', entities: ['customers', 'orders'], buckets: ['sales'] }];
  expect(draw({ diagramId: 'overview', model: { ...shopModel, diagramViews } })).toContain('Relationships 1');
});

test('a row leads to its siblings and knows how many are below it', () => {
  const rows = getRows({});
  const find = (name: string) => rows.find(({ item }) => item.id === name);

  // A 1 means that a sibling follows at that level: archive after sales, Views after Collections,
  // orders after customers. The size counts rows at any depth below: customerId, address, street
  // and city make 4.
  expect(find('customers')).toMatchObject({
    lines: '111',
    size: 4,
    selection: { category: 'collection', path: ['customers'] },
  });
  // The two zeros say that address is the last field of customers, and city the last of address.
  expect(find('city')).toMatchObject({
    lines: '11100',
    size: 0,
    selection: { path: ['customers', 'address', 'city'] },
  });
});

test('collapsed rows hide what is below them', () => {
  const rows = getModelRows({ target: mongoDbTarget, model: shopModel });
  const show = (...keys: string[]) => listRows(collapseData(rows, keys)).map(({ item }) => item.id);

  // Keys are the ids of a path run together, so 'shopdiagramViews' is the group of diagram views
  // below the shop. A key without a row, such as 'gone', has no effect.
  expect(show('sales', 'shopdiagramViews', 'gone')).toEqual([
    'shop',
    'diagramViews',
    'sales',
    'archive',
    'relationships',
    'places',
    'definitions',
    'money',
    'decorativeSymbols',
    'note',
  ]);
  expect(show('customersaddress', 'orders', 'salesviews').slice(3, 10)).toEqual([
    'sales',
    'collections',
    'customers',
    'customerId',
    'address',
    'orders',
    'views',
  ]);
});

test('an edit of one entity leaves the rows of the others as they are', () => {
  const [customers, orders] = shopModel.collections as readonly [Entity, Entity];
  // The customers object is passed on as it is. Kept rows are found by the identity of their
  // source, so a copy with equal contents would get new rows.
  const edited: Model = { ...shopModel, collections: [customers, { ...orders, collectionName: 'sales orders' }] };
  // Both trees are made without an await in between. Kept rows are held by weak references, whose
  // targets can't be collected before the current job ends, so the second tree still finds those
  // of the first.
  const [before, after] = [shopModel, edited].map((model) => {
    const list = getModelRows({ target: mongoDbTarget, model });
    return Array.from({ length: list.length }, (_, index) => getRowAt(list, index)!);
  }) as [TreeRow[], TreeRow[]];
  // Comparing by index works because a new name neither adds nor moves rows. The rows of the root
  // and the containers stand above the edited entity and may be made anew, so they don't count.
  const changed = after.filter(
    (row, index) => row !== before[index] && row.category !== 'root' && row.category !== 'bucket',
  );

  expect(changed.filter(({ holderId }) => holderId === 'customers')).toEqual([]);
  // Without this, the check above would also pass if the edit had not reached the tree at all.
  expect(changed.some(({ item }) => item === edited.collections?.[1])).toBe(true);
});

const field = (id: string, others: Partial<Field> = {}): Field => ({ id, name: id, type: 'string', ...others });

test('a reference shows its definition, and follows a change of it', () => {
  const part = field('part', {
    type: 'reference',
    refType: 'model',
    ref: 'node',
    refIdPath: ['shop', 'definitions', 'node'],
  });
  // The definition refers to itself through next. The tree has to end there, with next shown as a
  // reference that has nothing below it, or it would grow forever.
  const node = field('node', { type: 'document', properties: [field('label'), { ...part, id: 'next', name: 'next' }] });
  const model: Model = {
    id: 'shop',
    appTarget: 'MONGODB',
    modelName: 'Shop',
    collections: [{ id: 'tree', collectionName: 'tree', properties: [part] }],
    definitions: { id: 'definitions', type: 'definitions', properties: [node] },
  };
  // Only the definitions are replaced, and the entity stays the same object. Rows kept by the
  // entity's identity alone would still show the old label.
  const renamed: Model = {
    ...model,
    definitions: {
      id: 'definitions',
      type: 'definitions',
      properties: [{ ...node, properties: [field('label', { name: 'title' })] }],
    },
  };
  // Skips the root, the container and the group of entities, so that the entity comes first and
  // its reference second. Index 2 is then the first field of the definition.
  const treeOf = (shown: Model) => draw({ model: shown }).split('\n').slice(3, 8);

  expect(treeOf(model)).toEqual([
    '      tree',
    '        part ref',
    '          label str',
    '          next ref',
    '  Relationships 0',
  ]);
  expect(treeOf(renamed)[2]).toBe('          title str');
  // The path goes on from the referring field to the definition's id, so selecting the row leads
  // to what is referred to.
  expect(getRows({ model }).find(({ item }) => item.id === 'part')?.selection).toEqual({
    category: 'referenceRoot',
    path: ['tree', 'part', 'node'],
  });
});

/**
 * Opens closed pieces inside closed pieces as well. An opened piece keeps its list, so opening it
 * again later gives the same rows.
 */
const listClosed = ({ pieces, scope }: RowList): readonly ClosedRows[] =>
  pieces.flatMap((piece) => ('open' in piece ? [piece, ...listClosed(piece.open(scope))] : []));

test('rows that nobody has looked at are counted as they will be', () => {
  const refer = (id: string, ...refIdPath: string[]): Field => ({ id, type: 'reference', refType: 'model', refIdPath });
  const define = (id: string, ...names: string[]): Field => ({
    id,
    name: id,
    type: 'object',
    properties: names.map((name) => refer(`${id}-${name}`, 'shop', 'block', name)),
  });
  // Each level refers twice to the next, so the rows double: from '0', level 1 is reached twice,
  // level 2 four times and level 7 128 times, even before the ways through part. Level 7 refers to
  // an '8' that doesn't exist.
  const lists = Array.from({ length: 8 }, (_, level) => define(`${level}`, `${level + 1}`, `${level + 1}`, 'part'));
  // Refers to itself and back to level 3, which refers to part again, so counting has to cope with
  // both a direct and a longer circle.
  const part = { ...define('part', 'part', 'money', '3'), definitions: { id: 'inner', properties: [] } };
  // Belongs to the entity sizes only. The reference in orders asks for the same id below orders,
  // where there is no such definition.
  const own = { id: 'own', properties: [define('size', 'part')] };
  const referById = (ref: string): Field => ({ id: `by-${ref}`, type: 'reference', refType: 'vodaravo', ref });
  const model: Model = {
    id: 'shop',
    appTarget: 'MONGODB',
    modelName: 'Shop',
    collections: [
      {
        id: 'orders',
        collectionName: 'orders',
        properties: [
          define('all', '0', 'gone'),
          refer('a', 'orders', 'own', 'size'),
          referById('one'),
          referById('two'),
        ],
      },
      {
        id: 'sizes',
        collectionName: 'sizes',
        definitions: own,
        properties: [{ ...refer('b', 'sizes', 'own', 'size'), refType: 'internal' }],
      },
    ],
    definitions: { id: 'block', properties: [part, { id: 'money', name: 'money', type: 'string' }, ...lists] },
    vodaravoDefinitions: { id: 'polyglot', properties: [define('one', 'money'), define('two', 'money', 'part')] },
  };
  const rows = getModelRows({ target: mongoDbTarget, model });
  const closed = listClosed(rows);

  // Makes sure that there is enough to compare: branches with few rows are made at once and never
  // become closed pieces.
  expect(closed.length).toBeGreaterThan(20);
  // Compares the length that a piece states with the rows it yields. The sizes of the rows above
  // and the positions of later rows are added up from these lengths.
  expect(closed.map(({ length }) => length)).toEqual(closed.map(({ open }) => listRows(open(rows.scope)).length));
});

test('items of arrays, alternatives and what has no container', () => {
  const model: Model = {
    id: 'shop',
    appTarget: 'MONGODB',
    modelName: 'Shop',
    buckets: [{ id: 'sales', name: 'sales' }],
    collections: [
      {
        id: 'orders',
        collectionName: 'orders',
        code: 'ORDERS',
        properties: [
          field('lines', {
            type: 'array',
            properties: [{ id: 'line', type: 'document', arrayItem: true, displayName: 'line' }],
          }),
          { id: 'choice', type: 'choice', choice: 'oneOf', properties: [{ id: 'a', type: 'string', subschema: true }] },
        ],
      },
    ],
  };

  expect(draw({ model })).toBe(`Shop
  sales
  Undefined Database
    Collections 1
      orders
        lines arr
          [0] line doc
        oneOf choice
          [0] str
  Relationships 0`);
});

test('a target may sort its entities into categories', () => {
  const isA = { name: 'Tables', condition: { key: 'kind', value: ['table', 'both'] } };
  const isB = { name: 'Topics', condition: { key: 'kind', value: ['topic', 'both'] } };
  const target = {
    ...mongoDbTarget,
    objectBrowserConfig: { entities: { categories: [isA, isB], hideEmptyCategories: true } },
  };
  const model: Model = {
    id: 'shop',
    appTarget: 'MONGODB',
    modelName: 'Shop',
    collections: ['both', 'other'].map((kind) => ({ id: kind, collectionName: kind, kind })),
  };
  const rows = getRows({ model, target });

  // An entity that meets two conditions stands in both categories, and one that meets none is
  // uncategorized. The group still counts 2 entities, although three rows show them.
  expect(draw({ model, target }, rows).split('\n').slice(2, 9)).toEqual([
    '    Collections 2',
    '      Tables 1',
    '        both',
    '      Topics 1',
    '        both',
    '      Uncategorized 1',
    '        other',
  ]);
  // The entity that is listed twice needs a different key in each place, or collapsing one of its
  // rows would affect the other.
  expect(new Set(rows.map(({ key }) => key)).size).toBe(rows.length);
});

test('entities stand below the one that they are nested in, as deep as the target nests them', () => {
  const nest = (id: string, parentCollection?: string): Entity => ({
    id,
    collectionName: id,
    ...(parentCollection && { parentCollection }),
  });
  const model: Model = {
    id: 'shop',
    appTarget: 'MONGODB',
    modelName: 'Shop',
    collections: [nest('a'), nest('b', 'a'), nest('c', 'b'), nest('lost', 'gone')],
  };
  const treeWith = (nestedCollections: true | { level: number }) => {
    const target = { ...mongoDbTarget, featuresConfigJSON: { ...mongoDbTarget.featuresConfigJSON, nestedCollections } };
    return draw({ model, target })
      .split('\n')
      .slice(3, -1)
      .map((line) => line.trim());
  };

  // The parent of lost doesn't exist, so it stands at the top instead of disappearing.
  expect(treeWith(true)).toEqual(['a', 'Nested collections 1', 'b', 'Nested collections 1', 'c', 'lost']);
  // Level 0 allows one step of nesting. As the parent of c exists, c doesn't move to the top
  // either and has no row.
  expect(treeWith({ level: 0 })).toEqual(['a', 'Nested collections 1', 'b', 'lost']);
});

test('an entity stands under each of its parents, and its own children under the main one only', () => {
  const collections = [
    { id: 'a', collectionName: 'a' },
    { id: 'b', collectionName: 'b' },
    { id: 'both', collectionName: 'both', parentCollection: 'a', parentCollections: ['a', 'b'] },
    { id: 'below', collectionName: 'below', parentCollection: 'both' },
  ];
  const model: Model = { id: 'shop', appTarget: 'CLASSES', modelName: 'Shop', collections };
  const rows = getRows({ model, target: classesTarget }).filter(({ item }) => 'collectionName' in item);

  // Below its main parent an entity's path is just its own id. Below another parent the path
  // begins with that parent, which keeps the two rows apart, and below isn't repeated there.
  expect(rows.map(({ path }) => path.join('/'))).toEqual(['a', 'both', 'below', 'b', 'b/both']);
});

test('sorts objects by name, never fields', () => {
  const rows = getRows({ isSorted: true }).map(({ item }) => item.id);

  // In the model, sales comes before archive and street before city. Sorting has to swap the first
  // pair and leave the second, since the order of fields is part of the model.
  expect(rows.indexOf('archive')).toBeLessThan(rows.indexOf('sales'));
  expect(rows.indexOf('street')).toBeLessThan(rows.indexOf('city'));
});
