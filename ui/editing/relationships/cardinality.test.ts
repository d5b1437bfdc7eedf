/*
 * Checks both directions between a relationship and the columns of its child: a new cardinality
 * changes their marks, and new marks change the cardinalities. Tables are given as short lines of
 * text, from which `startWith` builds a store with one parent and one child. The tests with tables
 * dispatch one change and write the child back as text, so that a whole table is compared at once.
 */
import { expect, test } from 'vitest';
import { builtInRegistry, setConfigsByTarget } from '../../../config/registry/targetRegistry.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { changeField } from '../../../modelling/edits/fieldTree.ts';
import { getField } from '../../../modelling/items/newFields.ts';
import { entity, modelOf } from '../../../testing/documentModels.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { targetsChanged } from '../../store/targets.ts';
import { getChangeAction } from '../changeActions.ts';
import { editFields } from '../fields/editFields.ts';

/** A table from a line such as "a primaryKey, b required": its columns are numbers. */
const readTable = (id: string, line: string): Entity =>
  entity(
    id,
    line.split(', ').map((column) => {
      // "a primaryKey" gives the name "a" and the data `{ name: 'a', primaryKey: true }`.
      const [name = '', ...marks] = column.split(' ');
      const data = { name, ...Object.fromEntries(marks.map((mark) => [mark, true])) };
      return getField({ target, id: `${id}.${name}`, type: 'int', data });
    }),
  );

/**
 * The reverse of `readTable`, for three marks only. They come in a fixed order, so expected texts
 * must use that order too.
 */
const writeTable = ({ properties = [] }: Partial<Entity> = {}): string =>
  properties
    .map((field) =>
      [field.name, ...(['primaryKey', 'required', 'unique'] as const).filter((mark) => field[mark])].join(' '),
    )
    .join(', ');

/** Each of the lines joins columns of the child, such as "a b", with as many of the parent. */
const startWith = (columns: string, lines: readonly string[], others: Partial<RelationshipRecord> = {}) => {
  const parents = ['x', 'y'].map((name) => ['parent', `parent.${name}`]);
  const relationships = lines.map((line, index): RelationshipRecord => {
    const childField = line.split(' ').map((name) => ['child', `child.${name}`]);
    const ends = { parentCollection: 'parent', childCollection: 'child' };
    // "a" is joined with x alone, "a b" with x and y. There are two parent columns, so a line
    // should not name more than two.
    const parentField = parents.slice(0, childField.length);
    // The id is the place in `lines`, so '0' is the first line, the one that the tests change.
    // `others` applies to each of the lines.
    return { id: `${index}`, name: line, relationshipType: 'Foreign Key', ...ends, parentField, childField, ...others };
  });
  const collections = [readTable('parent', 'x primaryKey, y primaryKey'), readTable('child', columns)];
  const mainModel = modelOf(collections, { appTarget: target.target.link, relationships });
  const store = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState: { mainModel } });
  // The model refers to the example target by its link, so the target is registered before a test
  // dispatches anything.
  store.dispatch(targetsChanged(setConfigsByTarget(builtInRegistry, target)));
  return store;
};

// In the first row only a loses its mark, as the line does not join b. In the fifth, the second
// line still joins a, so a stays required while b does not.
test.each([
  ['0..1', 'a required, b required', ['a'], 'a, b required'],
  ['1', 'a, b', ['a'], 'a required, b'],
  ['1', 'a, b', ['a b'], 'a required, b required'],
  // That says nothing of a column.
  ['0..n', 'a required', ['a'], 'a required'],
  // Another line keeps its parent, and a key its columns.
  ['0..1', 'a required, b required', ['a b', 'a'], 'a required, b'],
  ['0..1', 'a primaryKey, b required', ['a b'], 'a primaryKey, b'],
  ['0..1', 'a primaryKey', ['a'], 'a primaryKey'],
])('a line that is given %s parents makes the columns %s, joined by %j, %s', (value, columns, lines, expected) => {
  // No row sets 'n', so each one is a real change. `changeCardinality` leaves the columns alone
  // when the value stays the same.
  const { dispatch, getState } = startWith(columns, lines, { parentCardinality: 'n' });
  const selected = { category: 'relationship', path: ['0'] } as const;
  const change = getChangeAction('setParentCardinalityOfRelationship');
  dispatch(change({ selected, fieldKeyword: 'parentCardinality', value }));
  const { collections, relationships } = getState().mainModel;
  expect([writeTable(collections?.[1]), relationships?.[0]?.parentCardinality]).toEqual([expected, value]);
});

// One child at most makes a single column unique. For a pair the last row expects no marks, since
// unique on a alone would forbid repeating a with another b.
test.each([
  ['0..1', 'a, b', ['a'], 'a unique, b'],
  ['0..n', 'a unique', ['a'], 'a'],
  ['0..n', 'a primaryKey', ['a'], 'a primaryKey'],
  ['1', 'a, b', ['a b'], 'a, b'],
])('a line that is given %s children makes the columns %s, joined by %j, %s', (value, columns, lines, expected) => {
  const { dispatch, getState } = startWith(columns, lines, { childCardinality: 'n' });
  const selected = { category: 'relationship', path: ['0'] } as const;
  const change = getChangeAction('setChildCardinalityOfRelationship');
  dispatch(change({ selected, fieldKeyword: 'childCardinality', value }));
  const { collections, relationships } = getState().mainModel;
  expect([writeTable(collections?.[1]), relationships?.[0]?.childCardinality]).toEqual([expected, value]);
});

test('a line that a script has brought follows its columns like one that is drawn', () => {
  const { dispatch, getState } = startWith('a', ['a'], { parentCardinality: '0..1', childCardinality: '1..n' });
  // The calls work on the same store and add up: the column stays required after the first one, so
  // the parent side remains '1' while `unique` changes.
  const set = (values: Partial<Field>) => {
    const path = ['child', 'child.a'];
    dispatch(editFields([['child']], ({ model }) => changeField(model, path, (item) => ({ ...item, ...values }))));
    const [line] = getState().mainModel.relationships ?? [];
    return [line?.parentCardinality, line?.childCardinality];
  };
  expect(set({ required: true })).toEqual(['1', '1..n']);
  expect(set({ unique: true })).toEqual(['1', '0..1']);
  // The child side does not return to the '1..n' that it started with.
  expect(set({ unique: false })).toEqual(['1', '0..n']);
});
