/*
 * Sends type changes and additions of fields through a window store and checks what the fields of
 * its single entity hold afterwards. Each test opens the store on a small model and registers the
 * example target before the first edit, because the edits look up their target in the state.
 */
import { expect, test } from 'vitest';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import { pick } from '../../../model/objects.ts';
import { getField } from '../../../modelling/items/newFields.ts';
import { entity, modelOf } from '../../../testing/documentModels.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { targetsChanged } from '../../store/targets.ts';
import { addField } from './addFields.ts';
import { changeTypeOfField } from './fieldType.ts';

test('a decimal that a person makes has the places of one from a source; keys and given sizes stay whole', () => {
  const fields = [
    getField({ target, id: 'price', type: 'varchar', data: { name: 'price' } }),
    getField({ target, id: 'code', type: 'varchar', data: { name: 'code', primaryKey: true } }),
  ];
  const mainModel = modelOf([entity('items', fields)], { appTarget: target.target.link });
  const { dispatch, getState } = createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel },
  });
  dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, target)));
  for (const id of ['price', 'code']) dispatch(changeTypeOfField({ path: ['items', id], value: 'decimal' }));
  for (const initialData of [{ name: 'new' }, { name: 'given', precision: 12 }]) {
    dispatch(addField({ path: ['items'], fieldType: 'decimal', initialData }));
  }

  const sizes = getState().mainModel.collections?.[0]?.properties?.map((field) => pick(field, ['precision', 'scale']));
  // In the order of the fields: "price", turned from a varchar, gets 38 and 10, while "code" gets
  // 18 and no scale as it is a primary key. "new" is added without a size and gets 38 and 10 too.
  // "given" keeps its 12, since createField makes no room for fractions when the data has a
  // precision.
  expect(sizes).toEqual([
    { precision: 38, scale: 10 },
    { precision: 18 },
    { precision: 38, scale: 10 },
    { precision: 12 },
  ]);
});

test.each(['money', 'float', 'real'])('a unique column stays unique as %s', (value) => {
  const fields = [getField({ target, id: 'price', type: 'decimal', data: { name: 'price', unique: true } })];
  const mainModel = modelOf([entity('items', fields)], { appTarget: target.target.link });
  const services = {} as WindowServices;
  const { dispatch, getState } = createWindowStore({ services, isChecked: true, preloadedState: { mainModel } });
  dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, target)));
  dispatch(changeTypeOfField({ path: ['items', 'price'], value }));
  // The chosen type is expected in childType. Other properties may differ, so this fails only if
  // that type or the uniqueness is lost.
  expect(getState().mainModel.collections?.[0]?.properties?.[0]).toMatchObject({ childType: value, unique: true });
});
