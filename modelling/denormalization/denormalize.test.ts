/*
 * Checks embedding from end to end on small models written as pairs, where "a>b" makes a the
 * parent of b. The helpers at the top plan and run one request in a single go, check the result
 * for faults, and then shorten it to texts that can be compared. Most tests go through them and
 * look at the fields, relationships, indexes or lineage that come out. A few stop at the plan, or
 * run the result a second time to see that nothing more is embedded.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { dynamoDbTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { findFaults } from '../../testing/invariants.ts';
import { createJoinedModel } from '../../testing/joinedModel.ts';
import { outlineParts } from '../../testing/outlineParts.ts';
import { deriveOrUpdate } from '../../testing/polyglotShop.ts';
import { changeField } from '../edits/fieldTree.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { setPrimaryMark } from '../keys/fieldKeys.ts';
import { createModelSource } from '../lineage/sources.ts';
import { readNamingOptions } from '../names/conventions/namingOptions.ts';
import { denormalize } from './denormalize.ts';
import { findExample } from './embeddings.ts';
import { type Denormalization, getContent, listLostNames, planDenormalization } from './plan.ts';

/**
 * The choices are spread last, so a test names only what differs from the defaults: MongoDB, all
 * entities of the model, parents embedded as documents, one cascading level and no way back.
 */
const requestFor = (model: Model, choices: Partial<Denormalization> = {}): Denormalization => ({
  target: mongoDbTarget,
  model,
  modelSource: createModelSource('denormalization'),
  entityIds: new Set(model.collections?.map(({ id }) => id)),
  favorEmbedding: 'document',
  cascadingLevels: 1,
  twoWayReferencing: false,
  ...choices,
});

/**
 * Runs the generator to its end without the checks of the next helper, and hands on the very
 * object that it returns, so that tests can compare identity.
 */
const embed = (model: Model, choices?: Partial<Denormalization>): Model =>
  atOnce(denormalize(planDenormalization(requestFor(model, choices))));

/**
 * Used wherever a result is examined, so that each such test also proves that the model is still
 * consistent.
 */
const run = (model: Model, choices?: Partial<Denormalization>): Model => {
  const result = embed(model, choices);
  const faults = findFaults(result, emptyLayout, choices?.target);
  // The layout handed in is empty, and faults whose text mentions a diagram are not counted.
  expect(faults.filter((fault) => !fault.includes('diagram'))).toEqual([]);
  // A name that occurs twice makes the set smaller than the list. A result without a list of
  // relationships fails as well, since 0 is not undefined.
  expect(new Set(result.relationships?.map(({ name }) => name)).size).toBe(result.relationships?.length);
  return result;
};

/**
 * Entities come first, in the order of the model, and relationships after them, so index 0 is a
 * and index 1 is b in the tests with one pair.
 */
const outline = (model: Model) => outlineParts({ collections: model.collections, relationships: model.relationships });

/** Only what holds other fields: "c(b(a))". */
const nesting = (model: Model): string => {
  // An array item has no name of its own, so its fields count as those of the array: an array b
  // whose items hold c gives "b(c)", just as a document would. Plain fields have no properties and
  // vanish.
  const below = ({ properties = [] }: TreeItem): string[] =>
    properties.flatMap((field) =>
      field.arrayItem ? below(field) : field.properties ? describe(field.name, field) : [],
    );
  const describe = (name = '', item: TreeItem): string =>
    below(item).length ? `${name}(${below(item).join()})` : name;
  return (model.collections ?? [])
    .map((each) => describe(each.collectionName, getContent(model, each).content))
    .join(' ');
};

test('what people have written on a relationship and its foreign key goes to the document, and names are told', () => {
  const joined = createJoinedModel(['a>b']);
  const [relationship] = joined.relationships!;
  const [path = []] = getFieldPaths(relationship!.childField);
  // Notes are put on both things that disappear, the foreign key and the relationship. The
  // relationship also gets a name that a person chose.
  const written = {
    ...changeField(joined, path, (each) => ({ ...each, description: 'who buys', comments: 'since May' })),
    relationships: [{ ...relationship!, name: 'buyer', description: 'of an order' }],
  };
  const plan = planDenormalization(requestFor(written));
  const [document] = run(written).collections!.flatMap(({ properties }) =>
    properties!.filter((each) => each.properties?.length),
  );
  // The text of the relationship comes before that of the key, each on a line of its own.
  expect(document).toMatchObject({ description: 'of an order\nwho buys', comments: 'since May' });
  const unnamed = { ...joined, relationships: [{ ...relationship!, name: 'fk_a_id_to_b_a_id' }] };
  // Only a name that somebody has chosen counts as lost; one in the generated form is not
  // reported.
  expect([listLostNames(plan), listLostNames(planDenormalization(requestFor(unnamed)))]).toEqual([['buyer'], []]);
});

test('a parent takes the place of its foreign key, and each copy is tied to its master', () => {
  const model = run(createJoinedModel(['a>b']));

  // The document stands where a_id was and is required as a_id was, while the copied id is no
  // longer a key.
  expect(outline(model)).toEqual([
    'a { id* string, name string }',
    'b { id* string, a! document { id string, name string }, name string }',
    'b.a.id -> a.id (1)',
    'b.a.name => a.name (1)',
  ]);
  // The copy of a primary key is tied by a foreign key, that of any other field by a foreign
  // master. The names use the entity and the field only, so the copy b.a.id appears as "b_id".
  expect(model.relationships?.map(({ name, relationshipType }) => `${name}: ${relationshipType}`)).toEqual([
    'fk_a_id_to_b_id: Foreign Key',
    'fk_a_name_to_b_name: Foreign Master',
  ]);
  // The new relationships are marked as denormalized and the old one is gone, so a second plan
  // finds nothing and the same object comes back.
  expect(embed(model)).toBe(model);
});

// Each row holds the pairs, the choices and the expected nesting. In the first, f takes e with d
// inside and e takes d, but b, c and d take nothing with one cascading level. The rows with a
// cycle and with "a>a" show that no entity ends up inside itself.
test.each<[string, Partial<Denormalization>, string]>([
  ['a>b b>c c>d d>e e>f', {}, 'a b c d e(d) f(e(d))'],
  ['a>b b>c c>d d>e e>f', { favorEmbedding: 'array' }, 'a(b(c)) b(c) c d e f'],
  ['a>b b>c', { cascadingLevels: 0 }, 'a b c(b)'],
  ['a>b b>c', { entityIds: new Set(['a', 'b']) }, 'a b(a) c'],
  ['a>b b>c a>c', { cascadingLevels: 0 }, 'a b c(b,a)'],
  ['a>b b>c a>c', {}, 'a b(a) c(b(a),a)'],
  ['a>b b>a', { cascadingLevels: 5 }, 'a(b) b(a)'],
  ['a>b b>c', { relationshipIds: new Set(['b>c']) }, 'a b c(b)'],
  ['a>a', {}, 'a'],
])('%s with %j', (pairs, choices, expected) => {
  const model = createJoinedModel(pairs.split(' '));
  expect(nesting(run(model, choices))).toBe(expected);
  // What the person is told before is a part of what comes.
  const example = findExample(requestFor(model, choices)).map(({ collectionName }) => collectionName);
  // The names of the example run from the outside in: f, e and d would join to "f(e(d", which is a
  // part of "f(e(d))".
  expect(expected).toContain(example.join('('));
  // An empty example joins to an empty text, which every text contains, so the line above cannot
  // notice it. It must be empty exactly when nothing is embedded.
  expect(example.length > 0).toBe(expected.includes('('));
});

test('two-way referencing leaves a way back', () => {
  const model = createJoinedModel(['a>b']);

  // The way back holds only the key of b. As that is a single field, the array holds plain strings
  // instead of documents.
  expect(outline(run(model, { twoWayReferencing: true }))).toEqual([
    'a { id* string, name string, b array { string } }',
    'b { id* string, a! document { id string, name string }, name string }',
    'a.b -> b.id (1)',
    'b.a.id -> a.id (1)',
    'b.a.name => a.name (1)',
  ]);
  // With arrays, the foreign key in b already leads back, so its relationship stays under its old
  // id. The mark on it keeps the second run from embedding again.
  const withArray = run(model, { twoWayReferencing: true, favorEmbedding: 'array' });
  expect(withArray.relationships?.[0]?.id).toBe('a>b');
  expect(embed(withArray)).toBe(withArray);
});

test('what is made is named by the convention', () => {
  const convention = readNamingOptions({
    nameCoupling: 'businessToTechnical',
    businessToTechnicalConversion: { caseType: 'upperSnake' },
  });
  const { collections, relationships } = run(createJoinedModel(['a>b']), { convention });

  // The document a is at index 1, in the place of the foreign key.
  expect([collections?.[1]?.properties?.[1]?.code, relationships?.[0]?.code]).toEqual(['A', 'FK_A_ID_TO_B_ID']);
});

test('a foreign key that is a primary key stays, with its relationship', () => {
  const model = changeField(createJoinedModel(['a>b']), ['b', 'b.a_id'], (field) => ({ ...field, primaryKey: true }));
  const { collections, relationships } = run(model);

  // A key that stays does not give up its place, so the document follows directly after it.
  expect(collections?.[1]?.properties?.map(({ name }) => name)).toEqual(['id', 'a_id', 'a', 'name']);
  expect(relationships?.[0]?.id).toBe('a>b');
});

test('the copy of a key column may be empty where only the key forbids it', () => {
  const model = changeField(createJoinedModel(['a>b']), ['a', 'a.id'], (field) => setPrimaryMark(field, true));
  const copy = run(model).collections?.[1]?.properties?.find(({ name }) => name === 'a')?.properties?.[0];

  // The value must be false itself; a missing property would not match.
  expect(copy).toMatchObject({ name: 'id', required: false });
});

test('an index on a foreign key goes on with the copy of the key', () => {
  const model = createJoinedModel(['a>b']);
  const indexes = [{ id: 'index', key: [{ keyId: 'b.a_id' }] }];
  const [, child] =
    run({ ...model, collections: model.collections?.map((each) => (each.id === 'b' ? { ...each, indexes } : each)) })
      .collections ?? [];

  // Copies get new ids, so the expected one is read from the result: the document is the second
  // field of b, and the copied id is its first child.
  expect(child?.indexes).toEqual([{ id: 'index', key: [{ keyId: child?.properties?.[1]?.properties?.[0]?.id }] }]);
});

test('each target has its own types for what is embedded', () => {
  // Arrays go into the parent, hence the outline of a at index 0.
  const [dynamoDb, sql] = [dynamoDbTarget, exampleTarget].map(
    (target) => outline(run(createJoinedModel(['a>b']), { target, favorEmbedding: 'array' }))[0],
  );

  expect([dynamoDb, sql]).toEqual([
    'a { id* string, name string, b list { map { id string, a_id! string, name string } } }',
    'a { id* string, name string, b json { jsonObject { id jsonString, a_id! jsonString, name jsonString } } }',
  ]);
});

test('a JSON text that holds a list is a list inside of another text', () => {
  const list = { type: 'document', childType: 'json', subtype: 'array' };
  const model = changeField(createJoinedModel(['a>b']), ['a', 'a.name'], (field) => ({ ...field, ...list }));

  expect(outline(run(model, { target: exampleTarget }))[1]).toContain('a! json { id jsonString, name jsonArray');
});

test('a copy of several types is tied to its master', () => {
  const several = {
    type: 'multiple',
    multipleTypes: ['string', 'numeric'].map((type) => ({ id: type, type })),
    properties: [],
  };
  // The empty list of properties matters here: it must not make the field count as a container,
  // which would get no relationship of its own.
  const model = changeField(createJoinedModel(['a>b']), ['a', 'a.name'], (field) => ({ ...field, ...several }));

  expect(run(model).relationships?.map(({ name }) => name)).toEqual(['fk_a_id_to_b_id', 'fk_a_name_to_b_name']);
});

test('a derived entity keeps what is embedded as its own difference, through updates', () => {
  const { model: derived } = deriveOrUpdate({ target: mongoDbTarget, model: getEmptyModel(mongoDbTarget) });
  const model = run(derived);

  // Embedding adds to entities and must leave the shared definitions as they were.
  expect(model.vodaravoDefinitions?.properties?.map(({ properties }) => properties)).toEqual(
    derived.vodaravoDefinitions?.properties?.map(({ properties }) => properties),
  );
  // The update starts from the embedded model, and would fail this check if it put back the
  // structure that was derived first.
  expect(nesting(deriveOrUpdate({ target: mongoDbTarget, model }).model)).toBe(
    'customers orders(customers(home),tags)',
  );
});

test('lineage remembers the foreign key that is gone', () => {
  const { collections, sources } = run({ ...createJoinedModel(['a>b']), isLineageEnabled: true });
  const embedded = collections?.[1]?.properties?.[1];

  expect(sources).toMatchObject([{ sourceName: 'Denormalized data', lineageFilePathName: 'Current model' }]);
  // The key is described from the model before the change, where a_id still exists.
  expect(embedded?.sources).toMatchObject([
    { lineageForeignKeys: { name: 'a_id', lineageReferredField: { name: 'id' } } },
  ]);
  expect(embedded?.properties?.[1]?.sources).toMatchObject([
    { lineageSrcEntityBusName: 'a', lineageSourceAttrBusName: 'name' },
  ]);
});

// Only the plan is made, since the full result would be huge. Below each of the 12 entities there
// are 11 others, below each of those 10, and so on, which ends in 11! or 39916800 chains at the
// deepest level.
test('where all refer to all, entities get fewer levels than were asked for', () => {
  const names = [...'abcdefghijkl'];
  const model = createJoinedModel(names.flatMap((parent) => names.map((child) => `${parent}>${child}`)));
  const { destinations } = planDenormalization(requestFor(model, { cascadingLevels: 10 }));

  expect(destinations.map(({ levels, isCutShort }) => ({ levels, isCutShort }))).toEqual(
    names.map(() => ({ levels: 0, isCutShort: true })),
  );
});
