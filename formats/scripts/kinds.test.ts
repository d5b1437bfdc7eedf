import { expect, test } from 'vitest';
import {
  couchbaseTarget,
  dynamoDbTarget,
  jsonTarget,
  mongoDbTarget,
  polyglotTarget,
} from '../../config/builtInTargets.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { getKind, listKinds, listTargetKinds } from './kinds.ts';

test('a script kind of the target replaces the common one', () => {
  const target = { ...jsonTarget, forwardEngineeringJSON: { 'JSON Schema': { name: 'Own schema' } } };
  expect(getKind({ target, kindKey: 'JSON Schema' })).toEqual({ name: 'Own schema' });
  expect(listKinds(target).toSorted()).toEqual(listKinds(jsonTarget).toSorted());
});

test.each([
  [polyglotTarget, []],
  [jsonTarget, ['confluentSchemaRegistry']],
  [mongoDbTarget, ['MongoDB Script', 'Mongoose Schema']],
  [dynamoDbTarget, ['DynamoDB Script']],
  [couchbaseTarget, ['Couchbase Script', 'Ottoman']],
  [exampleTarget, ['TargetScript', 'DdlScript']],
])('the scripts for the database of $target.name are $1', (target, kinds) => {
  expect(listTargetKinds(target)).toEqual(kinds);
});
