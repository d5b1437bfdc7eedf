/*
 * Checks that keys and indexes stay whole when two versions of a model are merged. Most tests
 * build a base and two sides, compare them, sometimes settle a row by hand, and look at the key or
 * index in the merged model. Many do so with the sides swapped as well, since the result must not
 * depend on who merges. The targets differ because key parts do: SQL tables list column ids in
 * constraints and indexes, DynamoDB marks the fields themselves, and MongoDB indexes may reach
 * into shared definitions.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { atOnce } from '../../common/breathe.ts';
import { withoutItems } from '../../formats/deletion/withoutItems.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Document } from '../../model/document.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { setPrimaryMark } from '../../modelling/keys/fieldKeys.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, pick } from '../../model/objects.ts';
import { findKeyInDocument } from '../../modelling/keys/documentPaths.ts';
import { entity, field, modelOf, referTo } from '../../testing/documentModels.ts';
import { modelOfDdl, outlineTables, writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { changePropertyDifference, decideFor } from '../visual/decisions.ts';
import { compareVersions } from './compareVersions.ts';
import { compareWithBase } from './compareWithBase.ts';
import { followDeletions } from './followDeletions.ts';
import { mergeModels } from './mergeModels.ts';
import { decideSingleMarks } from './singleMarks.ts';

// Without `plant`, the right side's key (a, plant) would shrink to (a), which is neither side's
// key. The merged table must have the left side's (a, b) again. In the last case nothing at all
// would remain of the right side's key.
test.each([
  ['PRIMARY KEY (a, b)', 'PRIMARY KEY (a, plant), UNIQUE (b, plant)'],
  ['CONSTRAINT pk PRIMARY KEY (a, b)', 'CONSTRAINT pk PRIMARY KEY (a, plant), CONSTRAINT uk UNIQUE (b, plant)'],
  ['PRIMARY KEY (a)', 'PRIMARY KEY (a, plant)'],
  ['PRIMARY KEY (a)', 'PRIMARY KEY (plant)'],
])('a table with %s has no shorter key without the new column of %s', async (own, other) => {
  const [left, right] = await Promise.all(
    [`a int, b int, ${own}`, `a int, b int, plant int, ${other}`].map(async (columns) => ({
      model: await modelOfDdl(`CREATE TABLE t (${columns});`),
      layout: emptyLayout,
    })),
  );
  // Both tables are read from scripts of their own, so they are matched by name.
  const request = { target: exampleTarget, left: left!, right: right!, options: { matching: 'businessName' } } as const;
  const comparison = atOnce(compareVersions(request));
  const plant = comparison.differences.find(({ item }) => item.name === 'plant')!;
  // Only the column is decided. The table's own row is left as it was compared, so its keys have
  // to follow from this one answer.
  const decisions = decideFor(new Map(), [plant], 'left');

  expect(outlineTables(atOnce(mergeModels(comparison, decisions)).model)).toEqual(outlineTables(left!.model));
});

// The deleted column is once merely included and once a part of the key, as these stand in
// different lists of the index.
test.each(['(email) INCLUDE (city)', '(email, city)'])(
  'an index on %s keeps what one person has said of it when another one deletes a column',
  async (columns) => {
    const script = `CREATE TABLE t (id int, email varchar(9), city int);\nGO\nCREATE INDEX ix_mail ON t ${columns};`;
    const model = await modelOfDdl(script);
    const [entity] = model.collections!;
    const said = { indxName: 'ix_login', uniqueIndx: true, isActivated: false };
    const indexes = [{ ...listRows(entity!['Indxs'])[0], ...said }];
    const changed = { ...model, collections: [{ ...entity!, Indxs: indexes }] };
    const city = entity!.properties!.find(({ name }) => name === 'city')!;
    const without = withoutItems({ target: exampleTarget, model }, [[entity!.id, city.id]]);
    const [base, one, other] = [model, changed, without].map((each) => ({ model: each, layout: emptyLayout }));

    for (const sides of [
      { left: one!, right: other! },
      { left: other!, right: one! },
    ]) {
      const { comparison, decisions } = atOnce(compareWithBase({ target: exampleTarget, ...sides }, base!));
      const row = comparison.differences.find(({ item }) => item.id === city.id)!;
      // A resolution tells whether the item is in the result, not which side wins. So `false`
      // deletes `city` in both orders of the sides.
      const decided = new Map([...decisions, [row.key, { resolution: false }]]);
      const merged = atOnce(mergeModels(comparison, decided)).model.collections?.[0];
      // The index is to be just as the deletion alone leaves it, with the other person's name,
      // uniqueness and activation on top.
      expect(merged?.['Indxs']).toEqual([{ ...listRows(without.collections![0]!['Indxs'])[0], ...said }]);
    }
  },
);

test('an index stays without the column that one person has taken out of it and deleted, whoever merges', async () => {
  const model = await modelOfDdl('CREATE TABLE t (email int, city int);\nGO\nCREATE INDEX ix ON t (email, city);');
  const [entity] = model.collections!;
  const [email, city] = entity!.properties!;
  // The column leaves the index before it is deleted, so the deletion finds no part of this index
  // to change. The other side still has the longer key (email, city), and that must not come back.
  const Indxs = [{ ...listRows(entity!['Indxs'])[0], indxKey: [{ keyId: email!.id, type: 'ascending' }] }];
  const shorter = { ...model, collections: [{ ...entity!, Indxs }] };
  const without = withoutItems({ target: exampleTarget, model: shorter }, [[entity!.id, city!.id]]);
  const described = { ...model, collections: [{ ...entity!, description: 'People' }] };
  const [base, one, other] = [model, without, described].map((each) => ({ model: each, layout: emptyLayout }));

  for (const [left, right] of [
    [one!, other!],
    [other!, one!],
  ] as const) {
    const { comparison, decisions } = atOnce(compareWithBase({ target: exampleTarget, left, right }, base!));
    expect(atOnce(mergeModels(comparison, decisions)).model.collections?.[0]?.['Indxs']).toEqual(Indxs);
  }
});

test('an index has the key that one person gives it when another one deletes a column that it only includes', async () => {
  const columns = 'status int, kind int, placed int, note int';
  const model = await modelOfDdl(
    `CREATE TABLE t (${columns});\nGO\nCREATE INDEX i ON t (status, placed) INCLUDE (note);`,
  );
  const [entity] = model.collections!;
  const [status, kind, , note] = entity!.properties!.map(({ id }) => id);
  // This `keyId` is no id of a column. All three versions have it, and a merge that looks for lost
  // columns has to leave it alone.
  const encryption = { keyId: 'a4f1' };
  const base = { ...model, collections: [{ ...entity!, ofPlugin: encryption }] };
  // The key (status, placed) becomes (kind, placed), while the included `note` stays on this side.
  const changed = replaceIdsByMap({ [status!]: kind! }, listRows(entity!['Indxs'])[0]?.['indxKey']);
  const Indxs = [{ ...listRows(entity!['Indxs'])[0], indxKey: changed }];
  const one = { ...model, collections: [{ ...base.collections[0]!, Indxs }] };
  const other = withoutItems({ target: exampleTarget, model: base }, [[entity!.id, note!]]);
  for (const [left, right] of [
    [one, other],
    [other, one],
  ] as const) {
    const { isAsked, merged } = mergeAsProposed(exampleTarget, { base, left, right });
    expect(isAsked).toBe(false);
    expect(merged.collections![0]).toMatchObject({ ofPlugin: encryption, Indxs: [{ indxKey: changed }] });
    // `toMatchObject` lets other properties pass, so a leftover of `note` in the index has to be
    // looked for separately.
    expect(JSON.stringify(listRows(merged.collections![0]!['Indxs']))).not.toContain(note);
  }
});

// Here too, `keyId` names something other than a field. The new one has to come through as a plain
// change, next to the other person's description.
test('a collection has the encryption key that one person has read from its server, whoever merges', () => {
  const of = (keyId: string, others: object = {}): Model =>
    modelOf([entity('people', [], { encryptMetadata: true, encryptMetadataOptions: { id: 'e', keyId }, ...others })]);
  const [base, read, described] = [of('old'), of('new'), of('old', { description: 'All of them' })];
  for (const [left, right] of [
    [read, described],
    [described, read],
  ] as const) {
    const { isAsked, merged } = mergeAsProposed(mongoDbTarget, { base, left, right });
    expect([isAsked, merged.collections]).toEqual([false, of('new', { description: 'All of them' }).collections]);
  }
});

test('two different sort keys of one table are asked about', () => {
  // An empty `key` matches no field, so that table has a partition key and no sort key.
  const table = (key: string): Model => {
    const fields = ['id', 'placed', 'paid'].map((id) => ({
      ...field(id, 'string'),
      ...(id === 'id' && { partitionKey: true }),
      ...(id === key && { sortKey: true }),
    }));
    return { ...modelOf([entity('orders', fields)]), appTarget: 'DynamoDB' };
  };
  // The right side marks the same column as the left one, another column, or none. Only `paid`
  // against `placed` is a conflict, and the left side's `placed` is what is proposed in each case.
  for (const key of ['placed', 'paid', '']) {
    const versions = { base: table(''), left: table('placed'), right: table(key) };
    const { isAsked, merged, comparison, decisions } = mergeAsProposed(dynamoDbTarget, versions);
    const listSortKeys = ({ collections }: Model) =>
      collections![0]!.properties!.flatMap(({ id, sortKey }) => (sortKey ? id : []));
    expect([isAsked, listSortKeys(merged)]).toEqual([key === 'paid', ['placed']]);
    if (key !== 'paid') continue;
    // It is one question, whichever of both columns is answered last.
    let decided = decisions;
    // The answers build on each other, and the third takes back the second. After each one exactly
    // one column may be the sort key, so an answer for one column has to clear the mark of the
    // other.
    for (const [id, side, expected] of [
      ['paid', 'right', 'paid'],
      ['placed', 'left', 'placed'],
      ['paid', 'right', 'paid'],
    ] as const) {
      const row = comparison.differences.find(({ item }) => item.id === id)!;
      decided = decideSingleMarks(comparison, changePropertyDifference(decided, row, 'sortKey', side), [row]);
      expect([...decided.values()].flatMap(({ met = [] }) => met)).toEqual([]);
      expect(listSortKeys(atOnce(mergeModels(comparison, decided)).model)).toEqual([expected]);
    }
  }
});

/**
 * Merges with the decisions that the comparison itself proposes. `isAsked` tells whether any
 * difference is a conflict; the merge is made even then, so that a test can see what is proposed
 * meanwhile.
 */
const mergeAsProposed = (target: TargetConfigs, versions: Readonly<Record<'base' | 'left' | 'right', Model>>) => {
  const [base, left, right] = [versions.base, versions.left, versions.right].map((model) => ({
    model,
    layout: emptyLayout,
  })) as [Document, Document, Document];
  const { comparison, decisions } = atOnce(compareWithBase({ target, left, right }, base));
  const isAsked = comparison.differences.some(({ isConflict }) => isConflict);
  return { comparison, decisions, isAsked, merged: atOnce(mergeModels(comparison, decisions)).model };
};

// With `new`, the base has no keys and one side adds them on (city, zip). With `longer`, the base
// has these already and one side appends `id`. The other side deletes `zip` from the base in both
// cases.
test.each(['new', 'longer'])(
  'a %s key or index keeps its place when somebody else deletes one of its columns, with that marked',
  async (kind) => {
    const read = await modelOfDdl('CREATE TABLE t (id int, city int, zip int);');
    const [entity] = read.collections!;
    const [id, city, zip] = entity!.properties!.map(({ id }) => id);
    const withKeys = (...columns: readonly unknown[]): Model => {
      // `ix_zip` starts at the second column. With `new` it has nothing but `zip`, so the deletion
      // takes its only column; with `longer` it still has `id`.
      const parts = columns.map((keyId) => ({ keyId }));
      const keys = {
        Indxs: [
          { id: 'both', indxName: 'ix_both', indxKey: parts },
          { id: 'zip', indxName: 'ix_zip', indxKey: parts.slice(1) },
        ],
        uniqueKey: [{ id: 'unique', constraintName: 'uq', compositeUniqueKey: parts }],
        primaryKey: [{ id: 'primary', constraintName: 'pk', compositePrimaryKey: parts }],
      };
      return { ...read, collections: [{ ...entity!, ...keys }] };
    };
    const model = kind === 'new' ? read : withKeys(city, zip);
    const changed = kind === 'new' ? withKeys(city, zip) : withKeys(city, zip, id);
    const deleteZip = (from: Model): Model =>
      withoutItems({ target: exampleTarget, model: from }, [[entity!.id, zip!]]);
    const [base, one, other] = [model, changed, deleteZip(model)].map((each) => ({ model: each, layout: emptyLayout }));

    for (const sides of [
      { left: one!, right: other! },
      { left: other!, right: one! },
    ]) {
      const { comparison, decisions } = atOnce(compareWithBase({ target: exampleTarget, ...sides }, base!));
      const row = comparison.differences.find(({ item }) => item.id === zip)!;
      const decided = new Map([...decisions, [row.key, { resolution: false }]]);
      // The deletion is decided first, and `followDeletions` then works out what it means for the
      // rest before the merge.
      const merged = atOnce(mergeModels(comparison, atOnce(followDeletions(comparison, decided, [row])))).model;
      // The yardstick is the changed model with `zip` deleted from it directly. Comparing whole
      // lists covers the order of the parts and the marks on them.
      const [expected, found] = [deleteZip(changed), merged].map(({ collections = [] }) =>
        pick(collections[0]!, ['Indxs', 'uniqueKey', 'primaryKey']),
      );
      expect(found).toEqual(expected);
    }
  },
);

test('an index that lacks a field of another file for now has what one person adds to it, also once the field is back', () => {
  const zip = { keyId: 'zip' };
  // A part whose field is missing keeps its original under `resting`, from which it can be
  // restored when the field is back.
  const resting = { name: 'zip', isLost: true, resting: zip };
  const of = (fields: readonly string[], key: readonly object[]): Model => {
    const person = field('person', 'document', {
      properties: fields.map((name) => field(name, 'string')),
      quorvelanMeta: { missingFields: fields.includes('zip') ? {} : { zip: 'zip' } },
    });
    const use = field('buyer', 'reference', {
      refType: 'external',
      ref: 'person',
      refIdPath: ['model', 'files', 'person'],
    });
    const own = ['number', 'note'].map((name) => field(name, 'string'));
    return modelOf([entity('orders', [...own, use], { indexes: [{ id: 'i', name: 'i', key }] })], {
      externalDefinitions: { id: 'files', type: 'definitions', properties: [person] },
    });
  };
  const [number, note] = [{ keyId: 'number' }, { keyId: 'note' }];
  const present = of(['name', 'zip'], [number, zip]);
  const missing = of(['name'], [number, resting]);
  // In the first case the field comes back while somebody adds `note` to the index; in the second
  // it goes missing meanwhile. The part for `zip` must follow the version that was read, and
  // `note` must stay behind it.
  for (const [base, read, edited, expected] of [
    [missing, present, of(['name'], [number, resting, note]), [number, zip, note]],
    [present, missing, of(['name', 'zip'], [number, zip, note]), [number, resting, note]],
  ] as const) {
    for (const sides of [
      { left: read, right: edited },
      { left: edited, right: read },
    ]) {
      const { comparison, decisions } = mergeAsProposed(mongoDbTarget, { base, ...sides });
      const conflicts = comparison.differences.filter(({ isConflict }) => isConflict);
      // The index belongs to the collection, so its key has to be merged without a question.
      // Conflicts elsewhere are settled for the version that was read.
      expect(conflicts.map(({ category }) => category)).not.toContain('collection');
      const decided = decideFor(decisions, conflicts, sides.left === read ? 'left' : 'right');
      const [orders] = atOnce(mergeModels(comparison, decided)).model.collections!;
      expect(orders).toMatchObject({ indexes: [{ key: expected }] });
    }
  }
});

test.each(['a int NOT NULL, b int NOT NULL', 'a int, b int NOT NULL', 'a int NOT NULL PRIMARY KEY, b int'])(
  'the columns of %s are as before without the key that the other side has added',
  async (own) => {
    const read = async (columns: string) => ({
      model: await modelOfDdl(`CREATE TABLE t (${columns});`),
      layout: emptyLayout,
    });
    const [left, right] = [await read(own), await read('a int, b int, CONSTRAINT pk PRIMARY KEY (a, b)')];
    const request = { target: exampleTarget, left, right, options: { matching: 'businessName' } } as const;
    const comparison = atOnce(compareVersions(request));
    // Only the table is decided for the left side, not its columns. The right side's key makes
    // both columns required, so `a int` would come out as NOT NULL if the columns didn't follow
    // the table.
    const table = comparison.differences.filter(({ category }) => category === 'collection');
    const { model } = atOnce(mergeModels(comparison, decideFor(new Map(), table, 'left')));

    expect(await writeDdl(model)).toBe(await writeDdl(left.model));
  },
);

test('a column may be empty again without the key that one side has made it a part of, whoever merges', async () => {
  const model = await modelOfDdl('CREATE TABLE t (id int);');
  const change = (edit: (field: Field) => Field): Document => ({
    model: mapFields(model, edit),
    layout: emptyLayout,
  });
  const marked = change((field) => setPrimaryMark(field, true));
  const described = change((field) => ({ ...field, description: 'Counted' }));
  for (const sides of [
    { left: marked, right: described },
    { left: described, right: marked },
  ]) {
    const { comparison, decisions } = atOnce(
      compareWithBase({ target: exampleTarget, ...sides }, { model, layout: emptyLayout }),
    );
    const [field] = atOnce(mergeModels(comparison, decisions)).model.collections![0]!.properties!;
    expect(field).toMatchObject({ primaryKey: true, required: true, description: 'Counted' });
    // The column was declared without NOT NULL, so it is required just because of the key. Taking
    // the mark off the merged field has to undo that as well.
    expect(setPrimaryMark(field!, false).required).toBe(false);
  }
});

const address = field('address', 'document', { properties: [field('city', 'string'), field('street', 'string')] });
/**
 * Both uses share the ids of the definition's fields, so `street` alone doesn't tell them apart.
 * The path names the use that is meant; without one it is the first use, here `shipTo`.
 */
const ofBillTo = { keyId: 'street', path: ['orders', 'billTo', 'address', 'street'] };

// Each edit changes what a bare `street` would find. Once `shipTo` is written out with fields of
// its own, the id occurs first in `billTo`, yet the index must still name `shipTo.street`.
test.each([
  ['the first use of a definition is written out', 'shipTo', { keyId: 'street' }, 'shipTo.street'],
  ['another use is written out', 'billTo', { keyId: 'street' }, 'shipTo.street'],
  ['the use of another key is written out', 'shipTo', ofBillTo, 'billTo.street'],
  ['another use comes first', 'up', { keyId: 'street' }, 'shipTo.street'],
  ['that use is deleted', 'gone', { keyId: 'street' }, undefined],
])('a new index names the same field in a merge where %s', (_, edit, key, expected) => {
  const uses = [referTo('address', 'shipTo'), referTo('address', 'billTo')];
  const definitions = { id: 'definitions', type: 'definitions', properties: [address] } as const;
  const of = (properties: readonly Field[], indexes: readonly GroupRow[] = []): Model =>
    modelOf([entity('orders', [field('number', 'string'), ...properties], { indexes })], { definitions });
  const own = ['city', 'street'].map((name) => ({ ...field(`own ${name}`, 'string'), name }));
  // There is no entry for `shipTo` and `billTo`, so `edited` is undefined for them and that use is
  // written out below instead.
  const edited = { up: uses.toReversed(), gone: uses.slice(1) }[edit];
  const versions = {
    base: of(uses),
    one: of(edited ?? uses.map((use) => (use.id === edit ? field(edit, 'document', { properties: own }) : use))),
    other: of(uses, [{ id: 'i', name: 'i', key: [{ keyId: 'number' }, key] }]),
  };
  const [base, one, other] = Object.values(versions).map((model) => ({ model, layout: emptyLayout }));

  for (const sides of [
    { left: one!, right: other! },
    { left: other!, right: one! },
  ]) {
    const { comparison, decisions } = atOnce(compareWithBase({ target: mongoDbTarget, ...sides }, base!));
    const { model } = atOnce(mergeModels(comparison, decisions));
    const [orders] = model.collections!;
    const [, part] = listRows(listRows(getProperty(orders, 'indexes'))[0]?.['key']);
    expect(part && findKeyInDocument(model, orders!, part)?.names.join('.')).toBe(expected);
    // When its use is deleted, the part stays in the key and is marked as lost. It must not move
    // on to `billTo`, although that has a field with the same id.
    expect(part).toMatchObject(expected ? {} : { isLost: true });
  }
});
