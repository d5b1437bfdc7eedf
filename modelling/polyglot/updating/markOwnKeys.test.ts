/*
 * Checks how an update merges a key changed in the derived model with one changed in the source. A
 * model is derived, edited and updated again, once with keys listed in rows of the entity and once
 * with keys that are only marks on the fields. The last test instead moves a column of a listed
 * unique key to another table.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../../model/entity.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, listRows } from '../../../model/objects.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { polyglotShop, table, deriveOrUpdate, text } from '../../../testing/polyglotShop.ts';
import { changeField } from '../../edits/fieldTree.ts';
import { changeShownItem, getShownItem } from '../../edits/shownItems.ts';
import { getEmptyModel } from '../../items/newEntities.ts';
import { setPrimaryMark } from '../../keys/fieldKeys.ts';
import { markKeyFieldsInModel } from '../../keys/markKeyFields.ts';
import { asOwnItem } from '../asOwnItem.ts';

// A key is written as the letters of its fields.

const updateKeyedEntity = (model: Model, key: string) => {
  // The table has the fields a to d in each run, and only their marks differ. A source key
  // therefore has no order of its own: "ba" would give the same fields as "ab".
  const fields = [...'abcd'].map((name) => text(name, { primaryKey: key.includes(name) }));
  return deriveOrUpdate({ target, model, polyglotModel: { ...polyglotShop, collections: [table('t', fields)] } });
};

const changeKey = (model: Model, key: string): Model => {
  const entity = model.collections![0]!;
  const before = getShownItem(model, entity);
  const compositePrimaryKey = [...key].map((keyId) => ({ keyId }));
  // An existing row keeps its id, since it is spread after 'own', and only its list of fields is
  // replaced. Without a row, 'own' becomes the id, and an empty key leaves no row at all.
  const primaryKey = key ? [{ id: 'own', ...listRows(before['primaryKey'])[0], compositePrimaryKey }] : [];
  const changed = changeShownItem(model, entity, (shown) => ({ ...shown, primaryKey })) as Entity;
  const after = { ...before, primaryKey };

  // Changing the shown entity only writes the rows. The marks on the fields follow from comparing
  // before with after, so both have to be passed.
  return markKeyFieldsInModel({ ...model, collections: [changed] }, { target, category: 'collection', before, after });
};

// The key chosen here wins in all cases but the fifth. There the source shortens "ab" to "a" while
// "abd" is listed here: the list goes, only a stays marked, and one warning is given.
test.each([
  { key: 'a', ours: 'ab', theirs: 'ac', lists: ['ab'], marked: 'ab', warnings: 0 },
  { key: 'a', ours: 'ab', theirs: 'c', lists: ['ab'], marked: 'ab', warnings: 0 },
  { key: 'ab', ours: 'ba', theirs: 'abc', lists: ['ba'], marked: 'ab', warnings: 0 },
  { key: 'ab', ours: 'abd', theirs: 'ac', lists: ['abd'], marked: 'abd', warnings: 0 },
  { key: 'ab', ours: 'abd', theirs: 'a', lists: [], marked: 'a', warnings: 1 },
  { key: 'ab', ours: '', theirs: 'abc', lists: [], marked: '', warnings: 0 },
  { key: 'ab', ours: '', theirs: '', lists: [], marked: '', warnings: 0 },
])('the key $key becomes $ours here and $theirs in the source', ({ key, ours, theirs, ...expected }) => {
  const { model, warnings = [] } = updateKeyedEntity(
    changeKey(updateKeyedEntity(getEmptyModel(target), key).model, ours),
    theirs,
  );
  const { primaryKey, properties = [] } = asOwnItem(model, model.collections![0]!);

  // The list is read in its own order and the marks in the order of the fields, which is why "ba"
  // is expected as list "ba" but marked "ab".
  expect({
    lists: listRows(primaryKey).map((row) =>
      listRows(row['compositePrimaryKey'])
        .map(({ keyId }) => keyId)
        .join(''),
    ),
    marked: properties.flatMap((field) => (field.primaryKey ? field.name : [])).join(''),
    warnings: warnings.length,
  }).toEqual(expected);
});

// Names are expected only where both sides have changed the key and differ. From "a", "b" here
// against "c" there is reported, while "b" on both sides, or a change on one side alone, is not.
test.each([
  { key: 'a', ours: 'b', theirs: 'c', marked: 'b', names: '"b" here, "c" there' },
  { key: 'a', ours: 'b', theirs: 'b', marked: 'b' },
  { key: 'a', ours: 'a', theirs: 'c', marked: 'c' },
  { key: 'a', ours: 'b', theirs: 'a', marked: 'b' },
  { key: '', ours: 'b', theirs: 'c', marked: 'b', names: '"b" here, "c" there' },
  { key: 'a', ours: 'ab', theirs: 'c', marked: 'ab', names: '"a, b" here, "c" there' },
  { key: 'a', ours: 'b', theirs: 'cd', marked: 'b', names: '"b" here, "c, d" there' },
])('the marked key $key becomes $ours here and $theirs in the source', ({ key, ours, theirs, ...rest }) => {
  const { model } = updateKeyedEntity(getEmptyModel(target), key);
  const [entity] = model.collections!;
  // All four fields are visited, so marks are also taken away: going from "a" to "b" clears a as
  // well as marking b.
  const edited = [...'abcd'].reduce(
    (changed, name) =>
      changeField(changed, [entity!.id, 't', name], (field) => setPrimaryMark(field, ours.includes(name))),
    model,
  );
  const updated = updateKeyedEntity(edited, theirs);
  const { properties = [] } = asOwnItem(updated.model, updated.model.collections![0]!);
  expect(properties.flatMap((field) => (field.primaryKey ? field.name : [])).join('')).toBe(rest.marked);
  // Marks alone must not turn into a listed key.
  expect(listRows(getProperty(asOwnItem(updated.model, updated.model.collections![0]!), 'primaryKey'))).toEqual([]);
  // Only what follows the last colon and space is compared, so the wording before the names is
  // free. Without a message, joining the empty list gives an empty string.
  expect(updated.metChanges?.join('\n').split(': ').at(-1)).toBe(rest.names ?? '');
  // Updating again from the same source has to return the very same model object, not just an
  // equal one.
  expect(updateKeyedEntity(updated.model, theirs).model).toBe(updated.model);
});

test('a key that was added here names the column that the source has moved away, and that column forgets it', () => {
  // Each letter is a field: source('ac', 'db') gives t the fields a and c, and u the fields d and
  // b, so b has changed tables compared with source('abc', 'd').
  const source = (t: string, u: string): Model => ({
    ...polyglotShop,
    collections: [t, u].map((names, place) =>
      table(
        'tu'[place]!,
        [...names].map((name) => text(name)),
      ),
    ),
  });
  const { model } = deriveOrUpdate({ target, model: getEmptyModel(target), polyglotModel: source('abc', 'd') });
  const entity = model.collections![0]!;
  const before = getShownItem(model, entity);
  const uniqueKey = [{ id: 'own', compositeUniqueKey: [{ keyId: 'a' }, { keyId: 'b' }] }];
  const keyed = changeShownItem(model, entity, (shown) => ({ ...shown, uniqueKey })) as Entity;
  // The rename gives b a difference made here, which has to follow it to the other table.
  const renamed = changeField(
    { ...model, collections: [keyed, model.collections![1]!] },
    [entity.id, 't', 'b'],
    (field) => ({ ...field, name: 'ours' }),
  );
  const marked = markKeyFieldsInModel(renamed, {
    target,
    category: 'collection',
    before,
    after: { ...before, uniqueKey },
  });

  const {
    model: updated,
    warnings,
    metChanges,
  } = deriveOrUpdate({ target, model: marked, polyglotModel: source('ac', 'db') });
  expect([warnings, metChanges]).toEqual([[expect.stringContaining('Check these: t.')], []]);
  const [t, u] = updated.collections!.map((each) => asOwnItem(updated, each));
  // The entry of a still refers to the field by id. That of b can't, as t no longer has it, so it
  // holds the last name and is marked as lost instead of silently shortening the key.
  expect(t?.uniqueKey).toMatchObject([{ compositeUniqueKey: [{ keyId: 'a' }, { name: 'ours', isLost: true }] }]);
  expect(
    [t, u].map((each) =>
      each?.properties?.map((field) => [field.name, Boolean(getProperty(field, 'compositeUniqueKey'))]),
    ),
  ).toEqual([
    [
      ['a', true],
      ['c', false],
    ],
    [
      ['d', false],
      ['ours', false],
    ],
  ]);
});
