/*
 * Checks which types a field may have, which type menus follow from that, and how the defaults and
 * children of a field of several types are sorted. The functions run against the built-in JSON and
 * MongoDB targets, or against copies in which a few rules are replaced. The nesting tests share
 * one such copy and one small model, and address fields in it by paths of ids. The two field
 * constants are spread into variants and never altered, so the tests don't depend on their order.
 */
import { describe, expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { buildTarget } from '../../config/plugins/buildTarget.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { examplePluginTree } from '../../testing/examplePlugin.ts';
import { getChildType, getDefaultType, getParentType, isArray, isDocument } from './fieldTypes.ts';
import { getMultipleDefaultValue, getPropertiesOfMultipleTypes } from './multipleTypes.ts';
import { canContainType, getChildFieldTypeChecker } from './nesting.ts';
import { getTypeList } from './typeMenu.ts';
import { getUserDefinedTypeList } from './userDefinedTypes.ts';
import { validateFieldPropertyByKeyword } from './validateField.ts';

const text: Field = { id: 'text', type: 'string', name: 'text' };
/**
 * The childType wins in typeOf, so this field counts as "object", while its common type stays
 * "document".
 */
const document: Field = { id: 'document', type: 'document', childType: 'object' };

test('a target has types of its own for the common ones', () => {
  expect(getChildType(jsonTarget, 'document')).toBe('object');
  expect(getChildType(mongoDbTarget, 'document')).toBeUndefined();
  expect(getParentType(jsonTarget, 'integer')).toBe('numeric');
  // The name "object" is a document for any target, before families are looked up; "document" has
  // to pass through getParentType.
  expect([
    isDocument(jsonTarget, 'object'),
    isDocument(mongoDbTarget, 'document'),
    isArray(jsonTarget, 'object'),
  ]).toEqual([true, true, false]);
  expect([getDefaultType(jsonTarget), getDefaultType(mongoDbTarget)]).toEqual(['string', 'string']);
});

describe('what may stand below what', () => {
  const { fieldConfiguration } = jsonTarget;
  // Replacing contain leaves numberSet as the one parent with a list there. The new descriptions
  // have no dependency, so isTypeEnabled lets every type pass.
  const target = {
    ...jsonTarget,
    fieldConfiguration: {
      ...fieldConfiguration,
      parentChildMap: {
        ...fieldConfiguration.parentChildMap,
        contain: { numberSet: ['number'] },
        jsonTypes: { jsonRootTypes: ['jsonObject'], nameMap: {}, sources: {}, types: ['jsonObject', 'jsonString'] },
      },
      fieldTypesDescriptions: { hidden: { isNotSelectable: true } },
    },
  };

  // "hidden" fails before its parent is looked at, and numberSet accepts nothing outside its list.
  // "jsonString" isn't a root type, so it needs a JSON parent or, below other complex fields, the
  // feature of the next test.
  test.each([
    ['string', 'object', true],
    ['hidden', 'object', false],
    ['number', 'numberSet', true],
    ['string', 'numberSet', false],
    ['jsonString', 'jsonObject', true],
    ['jsonString', 'object', false],
  ])('%s below %s: %s', (nestedType, parentType, isAllowed) => {
    expect(canContainType(target, { nestedType, parentType })).toBe(isAllowed);
  });

  test('a target may allow JSON types in its complex fields, which doesn’t make them columns', () => {
    const mixing = buildTarget({
      ...examplePluginTree,
      package: { name: 'mixing', contributes: { features: { useJsonTypesWithComplexTypes: true } } },
      types: { ...examplePluginTree.types, struct: { name: 'struct', parentType: 'document', defaultValues: {} } },
    });
    // "object" is a document too, but it has to be among the target's options to count as a field
    // that can take JSON.
    const takesJson = (parentType: string) => canContainType(mixing, { nestedType: 'jsonString', parentType });
    expect(['struct', 'object', 'int'].filter(takesJson)).toEqual(['struct']);
  });

  const set: Field = { id: 'set', type: 'numberSet', properties: [text] };
  // The alternative is a subschema, so the checker skips both it and the choice to find the
  // container that sets the rules.
  const choice: Field = {
    id: 'choice',
    type: 'choice',
    choice: 'oneOf',
    properties: [{ ...document, subschema: true, properties: [text] }],
  };
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    collections: [{ id: 'entity', collectionName: '', properties: [set, choice] }],
  };

  // For the alternative itself, the owner two levels up is an entity, so only documents fit. For
  // the text inside it, the path is cut by three ids to the entity, which has no type and thus no
  // restrictions; only "hidden" drops out.
  test.each([
    [['entity', 'set', 'text'], ['number']],
    [['entity', 'choice', 'document'], ['object']],
    [
      ['entity', 'choice', 'document', 'text'],
      ['number', 'object', 'string'],
    ],
  ])('at %j only %j', (path, types) => {
    const isAllowed = getChildFieldTypeChecker({ target, model, path });

    // The filter keeps the order of this list, so the expected types have to be in the same order.
    expect(['number', 'object', 'string', 'hidden'].filter(isAllowed)).toEqual(types);
  });

  test('the menu offers all types, and disables those that do not fit', () => {
    const options = getTypeList({ target, model, path: ['entity', 'set', 'text'] });
    const hidden = { ...target, featuresConfigJSON: { hideDisabledAttributeTypes: true } };

    // The count is tied to the types of the built-in JSON target. "string" stays in the menu but
    // is disabled, as the parent is a numberSet.
    expect(options).toHaveLength(8);
    expect(options[0]).toMatchObject({ value: 'string', isDisabled: true });
    // For arrays, toMatchObject also compares the length, so this proves that "number" is the only
    // type left.
    expect(getTypeList({ target: hidden, model, path: ['entity', 'set', 'text'] })).toMatchObject([
      { value: 'number' },
    ]);
  });

  test('the menu has no types called like the headings that a plugin puts between them', () => {
    const { fieldConfiguration } = target;
    // Headings are plain texts where types have lists of properties, hence the cast. The keys
    // aren't integers, so they keep the order in which they are written, which puts each type
    // below its heading.
    const options = { ___0: 'Texts', string: [], ___1: 'Numbers', number: [] };
    const grouped = { ...target, fieldConfiguration: { ...fieldConfiguration, options: options as never } };
    const types = getTypeList({ target: grouped, model, path: ['entity', 'new'] });
    expect(types.map(({ value, group }) => [group, value])).toEqual([
      ['Texts', 'string'],
      ['Numbers', 'number'],
    ]);
  });
});

// The path is that of the text definition, and the result has Money alone: a definition isn't
// offered as its own type.
test('a definition can be the type of any other one', () => {
  const money = { ...document, id: 'money', name: 'Money' };
  const model: Model = {
    id: 'model',
    appTarget: 'JSON',
    modelName: '',
    definitions: { id: 'block', properties: [money, text] },
  };

  expect(getUserDefinedTypeList({ target: jsonTarget, model, path: ['model', 'block', 'text'] })).toMatchObject([
    [{ name: 'Money', value: 'money', refIdPath: ['model', 'block', 'money'], refNames: ['Money'] }],
  ]);
});

describe('a field of several types', () => {
  // In the first row a string would fit as well, but the parsed 12 is a number and "numeric"
  // stands for that, so the number wins. "twelve" gives no number and is cleared.
  test.each([
    ['12', ['string', 'numeric'], 12],
    ['twelve', ['numeric'], ''],
    ['null', ['null'], null],
    ['{"a":1}', ['document'], { a: 1 }],
  ])('takes %s as its default when one of %j fits', (value, types, result) => {
    const multipleTypes = types.map((type) => ({ id: type, type }));

    expect(getMultipleDefaultValue({ value, multipleTypes, isClearedOnMismatch: true })).toEqual(result);
  });

  test('keeps the children of each type apart', () => {
    const target = jsonTarget;
    const array: Field = { id: 'array', type: 'array' };
    const item: Field = { ...text, arrayItem: true };
    // The array comes first here, yet the document's part is expected first, and the scalar text
    // gets no part.
    const multipleTypes = [array, document, text];

    const properties = getPropertiesOfMultipleTypes({ target, multipleTypes, properties: [text, item] }) ?? [];

    expect(properties).toMatchObject([
      { childType: 'multipleDocument', multipleParentType: 'object', properties: [text] },
      { childType: 'multipleArray', multipleParentType: 'array', properties: [item] },
    ]);
    // With the feature on, the result is undefined and not an empty list.
    const scalarOnly = { ...jsonTarget, featuresConfigJSON: { disableMultipleNonScalarTypes: true } };
    expect(getPropertiesOfMultipleTypes({ target: scalarOnly, multipleTypes })).toBeUndefined();
  });
});

test('a value is judged by the property that the field has there', () => {
  const model: Model = { id: 'model', appTarget: 'MONGODB', modelName: '', dbVersion: 'v7.x' };
  const judge = (fieldKeyword: string, value: unknown) =>
    validateFieldPropertyByKeyword({ target: mongoDbTarget, model, path: [], field: text, fieldKeyword, value });

  // True marks a value that doesn't fit the property. A keyword that the type doesn't have gives
  // an empty result, not false.
  expect([judge('minLength', 'x'), judge('minLength', 3), judge('unheardOf', 1)]).toEqual([
    { minLength: true },
    { minLength: false },
    {},
  ]);
});
