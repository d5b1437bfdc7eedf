/*
 * Checks when a new container is added directly and when a dialog comes first, using a target
 * whose extra property 'region' is either optional or required.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { shopLayout, shopModel } from '../../../testing/exampleShop.ts';
import { createWindowStore } from '../../store/store.ts';
import { createContainer } from './containerForm.ts';

const createStore = (requiredProperty: boolean) => {
  const [details] = mongoDbTarget.bucketLevelConfigJSON;
  const region = { fieldName: 'Region', fieldKeyword: 'region', fieldType: 'text', requiredProperty };
  const target = {
    ...mongoDbTarget,
    bucketLevelConfigJSON: details ? [{ ...details, structure: [...details.structure, region] }] : [],
  };
  const targets = new Map([[target.target.link, target]]);
  return createWindowStore({
    services: {} as never,
    preloadedState: { mainModel: shopModel, layout: shopLayout, targets },
  });
};

test('a container is added at once, unless its target needs to know more', async () => {
  const simple = createStore(false);
  simple.dispatch(createContainer());
  expect(simple.getState().mainModel.buckets).toHaveLength(3);

  const store = createStore(true);
  // The shop starts with two containers, so whatever follows them was added here.
  const getAdded = () => store.getState().mainModel.buckets?.slice(2);
  const answer = async (data?: object) => {
    store.dispatch(createContainer());
    store.getState().dialogs.at(-1)?.answer(data);
    // The container is added in a then callback of the dialog's promise, so the expectations must
    // wait a microtask for it.
    await Promise.resolve();
  };
  await answer();
  expect(getAdded()).toEqual([]);

  await answer({ name: 'north', region: 'eu' });
  expect(getAdded()).toMatchObject([{ name: 'north', region: 'eu' }]);
  // Adding dispatches several actions, yet they make one undo step, and the cancelled dialog has
  // left none.
  expect(store.getState().history.undoable).toHaveLength(1);
});
