import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../../config/builtInTargets.ts';
import { checkAllNames } from '../../../modelling/checks/checkAllNames.ts';
import { getEmptyModel } from '../../../modelling/items/newEntities.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { polyglotShop, table, takeFrom, text } from '../../../testing/polyglotShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { changeItemProperty } from './changeItemProperty.ts';

test('the first edit inside of a derived entity marks names that stand there twice, as opening its file does', () => {
  const collections = [table('people', [text('first', { name: 'name' }), text('last', { name: 'name' })])];
  const polyglotModel = { ...polyglotShop, collections, relationships: [], views: [] };
  const { model } = takeFrom({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget), polyglotModel });
  const { dispatch, getState } = createShopStore();
  dispatch(modelReplaced({ model }));

  const path = [model.collections?.[0]?.id ?? '', 'people', 'first'];
  dispatch(changeItemProperty({ selected: { category: 'field', path }, fieldKeyword: 'description', value: 'given' }));
  const { mainModel } = getState();
  expect(mainModel.collections?.[0]?.referenceDiff?.properties).toHaveLength(2);
  expect(checkAllNames(mongoDbTarget, mainModel)).toEqual(mainModel);
});
