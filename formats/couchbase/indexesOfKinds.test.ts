/*
 * Tests indexes on their way from an N1QL script into a model and back into a script. Most cases
 * read a statement with `importInto` and write the result with `write`, so they check reader and
 * writer together. The others rename a field in between, or merge a second reading into the model,
 * to check that an index keeps pointing at the same field.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget as target } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { entity, modelOf } from '../../testing/documentModels.ts';
import { importFile } from '../../testing/mergeFile.ts';
import { readText } from '../../testing/readText.ts';
import { scriptOf } from '../../testing/scriptOf.ts';
import { followNames } from '../following/followNames.ts';
import { readN1ql } from './readN1ql.ts';
import { renameInBuckets } from './renameInIndexes.ts';

/**
 * Each kind gets one field whose id comes from the kind, such as `hotel's`. Two models with
 * different names therefore describe the same field, which makes the difference a rename.
 */
const modelWith = (names: Readonly<Record<string, string>>, indexes: unknown = []): Model =>
  modelOf(
    Object.entries(names).map(([kind, name]) => entity(kind, [{ id: `${kind}'s`, type: 'string', name }])),
    { buckets: [{ id: 'sales', name: 'shop', indexes }], dbVersion: 'v4.x' },
  );
/**
 * Returns the indexes of the first bucket only, which is enough for scripts that name just `shop`.
 */
const importInto = async (model: Model, text: string) => {
  const { parts, warnings } = await readText(readN1ql, { target, text, model });
  return { indexes: parts.buckets?.[0]?.indexes, warnings };
};
const write = (model: Model) => scriptOf({ target, model, kindKey: 'Couchbase Script' });

// Both kinds start with a field `city`. A condition that selects hotels makes the index follow the
// hotel's new name and ignore the airport's. `!=` and a missing condition select no kind, so the
// index covers both, and `city` has to stay as long as airports still have it.
test.each([
  ['WHERE type = "hotel" AND city > "a"', 'hotel', 'WHERE type = "hotel" AND town > "a"'],
  ['WHERE `type` IN ["hotel", "bar"]', 'hotel', '(`town`)'],
  ['WHERE type = "hotel"', 'airport', '(`city`)'],
  ['WHERE type != "airport"', 'hotel', '(`city`)'],
  ['', 'hotel', '(`city`)'],
])('an index %s, once %s has another name for its field', async (condition, renamed, expected) => {
  const names = { airport: 'city', hotel: 'city' };
  const { indexes } = await importInto(modelWith(names), `CREATE INDEX i ON shop(city) ${condition}`);
  // The same indexes go into both versions, because a text is renamed only while it equals the one
  // in the former version.
  const now = modelWith({ ...names, [renamed]: 'town' }, indexes);

  const model = renameInBuckets(now, modelWith(names, indexes), new Set([renamed]));
  expect(await write(model)).toContain(expected);
});

// Expressions must come back without quotes around them, while the plain second key does get its
// backticks. A dot inside backticks belongs to one name, whereas `geo` and `lat` are two names of
// a path.
test.each([
  'price * 0.8',
  'reviews[0].author',
  'name || city',
  'ARRAY s.utc FOR s IN schedule END',
  '-price',
  '`a.b`',
  '`geo`.`lat`',
])('the key %s is written as it was read', async (key) => {
  // The model has no kinds, so no key can refer to a field and each is kept by its text.
  const { indexes } = await importInto(modelWith({}), `CREATE INDEX i ON shop(${key}, \`key\`)`);

  expect(await write(modelWith({}, indexes))).toContain(`(${key},\`key\`)`);
});

test('a statement that can not be read costs no index, and is named', async () => {
  const script = 'CREATE INDEX a ON shop(city);\nCRAETE INDEX b ON shop(x); CREATE INDEX c ON shop(name)';
  expect(await importInto(modelWith({}), script)).toMatchObject({
    indexes: [{ indxName: 'a' }, { indxName: 'c' }],
    warnings: [{ message: expect.stringContaining('line 2:7'), skipped: 'statement' }],
  });
  // With no index left to return, the same error is thrown instead of becoming a warning.
  await expect(importInto(modelWith({}), 'CRAETE INDEX b ON shop(x)')).rejects.toThrow('line 1:7');
});

// The default collection of the default scope counts as the bucket itself, so `b` is kept.
test('an index of a collection is left out, and named', async () => {
  const script = 'CREATE INDEX a ON shop.inventory.hotel(city); CREATE INDEX b ON shop._default._default(city)';

  expect(await importInto(modelWith({}), script)).toMatchObject({
    indexes: [{ indxName: 'b' }],
    warnings: [{ message: expect.stringContaining('shop.inventory.hotel'), skipped: 'index' }],
  });
});

// Without a line break after them, these comments would swallow the closing parenthesis and the
// semicolon.
test('a comment at the end of an expression ends with it', async () => {
  const index = {
    indxName: 'i',
    indxType: 'Secondary',
    functionExpr: 'LOWER(name) -- any',
    whereClause: 'a = 1 -- why',
  };

  expect(await write(modelWith({}, [index]))).toMatch(/-- any\n\)\n.*-- why\n;/s);
});

test('an index names the field itself, and goes on doing so when the same script is read again', async () => {
  const importScript = async (model: Model, text: string): Promise<Model> => {
    const result = await readText(readN1ql, { target, text, model });
    return (await importFile(target, model, { path: 'a.n1ql', format: 'n1ql', result })).model;
  };
  const names = { order: 'placed', hotel: 'city' };
  const buckets = [{ id: 'sales', name: 'shop', collectionIds: ['order', 'hotel'] }];
  const script = 'CREATE INDEX i ON shop(placed)';
  const model = await importScript({ ...modelWith(names), appTarget: 'COUCHBASE', buckets }, script);
  // Only `order` has a field `placed`, so the key is linked by ids, with the entity first and then
  // the field.
  const key = [{ indxKey: [{ path: ['order', "order's"] }] }];
  expect(model.buckets?.[0]?.indexes).toMatchObject(key);

  // The field is now `placed_on`, but the script read next still says `placed`, which no field is
  // called any more. The key must keep its link all the same.
  const { collections } = modelWith({ ...names, order: 'placed_on' });
  const renamed = followNames({ target, model: { ...model, collections: collections! }, before: model });
  const again = await importScript(renamed, script);
  expect(again.buckets?.[0]?.indexes).toMatchObject(key);
  expect(await write(again)).toContain('(`placed_on`)');
});

// Reading gives indexes and keys new ids, so a comparison by id would report a replacement each
// time. Both readings start from the same unchanged model.
test('what was read again from the same script was not replaced, and what was replaced has names', async () => {
  const ofField = (id: string) => [{ id: 'key', type: 'ascending', path: ['hotel', id] }];
  const indexOf = (id: string) => [{ id: 'i', indxName: 'i', indxType: 'Secondary', indxKey: ofField(id) }];
  const properties = ['city', 'owner'].map((name) => ({ id: `id of ${name}`, type: 'string', name }));
  const model = modelOf([{ ...entity('hotel', properties), bucketId: 'sales' }], {
    buckets: [{ id: 'sales', name: 'shop', indexes: indexOf('id of city') }],
  });
  const read = async (text: string) => {
    const result = await readText(readN1ql, { target, text, model });
    return (await importFile(target, model, { path: 'a.n1ql', format: 'n1ql', result })).replaced;
  };

  // The script written from the model says what the model already has, so nothing counts as
  // replaced.
  expect(await read(await write(model))).toEqual([]);
  expect(await read('CREATE INDEX i ON shop(owner)')).toEqual([
    'shop.i, Keys: "hotel.city ascending" was replaced by "hotel.owner ascending".',
  ]);
});
