import { expect, test } from 'vitest';
import { createShopStore } from '../../../testing/exampleShop.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getItem } from '../../../modelling/edits/itemAccess.ts';
import { addFieldSource, addModelSource, removeModelSource } from './sources.ts';

test('a field’s source is the model’s first one, which is made when there is none', async () => {
  const { dispatch, getState } = createShopStore();
  const selected: SelectedItem = { category: 'field', path: ['customers', 'address'] };
  const readSources = () => getState().mainModel.sources as readonly { readonly id: string }[];

  dispatch(addFieldSource({ selected, id: 'first' }));
  expect(readSources()).toMatchObject([{ sourceName: 'New Source', lineageFilePathName: 'Current model' }]);
  dispatch(addModelSource({ id: 'other' }));
  dispatch(addFieldSource({ selected, id: 'second' }));
  const [source] = readSources();
  expect(getItem(getState().mainModel, selected)).toMatchObject({
    sources: [
      { id: 'first', lineageSourceGUID: source?.id },
      { id: 'second', lineageSourceGUID: source?.id },
    ],
  });

  for (const [answer, left] of [
    ['cancel', 2],
    ['ok', 1],
  ] as const) {
    const removing = dispatch(removeModelSource({ id: 'other' }));
    getState().dialogs[0]?.answer(answer);
    await removing;
    expect(readSources()).toHaveLength(left);
  }
});
