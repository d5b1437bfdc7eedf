/*
 * Checks the state functions of the check tree and the conversion of models and definitions to
 * nodes. Most tests click through a small tree by row names and compare a one-line print of the
 * rows. Each click returns a new state for the next step, so nothing is shared between tests but
 * the constant nodes.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { builtInRegistry, getConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { Model } from '../../../model/model.ts';
import { shopModel } from '../../../testing/exampleShop.ts';
import {
  countChosen,
  createCheckTree,
  getChosenEntities,
  getShownNodes,
  listRows,
  onItemSearch,
  onItemToggled,
  onTreeCheckChange,
  onTreeFilterViews,
  onTreeOrderChange,
  type CheckNode,
  type CheckTreeState,
} from './checkTree.ts';
import { convertDefinitionsToTree, convertModelToTree, getChildrenCountLabel } from './modelNodes.ts';

/**
 * The id equals the name, so expected ids can be read as names.
 */
const node = (name: string, more: Partial<CheckNode> = {}): CheckNode => ({ id: name, name, ...more });
const nodes = [
  node('sales', {
    children: [node('orders'), node('customers'), node('old', { disabled: true }), node('top', { kind: 'view' })],
  }),
  node('stock', { children: [node('reorders')] }),
];

/**
 * The rows as they are on screen, after search, hidden views and collapsing.
 */
const getRows = (state: CheckTreeState) => listRows(getShownNodes(state), state.collapsed);
/**
 * Each name is looked up in the state that the click before has left. It must be in sight, or the
 * lookup throws. During a search the row's node holds just the children found, which limits what
 * the click changes.
 */
const click = (state: CheckTreeState, ...names: string[]) =>
  names.reduce(
    (before, name) => onTreeCheckChange(before, [getRows(before).find((row) => row.node.name === name)!.node]),
    state,
  );
/** "+" is checked, "~" partly. */
const show = (state: CheckTreeState) =>
  getRows(state)
    .map((row) => {
      // Zero is tested first: a disabled row has 0 of 0 chosen and would otherwise print as "+".
      const { chosen, all } = countChosen(state, [row.node]);
      return `${chosen === 0 ? '' : chosen === all ? '+' : '~'}${row.node.name}`;
    })
    .join(' ');

// In the last case "sales" has 1 of its 3 choices checked, so the click clears "orders" and leaves
// "reorders". The disabled "old" is no choice, so "sales" is full without it.
test.each([
  [['sales'], '+sales +orders +customers old +top stock reorders'],
  [['orders'], '~sales +orders customers old top stock reorders'],
  [['orders', 'customers', 'top'], '+sales +orders +customers old +top stock reorders'],
  [['orders', 'reorders', 'sales'], 'sales orders customers old top +stock +reorders'],
])('clicks on %j', (names, shown) => expect(show(click(createCheckTree(nodes), ...names))).toBe(shown));

test('a click during a search changes only what was found, and the headings are right again after it', () => {
  // The search empties the collapsed set, so "reorders" is in sight although "stock" was closed
  // before.
  const found = click(onItemSearch(onItemToggled(createCheckTree(nodes), 'stock'), 'ORD'), 'sales');
  expect(show(found)).toBe('+sales +orders stock reorders');
  // A blank search counts as none. "sales" goes from 1 of 1 found to 1 of 3.
  expect(show(onItemSearch(found, ' '))).toBe('~sales +orders customers old top stock reorders');
});

test('what a search hides is still chosen; hidden views are not, and come back unchecked', () => {
  const withoutViews = onTreeFilterViews(createCheckTree(nodes, { checkedAll: true }));
  // A heading comes after its children, because it is added once they have been visited.
  expect([...getChosenEntities(onItemSearch(withoutViews, 'stock'))]).toEqual([
    'orders',
    'customers',
    'sales',
    'reorders',
    'stock',
  ]);
  // "top" lost its check when the views were hidden, which leaves "sales" with 2 of 3.
  expect(show(onTreeFilterViews(withoutViews))).toBe('~sales +orders +customers old top +stock +reorders');
});

test('a click that would check more than the most does nothing', () => {
  // "sales" would check 3 and is refused, "orders" and "reorders" make 2, and "top" would be the
  // third.
  const state = click(createCheckTree(nodes, { maxSelectItems: 2 }), 'sales', 'orders', 'reorders', 'top');
  expect(show(state)).toBe('~sales +orders customers old top +stock +reorders');
});

test('siblings are sorted, and turned around on every level', () => {
  expect(show(onTreeOrderChange(createCheckTree(nodes, { alphabetical: true })))).toBe(
    'stock reorders sales top orders old customers',
  );
});

test('an entity is one choice wherever it stands, and can be chosen without those nested in it', () => {
  const target = getConfigsByTarget(builtInRegistry, 'MONGODB')!;
  const model = {
    id: 'm',
    modelName: 'shop',
    buckets: [{ id: 'b', name: 'sales' }],
    collections: [
      { id: 'o', collectionName: 'orders', bucketId: 'b' },
      { id: 'l', collectionName: 'lines', bucketId: 'b', parentCollection: 'o' },
      { id: 'x', collectionName: 'lost', bucketId: 'gone', isActivated: false },
    ],
    views: [{ id: 'v', name: 'top', bucketId: 'b' }],
    diagramViews: [{ id: 'd', name: 'checkout', entities: ['o'] }],
  } as unknown as Model;
  const tree = convertModelToTree({
    target,
    model,
    withViews: true,
    withDiagramViews: true,
    disableDeactivatedItems: true,
  });
  // The diagram view shows just "orders", so the click checks that one id. Under Collections
  // "orders" is then partly checked, 1 of 2, because "lines" is nested in it; under "checkout" it
  // stands alone and is full.
  const state = click(createCheckTree(tree), 'checkout');

  expect(show(state)).toBe(
    '~shop ~Databases ~sales ~Collections ~orders lines Views top Undefined Database lost +ER Diagram Views +checkout +sales +orders',
  );
  // Row 3 is the Collections heading. "lines" stands below "orders" and isn't counted.
  expect(getChildrenCountLabel(target, getRows(state)[3]!.node)).toBe(' (1 collection)');
});

test("the views of a deactivated entity can't be chosen either", () => {
  const model = {
    ...shopModel,
    collections: shopModel.collections?.map((entity) => ({ ...entity, isActivated: entity.id !== 'orders' })),
  };
  const [root] = convertModelToTree({ target: mongoDbTarget, model, withViews: true, disableDeactivatedItems: true });
  const state = createCheckTree(root ? [root] : [], { checkedAll: true });

  // The checked set holds choices without their headings, and what is disabled is no choice.
  expect([...state.checked]).toEqual(['customers', 'archive']);
});

test('of definitions in structures only those of the source are offered', () => {
  const definitions = [
    { id: 'a', name: 'other', structureType: true },
    {
      id: 'b',
      name: 'source',
      structureType: true,
      quorvelanMeta: { source: true },
      properties: [{ id: 'c', name: 'part' }],
    },
  ];
  expect(show(createCheckTree(convertDefinitionsToTree(definitions as never)))).toBe('source part');
});
