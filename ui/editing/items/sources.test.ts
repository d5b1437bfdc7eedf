/*
 * Checks how lineage is noted on fields and entities, by dispatching edits to an example shop and
 * reading the entries back. A field's entry points by id to a source in the model's list, so the
 * helpers look up that source to show what kind of edit an entry stands for. Edits leave such
 * traces once lineage is enabled in the model, which is why most tests switch it on first.
 */
import { expect, test } from 'vitest';
import { getEntitySources } from '../../../modelling/lineage/shownSources.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getItem } from '../../../modelling/edits/itemAccess.ts';
import { setSelectedObjects } from '../selection/selectObjects.ts';
import { duplicateSelected } from './pasteItems.ts';
import { addFieldSource, addModelSource, removeModelSource, removeSelectedObjectSources } from './sources.ts';
import { getFieldSources, getModelSources } from '../../../modelling/lineage/sources.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { TreeItem } from '../../../model/field.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { replaceByAttributes } from '../fields/addReferences.ts';
import { convertToDefinition } from '../fields/convertToDefinition.ts';
import { changeFieldBusinessName } from '../fields/fieldNames.ts';
import { copyPasteDroppedFields } from '../fields/pasteFields.ts';
import { renameItem } from '../names/renameItem.ts';

test('a field’s source is the model’s first one, which is made when there is none', async () => {
  const { dispatch, getState } = createShopStore();
  const selected: SelectedItem = { category: 'field', path: ['customers', 'address'] };
  const readSources = () => getState().mainModel.sources as readonly { readonly id: string }[];

  dispatch(addFieldSource({ selected, id: 'first' }));
  expect(readSources()).toMatchObject([{ sourceName: 'New Source', lineageFilePathName: 'Current model' }]);
  // Adds a source after the first one, to show that the next field entry still takes the first and
  // not the newest.
  dispatch(addModelSource({ id: 'other' }));
  dispatch(addFieldSource({ selected, id: 'second' }));
  const [source] = readSources();
  expect(getItem(getState().mainModel, selected)).toMatchObject({
    sources: [
      { id: 'first', lineageSourceGUID: source?.id },
      { id: 'second', lineageSourceGUID: source?.id },
    ],
  });

  // The list holds two sources here. Cancelling leaves both; confirming removes 'other' and leaves
  // one.
  for (const [answer, left] of [
    ['cancel', 2],
    ['ok', 1],
  ] as const) {
    // Not awaited yet: the thunk stays pending until its dialog is answered, and awaiting it here
    // would hang the test.
    const removing = dispatch(removeModelSource({ id: 'other' }));
    getState().dialogs[0]?.answer(answer);
    await removing;
    expect(readSources()).toHaveLength(left);
  }
});

test('with lineage, a field tells of renames and of being copied; each kind of edit is one source', () => {
  const { dispatch, getState } = createShopStore();
  const rename = (id: string, value: string) =>
    dispatch(renameItem({ category: 'collection', id, fieldKeyword: 'collectionName', value }));
  // Lineage is still off, so this rename makes no source and is missing from the entries checked
  // at the end.
  rename('orders', 'unnoted');
  expect(getState().mainModel.sources).toBeUndefined();

  dispatch(modelPropertiesChanged({ isLineageEnabled: true }));
  rename('orders', 'purchases');
  rename('customers', 'clients');
  dispatch(changeFieldBusinessName({ path: ['orders', 'orderId'], value: 'number' }));
  // Pasting into the same collection makes the name 'number' clash, so the copy becomes
  // 'number_1'.
  dispatch(copyPasteDroppedFields({ paths: [['orders', 'orderId']], targetPath: ['orders'] }));

  const { mainModel } = getState();
  const sources = getModelSources(mainModel);
  const copy = mainModel.collections?.[1]?.properties?.at(-1);
  // Turns an entry into the type of its source and a path of container, entity and field names.
  const told = getFieldSources(copy!).map((each) => [
    sources.find(({ id }) => id === each.lineageSourceGUID)?.lineageSourceType,
    `${each.lineageSourceContainerBusName}.${each.lineageSrcEntityBusName}.${each.lineageSourceAttrBusName}`,
  ]);
  // Four noted edits give three sources, because the two entity renames share one.
  expect([sources.length, copy?.name]).toEqual([3, 'number_1']);
  // The copy carries the two entries of its original and adds its own. Rename entries hold the new
  // name: the first says 'purchases', not 'unnoted', and still 'orderId', as the field was renamed
  // later.
  expect(told).toEqual([
    ['Rename Entity', 'sales.purchases.orderId'],
    ['Rename Attribute', 'sales.purchases.number'],
    ['Copy/Paste/Duplicate', 'sales.purchases.number'],
  ]);
});

test('a definition tells which field it was, and a field that becomes independent of it which definition', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(modelPropertiesChanged({ isLineageEnabled: true }));
  const path = ['customers', 'address'];
  // Looks sources up in the present state, so it can be used again after further edits.
  const readSources = (field: TreeItem | undefined) =>
    getFieldSources(field!).map((each) => [
      getModelSources(getState().mainModel).find(({ id }) => id === each.lineageSourceGUID)?.sourceName,
      `${each.lineageSrcEntityBusName}.${each.lineageSourceAttrBusName}`,
    ]);

  dispatch(convertToDefinition({ path }));
  const definition = getState().mainModel.definitions!.properties!.at(-1)!;
  // The nested field has an entry of its own, which names the entity and 'street' but not the
  // 'address' between them.
  expect([definition, definition.properties![0]].map(readSources)).toEqual([
    [['Converted to definition', 'customers.address']],
    [['Converted to definition', 'customers.street']],
  ]);
  dispatch(replaceByAttributes({ path }));
  // The newest entry stands last. Its entity part is empty, since a definition belongs to no
  // entity.
  expect(readSources(getItemByPath(getState().mainModel, path)).at(-1)).toEqual(['Replaced by attributes', '.address']);
});

test('a copied entity tells of its original; the entries outlast their source until they are removed', async () => {
  const { dispatch, getState } = createShopStore();
  const readOrigins = () => {
    const { mainModel } = getState();
    const sources = getEntitySources(mainModel, mainModel.collections!.at(-1)!);
    // Several entries can name the same entity, so the set reduces them to distinct names.
    return [...new Set(sources.map((each) => each.lineageSrcEntityBusName))];
  };
  dispatch(modelPropertiesChanged({ isLineageEnabled: true }));
  dispatch(setSelectedObjects({ selectedObjects: [{ category: 'collection', path: ['orders'] }] }));
  // Leaves the copy selected, which the removals below rely on, as they work on the selected
  // object.
  dispatch(duplicateSelected);
  // Changes nothing yet: the model still has the source that the entries point to.
  dispatch(removeSelectedObjectSources);
  const removing = dispatch(removeModelSource(getModelSources(getState().mainModel)[0]!));
  getState().dialogs[0]?.answer('ok');
  await removing;
  // Removing the source from the model does not touch the entries of the entity.
  expect(readOrigins()).toEqual(['orders']);

  // The same action as before now clears the entries, because their source can no longer be found.
  dispatch(removeSelectedObjectSources);
  expect(readOrigins()).toEqual([]);
});
