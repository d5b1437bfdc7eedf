/*
 * Checks that ids stay unique when a source and a derived model hold copies of the same fields.
 * Two cases run whole updates through deriveOrUpdate, where the result of the first is the base of
 * the next, and one calls separateObjects directly.
 */
import { getProperty } from '../../model/objects.ts';
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { findRepeatedIds } from '../../testing/invariants.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../../testing/polyglotShop.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { getCopyId, separateObjects } from './separateObjects.ts';

test('no two fields get one id when a source holds what normalizing has once made of it', () => {
  const home = { id: 'home', name: 'home', type: 'document', childType: 'object', properties: [text('city')] };
  const people = table('people', [home]);
  const update = (model: Model, collections: readonly Entity[]): Model => {
    const polyglotModel = { ...polyglotShop, views: [], relationships: [], collections };
    return deriveOrUpdate({ target, model, polyglotModel, normalization: true }).model;
  };
  // Normalizing moves the nested home into a definition, so its fields are looked up there.
  const getMade = ({ vodaravoDefinitions }: Model) =>
    vodaravoDefinitions?.properties?.find((each) => getProperty(each, 'collectionName') === 'home')?.properties;

  const derived = update(getEmptyModel(target), [people]);
  const made = getMade(derived);
  // The source table now holds the made id field under its very id, so the next update meets that
  // id twice.
  const withCopy = [table('copied', made?.filter(({ name }) => name === 'id') ?? []), people];
  const updated = update(derived, withCopy);

  expect(findRepeatedIds(updated)).toEqual([]);
  // What the model has already is the same still.
  expect(getMade(updated)).toEqual(made);
  // The check is for the same object, so an update without news must neither rebuild the model nor
  // renew ids again.
  expect(update(updated, withCopy)).toBe(updated);
});

test('a copy keeps its id where a model that was made of this one comes with the same', () => {
  const copyId = getCopyId('x', 'b');
  const collections = [table('a', [text('x')]), table('b', [text('x')]), table('madeOfB', [text(copyId)])];
  // The first pass leaves x to a and gives b the copyId, which madeOfB has too. The second pass
  // leaves it to b, the first to have it and its holder in the known version, so madeOfB gets an
  // id made from copyId.
  const separated = atOnce(separateObjects({ ...polyglotShop, collections }, [table('b', [text(copyId)])]));

  expect(separated.collections?.map(({ properties }) => properties?.[0]?.id)).toEqual([
    'x',
    copyId,
    getCopyId(copyId, 'madeOfB'),
  ]);
});

test('an entity that the source nests stays one of its own where the person leaves it as it is', () => {
  const derived = deriveOrUpdate({ target, model: getEmptyModel(target) }).model;
  const [customers, orders] = polyglotShop.collections!;
  const collections = [
    { ...customers!, childCollection: ['orders'] },
    { ...orders!, parentCollection: 'customers' },
  ];
  // The source now nests orders in customers, but a skipped entity must stay beside it.
  const skipped = new Set(['orders']);
  const { model } = deriveOrUpdate({
    target,
    model: derived,
    polyglotModel: { ...polyglotShop, collections },
    skipped,
  });

  expect(model.collections?.map(({ collectionName }) => collectionName)).toEqual(['customers', 'orders']);
  expect(findRepeatedIds(model)).toEqual([]);
});
