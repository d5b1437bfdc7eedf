/*
 * Checks the tree from building to use: what a click, a search, collapsing, reordering and hiding
 * views do to the rows, and what the builders make of the example shop. The interaction tests
 * start from a small tree turned into its list form and compare drawings of the rows in sight, so
 * a hidden row shows up as a missing line. Operations return new lists, which is why the tests can
 * share one starting list and chain calls on it.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { shopModel } from '../../../testing/exampleShop.ts';
import {
  addBucketLabels,
  addDiagramViewsToTree,
  addViewsToTree,
  convertDefinitionsToTree,
  convertModelToTree,
} from './buildTree.ts';
import { onTreeCheckChange } from './checking.ts';
import {
  convertExpandedListToTree,
  convertTreeToExpandedList,
  getChildrenCountLabel,
  type CheckList,
  type CheckTree,
} from './checkTree.ts';
import { onItemSearch, onItemToggled, onTreeFilterViews, onTreeOrderChange } from './showing.ts';

/** A line for each row in sight: "x" checked, "-" partly. */
const draw = (list: CheckList): readonly string[] =>
  list.flatMap(({ name, level = 0, hidden, filtered, checked, indeterminate }) =>
    hidden || filtered ? [] : [`${'  '.repeat(level)}${indeterminate ? '-' : checked ? 'x' : '.'} ${name}`],
  );

/**
 * Id and name are the same, so rows can be looked up by name and parents by id.
 */
const leaf = (name: string, others: object = {}) => ({ id: name, name, ...others });
const tree: CheckTree = {
  shop: {
    ...leaf('shop', { childrenType: 'collection' }),
    children: {
      orders: { ...leaf('orders'), children: { lines: leaf('lines'), notes: leaf('notes') } },
      customers: leaf('customers'),
    },
  },
};
/**
 * The rows stand in the order shop, orders, lines, notes, customers, and later tests rely on these
 * positions.
 */
const list = convertTreeToExpandedList(tree);
const click = (rows: CheckList, name: string, searchFilter = '') =>
  onTreeCheckChange({ list: rows, index: rows.findIndex((row) => row.name === name), searchFilter });

test('both forms of a tree hold the same', () => {
  // Names and levels are compared, not whole rows, because the way back to a tree sets
  // filteredToBeSeen on each node.
  expect(convertTreeToExpandedList(convertExpandedListToTree(list)).map(({ name, level }) => [name, level])).toEqual(
    list.map(({ name, level }) => [name, level]),
  );
});

test('a click changes what is below, and what is above tells of it', () => {
  const one = click(list, 'lines');
  expect(draw(one)).toEqual(['- shop', '  - orders', '    x lines', '    . notes', '  . customers']);
  // With lines and notes both checked, orders is full, but shop stays partial because customers is
  // still unchecked.
  expect(draw(click(one, 'notes')).slice(0, 2)).toEqual(['- shop', '  x orders']);
  // Pressing a partly checked row clears everything below it rather than completing it.
  expect(draw(click(one, 'shop')).every((row) => row.includes('.'))).toBe(true);
  expect(draw(click(list, 'shop')).every((row) => row.includes('x'))).toBe(true);
});

test('a disabled row keeps its state and counts for nothing', () => {
  const rows = list.map((row) => (row.name === 'notes' ? { ...row, disabled: true } : row));

  // Notes is disabled and stays unchecked, yet orders counts as full, since lines is the only
  // child that matters.
  expect(draw(click(rows, 'orders'))).toEqual(['- shop', '  x orders', '    x lines', '    . notes', '  . customers']);
  expect(draw(click(rows, 'lines'))[1]).toBe('  x orders');
});

test('a search shows what leads to its matches, and a click changes only those', () => {
  const found = onItemSearch('LIN', list);
  // The search ignores case, and the parents of a match stay in sight so that its place can be
  // seen.
  expect(draw(found)).toEqual(['. shop', '  . orders', '    . lines']);
  // A blank search brings all rows back. Shop and orders keep the full mark they got from the
  // matches alone, although notes and customers were not touched.
  expect(draw(onItemSearch(' ', click(found, 'shop', 'LIN')))).toEqual([
    'x shop',
    '  x orders',
    '    x lines',
    '    . notes',
    '  . customers',
  ]);
  // A match on a parent also shows what lies below it, so lines and notes appear without matching
  // themselves.
  expect(draw(onItemSearch('order', list))).toEqual(['. shop', '  . orders', '    . lines', '    . notes']);
});

test('collapsing hides what is below; opened again during a search, only matches come back', () => {
  // Index 1 is orders, both in the full list and among the search results.
  const toggle = (rows: CheckList, searchFilter = '') => onItemToggled({ list: rows, index: 1, searchFilter });
  expect(draw(toggle(list))).toEqual(['. shop', '  . orders', '  . customers']);
  expect(draw(toggle(toggle(list)))).toEqual(draw(list));

  // Notes lies below orders too, but does not match, so opening orders again must not reveal it.
  const found = onItemSearch('lin', list);
  expect(draw(toggle(toggle(found, 'lin'), 'lin'))).toEqual(draw(found));
});

test('the order turned around twice is the first one, and what loads more stays last', () => {
  const rows = [...list, { ...leaf('more'), loadMore: true }];

  // Siblings are turned around at each level, while rows stay below their parent. The row that
  // loads more keeps its place at the end.
  expect(draw(onTreeOrderChange(rows))).toEqual([
    '. shop',
    '  . customers',
    '  . orders',
    '    . notes',
    '    . lines',
    '. more',
  ]);
  expect(onTreeOrderChange(onTreeOrderChange(rows))).toEqual(rows);
});

test('hidden views count for nothing, and come back unchecked', () => {
  const withView = convertTreeToExpandedList({
    shop: {
      ...leaf('shop', { childrenType: 'collection' }),
      children: { a: leaf('a'), v: leaf('v', { isView: true }) },
    },
  });
  // Before hiding, shop is partial, as a is checked and v is not. With v taken out, a is all that
  // counts and shop becomes full.
  const hidden = onTreeFilterViews(true, click(withView, 'a'));
  expect(draw(hidden)).toEqual(['x shop', '  x a']);
  expect(draw(onTreeFilterViews(false, hidden))).toEqual(['- shop', '  x a', '  . v']);
});

const { buckets = [], collections = [], views = [], diagramViews = [] } = shopModel;
const names = (built: CheckTree): readonly string[] =>
  convertTreeToExpandedList(built).map(({ name, level = 0 }) => '  '.repeat(level) + name);

test('shows a model by its containers, with views and diagram views', () => {
  const choices = { target: mongoDbTarget, buckets, views };
  const modelTree = convertModelToTree({ ...choices, id: 'shop', name: 'Shop', collections });

  // Sales has a view and is therefore split into groups, while archive has none and stays plain.
  // The diagram view gets its headings from the level step instead, and lists no views because
  // shouldAddViews is not set.
  expect(
    names(
      addDiagramViewsToTree({
        ...choices,
        modelId: 'shop',
        collections,
        diagramViews,
        modelTree: addViewsToTree({ ...choices, modelTree }),
      }),
    ),
  ).toEqual([
    'Shop',
    '  sales',
    '    Collections',
    '      customers',
    '      orders',
    '    Views',
    '      openOrders',
    '  archive',
    '  ER Diagram Views',
    '    overview',
    '      Databases',
    '        sales',
    '          Collections',
    '            customers',
  ]);
  expect(names(addBucketLabels(mongoDbTarget, {}, collections, buckets))[0]).toBe('Databases');
});

test('of definitions in structures, those of the source can be chosen', () => {
  const money = { ...leaf('money'), type: 'object' };
  const structure = {
    ...leaf('schemas'),
    type: 'object',
    structureType: true,
    quorvelanMeta: { source: true },
    properties: [money],
  };
  const build = (...definitions: (typeof structure | typeof money)[]) =>
    names(convertDefinitionsToTree({ parentName: 'All', parentId: 'all', definitions }));

  expect(build(money)).toEqual(['All', '  money']);
  // Paths comes first but is not the source, so it is passed over and schemas is shown with its
  // property.
  expect(build({ ...structure, ...leaf('paths'), quorvelanMeta: { source: false } }, structure)).toEqual([
    'All',
    '  schemas',
    '    money',
  ]);
});

test('tells how much is in a row', () => {
  const label = (...children: string[]) =>
    getChildrenCountLabel(mongoDbTarget, { children, childrenType: 'collection' });

  expect([label(), label('a'), label('a', 'b')]).toEqual(['', ' (1 collection)', ' (2 collections)']);
});
