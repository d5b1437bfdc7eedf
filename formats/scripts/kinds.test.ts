import { expect, test } from 'vitest';
import {
  couchbaseTarget,
  dynamoDbTarget,
  jsonTarget,
  mongoDbTarget,
  polyglotTarget,
} from '../../config/builtInTargets.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { shopModel as model } from '../../testing/exampleShop.ts';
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

test('whoever wants no comments from the scripts of a plugin has none in its schemas either', async () => {
  const forwardEngineeringConfig = { scriptGenerationOptions: [{ keyword: 'comments' }] };
  const [first, ...others] = model.collections!;
  const described = { ...model, collections: [{ ...first!, description: 'Who buys' }, ...others] };
  const write = (comments: 'inline' | 'ignore') =>
    scriptOf({
      target: { ...exampleTarget, forwardEngineeringConfig },
      model: described,
      kindKey: 'JSON Schema',
      options: { scriptGenerationOptions: { comments } },
    });
  expect(await write('inline')).toContain('Who buys');
  expect(await write('ignore')).not.toContain('Who buys');
});
