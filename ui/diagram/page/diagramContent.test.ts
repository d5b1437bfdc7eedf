/*
 * Checks that the content of a diagram follows the display options, both for the text of field
 * types and for what a target hides by default. Each test changes the options in the store and
 * reads the content again through a selector.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { optionsChanged } from '../../store/options.ts';
import { targetsChanged } from '../../store/targets.ts';
import { createScene } from '../../../diagrams/scene/scene.ts';
import { createContentSelector } from './diagramContent.ts';

test('types of fields are as exact as the person wants to see them everywhere', () => {
  const { dispatch, getState } = createShopStore();
  const price = { id: 'price', name: 'price', type: 'numeric', mode: 'double' };
  const orders = { id: 'orders', type: 'object', collectionName: 'orders', properties: [price] };
  dispatch(modelReplaced({ model: { ...shopModel, collections: [orders] } }));
  // One selector serves both readings on purpose: it keeps its last result, so the second
  // expectation also shows that changed options renew it.
  const getContent = createContentSelector(undefined);
  // The model has one collection with one field, so box 0 and row 0 are price.
  const getType = () => createScene(getContent(getState())).boxes[0]?.list.getTexts(0).type;
  expect(getType()).toBe('num');

  const { options } = getState();
  dispatch(optionsChanged({ ...options, general: { ...options.general, enableAbbreviationMode: true } }));
  expect(getType()).toBe('double');
});

test('what a target hides at first is shown to whoever wants to see it', () => {
  const { dispatch, getState } = createShopStore();
  // The target hides these attributes while the person has said nothing. The stored false further
  // down has to win over that, so it must not be treated like a missing value.
  const featuresConfigJSON = { displayOptions: { hideNonNullableAttributes: true } };
  dispatch(targetsChanged(new Map([['MONGODB', { ...mongoDbTarget, featuresConfigJSON }]])));
  const isHidden = () => createContentSelector(undefined)(getState()).displayOptions?.['hideNonNullableAttributes'];
  expect(isHidden()).toBe(true);

  const { options } = getState();
  const diagramDisplay = { hideNonNullableAttributes: false };
  dispatch(optionsChanged({ ...options, general: { ...options.general, diagramDisplay } }));
  expect(isHidden()).toBe(false);
});
