/*
 * Checks that fields added on one side stay visible in the merged column when the other side's
 * version of their parent is chosen and they come along to a new place. Both tests compare two
 * edits of the same base, decide the parent for the right, merge, and list the rows with what was
 * brought along.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareWithBase } from '../../compare/merging/compareWithBase.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Document } from '../../model/document.ts';
import { mapFields } from '../../model/mapFields.ts';
import { field } from '../../testing/documentModels.ts';
import { createShopStore, shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { replaceEntityByReference } from '../editing/entities/entityReferences.ts';
import { addField } from '../editing/fields/addFields.ts';
import { convertToDefinition } from '../editing/fields/convertToDefinition.ts';
import { getDocument } from '../store/document.ts';
import { modelReplaced } from '../store/mainModel.ts';
import type { Thunk } from '../store/store.ts';
import { decideFor } from '../../compare/visual/decisions.ts';
import { getMergedItem, listBroughtAlong } from './mergedItem.ts';
import { canBeOpened, listShownRows } from './shownRows.ts';

test('the merged column shows a field that came along into a definition, where neither side has it', () => {
  const store = createShopStore();
  store.dispatch(convertToDefinition({ path: ['customers', 'address'] }));
  // The left side adds a nested field to the address, while the right side turns that address into
  // a definition. So the definition on the right has no such field, and the left has no definition
  // at all.
  const added = field('home', 'document', { properties: [field('zip', 'string')] });
  const extended = mapFields(shopModel, (each) =>
    each.id === 'address' ? { ...each, properties: [...each.properties!, added] } : each,
  );
  const request = { target: mongoDbTarget, left: { model: extended, layout }, right: getDocument(store.getState()) };
  const { comparison, decisions } = atOnce(compareWithBase(request, { model: shopModel, layout } as Document));
  const address = comparison.differences.find(({ item }) => item.id === 'address')!;
  // Taking the right side makes the address a reference. The left side's addition then has to
  // follow into the definition.
  const decided = decideFor(decisions, [address], 'right');
  const merged = atOnce(mergeModels(comparison, decided)).model;

  const definition = comparison.differences.find(({ path }) => path[1] === 'definitions')!;
  const broughtAlong = listBroughtAlong(comparison, decided, merged);
  // Both the definition and the field that came along are unfolded. Otherwise the nested zip would
  // have no row.
  const rows = listShownRows(comparison.root, {
    filter: 'differences',
    folds: new Map([definition.key, `${definition.key}/home`].map((key) => [key, true])),
    merged: { broughtAlong },
  });
  const shown = rows.filter(({ row }) => row.key.startsWith(`${definition.key}/`));
  const names = shown.map((each) => getMergedItem({ comparison, decisions: decided, merged }, each)?.name);
  // The first two names come from the definition itself, the last two were brought along, parent
  // before child.
  expect(names).toEqual(['street', 'city', 'home', 'zip']);
});

test('so is one that came along into a table which now stands for another file’s definition', () => {
  const definition = field('party', 'document', { properties: [field('tax', 'string')] });
  const externalDefinitions = { id: 'files', type: 'definitions', properties: [definition] } as const;
  const base = { model: { ...shopModel, externalDefinitions }, layout };
  const refIdPath = [shopModel.id, 'files', 'party'];
  // Each edit starts in a store of its own, so neither side sees the other's change. The base is
  // loaded first, as the reference needs the external definition in it.
  const edit = (change: Thunk): Document => {
    const store = createShopStore();
    store.dispatch(modelReplaced({ model: base.model }));
    store.dispatch(change);
    return getDocument(store.getState());
  };
  const left = edit(addField({ path: ['customers'], id: 'zip' }));
  // On the right the table becomes a reference to the external definition, while the left gives it
  // a new field.
  const right = edit(replaceEntityByReference({ entityId: 'customers', refIdPath, refType: 'external' }));
  const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, left, right }, base));
  const row = comparison.differences.find(({ item }) => item.id === 'customers')!;
  const decided = decideFor(decisions, [row], 'right');
  const merged = atOnce(mergeModels(comparison, decided)).model;

  const sight = {
    filter: 'differences',
    merged: { broughtAlong: listBroughtAlong(comparison, decided, merged) },
  } as const;
  // The row has to offer opening, or the person could never reach the field below it.
  expect(canBeOpened(row, sight)).toBe(true);
  const rows = listShownRows(comparison.root, { ...sight, folds: new Map([[row.key, true]]) });
  const shown = rows.filter(({ parent }) => parent?.row === row);
  // Rows without an item in the merged model are dropped here, so the expected list holds just
  // what the merged column shows under the table.
  const items = shown.flatMap((each) => getMergedItem({ comparison, decisions: decided, merged }, each) ?? []);
  expect(items.map(({ id }) => id)).toEqual(['zip']);
});
