/*
 * Checks which editing actions are offered for a selection, by calling the rules directly with a
 * made-up context. No store or menu takes part: a context is a plain object, built from one
 * default and varied case by case, so the cases share no state that changes. The first table asks
 * five rules about the same context at once, which shows where they differ; the other tests cover
 * aligning boxes and fitting the diagram.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { TreeItem } from '../../../model/field.ts';
import { shopModel } from '../../../testing/exampleShop.ts';
import {
  isEnableAddAttribute,
  isEnableAlignBoxes,
  isEnableCopyItem,
  isEnabledInsert,
  isEnableDeleteItem,
  isEnableDuplicate,
  isFitToPaneEnabled,
} from './menuItemRules.ts';
import type { SelectedContext } from './selectedContext.ts';

/**
 * `item` is merged into the default field, while an `item` inside `changes` replaces it whole,
 * even with undefined, as for the model.
 */
const select = (changes: Partial<SelectedContext> = {}, item: Partial<TreeItem> = {}): SelectedContext => ({
  target: mongoDbTarget,
  model: shopModel,
  category: 'field',
  path: ['customer', 'name'],
  item: { id: 'name', type: 'string', ...item },
  selectedPaths: [],
  diagramType: 'erd',
  ...changes,
});

/**
 * The order here is the order of the words in the expected strings below.
 */
const rules = {
  add: isEnableAddAttribute,
  insert: isEnabledInsert,
  copy: isEnableCopyItem,
  duplicate: isEnableDuplicate,
  delete: isEnableDeleteItem,
};

/**
 * The merge is shallow: a feature named here replaces the target's whole entry of that name.
 */
const withFeatures = (features: SelectedContext['target']['featuresConfigJSON']) => ({
  ...mongoDbTarget,
  featuresConfigJSON: { ...mongoDbTarget.featuresConfigJSON, ...features },
});
const entity = { category: 'collection', path: ['customer'] } as const;

// Path length tells the kinds apart: ['customer'] with ['order', 'id'] mixes lengths 1 and 2, so
// copying is refused while deleting isn't. A tree's root is recognized by `shownId` equal to the
// first id of a path, so the same entity beside another's tree keeps its actions.
test.each([
  ['a text field', select(), 'insert copy duplicate delete'],
  ['the "if" of a conditional', select({}, { type: 'conditionalItem', quorvelanMeta: { disableDelete: true } }), 'add'],
  ['a field that holds others', select({}, { type: 'document' }), 'add insert copy duplicate delete'],
  [
    'an array of looked-up documents',
    select({}, { type: 'array', properties: [{ id: 'a', name: 'a', type: 'document', isLookupRef: true }] }),
    'insert copy duplicate delete',
  ],
  [
    'two fields',
    select({
      selectedPaths: [
        ['customer', 'name'],
        ['customer', 'id'],
      ],
    }),
    'copy delete',
  ],
  ['two entities', select({ ...entity, selectedPaths: [['customer'], ['order']] }), 'copy delete'],
  ['an entity and a field', select({ ...entity, selectedPaths: [['customer'], ['order', 'id']] }), 'delete'],
  ['a choice', select({}, { type: 'choice' }), 'add insert copy delete'],
  ['a field with a fixed place', select({}, { quorvelanMeta: { disableAppend: true, disableDelete: true } }), 'copy'],
  ['a structure', select({}, { structureType: true }), 'copy'],
  [
    'a structure that can be emptied',
    select({}, { structureType: true, quorvelanMeta: { resetInsteadOfDelete: true } }),
    'copy delete',
  ],
  ['an entity on its diagram', select(entity), 'add copy duplicate delete'],
  ['an entity as the root of its tree', select({ ...entity, diagramType: 'dtd', shownId: entity.path[0] }), 'add'],
  [
    'an entity beside the tree of another',
    select({ ...entity, diagramType: 'dtd', shownId: 'other' }),
    'add copy duplicate delete',
  ],
  [
    'an entity without fields',
    select({ ...entity, target: withFeatures({ disableChildren: { entityLevel: true } }) }),
    'copy duplicate delete',
  ],
  ['a relationship', select({ category: 'relationship' }), 'copy delete'],
  ['an edge with fields', select({ category: 'graphConnection' }), 'add copy duplicate delete'],
  ['the model', select({ category: 'model', path: [], item: undefined }), ''],
] as const)('what can be done with %s', (_, context, allowed) => {
  const names = Object.entries(rules).flatMap(([name, isAllowed]) => (isAllowed(context) ? [name] : []));
  expect(names.join(' ')).toBe(allowed);
});

test('two boxes can stand in line, three apart evenly, and no nested one by itself', () => {
  const [customer, order] = (shopModel.collections ?? []).map(({ id }) => [id]) as [string[], string[]];
  // "line" is nested in "order", so it isn't free to move unless the target allows several
  // parents.
  const model = {
    ...shopModel,
    collections: [...(shopModel.collections ?? []), { id: 'line', collectionName: 'line', parentCollection: 'order' }],
  };
  // Gives the answers as [align, distribute].
  const ask = (selectedPaths: SelectedContext['selectedPaths'], changes: Partial<SelectedContext> = {}) => {
    const context = select({ model, selectedPaths, ...changes });
    return [isEnableAlignBoxes(context, 'align'), isEnableAlignBoxes(context, 'distribute')];
  };
  expect(ask([customer, order])).toEqual([true, false]);
  // Distributing counts three selected boxes, but only two of them have to be free, so the nested
  // one still helps.
  expect(ask([customer, order, ['line']])).toEqual([true, true]);
  expect(ask([customer, ['line']])).toEqual([false, false]);
  // Now both boxes are free, which is enough to align; distributing fails on the count alone, 2
  // being less than 3.
  expect(
    ask([customer, ['line']], { target: withFeatures({ nestedCollections: { hasMultipleParents: true } }) }),
  ).toEqual([true, false]);
  expect(ask([customer, order], { diagramType: 'dtd' })).toEqual([false, false]);
});

test('an empty diagram has nothing to fit', () => {
  const empty = { id: 'empty', appTarget: 'MONGODB', modelName: 'Empty' };
  expect(isFitToPaneEnabled(select())).toBe(true);
  expect(isFitToPaneEnabled(select({ model: empty }))).toBe(false);
  // A tree diagram can be fitted whatever the model holds, since its type is decided before the
  // lists are looked at.
  expect(isFitToPaneEnabled(select({ model: empty, diagramType: 'dtd' }))).toBe(true);
});
