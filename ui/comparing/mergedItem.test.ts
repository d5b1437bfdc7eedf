import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareWithBase } from '../../compare/merging/compareWithBase.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Document } from '../../model/document.ts';
import { mapFields } from '../../model/mapFields.ts';
import { field } from '../../testing/documentModels.ts';
import { createShopStore, shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { convertToDefinition } from '../editing/fields/convertToDefinition.ts';
import { getDocument } from '../store/document.ts';
import { decideFor } from './decide.ts';
import { getMergedItem, listBroughtAlong } from './mergedItem.ts';
import { listShownRows } from './shownRows.ts';

test('the merged column shows a field that came along into a definition, where neither side has it', () => {
  const store = createShopStore();
  store.dispatch(convertToDefinition({ path: ['customers', 'address'] }));
  const added = field('home', 'document', { properties: [field('zip', 'string')] });
  const extended = mapFields(shopModel, (each) =>
    each.id === 'address' ? { ...each, properties: [...each.properties!, added] } : each,
  );
  const request = { target: mongoDbTarget, left: { model: extended, layout }, right: getDocument(store.getState()) };
  const { comparison, decisions } = atOnce(compareWithBase(request, { model: shopModel, layout } as Document));
  const address = comparison.differences.find(({ item }) => item.id === 'address')!;
  const decided = decideFor(decisions, address, 'right');
  const merged = atOnce(mergeModels(comparison, decided)).model;

  const definition = comparison.differences.find(({ path }) => path[1] === 'definitions')!;
  const broughtAlong = listBroughtAlong(comparison, decided, merged);
  const rows = listShownRows(comparison.root, {
    filter: 'differences',
    folds: new Map([definition.key, `${definition.key}/home`].map((key) => [key, true])),
    broughtAlong,
  });
  const shown = rows.filter(({ row }) => row.key.startsWith(`${definition.key}/`));
  const names = shown.map((each) => getMergedItem({ comparison, decisions: decided, merged }, each)?.name);
  expect(names).toEqual(['street', 'city', 'home', 'zip']);
});
