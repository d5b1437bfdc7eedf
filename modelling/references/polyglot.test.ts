/*
 * Checks how an entity that refers to a polyglot definition stores its own deviations and gets its
 * content back. The tests share one model in which the entity "buyer" refers to the definition
 * "customer", and most of them start from that reference or from a path into it. The difference
 * tests run in a circle: resolved content is edited, generateReferenceDiff reduces it to a
 * difference, and resolveEntityReferenceDiff rebuilds the content from that. The rest covers
 * names, item categories and the rule for which properties may differ.
 */
import { describe, expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { Extended, Definition, Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getItemCategory } from '../itemCategory.ts';
import { updateReferenceDiffByPath } from './editDiff.ts';
import { generateReferenceDiff } from './generateDiff.ts';
import { getNotDuplicatedValues } from './differentValues.ts';
import { getReferenceNames } from './referenceNames.ts';
import { isActiveForPolyglot } from './overridable.ts';
import { resolveEntityReferenceDiff, resolvePolyglotReference } from './polyglot.ts';

/**
 * The description and the required mark give the later tests values to change, here "Where" to
 * "Home town" and true to false.
 */
const city: Field = { id: 'city', type: 'string', name: 'city', description: 'Where', required: true };
const street: Field = { id: 'street', type: 'string', name: 'street' };
/**
 * A reference inside of the definition, so paths can go on below it through "other", the id of the
 * second definition in the model.
 */
const nested: Field = { id: 'nested', type: 'reference', refType: 'vodaravo', ref: 'other', name: 'nested' };
const definition: Definition = {
  id: 'customer',
  type: 'document',
  name: 'Customer',
  definitionEntityType: 'collection',
  definitionRefs: [['buyer']],
  properties: [city, street, nested],
};
/**
 * The path names the model, its block of polyglot definitions and the definition, in this order.
 * There are no properties here, so the fields that show up in the tests come from the definition.
 */
const reference: TreeItem = {
  id: 'buyer',
  type: 'reference',
  refType: 'vodaravo',
  ref: 'customer',
  refIdPath: ['model', 'polyglot', 'customer'],
  collectionName: 'Buyer',
};
const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: '',
  collections: [{ ...reference, collectionName: 'Buyer' }],
  vodaravoDefinitions: {
    id: 'polyglot',
    properties: [definition, { id: 'other', type: 'document', properties: [city] }],
  },
};

// The columns are the item's values, the definition's values and the expected difference. A
// missing "required" has to become false, or the definition's true would show through again, while
// false against a missing value is no difference. Objects are compared key by key, so "block"
// keeps just b: 2, but a changed list is stored whole.
test.each<[object, object, object]>([
  [{ description: '' }, { description: 'Where' }, { description: '' }],
  [{}, { required: true }, { required: false }],
  [{ required: false }, {}, {}],
  [{ minLength: 0 }, { minLength: 0 }, {}],
  [{ quorvelanMeta: {} }, { quorvelanMeta: { source: true } }, {}],
  [{ block: { a: 1, b: 2 } }, { block: { a: 1, b: 3 } }, { block: { b: 2 } }],
  [{ enum: ['a'] }, { enum: ['a', 'b'] }, { enum: ['a'] }],
])('%j differs from %j by %j', (values, ofDefinition, difference) => {
  expect(getNotDuplicatedValues({ ...values }, { ...ofDefinition })).toEqual(difference);
});

test('a field of a derived entity is called by the names of both', () => {
  // "customer" gives no name because it equals the ref of its parent "buyer", which marks that
  // step as the definition and not as a field.
  expect(getReferenceNames(model, ['buyer', 'customer', 'city'])).toEqual(['Buyer', 'city']);
});

describe('the differences of a reference', () => {
  const added: Field = { id: 'vip', type: 'boolean', name: 'vip' };
  const changedCity = { ...city, description: 'Home town', required: false };
  // Shared by the tests of this group and not emptied between them. The test of blocked properties
  // expects exactly one warning, so the tests before it must not cause any.
  const blocked: string[] = [];
  // Starts from the unchanged resolved content and lays the given values over it, so a difference
  // can come from nothing but these values.
  const generateOf = (values: Partial<Extended<TreeItem>>): TreeItem =>
    generateReferenceDiff({
      target: jsonTarget,
      model,
      reference,
      content: { ...resolvePolyglotReference(reference, definition), ...values },
      onBlocked: (warning) => blocked.push(warning),
    });
  // Replaces the whole list of fields, so a field of the definition that isn't passed counts as
  // deleted.
  const generate = (...properties: Field[]): TreeItem => generateOf({ properties });

  test('have what the entity itself says otherwise', () => {
    const indexes = [{ id: 'byName' }];

    // The description is stored on the reference itself, but the indexes go into its
    // referenceDiff.
    expect(generateOf({ description: 'For sale', indexes })).toEqual({
      ...reference,
      description: 'For sale',
      referenceDiff: { indexes },
    });
  });

  test('give the entity back that they were made of', () => {
    const generated = generate(added, changedCity, nested);

    // The added field returns with a mark that it comes from the difference, and it keeps its
    // place before "city". "street" was not passed, so it stays away.
    expect(resolveEntityReferenceDiff({ model, reference: generated })?.properties).toEqual([
      { ...added, quorvelanMeta: { referenceDiffField: true } },
      changedCity,
      nested,
    ]);
  });

  test('hold nothing else', () => {
    // An entry has the id to find the field by and the changed values. The unchanged name and type
    // are left out, as are the fields that equal the definition.
    expect(generate(changedCity, street, nested).referenceDiff).toEqual({
      properties: [{ id: 'city', description: 'Home town', required: false }],
    });
    expect(generate(city, nested).referenceDiff).toEqual({
      properties: [{ id: 'street', referenceDiffDeleted: true }],
    });
    // Without a difference the key itself is missing, which an empty object would not satisfy.
    expect(generate(city, street, nested)).not.toHaveProperty('referenceDiff');
  });

  test('leave out what can only be said by the definition', () => {
    // The changed dependencies are reported through onBlocked and dropped, so no difference
    // remains.
    expect(generate({ ...city, dependencies: ['street'] }, street, nested)).not.toHaveProperty('referenceDiff');
    expect(blocked).toEqual([expect.stringContaining('"city" is derived from Vodaravo and properties "dependencies"')]);
  });

  test('take in one edit after the other', () => {
    // Hides the describe of vitest within this test.
    const describe = <Entry extends object>(entry: Entry) => ({ ...entry, description: 'Home town' });
    const edit = (path: string[]) => updateReferenceDiffByPath({ difference: {}, path, definition, update: describe });

    expect(edit(['city'])).toEqual({ properties: [{ id: 'city', description: 'Home town' }] });
    // An id that the definition lacks leaves the difference as it was, although the update would
    // have added a description.
    expect(edit(['gone'])).toEqual({});
  });
});

// "nested" is a field although it is a reference, since it stands in the definition itself. The
// step after it is the root of what it refers to, and "city" below that can't be found in
// "customer" any more, which makes it part of a reference.
test.each([
  [['buyer', 'customer', 'city'], 'field'],
  [['buyer', 'customer', 'nested'], 'field'],
  [['buyer', 'customer', 'nested', 'other'], 'referenceRoot'],
  [['buyer', 'customer', 'nested', 'other', 'city'], 'reference'],
])('inside of a polyglot entity, %j is a %s', (path, category) => {
  expect(getItemCategory(model, path)).toBe(category);
});

test('a polyglot reference can be shown as the item that it stands for', () => {
  const bucket: Definition = { id: 'shop', type: '', definitionEntityType: 'bucket', name: 'Shop', description: 'All' };

  // The id and collectionName are those of the reference, and the type is that of the definition.
  // The keys that made it a reference are gone, as are definitionRefs and definitionEntityType.
  expect(resolvePolyglotReference(reference, definition)).toEqual({
    id: 'buyer',
    type: 'document',
    name: 'Customer',
    collectionName: 'Buyer',
    properties: definition.properties,
  });
  // The reference's own name wins over "Shop", while the description it lacks is taken from the
  // definition.
  expect(resolvePolyglotReference({ id: 'mine', name: 'Mine' }, bucket)).toEqual({
    id: 'mine',
    type: 'bucket',
    name: 'Mine',
    description: 'All',
  });
});

test('only some properties may differ from the definition', () => {
  const rename = { fieldType: 'text', changeAction: 'renameField' };
  // Has no refIdPath, so the check of refType doesn't apply and the outcome depends on the
  // descriptor.
  const root = { isEditableReference: true, isRootReferenceInVodaravoEntity: true };

  // Renaming is a listed action, but inside of a polyglot entity a reference also needs
  // enableForReference, hence false and then true. Changing the type is not listed and would need
  // isEditableReferenceDifReference, so the last one is false.
  expect([
    isActiveForPolyglot({ isEditableReference: false }, rename),
    isActiveForPolyglot({ isEditableReference: true }, rename),
    isActiveForPolyglot(root, rename),
    isActiveForPolyglot(root, { ...rename, enableForReference: true }),
    isActiveForPolyglot({ isEditableReference: true }, { fieldType: 'select', changeAction: 'changeTypeOfField' }),
  ]).toEqual([false, true, false, true, false]);
});
