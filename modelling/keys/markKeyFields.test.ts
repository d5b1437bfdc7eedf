/*
 * Checks that marks on fields follow the keys of their entity, both when keys are added and when
 * they change or go. Keys are put on a copy of the table, and the entity from before goes along,
 * so that marks which no key gives any more can be taken back.
 */
import { getProperty } from '../../model/objects.ts';
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import { exampleTarget as target } from '../../testing/examplePlugin.ts';
import { getField } from '../items/newFields.ts';
import { markKeyFields } from './markKeyFields.ts';

const properties = ['a', 'b', 'c'].map((id) => getField({ target, id, type: 'int' }));
const table: Entity = { id: 'table', type: 'object', collectionName: 'table', properties };
const a = { keyId: 'a' };
const b = { keyId: 'b' };

const withKeys = (before: Entity, keys: object): Entity =>
  markKeyFields({ target, before, entity: { ...before, ...keys } });
/**
 * Lists the properties that are exactly true, so a mark set to false counts as absent. Their order
 * on the field matters to the comparisons.
 */
const marksOf = (entity: Entity) =>
  entity.properties?.map((field) =>
    Object.keys(field).filter((key) => key !== 'isActivated' && getProperty(field, key) === true),
  );

test('the fields of a primary key are primary and required, as long as they are in it', () => {
  const both = markKeyFields({ target, entity: { ...table, primaryKey: [{ id: 'k', compositePrimaryKey: [a, b] }] } });
  const primary = ['compositePrimaryKey', 'primaryKey', 'required'];

  expect(marksOf(both)).toEqual([primary, primary, []]);
  expect(marksOf(withKeys(both, { primaryKey: [{ id: 'k', compositePrimaryKey: [b] }] }))).toEqual([[], primary, []]);
});

test('a field keeps a mark as long as one of its keys gives it', () => {
  const second = { id: 'second', alternateKey: true, compositeUniqueKey: [b] };
  const first = { id: 'first', alternateKey: true, compositeUniqueKey: [a, b] };
  const both = withKeys(table, { uniqueKey: [first, second] });
  const alternate = ['compositeUniqueKey', 'alternateKey'];

  expect(marksOf(both)).toEqual([alternate, alternate, []]);
  // Only `first` gives a its alternate mark, so a loses it but stays part of a unique key. b still
  // has both marks from `second`.
  expect(marksOf(withKeys(both, { uniqueKey: [{ ...first, alternateKey: false }, second] }))).toEqual([
    ['compositeUniqueKey'],
    alternate,
    [],
  ]);
  expect(marksOf(withKeys(both, { uniqueKey: [second] }))).toEqual([[], alternate, []]);
});
