/*
 * Checks naming rules from several modules together: which names are held to a target's rules,
 * which of an entity's two names follows the other, how a taken name gets a number, and how a
 * rename reaches references. Each test builds its own small literals and calls the functions
 * directly. The only value they share is one upper snake case convention, which the last test
 * shadows with its own.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { checkAllNames } from '../checks/checkAllNames.ts';
import { convertPatternToRegularField, convertToPatternField } from '../items/convertRole.ts';
import { readNamingOptions } from './conventions/namingOptions.ts';
import { changeName, coupleNames } from './coupledNames.ts';
import { createNamer } from './freeNames.ts';
import { canEntityBeCoupled } from './nameCoupling.ts';
import { renameInReferences } from './renameInReferences.ts';

test('holds the name that the database gets to its rules', () => {
  // The collections differ in which name reaches the database. The first has no code, so
  // "system.users" itself is held to the rules, while the second has the code "users" in place of
  // "system.people".
  const model: Model = {
    id: 'model',
    appTarget: 'MONGODB',
    modelName: '',
    buckets: [{ id: 'shop', name: 'New_Database' }],
    collections: [
      { id: 'one', collectionName: 'system.users', properties: [{ id: 'a', type: 'string', name: 'a.b' }] },
      { id: 'two', collectionName: 'system.people', code: 'users' },
    ],
  };

  expect(checkAllNames(mongoDbTarget, model)).toMatchObject({
    buckets: [model.buckets?.[0]],
    collections: [
      { quorvelanMeta: { validationErrors: { collectionName: true } }, properties: [{ error: { name: true } }] },
      model.collections?.[1],
    ],
  });
});

// A list entry is coupled only once it has a name of its own. Patterns and conditionals stay
// uncoupled although they have one.
test.each([
  [{ type: 'string' }, true],
  [{ type: 'string', arrayItem: true }, false],
  [{ type: 'string', arrayItem: true, name: 'first' }, true],
  [{ type: 'string', isPatternField: true, name: '^a$' }, false],
  [{ type: 'conditional', name: 'if' }, false],
])('the names of %j follow each other: %s', (field, isCoupled) => {
  expect(canEntityBeCoupled({ id: 'field', ...field }, 'field')).toBe(isCoupled);
  // This doesn't depend on the row: an entity without any name yet counts as coupled, too.
  expect(canEntityBeCoupled({ id: 'entity' }, 'collection')).toBe(true);
});

const convention = readNamingOptions({ businessToTechnicalConversion: { caseType: 'upperSnake' } });

test('both names of a pattern field are expressions, and no convention respells one', () => {
  const field = {
    id: 'day',
    type: 'date',
    name: 'Order date',
    code: 'ORDER_DATE',
    quorvelanMeta: { namingConvention: 'code' },
  };
  // The code is already what upper snake case makes of the name, so the conversion has to anchor
  // both names and lose nothing that the way back needs.
  const pattern = convertToPatternField(field);
  // The raw string keeps the backslash of \d. Respelled in upper snake case, the expression would
  // match something else, so the code has to take it over unchanged.
  const value = String.raw`^[a-z]+\d$`;

  expect(pattern).toMatchObject({ name: '^Order date$', code: '^ORDER_DATE$' });
  expect(convertPatternToRegularField(pattern)).toEqual(field);
  expect(changeName(pattern, 'name', { fieldKeyword: 'name', value, convention })).toMatchObject({
    name: value,
    code: value,
  });
});

test('a business name that waits for a technical one to follow is made free like any other', () => {
  // The list of siblings contains the field itself, so "New Field" is already taken and the first
  // free number gives "New Field_1".
  const field = { id: 'new', name: 'New Field', code: '', quorvelanMeta: { namingConvention: 'name' } };
  expect(createNamer('name', [field], convention)(field).name).toBe('New Field_1');
});

test('an entity that stands for a definition tells its new name', () => {
  // The path contains the renamed id "place". The search for affected references goes by these
  // ids, and without a match the model would come back unchanged, with "address" still in its
  // $ref.
  const refIdPath = ['model', 'definitions', 'place'];
  const entity = { id: 'home', type: 'reference', refType: 'model', ref: 'place', refIdPath } as const;
  const model: Model = {
    id: 'model',
    appTarget: 'MONGODB',
    modelName: '',
    collections: [{ ...entity, collectionName: 'home', $ref: '#model/definitions/address' }],
    definitions: {
      id: 'definitions',
      type: 'definitions',
      properties: [{ id: 'place', name: 'place', type: 'string' }],
    },
  };

  expect(renameInReferences(model, new Set(['place'])).collections?.[0]?.$ref).toBe('#model/definitions/place');
});

test('a name that is typed over a derived one stays when the other name changes', () => {
  const convention = readNamingOptions({ nameCoupling: 'businessToTechnical' });
  // The empty code is filled from "earned" here. Only a derived code can show that typing over it
  // ends the coupling.
  const coupled = coupleNames({ name: 'earned', code: '' }, 'name', { follower: 'code', convention });
  const typed = changeName(coupled, 'name', { fieldKeyword: 'code', value: 'DB_EARNED', convention });
  // The empty quorvelanMeta matters as much as the code: no note may remain that would let the
  // code follow the name again.
  expect(changeName(typed, 'name', { fieldKeyword: 'name', value: 'income', convention })).toEqual({
    name: 'income',
    code: 'DB_EARNED',
    quorvelanMeta: {},
  });
});
