/*
 * Checks what `addEntityFromUi` leaves in the store: the entity in the model, its box in the
 * layout, and the selection. The options decide how many fields it begins with and whether names
 * are coupled. Each test prepares selection or options first, because the thunk is called without
 * arguments and takes them from the state.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { redo, undo } from '../../store/history.ts';
import { optionsChanged } from '../../store/options.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { addEntityFromUi } from './addEntity.ts';

test('a new entity comes into the selected container, with its box, and is selected to be named', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  dispatch(addEntityFromUi());

  const { mainModel, layout, selection } = getState();
  const entity = mainModel.collections?.at(-1);
  expect(entity).toMatchObject({ collectionName: 'New Collection', bucketId: 'sales', properties: [] });
  // Membership is recorded on both sides, in the entity's `bucketId` and in the container's list,
  // where the new id goes to the end. The two have to agree.
  expect(mainModel.buckets?.[0]?.collectionIds).toEqual(['customers', 'orders', entity?.id]);
  expect(layout.erd.at(-1)).toMatchObject({ id: entity?.id, width: 240, height: 100 });
  expect(selection.selectedObject).toEqual({ category: 'collection', path: [entity?.id] });
  // The first click on its box doesn't mean its name.
  expect(selection).toMatchObject({ focusNameField: true, isOffered: true });
});

test('undo takes it back and selects what was selected before', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(setSelectedObject({ category: 'bucket', path: ['sales'] }));
  // Taken after the container is selected, so that undo has to bring back this selection and not
  // the one the store began with.
  const before = getState();
  dispatch(addEntityFromUi());
  const after = getState();

  // A single undo covers the model, the layout and the selection, so adding an entity must remain
  // one step of the history.
  dispatch(undo);
  expect(getState()).toMatchObject({ mainModel: before.mainModel, layout: before.layout, selection: before.selection });
  dispatch(redo);
  expect(getState()).toMatchObject({ mainModel: after.mainModel, layout: after.layout, selection: after.selection });
});

test('it begins with as many fields as the person wants', () => {
  const { dispatch, getState } = createShopStore();
  const { general, namingConvention, paths } = getState().options;
  // The groups are spread so that only the number of fields and the coupling differ from the
  // defaults.
  dispatch(
    optionsChanged({
      paths,
      general: { ...general, defaultAttributeCountWhenCreateEntity: 2 },
      namingConvention: { ...namingConvention, nameCoupling: 'businessToTechnical' },
    }),
  );
  dispatch(addEntityFromUi());

  const entity = getState().mainModel.collections?.at(-1);
  // Both fields start from the same default name, and the second gets a suffix to stay distinct.
  expect(entity?.properties?.map(({ name }) => name)).toEqual(['New Field', 'New Field_1']);
  expect(entity?.code).toBe(entity?.collectionName);
});

test('the fields that it begins with have their names coupled like any new one', () => {
  const { dispatch, getState } = createShopStore();
  const { general, namingConvention } = getState().options;
  dispatch(
    optionsChanged({
      ...getState().options,
      general: { ...general, defaultAttributeCountWhenCreateEntity: 1 },
      namingConvention: { ...namingConvention, nameCoupling: 'businessToTechnical' },
    }),
  );
  // The code takes over the name as it is, including the space.
  dispatch(addEntityFromUi());

  expect(getState().mainModel.collections?.at(-1)?.properties).toMatchObject([
    { name: 'New Field', code: 'New Field' },
  ]);
});
