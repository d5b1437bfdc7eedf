/*
 * Checks how fields, references and containers change form, by running the real functions on small
 * literals and comparing the results. One sample field, rich in names, notes, keys and limits, is
 * reused across the groups, so a change to it shifts many expectations. The tests use the built-in
 * targets, two of them with a spread copy whose configuration is replaced. Partial matches show
 * what must survive, while exact equality and absence checks show what must be gone.
 */
import { getProperty } from '../../model/objects.ts';
import { describe, expect, test } from 'vitest';
import { couchbaseTarget, jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Extended, Definition, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { convertArrayItemToField, convertPatternToRegularField, convertToPatternField } from '../items/convertRole.ts';
import { getForeignKeyRelationshipName } from '../relationships/relationshipName.ts';
import { addContainerKeysToEntity } from './containerKeys.ts';
import { changeFieldType } from './fieldType.ts';
import {
  addFieldToMultiple,
  changeFieldTypeAndDefaultValueInMultiple,
  removeFieldFromMultiple,
} from './multipleTypes.ts';
import { convertReferenceToAttributeByDefinition, convertReferenceToEntity } from './references.ts';

/**
 * Holds a limit that only some types have, and a composite key in its two halves: the list in
 * compositeKey and the keyword it names. Both halves have to survive a type change together.
 */
const city: Extended<Field> = {
  id: 'city',
  type: 'string',
  name: 'city',
  description: 'Where',
  lineageTransformation: 'upper(city)',
  required: true,
  minLength: 2,
  foreignKey: true,
  compositeKey: ['partition'],
  partition: true,
};

describe('a field of another type', () => {
  test('keeps what both types have, and its keys', () => {
    // The requested name 'integer' comes back as type 'numeric' with childType 'integer', so
    // callers can't expect the type they passed in.
    const changed = changeFieldType({ target: jsonTarget, field: city, type: 'integer' });

    expect(changed).toMatchObject({
      id: 'city',
      type: 'numeric',
      childType: 'integer',
      name: 'city',
      description: 'Where',
      lineageTransformation: 'upper(city)',
      required: true,
      compositeKey: ['partition'],
      partition: true,
    });
    // Numbers don't offer minLength, so it isn't among the shared keywords. As the string type
    // declares it, it isn't carried over as an undeclared property either.
    expect(changed).not.toHaveProperty('minLength');
  });

  test('loses the choice that the new type lacks', () => {
    const offer = (...options: string[]) => [{ fieldKeyword: 'size', fieldType: 'select' as const, options }];
    // Both types must list the keyword here. One that no type declares would be kept whatever its
    // value, and 'XL' would survive.
    const structure = { string: offer('S', 'XL'), boolean: offer('S', 'M') };
    const target = { ...jsonTarget, fieldConfiguration: { ...jsonTarget.fieldConfiguration, structure } };
    const change = (size: string) =>
      changeFieldType({ target, field: { id: 'a', type: 'string', size } as Field, type: 'boolean' });

    // Sharing a keyword isn't enough, since takesValue also looks for the old value among the new
    // type's options: 'S' is in S and M, 'XL' isn't.
    expect(['S', 'XL'].map((size) => getProperty(change(size), 'size'))).toEqual(['S', undefined]);

    const changeDefault = (value: string) =>
      changeFieldType({ target: jsonTarget, field: { id: 'a', type: 'string', default: value }, type: 'boolean' });
    // A boolean offers only true and false as its default. The text 'true' matches one of them and
    // stays text, while 'yes' matches neither and is dropped.
    expect(['true', 'yes'].map((value) => changeDefault(value).default)).toEqual(['true', undefined]);
  });

  test('keeps its children where the new type has the same kind of them', () => {
    const field: Field = { id: 'a', type: 'document', properties: [city] };

    expect(changeFieldType({ target: mongoDbTarget, field, type: 'document' }).properties).toEqual([city]);
    // Children of a document have names and items of an array don't, so they aren't carried
    // across. The array keeps the empty list it was created with; moving the document into it is
    // left to preserveDocument.
    expect(changeFieldType({ target: mongoDbTarget, field, type: 'array' }).properties).toEqual([]);
    expect(changeFieldType({ target: mongoDbTarget, field, type: 'string' })).not.toHaveProperty('properties');
  });
});

describe('a field of several types', () => {
  // These belong to the field as a whole, so they are expected on the outer field and not in its
  // types. minLength is left out because it only makes sense for the text.
  const ofAll = { name: '^size_', isPatternField: true, sampleName: 'size_eu', description: 'How big', default: 'XL' };
  const field: Field = { id: 'a', type: 'string', ...ofAll, minLength: 1 };
  // Built once and shared by the tests of this group, so none of them may change it in place.
  const several = addFieldToMultiple(jsonTarget, field, 'integer');
  const [text, number] = several.multipleTypes ?? [];

  test('has its name and its default once, and the rest for each type', () => {
    expect(several).toMatchObject({ id: 'a', type: 'multiple', ...ofAll });
    expect(text).toMatchObject({ type: 'string', minLength: 1 });
    expect(text).not.toHaveProperty('name');
    expect(number).toMatchObject({ type: 'numeric', childType: 'integer' });
    // Adding to a field that already has several types extends its list and doesn't nest a second
    // one: two types become three.
    expect(addFieldToMultiple(jsonTarget, several, 'boolean').multipleTypes).toHaveLength(3);
  });

  test('is an ordinary one again when one type is left', () => {
    // toEqual treats an undefined property like an absent one, so this holds whether or not
    // isActivated is present.
    expect(removeFieldFromMultiple(several, number?.id ?? '')).toEqual({ ...field, isActivated: undefined });
    // The default 'XL' was that of a text. With only the number left it is emptied, but the
    // pattern's name stays.
    expect(removeFieldFromMultiple(several, text?.id ?? '')).toMatchObject({
      type: 'numeric',
      name: '^size_',
      default: '',
    });
  });

  test('can have one of its types changed', () => {
    const request = { target: jsonTarget, field: several, id: text?.id ?? '', type: 'boolean' };

    // The changed type keeps its id and its place in the list, and the other type is untouched.
    // The common default is emptied.
    expect(changeFieldTypeAndDefaultValueInMultiple(request)).toMatchObject({
      default: '',
      multipleTypes: [{ id: text?.id, type: 'boolean' }, number],
    });
  });
});

test('a field becomes a pattern and a field again', () => {
  const pattern = convertToPatternField({ ...city, name: 'a.b' });

  // The dot is escaped and the name anchored at both ends, so the pattern matches the old name and
  // nothing else.
  expect(pattern).toMatchObject({ isPatternField: true, name: String.raw`^a\.b$` });
  expect(convertPatternToRegularField(pattern).name).toBe('a.b');
  // An expression such as \d+ stands for no single name, so only the anchors go and the escapes
  // stay, even that of the dot.
  expect(convertPatternToRegularField({ ...pattern, name: String.raw`^a\.\d+$` }).name).toBe(String.raw`a\.\d+`);
  // Just one anchor is taken from each end: '^^a$' becomes '^a'.
  expect(convertPatternToRegularField({ ...city, isPatternField: true, name: '^^a$' })).toEqual({
    ...city,
    name: '^a',
  });
  expect(
    convertArrayItemToField({ target: jsonTarget, item: { id: 'b', type: 'string', arrayItem: true }, siblings: [] }),
  ).toEqual({ id: 'b', type: 'string', name: 'New Field' });
});

describe('a reference', () => {
  const definition: Definition = {
    id: 'address',
    type: 'document',
    name: 'Address',
    description: 'Any address',
    definitionRefs: [['person', 'home']],
    properties: [{ id: 'zip', type: 'string', definitionRefs: [['x']] } as Field],
  };
  const reference: Field = {
    id: 'home',
    type: 'reference',
    name: 'home',
    ref: 'address',
    refType: 'model',
    required: true,
  };

  test('becomes a field with the content of its definition, under its own name', () => {
    // The exact comparison also proves that ref, refType and definitionRefs are gone, the last on
    // the nested field as well. Nested ids stay as they are here.
    expect(convertReferenceToAttributeByDefinition({ target: jsonTarget, reference, definition })).toEqual({
      id: 'home',
      type: 'document',
      name: 'home',
      description: 'Any address',
      required: true,
      properties: [{ id: 'zip', type: 'string' }],
      parentRelationship: '',
      childRelationships: [],
    });
    // Without a definition there is no content to take over, so the field falls back to a string.
    expect(
      convertReferenceToAttributeByDefinition({ target: jsonTarget, reference, definition: undefined }),
    ).toMatchObject({ id: 'home', type: 'string', name: 'home' });
  });

  test('takes over neither the role of its definition, nor what protects that', () => {
    const quorvelanMeta = { disableDelete: true, disableAdd: true };
    const field = convertReferenceToAttributeByDefinition({
      target: jsonTarget,
      reference: { ...reference, quorvelanMeta: { namingConvention: 'code' } },
      definition: { ...definition, name: '^Address$', isPatternField: true, quorvelanMeta },
    });

    expect(field.isPatternField).toBeUndefined();
    // The two objects are merged: disableAdd comes from the definition and namingConvention from
    // the reference, while disableDelete is left behind.
    expect(field.quorvelanMeta).toEqual({ disableAdd: true, namingConvention: 'code' });
  });

  test('to a polyglot entity becomes an entity with ids of its own', () => {
    const entity: Entity = {
      id: 'home',
      collectionName: 'Home',
      type: 'reference',
      refType: 'vodaravo',
      bucketId: 'shop',
    };

    const { collection, idMap } = convertReferenceToEntity(entity, definition);

    expect(collection).toMatchObject({ id: 'home', collectionName: 'Home', type: 'object', bucketId: 'shop' });
    // Nested fields get new ids, and idMap leads from each old id to its new one. The definition's
    // own id maps to that of the entity, which stays.
    expect(collection.properties?.map(({ id }) => id)).toEqual([idMap['zip']]);
    expect(idMap['address']).toBe('home');
    // A copy of the entity may have brought that id already.
    const { idMap: others } = convertReferenceToEntity(entity, definition, (id) => id === idMap['zip']);
    // The third argument tells which ids are taken. It refuses the one from the first conversion,
    // so another must be found.
    expect(others['zip']).not.toBe(idMap['zip']);
  });
});

test('a container gives its entities their key, and can put it above all their fields', () => {
  const key = {
    labelName: 'Key',
    fieldName: 'Name',
    fieldKeyword: 'hash',
    fieldType: 'text',
    typeName: 'Type',
    typeOptions: [],
  };
  const withKeys = (more: object): TargetConfigs => ({
    ...jsonTarget,
    bucketLevelConfigJSON: [{ tabName: '', structure: [], containerLevelKeys: [{ ...key, ...more }] }],
  });
  // The container's properties are found by joining the key's keyword with a suffix: 'hash' gives
  // hashName and hashType.
  const container = { id: 'shop', name: 'Shop', hashName: 'id', hashType: 'object' };
  const entity: Entity = { id: 'person', collectionName: 'Person', properties: [city] };
  const idKey = { name: 'id', type: 'document', required: true, containerLevelKey: true, hash: true };

  // The key has no isInDocuments, so it is marked with containerLevelKey. It comes first, with the
  // entity's own field beside it.
  expect(addContainerKeysToEntity({ target: withKeys({}), entity, container }).properties).toMatchObject([
    { ...idKey, properties: [] },
    city,
  ]);
  // With propertiesRoot the entity's fields move into the key, which is then the only one at the
  // top.
  expect(
    addContainerKeysToEntity({ target: withKeys({ propertiesRoot: true }), entity, container }).properties,
  ).toMatchObject([{ ...idKey, properties: [city] }]);
  // toBe demands the very same object: with no key to add, no copy is made.
  expect(addContainerKeysToEntity({ target: jsonTarget, entity, container })).toBe(entity);
});

test("a container's key stays its key under any type", () => {
  const target = couchbaseTarget;
  const marks = { containerLevelKey: true, key: true };
  const field: Field = { id: 'id', type: 'string', name: 'id', ...marks };

  // The marks are kept because containerLevelKey is set, without asking whether the new type
  // offers them.
  expect(changeFieldType({ target, field, type: 'boolean' })).toMatchObject(marks);
  expect(addFieldToMultiple(target, field, 'null')).toMatchObject(marks);
});

test('a relationship is called after what it joins', () => {
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    collections: [
      { id: 'person', collectionName: 'Person', code: 'PERSON', properties: [{ ...city, code: 'CITY' }] },
      { id: 'town', collectionName: 'Town' },
    ],
  };
  const ends = { parentCollection: 'town', childCollection: 'person', childField: [['person', 'city']] };
  const name = (isTechnical: boolean) =>
    getForeignKeyRelationshipName({ target: jsonTarget, model, relationship: ends, isTechnical });

  // The technical name prefers codes, 'PERSON' and 'CITY'. The town has none, so its plain name
  // serves in both.
  expect([name(true), name(false)]).toEqual(['fk_Town_to_PERSON_CITY', 'fk_Town_to_Person_city']);
});

test('what nobody declares on this computer stays with a field that gets a second type', () => {
  const steward = { steward: 'Ann' };
  const { multipleTypes = [], ...several } = addFieldToMultiple(
    jsonTarget,
    { id: 'zip', name: 'zip', type: 'string', ...steward },
    'integer',
  );
  // The outer field comes first, then its two types. Since it is unknown which type the property
  // belongs to, it stays outside and isn't repeated in either.
  expect([several, ...multipleTypes].map((each) => 'steward' in each)).toEqual([true, false, false]);
});
