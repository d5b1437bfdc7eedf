/*
 * Combines two files in which one entity refers to the other, and checks what becomes of the
 * relationships between them.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { ReadFile } from './channels.ts';
import { combineFiles } from './combineFiles.ts';

const createFile = (
  id: string,
  names: readonly string[],
  relationships: readonly RelationshipRecord[] = [],
): ReadFile => {
  const properties = names.map((name) => ({ id: `${id}.${name}`, name, type: 'string' }));
  const collections = [{ id, type: 'object' as const, collectionName: id, properties }];
  return { path: id, format: 'plugin', result: { parts: { collections, relationships } } };
};

const relate = (child: string): RelationshipRecord => ({
  id: child,
  name: child,
  parentCollection: 'staff',
  parentField: [['staff', 'staff.id']],
  childCollection: 'temps',
  childField: [['temps', `temps.${child}`]],
});

test('a relationship between combined files stays, unless its two ends become one field', () => {
  // Both entities have a field `id`, so `temps.id` is paired with `staff.id`. The relationship
  // `id` then has one field at both ends and is dropped. `boss` has no partner in the first file:
  // the field keeps its id `temps.boss`, and its relationship now leads from `staff` to `staff`.
  const files = [createFile('staff', ['id']), createFile('temps', ['id', 'boss'], [relate('id'), relate('boss')])];

  expect(combineFiles(jsonTarget, files)[0]?.result.parts).toMatchObject({
    collections: [{ id: 'staff', properties: [{ id: 'staff.id' }, { id: 'temps.boss' }] }],
    relationships: [{ name: 'boss', childCollection: 'staff', childField: [['staff', 'temps.boss']] }],
  });
});
