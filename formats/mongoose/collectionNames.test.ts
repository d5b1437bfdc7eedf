/*
 * Runs the listed model names through toCollectionName and expects what Mongoose's own pluralize
 * function returns, so a rule that differs from the installed library fails here.
 */
import mongoose from 'mongoose';
import { expect, test } from 'vitest';
import { toCollectionName } from './collectionNames.ts';

const names = `Customer Person Woman Category Status Bus News Index Matrix Box Address OrderLine Wife Leaf Mouse Goose Quiz
  Analysis Medium Octopus Potato Child v2 Ox key Human Alias orders Chef Hive`;

test('a model has the collection that Mongoose gives it', () => {
  const ofMongoose = mongoose.pluralize()!;
  const all = names.split(/\s+/);
  expect(all.map(toCollectionName)).toEqual(all.map((name) => ofMongoose(name)));
});
