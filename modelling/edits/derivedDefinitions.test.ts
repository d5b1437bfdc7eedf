import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { polyglotShop, takeFrom } from '../../testing/polyglotShop.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { findDefinitionPlace } from './derivedDefinitions.ts';
import { getChildren } from './fieldTree.ts';

test('a derived reference leads to the model definition, never into the polyglot definitions', () => {
  const { model } = takeFrom({ target, model: getEmptyModel(target), polyglotModel: polyglotShop });
  const customers = model.collections![0]!;
  const home = getChildren(model, [customers.id]).at(-1)!;
  const address = model.definitions!.properties![0]!;

  expect([home, address, customers].map((item) => findDefinitionPlace(model, item))).toEqual([
    [model.id, model.definitions?.id, address.id],
    undefined,
    undefined,
  ]);
});
