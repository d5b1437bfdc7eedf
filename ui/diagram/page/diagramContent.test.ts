import { expect, test } from 'vitest';
import { createShopStore, shopModel } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { optionsChanged } from '../../store/options.ts';
import { createScene } from '../../../diagrams/scene/scene.ts';
import { createContentSelector } from './diagramContent.ts';

test('types of fields are as exact as the person wants to see them everywhere', () => {
  const { dispatch, getState } = createShopStore();
  const price = { id: 'price', name: 'price', type: 'numeric', mode: 'double' };
  const orders = { id: 'orders', type: 'object', collectionName: 'orders', properties: [price] };
  dispatch(modelReplaced({ model: { ...shopModel, collections: [orders] } }));
  const getContent = createContentSelector(undefined);
  const getType = () => createScene(getContent(getState())).boxes[0]?.list.getTexts(0).type;
  expect(getType()).toBe('num');

  const { options } = getState();
  dispatch(optionsChanged({ ...options, general: { ...options.general, enableAbbreviationMode: true } }));
  expect(getType()).toBe('double');
});
