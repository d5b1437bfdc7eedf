/*
 * Checks the rules for business and technical names: how one follows the other, how duplicates get
 * free names, and when names are marked as wrong. Most tests call the naming functions directly on
 * small literal objects; those about duplicating and renaming the model go through a store.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import type { Container } from '../../../model/container.ts';
import type { Entity } from '../../../model/entity.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { checkNames, duplicateMark } from '../../../modelling/checks/checkNames.ts';
import { changeName, coupleNames } from '../../../modelling/names/coupledNames.ts';
import { duplicateSelected } from '../items/pasteItems.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { coupleItemNames } from './renameItem.ts';
import { renameModel } from './renameModel.ts';
import { defaultNamingOptions as convention } from '../../../modelling/names/conventions/namingOptions.ts';

const entity: Entity = { id: 'orders', collectionName: 'Orders', code: 'ORD' };

test('a name follows the one that it is coupled to, from the moment of coupling', () => {
  // Coupling already copies the name, so the code 'ORD' is replaced by 'Orders' before anything is
  // renamed.
  const coupled = coupleNames(entity, 'collectionName', { follower: 'code', convention });
  expect(coupled).toMatchObject({ code: 'Orders', quorvelanMeta: { namingConvention: 'code' } });

  const renamed = changeName(coupled, 'collectionName', { fieldKeyword: 'collectionName', value: 'Sales', convention });
  expect(renamed).toMatchObject({ collectionName: 'Sales', code: 'Sales' });
  // Coupling works one way: editing the follower changes it alone and leaves the leading name.
  expect(changeName(renamed, 'collectionName', { fieldKeyword: 'code', value: 'S', convention })).toMatchObject({
    collectionName: 'Sales',
    code: 'S',
  });

  // An empty follower ends the coupling. The code keeps its last value, 'Sales', when the other
  // name changes.
  const free = coupleNames(renamed, 'collectionName', { follower: '', convention });
  expect(changeName(free, 'collectionName', { fieldKeyword: 'collectionName', value: 'Orders', convention }).code).toBe(
    'Sales',
  );
});

test('a cleared technical name takes no business name with it', () => {
  // Coupled the other way round, the business name takes over 'ORD' and keeps it when the code is
  // cleared.
  const coupled = coupleNames(entity, 'collectionName', { follower: 'collectionName', convention });
  expect(coupled.collectionName).toBe('ORD');
  expect(changeName(coupled, 'collectionName', { fieldKeyword: 'code', value: '', convention }).collectionName).toBe(
    'ORD',
  );
});

test('a duplicate gets names that are free, the one that follows the other too', () => {
  const { dispatch, getState } = createShopStore();
  // Makes the code follow the name, so both have to end in the same suffix on the copy.
  dispatch(coupleItemNames({ category: 'collection', id: 'orders', follower: 'code' }));
  dispatch(setSelectedObject({ category: 'collection', path: ['orders'] }));
  dispatch(duplicateSelected);

  const copy = getState().mainModel.collections?.at(-1);
  expect(copy).toMatchObject({ collectionName: 'orders_1', code: 'orders_1' });
  expect(copy?.quorvelanMeta?.validationErrors).toBeUndefined();
});

test('names that stand twice in a container are marked, until one of them changes', () => {
  const check = (siblings: readonly Entity[]) =>
    checkNames({
      target: mongoDbTarget,
      model: shopModel,
      category: 'collection',
      siblings,
      // Names are compared within a bucket, so the same name in another bucket is no duplicate.
      groupOf: ({ bucketId }) => bucketId,
    });
  const sales = { ...entity, bucketId: 'sales' };
  const archive = { ...entity, id: 'old', bucketId: 'archive' };
  const copy = { ...sales, id: 'copy', code: 'COPY' };

  // All three are called 'Orders', but the archived one is alone in its bucket. The codes 'ORD'
  // and 'COPY' differ, so no code is marked.
  const marked = check([sales, archive, copy]);
  expect(marked.map(({ quorvelanMeta }) => quorvelanMeta?.validationErrors)).toEqual([
    { collectionName: duplicateMark },
    undefined,
    { collectionName: duplicateMark },
  ]);
  // An entity whose marks do not change is returned as the same object, not as an equal copy.
  expect(marked[1]).toBe(archive);

  const [first, , last] = marked as readonly [Entity, Entity, Entity];
  // The marked entities go in again with one renamed. Both lose the mark, also the one that was
  // not edited, and an empty object remains where it stood.
  expect(
    check([first, archive, { ...last, collectionName: 'Copy' }]).map(({ quorvelanMeta }) => quorvelanMeta),
  ).toEqual([{}, undefined, {}]);
});

test('only the name that the database gets has to follow its rules', () => {
  // The default name contains a space, which breaks the rules of the target.
  const check = (names: Partial<Container>) => {
    const siblings: readonly Container[] = [{ id: 'shop', name: 'My shop', ...names }];
    const [checked] = checkNames({ target: mongoDbTarget, model: shopModel, category: 'bucket', siblings });
    return checked?.quorvelanMeta?.validationErrors;
  };
  expect(check({})).toEqual({ name: true });
  // With a code present, the database gets the code, and the faulty name no longer counts.
  expect(check({ code: 'shop' })).toBeUndefined();
  expect(check({ code: 'my shop' })).toEqual({ code: true });
  expect(check({ name: 'shop' })).toBeUndefined();
});

test('a model keeps its name when that is emptied', () => {
  const { dispatch, getState } = createShopStore();
  // A single space counts as empty here.
  dispatch(renameModel({ fieldKeyword: 'modelName', value: ' ' }));
  expect(getState().mainModel.modelName).toBe('Shop');
});
