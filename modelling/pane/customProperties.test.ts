/*
 * Follows one text property that a plugin adds to fields through a whole round. The pane shows it
 * for a field of a derived model that refers to a definition, and a workbook gives it a value. A
 * second derivation, from a polyglot model with new descriptions, must leave that value in place.
 * Each step works on the result of the one before.
 */
import { expect, test } from 'vitest';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import { markCustom } from '../../config/plugins/markCustom.ts';
import { mergePluginTrees } from '../../config/plugins/mergePluginTrees.ts';
import type { TreeItem } from '../../model/field.ts';
import { examplePluginTree } from '../../testing/examplePlugin.ts';
import { deriveOrUpdate, polyglotShop } from '../../testing/polyglotShop.ts';
import { editBook, readBook, writeBook } from '../../testing/workbookInMemory.ts';
import { getChildren } from '../edits/fieldTree.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { getSettings } from './settings.ts';

/**
 * Merged with the example plugin's tree below. The value is stored under the keyword `steward`,
 * while the workbook's column is found by the name `Steward`.
 */
const own = markCustom({
  package: { name: 'own' },
  properties_pane: {
    field_level: {
      fieldLevelConfig: [
        {
          tabName: 'Governance',
          structure: [{ propertyKeyword: 'steward', propertyName: 'Steward', propertyType: 'text' }],
        },
      ],
    },
  },
});

/**
 * Copies an item with a changed description at every level of `properties`, so the second
 * derivation meets changed fields while `polyglotShop` itself stays as it was.
 */
const describe = <Item extends TreeItem>(item: Item): Item => ({
  ...item,
  description: 'new',
  ...(item.properties && { properties: item.properties.map(describe) }),
});

// `findIndex` counts rows from zero and the edited cell's address from one, hence the added 1: a
// match at index 3 is row 4.
test('in a derived model, a column whose type is a definition has the properties that people have added', () => {
  const target = buildTarget(mergePluginTrees(own, examplePluginTree));
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target) });
  const path = [model.collections![0]!.id, 'customers'];
  const home = getChildren(model, path).find(({ name }) => name === 'home')!;
  expect(home.type).toBe('reference');
  const settings = getSettings({ target, model, category: 'field', path: [...path, home.id] }, home);
  const steward = settings.flatMap(({ structure }) => structure).find(({ fieldKeyword }) => fieldKeyword === 'steward');
  expect(steward?.disabled).toBeFalsy();

  const book = writeBook(target, model);
  const row = book.get('Table columns')!.findIndex((cells) => cells.includes('home')) + 1;
  const title = book.get('Table columns')![0]!.find((each) => String(each).includes('Steward'));
  const read = readBook(target, model, editBook(book, { [`Table columns/${String(title)}/${row}`]: 'Ann' }));
  expect([read.faults, read.warnings]).toEqual([[], []]);
  const polyglotModel = { ...polyglotShop, collections: polyglotShop.collections!.map(describe) };
  const updated = deriveOrUpdate({ target, model: read.model, polyglotModel }).model;
  expect(getChildren(updated, path).find(({ id }) => id === home.id)).toMatchObject({ steward: 'Ann' });
});
