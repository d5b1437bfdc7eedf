/*
 * Checks the table of script kinds against the functions that choose from it. The first test reads
 * `scriptKinds` directly, the next two ask `getKind`, `listKinds` and `listTargetKinds` about real
 * and altered targets, and the last writes a whole schema to see an option take effect.
 */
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
import { scriptKinds } from './kindTable.ts';
import { getKind, listKinds, listTargetKinds } from './kinds.ts';

test('no two scripts of a target have one word on the command line, and no two of their formats', () => {
  for (const target of ['MONGODB', 'COUCHBASE', 'DYNAMODB', 'JSON']) {
    const kinds = Object.entries(scriptKinds).filter(([, kind]) => [undefined, target].includes(kind.target));
    const formats = kinds.map(([, { options = [] }]) => options.map(({ keyword }) => keyword));
    // The inner set drops repeats within one kind, which do no harm: without a `formatWord` the
    // key is there twice, and ArchiMate has a format of its own name. Repeats between kinds stay
    // in the list and fail below.
    const words = kinds.flatMap(([key, { formatWord }], place) => [
      ...new Set([key, formatWord ?? key, ...formats[place]!].map((word) => word.toLowerCase())),
    ]);
    const types = kinds.flatMap(([, { outputTypes = [] }]) => outputTypes.map(({ word }) => word));
    for (const list of [words, types, ...formats]) expect(list).toEqual([...new Set(list)]);
  }
});

test('a script kind of the target replaces the common one', () => {
  const target = { ...jsonTarget, forwardEngineeringJSON: { 'JSON Schema': { name: 'Own schema' } } };
  expect(getKind({ target, kindKey: 'JSON Schema' })).toEqual({ name: 'Own schema' });
  // Sorted, because the keys of a plugin come first in the list.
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

// JSON Schema has no `scriptGenerationOptions`, so `getKindOfContent` lends it the `comments`
// option that `getKind` reads from the plugin's configuration for `DdlScript`.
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
  // Shows that the description is written at all, without which the next check would prove
  // nothing.
  expect(await write('inline')).toContain('Who buys');
  expect(await write('ignore')).not.toContain('Who buys');
});
