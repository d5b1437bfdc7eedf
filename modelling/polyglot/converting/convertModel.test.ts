/*
 * Checks what converting a model to a target does to fields, definitions, relationships, views and
 * keys, and which losses are then reported. The tests place small fields or entities in a shared
 * example model, run the conversion to its end with atOnce, and compare short texts or lists made
 * from the result. Targets are built-in ones, ones built for a test, or the JSON target with
 * single features switched, so that a case turns on one rule. Tests of losses hand over both the
 * model before and the one after conversion, with the same normalization in both calls.
 */
import { getProperty } from '../../../model/objects.ts';
import { expect, test } from 'vitest';
import { atOnce } from '../../../common/breathe.ts';
import {
  couchbaseTarget,
  dynamoDbTarget,
  jsonTarget,
  mongoDbTarget,
  polyglotTarget,
} from '../../../config/builtInTargets.ts';
import { buildTarget } from '../../../config/plugins/buildTarget.ts';
import type { FeaturesConfig, TargetConfigs } from '../../../config/target.ts';
import type { Extended, Field, TreeItem } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import { polyglotShop, table, text } from '../../../testing/polyglotShop.ts';
import { typeOf } from '../../fieldTypes/fieldTypes.ts';
import { getEmptyModel, getNewContainer } from '../../items/newEntities.ts';
import { convertModelToTarget } from './convertModel.ts';
import { describeLosses } from './losses.ts';
import { getTypeMaps } from './typeMaps.ts';

/**
 * The changes replace whole parts of the example model, such as its collections. Parts that aren't
 * named stay, so a test that must not see the example's views or relationships has to pass empty
 * lists for them.
 */
const convert = (to: TargetConfigs, changes: Partial<Model> = {}, normalization = false): Model =>
  atOnce(convertModelToTarget({ from: polyglotTarget, to, model: { ...polyglotShop, ...changes }, normalization }));

/**
 * Merges one level deep: a feature that is itself an object, such as views, replaces the one of
 * the JSON target as a whole.
 */
const withFeatures = (features: FeaturesConfig): TargetConfigs => ({
  ...jsonTarget,
  featuresConfigJSON: { ...jsonTarget.featuresConfigJSON, ...features },
});

/**
 * Writes fields as name:type, with an exclamation mark if required and the fields below in
 * brackets. A field without a name begins with the colon, as in ":object(a:string)". An undefined
 * entity gives an empty text, as one without fields does.
 */
const outline = ({ properties = [] }: TreeItem = { id: '' }): string =>
  properties
    .map((field) => {
      // The order matters: the list of types comes before the field's own type, which would just
      // say that there are several, and a choice shows its kind, such as oneOf.
      const type = field.multipleTypes?.map(typeOf).join('|') ?? field.choice ?? typeOf(field);
      return `${field.name ?? ''}:${type}${field.required ? '!' : ''}${field.properties?.length ? `(${outline(field)})` : ''}`;
    })
    .join(' ');

/**
 * The field is called a in every case, which expected places like "one.a" rely on. The ids of the
 * types come from their positions, and the empty type is there for the compiler until the given
 * one overwrites it.
 */
const several = (...types: readonly Partial<Extended<Field>>[]): Field => ({
  id: 'a',
  name: 'a',
  type: 'multiple',
  multipleTypes: types.map((type, index) => ({ id: `type ${index}`, type: '', ...type })),
});
const varchar = { type: 'string', childType: 'varchar' };
const integer = { type: 'numeric', childType: 'integer' };
const object = { type: 'document', childType: 'object' };
/**
 * Holds the fields of the document among several types. Beside several(varchar, object), its b is
 * expected below the object and not below the text.
 */
const part = { id: 'part', type: 'document', childType: 'multipleDocument', properties: [text('b')] };
/**
 * Builds one alternative of a choice. Its id comes from the name, so alternatives with different
 * names can stand in one choice; the other fields come before the required one.
 */
const alternativeOf = (name: string, ...others: readonly Field[]): Field => ({
  id: `case ${name}`,
  ...object,
  subschema: true,
  properties: [...others, text(name, { required: true })],
});
/**
 * Either b or c is required, never both by the same alternative. Once the choice is gone, neither
 * can be demanded, so both are expected as optional fields.
 */
const choice: Field = {
  id: 'choice',
  type: 'choice',
  choice: 'oneOf',
  properties: ['b', 'c'].map((name) => alternativeOf(name)),
};
/**
 * The ids differ between alternatives while the name is the same, so the two fields can become one
 * only by their name.
 */
const kindOf = (name: string): Field => ({ ...text(`kind of ${name}`, { required: true }), name: 'kind' });
const discriminated = { ...choice, properties: ['b', 'c'].map((name) => alternativeOf(name, kindOf(name))) };
const branch = (conditional: 'if' | 'then' | 'else', name: string): Field => ({
  id: conditional,
  name: conditional,
  type: 'conditionalItem',
  conditional,
  properties: [text(name, { required: true })],
});
/**
 * Each branch requires a different field. Where conditions are dropped, b and c remain as optional
 * fields, while the a of the if branch, which just tests, doesn't appear.
 */
const condition: Field = {
  id: 'condition',
  name: '<conditional>',
  type: 'conditional',
  properties: [branch('if', 'a'), branch('then', 'b'), branch('else', 'c')],
};
/**
 * Points at the entity that holds it, so following the reference over and over would never end.
 * The expected result is a plain object without fields.
 */
const itself: Field = {
  id: 'a',
  name: 'a',
  type: 'reference',
  refType: 'collectionReference',
  ref: 'one',
  refIdPath: ['one'],
};

// Each case has a name, the features switched on, the field and the expected outline. Where one
// type is allowed, the first of integer and varchar stays. Where alternatives are flattened, kind
// stays required because both demand it, but b and c don't. Where a missing property counts as
// null, the optional a becomes required and gets null as a further type. In the case with a choice
// beside the parts, the required mark moves from the field to the a in both alternatives.
test.each<[string, FeaturesConfig, Field, string]>([
  ['types that become one', {}, several(varchar, { type: 'string', childType: 'nvarchar' }), 'a:string'],
  ['one type only', { disableMultipleTypes: true }, several(integer, varchar), 'a:integer'],
  [
    'no documents among several types',
    { disableMultipleNonScalarTypes: true },
    { ...several(varchar, object), properties: [part] },
    'a:anyOf(:object(a:string) :object(a:object(b:string)))',
  ],
  [
    'items of several types, which stay in one list',
    { disableMultipleNonScalarTypes: true },
    text('list', {
      type: 'array',
      childType: 'array',
      properties: [{ ...several(integer, { type: 'numeric', childType: 'double' }, object), arrayItem: true }],
    }),
    'list:array(a:integer|number|object)',
  ],
  ['no choices', { disableChoices: true }, choice, 'b:string c:string'],
  [
    'no choices, of which all alternatives need a field',
    { disableChoices: true },
    discriminated,
    'kind:string! b:string c:string',
  ],
  ['no conditions', { disableChoices: true }, condition, 'b:string c:string'],
  [
    'what choices beside the parts of a field say of one of its types',
    { disableMultipleNonScalarTypes: true },
    {
      ...several(varchar, object),
      required: true,
      properties: [
        { ...part, properties: [] },
        { ...choice, properties: [{ id: 'text', ...varchar, subschema: true }, alternativeOf('b')] },
      ],
    },
    'a:oneOf(:object(a:string!) :object(a:object!(b:string!)))',
  ],
  ['nothing optional', { reverseMissedJsonPropertyAsNull: true }, text('a'), 'a:null|string!'],
  [
    'named items',
    { enableArrayItemName: true },
    polyglotShop.collections![1]!.properties![2]!,
    'tags:array(tags_item:string)',
  ],
  ['an entity in itself', {}, itself, 'a:object'],
  ['what is for polyglot models only', {}, text('a', { vodaravoOnly: true }), ''],
])('a field fits the target: %s', (_, features, field, expected) => {
  // The entity must be called one, since the field that refers to its own entity looks for that
  // id.
  const { collections = [] } = convert(withFeatures(features), { collections: [table('one', [field])] });
  expect(outline(collections[0])).toBe(expected);
});

test('what documents among other entries of a list hold stays in a JSON column', () => {
  // The text among the entries leaves no trace in the outline; what counts is that b is still
  // found below the object instead of being lost or moved to another table.
  const item = { ...several(object, varchar), arrayItem: true, properties: [part] };
  const list = text('list', { type: 'array', childType: 'array', properties: [item] });
  const { collections = [] } = convert(exampleTarget, { collections: [table('one', [list])] });

  expect(outline(collections[0])).toBe('list:json(a:jsonObject(b:varchar))');
});

test('internal definitions go to the model where entities have none', () => {
  // The path names the entity, its own block of definitions and then the definition. All three
  // steps have to fit the entity below.
  const size: Field = {
    id: 'size',
    type: 'reference',
    refType: 'internal',
    ref: 'unit',
    refIdPath: ['one', 'own', 'unit'],
  };
  const entity = { ...table('one', [size]), definitions: { id: 'own', properties: [text('unit')] } };
  const { collections, definitions } = convert(withFeatures({ disableDefinitions: { internal: true } }), {
    collections: [entity],
  });

  // The path now starts with the id of the model and that of its block, and unit follows the
  // address that the model had before. A reference that kept its old path would lead to a block
  // that the entity no longer has.
  expect(collections?.[0]?.properties).toMatchObject([{ refType: 'model', refIdPath: ['polyglot', 'block', 'unit'] }]);
  expect(definitions?.properties?.map(({ id }) => id)).toEqual(['address', 'unit']);
});

test('a relationship loses the pairs whose fields stay behind, and is split where the target has no composite ones', () => {
  // Field c of both entities is for polyglot models only, so it is missing after conversion. Ids
  // carry the name of the entity to keep the two sides apart.
  const collections = ['one', 'two'].map((id) =>
    table(
      id,
      ['a', 'b', 'c'].map((name) => text(`${id}.${name}`, { vodaravoOnly: name === 'c' })),
    ),
  );
  // Pairs are matched by position: the first parent path belongs to the first child path. Without
  // names, the lists are empty and the id is too, which is why the relationship between whole
  // entities gets an id of its own.
  const join = (...names: readonly string[]) => ({
    id: names.join(''),
    name: names.join(''),
    parentCollection: 'one',
    childCollection: 'two',
    parentField: names.map((name) => ['one', `one.${name}`]),
    childField: names.map((name) => ['two', `two.${name}`]),
  });
  // The first keeps two of its three pairs, the second loses its single pair and vanishes, and the
  // third never had pairs but stays, since it joins entities.
  const relationships = [join('a', 'b', 'c'), join('c'), { ...join(), id: 'whole', level: 'entity' as const }];
  // Shows the level where there is one, otherwise the last ids of the child's paths, so one list
  // tells both which relationships remain and which pairs they hold.
  const listEnds = (target: TargetConfigs) =>
    convert(target, { collections, relationships }).relationships?.map(
      ({ level, childField }) => level ?? childField?.map((path) => path.at(-1)),
    );

  expect(listEnds(exampleTarget)).toEqual([['two.a', 'two.b'], 'entity']);
  // The same two pairs become two relationships with one pair each, while the one between entities
  // isn't touched.
  expect(listEnds(mongoDbTarget)).toEqual([['two.a'], ['two.b'], 'entity']);
});

test('an entity that is for polyglot models only leaves no trace in its parent or its children', () => {
  // The entity in the middle of the chain is the one that goes, so its id has to disappear from
  // the children of party as well as from the parent of clerk.
  const collections = [
    { ...table('party', []), childCollection: ['person'] },
    { ...table('person', []), parentCollection: 'party', childCollection: ['clerk'], vodaravoOnly: true },
    { ...table('clerk', []), parentCollection: 'person' },
  ];
  const converted = convert(withFeatures({ nestedCollections: true }), { collections });

  expect(converted.collections?.map(({ id }) => id)).toEqual(['party', 'clerk']);
  // Searching the whole text finds the id in whichever property it might remain.
  expect(JSON.stringify(converted.collections)).not.toContain('person');
});

test('of several supertypes, the main one keeps an entity where there can be no others', () => {
  // Both supertypes list owner as a child, but its parentCollection names company. So person has
  // to lose the child and company has to keep it, or the two sides would contradict each other.
  const collections = [
    ...['person', 'company'].map((id) => ({ ...table(id, []), childCollection: ['owner'] })),
    { ...table('owner', []), parentCollection: 'company', parentCollections: ['person', 'company'] },
  ];
  const converted = convert(withFeatures({ nestedCollections: true }), { collections });

  expect(converted.collections).toMatchObject([
    { childCollection: [] },
    { childCollection: ['owner'] },
    { parentCollection: 'company' },
  ]);
  // Needs a check of its own, because toMatchObject accepts properties that it isn't told about.
  expect(converted.collections?.[2]).not.toHaveProperty('parentCollections');
});

test('a default that only SQL can compute is said in the words of the target, or left out', () => {
  const stamp = text('a', { type: 'timestamp', childType: 'timestamp_ntz', mode: 'timestamp', default: 'now()' });
  // The second default has brackets like a function call but is plain text, so it must come
  // through unchanged for all targets.
  const collections = [table('one', [stamp, text('b', { default: 'n/a (yet)' })])];
  // A target may express the current time by a property of its own instead of a default. That one
  // is looked at first, hence the true for MongoDB.
  const listDefaults = (to: TargetConfigs) =>
    convert(to, { collections }).collections?.[0]?.properties?.map((field) => field.now ?? field.default);

  expect([mongoDbTarget, jsonTarget, exampleTarget].map(listDefaults)).toEqual([
    [true, 'n/a (yet)'],
    [undefined, 'n/a (yet)'],
    ['CURRENT_TIMESTAMP', 'n/a (yet)'],
  ]);
});

test('the sample of a moment has the form that the target asks for', () => {
  const moment = { type: 'timestamp', childType: 'timestamp_ntz', mode: 'datetime' };
  // One sample is a bare date, the other a full moment. For Couchbase the first is filled up with
  // midnight in UTC, and the second is left as it is because it already has a time.
  const samples = ['2014-10-05', '2014-10-05T04:08:16.000Z'];
  const collections = [
    table(
      'one',
      samples.map((sample, index) => text(`at${index}`, { ...moment, sample })),
    ),
  ];
  // Fields without a sample drop out of the list instead of leaving a gap.
  const listSamples = (to: TargetConfigs) =>
    convert(to, { collections }).collections?.[0]?.properties?.flatMap(({ sample }) => sample ?? []);

  expect(listSamples(couchbaseTarget)).toEqual(['2014-10-05T00:00:00Z', '2014-10-05T04:08:16.000Z']);
  expect(listSamples(mongoDbTarget)).toEqual(['2014-10-05', '2014-10-05T04:08:16.000Z']);
});

test('normalizing gives the same ids each time', () => {
  const normalized = convert(exampleTarget, {}, true);

  // The address and the tags have become entities of their own, so the comparison below also
  // covers ids that are made during conversion. Random ones would differ between the two runs.
  expect(normalized.collections?.map(({ collectionName }) => collectionName)).toEqual([
    'customers',
    'orders',
    'address',
    'tags',
  ]);
  expect(convert(exampleTarget, {}, true)).toEqual(normalized);
});

test('a view still shows what normalizing has put into other entities, and says what became one', () => {
  const show = (...refIdPath: readonly string[]): Field => {
    const ref = refIdPath.at(-1)!;
    return { id: `shown ${ref}`, name: ref, type: 'reference', refType: 'collectionReference', ref, refIdPath };
  };
  // Three kinds of targets: a field inside a document, a list, and a document as a whole. The
  // first two are still columns somewhere after normalizing; the third has become an entity, and
  // no single column can stand for it.
  const shown = [show('customers', 'home', 'address', 'street'), show('orders', 'tags'), show('customers', 'home')];
  const model = { ...polyglotShop, views: [{ ...polyglotShop.views![0]!, properties: shown }] };
  const converted = convert(exampleTarget, model, true);
  // Turns a path into names, since entities made by normalizing have ids that the test can't know.
  // It reads just the first two steps, which suffices where fields lie directly in their entity.
  const nameAt = ([entityId, fieldId]: readonly string[] = []) => {
    const entity = converted.collections?.find(({ id }) => id === entityId);
    return `${entity?.collectionName}.${entity?.properties?.find(({ id }) => id === fieldId)?.name}`;
  };

  expect(converted.views?.[0]?.properties?.map(({ refIdPath }) => nameAt(refIdPath))).toEqual([
    'address.street',
    'tags.tags',
  ]);
  const losses = describeLosses({ from: polyglotTarget, to: exampleTarget, model, converted, normalization: true });
  // The field that the view no longer has must be reported, under the names of the view and the
  // field.
  expect(atOnce(losses)).toEqual([{ what: 'Fields of views', where: 'names.home' }]);
});

// The pairs are number with firstKey and region with secondKey. As both documents become entities,
// the two child fields no longer share one, and a single relationship can't point to both.
test('a relationship whose fields normalizing puts into two entities becomes one to each', () => {
  const inDocument = (id: string): Field => ({ id, name: id, type: 'document', properties: [text(`${id}Key`)] });
  const keys = [text('number'), text('region')];
  const documents = ['first', 'second'].map(inDocument);
  const relationship = {
    ...polyglotShop.relationships![0]!,
    parentField: keys.map(({ id }) => ['customers', id]),
    childField: documents.map(({ id }) => ['orders', id, `${id}Key`]),
  };
  const { relationships, collections } = convert(
    exampleTarget,
    { collections: [table('customers', keys), table('orders', documents)], relationships: [relationship] },
    true,
  );
  const nameOf = (id?: string) => collections?.find((entity) => entity.id === id)?.collectionName;

  // Compares the first two relationships and leaves any others aside. The second one gets a number
  // added to its name, so that the two can be told apart.
  expect(relationships?.slice(0, 2).map(({ name, childCollection }) => [name, nameOf(childCollection)])).toEqual([
    ['bought', 'first'],
    ['bought_2', 'second'],
  ]);
});

test("a plugin's rules have the last word: one set for what is derived, one for what comes from another target", () => {
  // Both sets of rules add the same property with different values, so the value found on the
  // entity tells which set was applied.
  const adding = (value: string) => ({ add: { entity: [{ key: 'origin', value }] } });
  const to = {
    ...exampleTarget,
    vodaravoAdapterConfigJSON: adding('derived'),
    targetConvertAdapterConfigJSON: adding('converted'),
  };
  // The model is first derived for MongoDB and then converted from there. Starting from the
  // polyglot target, as convert does, leads to the other set of rules.
  const converted = atOnce(convertModelToTarget({ from: mongoDbTarget, to, model: convert(mongoDbTarget) }));

  expect([convert(to), converted].map(({ collections }) => getProperty(collections?.[0], 'origin'))).toEqual([
    'derived',
    'converted',
  ]);
});

test('a list takes the subtype that admits its first item, unless that is the usual one', () => {
  // The list of strings fits texts and the one of integers fits numbers. For the first, the
  // subtype is left out because it is the usual one, so undefined is the right answer there and
  // not a missing match.
  const subtypes = { texts: { childValueType: 'string' }, numbers: { childValueType: 'integer' } };
  const to = buildTarget({
    package: { name: 'Lists' },
    types: {
      string: { name: 'string', defaultValues: {} },
      integer: { name: 'integer', parentType: 'numeric', defaultValues: {} },
      list: { name: 'list', parentType: 'array', defaultValues: { properties: [] }, subtypes },
    },
  });
  const lists = [varchar, integer].map(({ type, childType }): Field => ({
    id: type,
    name: type,
    type: 'array',
    properties: [{ id: childType, type, childType, arrayItem: true }],
  }));

  const { collections } = convert(to, { collections: [table('one', lists)] });
  expect(collections?.[0]?.properties?.map(({ subtype }) => subtype)).toEqual([undefined, 'numbers']);
});

test("a plugin's type that may be null keeps its name, and default values don't make a wider type fit better", () => {
  const whole = (name: string, descriptor: Record<string, unknown>) => ({
    name,
    parentType: 'numeric',
    defaultValues: {},
    descriptor,
  });
  const to = buildTarget({
    package: { name: 'Records', contributes: { features: { reverseMissedJsonPropertyAsNull: true } } },
    types: {
      wide: whole('wide', { capacity: 8, defaultValues: { sample: 1 } }),
      narrow: whole('narrow', { capacity: 4 }),
      null: { name: 'null', defaultValues: {} },
    },
  });

  const { collections } = convert(to, { collections: [table('one', [text('a', { ...integer, mode: 'int' })])] });
  expect(outline(collections?.[0])).toBe('a:null|narrow!');
});

/**
 * Switched on so that the view of the example model isn't reported as a loss of its own in cases
 * about something else.
 */
const views = { views: { enabled: true } };
// Some changes of form lose nothing and must stay silent: several types that become alternatives
// still say the same, and with allOf all parts apply together, so their fields can simply be
// joined. A choice without a name is reported at its entity, a condition under its own name.
test.each<[FeaturesConfig, Field, readonly string[]]>([
  [{}, text('a'), ['Views: names']],
  [{ ...views, disableMultipleTypes: true }, several(integer, varchar), ['Further types of a field: one.a']],
  [{ ...views, disableMultipleNonScalarTypes: true }, several(varchar, object), []],
  [{ ...views, disableChoices: true }, choice, ['Choices (which fields exclude each other): one']],
  [{ ...views, disableChoices: true }, { ...choice, choice: 'allOf' }, []],
  [{ ...views, disableChoices: true }, condition, ['Conditions (if, then, else): one.<conditional>']],
])('a target with %j tells what it leaves out, and no more', (features, field, expected) => {
  const to = withFeatures(features);
  const model = { ...polyglotShop, collections: [table('one', [field])] };
  const losses = atOnce(describeLosses({ from: polyglotTarget, to, model, converted: convert(to, model) }));

  expect(losses.map(({ what, where }) => `${what}: ${where}`)).toEqual(expected);
});

test('a key that the application has named isn’t lost, but one that a person has', () => {
  const describe = (others: object) => {
    // The given properties come last and overwrite those of the new container, so each call
    // decides on the name of the key itself.
    const buckets = [{ ...getNewContainer({ target: couchbaseTarget, data: { name: 'shop' } }), ...others }];
    const model = { ...getEmptyModel(couchbaseTarget), buckets };
    const converted = atOnce(convertModelToTarget({ from: couchbaseTarget, to: polyglotTarget, model }));
    return atOnce(describeLosses({ from: couchbaseTarget, to: polyglotTarget, model, converted }));
  };

  // KEY counts as a name from the application, so losing it isn't worth a message, whereas id is
  // reported with the name of the container.
  expect(describe({ keyName: 'KEY' })).toEqual([]);
  expect(describe({ keyName: 'id' })).toEqual([{ what: 'Key: name', where: 'shop' }]);
});

test.each<[string, readonly Partial<Field>[], readonly string[]]>([
  ['a text', [varchar, object], ['Further types of a field: one.a']],
  ['nothing', [object, { type: 'null' }], []],
])('an object that becomes a table loses %s in its place, and says so', (_, types, expected) => {
  const field = { ...several(...types), properties: [part] };
  // Without the relationships and views of the example, the reported losses can come from this
  // field alone.
  const model = { ...polyglotShop, collections: [table('one', [field])], relationships: [], views: [] };
  const converted = convert(exampleTarget, model, true);
  const losses = describeLosses({ from: polyglotTarget, to: exampleTarget, model, converted, normalization: true });

  // Makes sure that the object did become a table. Otherwise an empty list of losses would prove
  // nothing about that case.
  expect(converted.collections?.map(({ collectionName }) => collectionName)).toContain('a');
  expect(atOnce(losses).map(({ what, where }) => `${what}: ${where}`)).toEqual(expected);
});

test('what becomes a table says which limits, items and names it has lost there', () => {
  const document = (id: string, properties: readonly Field[], others: Partial<Field> = {}): Field =>
    text(id, { type: 'document', childType: 'object', properties, ...others });
  const list = (id: string, properties: readonly Field[]): Field => ({ id, name: id, type: 'array', properties });
  // The first three each lose something: a pattern, a field whose name is a pattern, and a second
  // kind of item. The lists rows and words have items of one kind, which a table can hold, so they
  // must not be reported.
  const fields = [
    document('size', [text('unit', { pattern: '^cm$' })]),
    document('prices', [text('^[A-Z]+$', { isPatternField: true })]),
    list('notes', [text('note', { arrayItem: true }), document('entry', [text('author')], { arrayItem: true })]),
    list('rows', [document('row', [text('cell')], { arrayItem: true })]),
    list('words', [text('word', { arrayItem: true })]),
  ];
  const model = { ...polyglotShop, collections: [table('one', fields)], relationships: [], views: [] };
  const converted = convert(exampleTarget, model, true);
  const losses = describeLosses({ from: polyglotTarget, to: exampleTarget, model, converted, normalization: true });
  // Places name the entity and the field, without the document between them: the pattern of unit
  // inside size is found at one.unit.
  expect(atOnce(losses).map(({ what, where }) => `${what}: ${where}`)).toEqual([
    'Pattern: one.unit',
    'Pattern fields: one.^[A-Z]+$',
    'Further types of a field: one.notes',
  ]);
});

test('a number that becomes a whole one says so', () => {
  const number = (name: string, size = {}) => text(name, { type: 'numeric', childType: 'number', ...size });
  // With 5 digits of which 2 are decimals, price keeps its decimals. A precision without a scale
  // leaves count with whole numbers anyway. Just the number that says neither can lose decimals
  // unnoticed.
  const fields = [number('any'), number('price', { precision: 5, scale: 2 }), number('count', { precision: 5 })];
  const model = { ...polyglotShop, collections: [table('one', fields)] };
  const converted = convert(exampleTarget, model);

  expect(atOnce(describeLosses({ from: polyglotTarget, to: exampleTarget, model, converted }))).toEqual([
    { what: 'Decimal places of a number without precision and scale', where: 'one.any' },
  ]);
});

test("on the way through a polyglot model, no text or bytes are cut, and keys become the target's", () => {
  const fields = ['string', 'binary', 'date'].map((type) => ({
    id: type,
    name: type,
    type,
    primaryKey: type === 'string',
  }));
  const model = { id: 'mongo', appTarget: 'MONGODB', modelName: '', collections: [table('one', fields)] };
  // The first of two steps: the fields go from MongoDB to the polyglot model here, and entityOf
  // then derives each target from the result.
  const { collections } = atOnce(convertModelToTarget({ from: mongoDbTarget, to: polyglotTarget, model }));
  const entityOf = (to: TargetConfigs) => convert(to, { collections }).collections?.[0];

  // The text must arrive without a limit of length and the date as a date again in MongoDB. The
  // key is marked as required in tables but not in MongoDB.
  expect([exampleTarget, mongoDbTarget].map(entityOf).map((entity) => outline(entity))).toEqual([
    'string:varchar! binary:varbinary date:datetime',
    'string:string binary:binary date:date',
  ]);
  // The primary key of the polyglot model has to turn into the kind of key that DynamoDB knows.
  expect(entityOf(dynamoDbTarget)?.properties?.[0]).toMatchObject({ partitionKey: true });
});

test('no number loses its decimals or its size, and no bytes become text', () => {
  const { types, maps } = getTypeMaps(polyglotTarget, [polyglotTarget, mongoDbTarget, exampleTarget]);
  // The types and each of the maps are in the same order, so the position of a type finds its
  // counterpart in every map.
  const mapOf = (type: string) => [...maps.values()].map((mapped) => mapped[types.indexOf(type)]);

  // Each row has the MongoDB type first and the type of the example target second. The long
  // integer must become bigint and not int, which would be too small for it.
  expect(['number(numeric)', 'integer(long)', 'integer(int32)', 'blob(blob)'].map(mapOf)).toEqual([
    ['numeric(decimal128)', 'decimal'],
    ['numeric(integer64)', 'bigint'],
    ['numeric(integer32)', 'int'],
    ['binary', 'varbinary'],
  ]);
});

test.each([
  ['tables', exampleTarget, ['Relationships that join no fields: bought']],
  ['joined entities', withFeatures({ ...views, relationships: { connectOnEntityLevel: true } }), []],
])('a target with %s tells whether a relationship without fields has a place there', (_, to, expected) => {
  const [relationship] = polyglotShop.relationships!;
  // Both lists of paths are empty, so the relationship says just which entities belong together.
  // Tables need fields to join and report it by name; a target that connects whole entities keeps
  // it.
  const relationships = [{ ...relationship!, parentField: [], childField: [] }];
  const model = { ...polyglotShop, views: [], relationships };
  const losses = atOnce(describeLosses({ from: polyglotTarget, to, model, converted: convert(to, model) }));
  expect(losses.map(({ what, where }) => `${what}: ${where}`)).toEqual(expected);
});
