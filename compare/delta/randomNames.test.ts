import { expect, test } from 'vitest';
import { isEqual } from '../../common/records.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { createPicker, listSeeds } from '../../testing/edits/chance.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { type Dialect, type StandInDatabase, startDatabase, type StoredColumn } from '../../testing/standInDatabase.ts';
import { activate, writeAlter } from '../../testing/writeAlter.ts';

const seeds = listSeeds(5);

const dialects: readonly Dialect[] = ['mssql', 'redshift', 'snowflake'];

test.each(dialects)(
  'a %s database runs the alter script and has the new model, whoever takes whose name',
  async (format) => {
    const database = await startDatabase(format);
    // In Redshift, the last two have once kept views from making room.
    for (const seed of [...seeds, 224, 287]) {
      const old = createModel(createPicker(seed));
      const present = changeModel(old, createPicker(seed + 1000), format);
      const stuck = findStuck(old, present);
      const views = present.views?.filter(({ id }) => !stuck.has(id)) ?? [];
      // Those stay as they are, in a schema that may have got another name.
      const left = [old, { ...old, buckets: present.buckets }, present].flatMap((model) => nameViews(model, stuck));
      // Redshift has no such key for a column that was added later. A table that had another one keeps that.
      const gone = old.collections?.filter(({ id }) => !indexById(present.collections).has(id)) ?? [];
      if (format === 'redshift') left.push('pk_new', ...gone.map(({ id }) => `pk_${id}`));
      const describe = async () => (await database.describe()).filter(({ name }) => !left.includes(name));

      await database.run(await writeDdl({ ...present, views }, { format }));
      const wanted = await describe();
      for (const applyDropStatements of [false, true]) {
        await database.clear();
        await database.run(await writeDdl(old, { format }));
        const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
        const before = await fillFor(script, database);
        await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
        const after = await database.readValues();
        if (applyDropStatements)
          expect(pickKept(after, present, old), `Seed ${seed}\n${script}`).toEqual(pickKept(before, old, present));
        else expect(withPlaces(after, format), `Seed ${seed}\n${script}`).toMatchObject(withPlaces(before, format));
        if (applyDropStatements) expect(await describe(), `Seed ${seed}\n${script}`).toEqual(wanted);
        const state = await database.describe();
        await database.run(script, { goesOn: true });
        expect(await database.readValues(), `Run again, seed ${seed}\n${script}`).toEqual(after);
        expect(await database.describe(), `Run again, seed ${seed}\n${script}`).toEqual(state);
        // A person first has to change the query of such a view, or to make a table in Redshift that has moved.
        if (applyDropStatements || stuck.size > 0 || script.includes('No statement gives')) continue;
        await expect(database.run(activate(script)), `Its comments, seed ${seed}\n${script}`).resolves.toBeUndefined();
        expect(await describe(), `Its comments, seed ${seed}\n${script}`).toEqual(wanted);
      }
      await database.clear();
    }
  },
  600_000,
);

test.each(['mssql', 'snowflake'] as const)(
  'a %s database runs the script without deletions, gets other values, and then runs the one with them, and both again',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(createPicker(seed));
      const present = changeModel(old, createPicker(seed + 1000), format);
      if (findStuck(old, present).size > 0) continue;
      await database.run(await writeDdl(present, { format }));
      const wanted = await database.describe();
      await database.clear();
      await database.run(await writeDdl(old, { format }));
      const kept = pickKept(await database.readValues(), old, present, 'place');
      const [first, second] = await Promise.all(
        [false, true].map((applyDropStatements) =>
          writeAlter(old, present, { format, matching: 'id', applyDropStatements }),
        ),
      );
      // There may be nothing to delete.
      if (first === second) {
        await database.clear();
        continue;
      }
      await database.run(first!);
      await database.fill();
      const filled = await database.readValues();
      const title = `Seed ${seed}\n${first}\n=====\n${second}`;
      // The first script says when the second one would begin again.
      const rest = first!.includes('run only these lines') ? activate(first!) : second!;
      await expect(database.run(rest), title).resolves.toBeUndefined();
      expect(await database.describe(), title).toEqual(wanted);
      const values = await database.readValues();
      expect(pickKept(values, present, old, 'place'), title).toEqual(kept);
      expect({ ...withPlaces(filled, format), ...withPlaces(values, format) }, title).toMatchObject(
        withPlaces(filled, format),
      );
      for (const script of [first!, second!]) await database.run(script, { goesOn: true });
      expect(await database.readValues(), title).toEqual(values);
      await database.clear();
    }
  },
  600_000,
);

test.each(['mssql', 'snowflake'] as const)(
  'a %s database gets what has changed in the model since its last update, whose script begins before that',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of listSeeds(20)) {
      const old = createModel(createPicker(seed));
      const pick = createPicker(seed + 5000);
      const keepsNames = pick([true, true, false]);
      const present = changeModel(old, createPicker(seed + 1000), format, { keepsNames });
      const later = growOn(present, pick, format);
      if (findStuck(old, present).size + findStuck(old, later).size > 0) continue;
      await database.run(await writeDdl(later, { format }));
      const wanted = await database.describe();
      await database.clear();
      await database.run(await writeDdl(old, { format }));
      await database.run(await writeAlter(old, present, { format, matching: 'id', applyDropStatements: false }));
      const before = await database.describe();
      const script = await writeAlter(old, later, { format, matching: 'id' });
      const title = `Seed ${seed}\n${script}`;
      const problem = await database.run(script).then(
        () => '',
        (error: unknown) => String(error).split('\nof\n')[0]!,
      );
      const state = await database.describe();
      if (problem === '') expect(state, title).toEqual(wanted);
      else {
        // Some names tell nothing, and a table that is there from the last update isn't made again.
        expect(problem, title).toMatch(/'Nothing (?:more has been changed|has been deleted)|already exists/);
        expect(
          state.map(({ name }) => name),
          title,
        ).toEqual(expect.arrayContaining(before.map(({ name }) => name)));
      }
      await database.clear();
    }
  },
  600_000,
);

test.each(dialects)(
  'a %s database has all or nothing of what the comments of a script offer, whoever lets an error pass',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(createPicker(seed));
      const present = changeModel(old, createPicker(seed + 1000), format);
      if (findStuck(old, present).size > 0) continue;
      const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements: false });
      const changes = [...activate(script).matchAll(/^(?:ALTER TABLE|DROP|EXEC sp_rename) .*$/gm)];
      if (changes.length < 2) continue;
      await database.run(await writeDdl(old, { format }));
      const kept = Object.values(pickKept(await fillFor(script, database), old, present));
      await database.run(script);
      const state = [await database.describe(), await database.readValues()];
      const { index, 0: change } = createPicker(seed + 4000)(changes);
      const lines = activate(script);
      const broken = `${lines.slice(0, index)}DROP TABLE missing;${lines.slice(index + change.length)}`;
      await database.run(broken, { goesOn: true });
      const title = `Seed ${seed}\n${broken}`;
      const values = await database.readValues();
      // Snowflake takes nothing back, and Redshift changes the length of a text outside of all transactions.
      if (format === 'mssql' || (format === 'redshift' && !lines.includes(' TYPE ')))
        expect([await database.describe(), values], title).toEqual(state);
      expect(
        values.map((column) => column.values),
        title,
      ).toEqual(expect.arrayContaining(kept));
      await database.clear();
    }
  },
  600_000,
);

test.each(dialects)(
  'a %s database loses nothing that both models have when a script breaks off and runs again',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(createPicker(seed));
      const present = changeModel(old, createPicker(seed + 1000), format);
      const script = await writeAlter(old, present, { format, matching: 'id' });
      await database.run(await writeDdl(old, { format }));
      const kept = Object.values(pickKept(await fillFor(script, database), old, present));
      await database.run(script);
      const wanted = await database.describe();
      await database.clear();
      await database.run(await writeDdl(old, { format }));
      await fillFor(script, database);
      const end = createPicker(seed + 4000)([...script.matchAll(/;$|^GO$/gm)].map((_, place) => place));
      await database.run(script, { goesOn: true, end });
      const title = `Seed ${seed}, ended behind ${end}\n${script}`;
      const isDone = await database.run(script).then(
        () => true,
        () => false,
      );
      if (isDone) expect(await database.describe(), title).toEqual(wanted);
      await database.run(script, { goesOn: true });
      const values = (await database.readValues()).map((column) => column.values);
      expect(values, title).toEqual(expect.arrayContaining(kept));
      await database.clear();
    }
  },
  600_000,
);

test.each(dialects)(
  'a %s database runs the alter script when others take the names and schemas of what is deactivated',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(createPicker(seed));
      const present = deactivateSome(changeModel(old, createPicker(seed + 1000), format), createPicker(seed + 2000));
      for (const applyDropStatements of [false, true]) {
        await database.run(await writeDdl(old, { format }));
        const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
        const before = await fillFor(script, database);
        await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
        if (!applyDropStatements)
          expect(withPlaces(await database.readValues(), format), `Seed ${seed}\n${script}`).toMatchObject(
            withPlaces(before, format),
          );
        await database.clear();
      }
    }
  },
  600_000,
);

test.each(dialects)(
  'a %s database loses nothing when one object takes the name of another, and a script breaks off or runs twice',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of listSeeds(12)) {
      const pick = createPicker(seed);
      const old = { ...createModel(pick), views: [], relationships: [] };
      const present = handOn(old, pick);
      const applyDropStatements = pick([true, true, false]);
      const script = await writeAlter(old, present, { format, matching: 'id', applyDropStatements });
      for (const isWhole of [true, false]) {
        await database.run(await writeDdl(old, { format }));
        await database.fill();
        const kept = Object.values(pickKept(await database.readValues(), old, present));
        const end = pick([0, ...[...script.matchAll(/;$|^GO$/gm)].map((_, place) => place)]);
        await database.run(script, isWhole ? {} : { goesOn: true, end });
        const state = await database.readValues();
        await database.run(script, { goesOn: true });
        const values = await database.readValues();
        const title = `Seed ${seed}, ended behind ${isWhole ? 'all' : end}\n${script}`;
        expect(
          values.map((column) => column.values),
          title,
        ).toEqual(expect.arrayContaining(kept));
        if (isWhole) expect(values, title).toEqual(state);
        await database.clear();
      }
    }
  },
  600_000,
);

test.each(dialects)(
  'a %s database has what is activated again, whether it was there or not',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of listSeeds(12)) {
      const wanted = createModel(createPicker(seed));
      const reduced = deactivateSome(wanted, createPicker(seed + 2000));
      await database.run(await writeDdl(wanted, { format }));
      const state = await database.describe();
      await database.fill();
      const before = await database.readValues();
      const script = await writeAlter(reduced, wanted, { format, matching: 'id' });
      await database.run(await writeAlter(wanted, reduced, { format, matching: 'id' }));
      await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
      expect(await database.readValues(), `Seed ${seed}\n${script}`).toEqual(before);
      expect(await database.describe(), `Seed ${seed}\n${script}`).toEqual(state);

      await database.clear();
      await database.run(await writeDdl(reduced, { format }));
      await expect(database.run(script), `Without them, seed ${seed}\n${script}`).resolves.toBeUndefined();
      expect(await database.describe(), `Without them, seed ${seed}\n${script}`).toEqual(state);
      await database.clear();
    }
  },
  600_000,
);

test('a mssql database keeps all values when keys and checks take the names of others, too', async () => {
  const database = await startDatabase('mssql');
  for (const seed of seeds) {
    const old = nameKeys(createModel(createPicker(seed)), createPicker(seed));
    const changed = changeModel(old, createPicker(seed + 1000), 'mssql');
    const present = nameKeys(changed, createPicker(seed + 3000));
    for (const applyDropStatements of [false, true]) {
      await database.run(await writeDdl(old));
      const script = await writeAlter(old, present, { matching: 'id', applyDropStatements });
      const before = await fillFor(script, database);
      await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
      const after = await database.readValues();
      if (!applyDropStatements)
        expect(withPlaces(after, 'mssql'), `Seed ${seed}\n${script}`).toMatchObject(withPlaces(before, 'mssql'));
      await database.clear();
    }
  }
}, 600_000);

test.each(dialects)(
  'a %s database keeps the values, keys and foreign keys that both scripts have, however either spells their names',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(createPicker(seed));
      const revised = changeModel(old, createPicker(seed + 1000), format, { keepsNames: true });
      const present = respell(revised, createPicker(seed + 2000));
      for (const applyDropStatements of [false, true]) {
        await database.run(await writeDdl(old, { format }));
        const script = await writeAlter(old, present, { format, matching: 'technicalName', applyDropStatements });
        const before = await fillFor(script, database);
        const constraints = await database.describe();
        await expect(database.run(script), `Seed ${seed}\n${script}`).resolves.toBeUndefined();
        const wanted = new Set(listColumns(present));
        const kept = before.filter(({ name }) => wanted.has(name));
        const values = await database.readValues();
        const [all, stayed] = [values, kept].map((columns) =>
          format === 'redshift' ? columns.map((column) => ({ ...column, place: '' })) : columns,
        );
        expect(all, `Seed ${seed}\n${script}`).toEqual(expect.arrayContaining([...stayed!]));
        const same = (await database.describe()).filter((each) => constraints.some((other) => isEqual(each, other)));
        const dropped = same.filter(({ name }) =>
          new RegExp(`^ALTER.* DROP CONSTRAINT \\W?${name}\\b`, 'im').test(script),
        );
        // In Redshift, keys make room for a new column or a new table.
        if (format !== 'redshift') expect(dropped, `Seed ${seed}\n${script}`).toEqual([]);
        await database.clear();
      }
    }
  },
  600_000,
);

/** In small letters, with their tables and schemas. */
const listColumns = ({ buckets, collections = [] }: Model): readonly string[] =>
  collections.flatMap(({ bucketId = '', collectionName, properties = [] }) =>
    properties.map(({ name }) => `${indexById(buckets).get(bucketId)?.name}.${collectionName}.${name}`.toLowerCase()),
  );

/** Whatever needs values that no row has stops at the beginning. There is nothing to see with rows. */
const fillFor = async (script: string, database: StandInDatabase): Promise<readonly StoredColumn[]> => {
  if (!script.includes('-- Rows need a value')) await database.fill();
  return database.readValues();
};

const withPlaces = (columns: readonly StoredColumn[], format: Dialect) =>
  // There, a new table may have taken the rows of an old one.
  format === 'redshift'
    ? Object.fromEntries(columns.map(({ values }) => [values, true]))
    : Object.fromEntries(columns.map(({ place, values }) => [place, values]));

/** What the columns of one model hold that the other one has as well, by their ids. */
const pickKept = (
  columns: readonly StoredColumn[],
  model: Model,
  other: Model,
  keyword: 'values' | 'place' = 'values',
) => {
  const stored = new Map(columns.map((column) => [column.name, column[keyword]]));
  return Object.fromEntries(
    (model.collections ?? []).flatMap(({ id, bucketId = '', collectionName, properties = [] }) => {
      const known = indexById(indexById(other.collections).get(id)?.properties);
      const table = `${indexById(model.buckets).get(bucketId)?.name}.${collectionName}`;
      return properties.flatMap((field) =>
        known.has(field.id) ? [[field.id, stored.get(`${table}.${field.name}`)]] : [],
      );
    }),
  );
};

type Pick = ReturnType<typeof createPicker>;

/** The same few names for everything, so that they are always somebody else's. */
const names = [...'abcdefgh'];

const createModel = (pick: Pick): Model => {
  const buckets = ['s1', 's2', 's3'].map((id): Container => ({ id, name: '' }));
  const collections = ['t1', 't2', 't3', 't4'].map((id) => createEntity(id, pick(buckets).id, pick));
  const model = { id: 'model', appTarget: exampleTarget.target.link, modelName: '', buckets, collections };
  return writeQuery(rename(withDependents(model, pick), pick));
};

const createEntity = (id: string, bucketId: string, pick: Pick, lengths = [5, 9]): Entity => ({
  id,
  bucketId,
  collectionName: '',
  properties: [
    { ...createField(`${id}k`, () => 9), required: true },
    ...['x', 'y'].map((end) => createField(id + end, () => pick(lengths))),
  ],
  primaryKey: [{ id: `${id}p`, constraintName: `pk_${id}`, compositePrimaryKey: [{ keyId: `${id}k` }] }],
});

const createField = (id: string, getLength: () => number): Field => ({
  id,
  name: '',
  type: 'string',
  childType: 'varchar',
  length: getLength(),
});

/** Views and foreign keys. The third view reads one of the others. */
const withDependents = (model: Model, pick: Pick, keeps = () => false): Model => {
  const { collections = [], buckets = [] } = model;
  const views: View[] = [];
  for (const id of ['v1', 'v2', 'v3']) {
    const known = indexById(model.views).get(id);
    const isSound = indexById(buckets).has(String(known?.bucketId)) && findShown({ ...model, views }, known);
    views.push(known && isSound && keeps() ? known : createView(id, id === 'v3' ? views : collections, buckets, pick));
  }
  // Rows can't refer to a table that has none yet.
  const filled = collections.filter(({ id }) => id !== 'new');
  const relationships = (filled.length > 0 ? ['r1', 'r2'] : []).map((id): RelationshipRecord => {
    const parent = pick(filled);
    const child = pick(collections);
    return {
      id,
      name: `fk_${id}`,
      relationshipType: 'Foreign Key',
      parentCollection: parent.id,
      childCollection: child.id,
      parentField: [[parent.id, `${parent.id}k`]],
      childField: [[child.id, `${child.id}k`]],
    };
  });
  // Two lines between the same keys are one key, and the second one isn't made.
  const [first, second] = relationships.map(({ parentField, childField }) => ({ parentField, childField }));
  return { ...model, views, relationships: isEqual(first, second) ? relationships.slice(0, 1) : relationships };
};

const createView = (
  id: string,
  sources: readonly (Entity | View)[],
  buckets: readonly Container[],
  pick: Pick,
): View => {
  const source = pick(sources);
  const { id: ref } = pick<Field>(source.properties);
  const refIdPath = [source.id, ref];
  return {
    id,
    name: '',
    type: 'object',
    bucketId: pick(buckets).id,
    viewOn: source.id,
    viewAttrbute: pick(['', 'SCHEMABINDING']),
    properties: [{ id: id + ref, name: '', type: 'reference', refType: 'collectionReference', refIdPath, ref }],
  };
};

const findShown = ({ collections = [], views = [] }: Model, view: View | undefined) => {
  const [sourceId = '', fieldId = ''] = view?.properties?.[0]?.refIdPath ?? [];
  const source = indexById<Entity | View>([...collections, ...views]).get(sourceId);
  const field = indexById<Field>(source?.properties).get(fieldId);
  return source && field && { source, field };
};

/** The second view has the query that a person would write by the names that there are. */
const writeQuery = (model: Model): Model => {
  const views = (model.views ?? []).map((view) => {
    const shown = view.id === 'v2' && findShown(model, view);
    if (!shown) return view;
    const schema = indexById(model.buckets).get(String(shown.source.bucketId))?.name;
    const from = `${schema}.${String(shown.source.collectionName)}`;
    return { ...view, selectStatement: `SELECT ${shown.field.name} AS ${view.properties?.[0]?.name} FROM ${from}` };
  });
  return { ...model, views };
};

/** For each of these, Redshift needs a new column or a new table. */
const fillings: readonly Partial<Field>[] = [{}, {}, {}, { default: 'z' }, { required: true }];

/** Some go, some come, some move, and then the names are handed round. */
const changeModel = (old: Model, pick: Pick, format: Dialect, { keepsNames = false } = {}): Model => {
  const stays = (): boolean => pick([true, true, true, false]);
  const buckets = [...(old.buckets ?? []).filter(stays), { id: 'new schema', name: '' }];
  const isHomeless = ({ bucketId = '' }: Entity): boolean => !indexById(buckets).has(bucketId);
  // Only its id tells where a table has gone.
  const canMove = !keepsNames;
  // Snowflake makes no text shorter.
  const lengths = format === 'snowflake' ? [9] : [5, 9];
  // Foreign keys join all of them, so they change together.
  const keyLength = keepsNames ? 9 : pick([9, 9, 12]);
  const collections = [
    ...(old.collections ?? [])
      .filter((entity) => stays() && (canMove || !isHomeless(entity)))
      .map((entity) => ({
        ...entity,
        ...((isHomeless(entity) || (canMove && !stays())) && { bucketId: pick(buckets).id }),
        properties: [
          ...(entity.properties ?? []).flatMap((field) =>
            field.required ? field : stays() ? { ...field, length: pick(lengths), ...pick(fillings) } : [],
          ),
          ...(stays() ? [] : [createField(`${entity.id}new`, () => lengths[0]!)]),
        ],
      })),
    createEntity('new', pick(buckets).id, pick, lengths),
  ].map((entity) => ({
    ...entity,
    properties: entity.properties!.map((field) =>
      field.id === `${entity.id}k` ? { ...field, length: keyLength } : field,
    ),
  }));
  const renamed = rename(
    withDependents({ ...old, buckets, collections }, pick, stays),
    pick,
    () => keepsNames || pick([true, false]),
  );
  // By the name of another table, the new one would be that one, and have its rows.
  const present = keepsNames
    ? {
        ...renamed,
        collections: mapList(renamed.collections!, (each) =>
          each.id === 'new' ? { ...each, collectionName: 'i' } : each,
        ),
      }
    : renamed;
  return pick([true, false]) ? writeQuery(present) : present;
};

/** What people do in the days after an update: they add something, and change what they have just added. */
const growOn = (model: Model, pick: Pick, format: Dialect): Model => {
  const { collections = [], buckets = [] } = model;
  const changed = pick(collections);
  const add = (entity: Entity): Entity => ({
    ...entity,
    properties: [...entity.properties!, { ...createField('later', () => 9), name: 'later', ...pick(fillings) }],
  });
  const revise = (entity: Entity): Entity => {
    const field = pick(entity.properties!.filter(({ required }) => !required));
    const change = pick<Partial<Field>>([{ length: 12 }, { default: 'y' }, { required: true }]);
    return {
      ...entity,
      properties: entity.properties!.map((each) => (each === field ? { ...each, ...change } : each)),
    };
  };
  const constrain = (entity: Entity): Entity => {
    const name = entity.properties!.at(-1)!.name;
    return {
      ...entity,
      chkConstr: [{ id: 'check', chkConstrName: 'later_check', constrExpression: `${name} <> 'none'` }],
    };
  };
  const ways = [add, revise, ...(format === 'mssql' ? [constrain] : [])];
  const hasFields = changed.properties!.some(({ required }) => !required);
  const change = pick(hasFields ? ways : [add]);
  const late = createEntity('late', pick(buckets).id, pick, [9]);
  const named = {
    ...late,
    collectionName: 'late',
    properties: late.properties!.map((field) => ({ ...field, name: field.id })),
  };
  return {
    ...model,
    collections: [
      ...collections.map((each) => (each === changed ? change(each) : each)),
      ...(pick([true, false]) ? [named] : []),
    ],
  };
};

/** One object goes, another one gets its name, and maybe a new one the name of that. Maybe something else changes, too. */
const handOn = (old: Model, pick: Pick): Model => {
  const { buckets = [], collections = [] } = old;
  const takeTurns = <Item extends { readonly id: string }>(
    items: readonly Item[],
    getName: (item: Item) => object,
    create: (item: Item) => Item,
  ): readonly Item[] => {
    const gone = pick(items);
    const heir = pick(items.filter((item) => item !== gone));
    const rest = items.flatMap((item) => (item === gone ? [] : item === heir ? { ...item, ...getName(gone) } : item));
    return pick([true, false]) ? [...rest, create(heir)] : rest;
  };
  const copy = <Item extends { readonly id: string }>(item: Item): Item =>
    JSON.parse(JSON.stringify(item).replaceAll(item.id, 'new')) as Item;
  const changeFields = (entity: Entity): Entity => {
    const [key, ...fields] = entity.properties ?? [];
    return { ...entity, properties: [key!, ...takeTurns(fields, ({ name }) => ({ name }), copy)] };
  };
  const other = pick(collections);
  const changeOther = (entity: Entity): Entity => {
    if (entity.id !== other.id || pick([true, false])) return entity;
    const properties = entity.properties!.slice(0, 2);
    return {
      ...entity,
      properties: pick([true, false])
        ? properties
        : [...entity.properties!, { ...createField('other', () => 9), name: 'other' }],
    };
  };
  switch (pick(['column', 'table', 'schema'])) {
    case 'column': {
      const table = pick(collections);
      return {
        ...old,
        collections: collections.map((each) => (each === table ? changeFields(each) : changeOther(each))),
      };
    }
    case 'table': {
      const changed = takeTurns(
        collections,
        ({ collectionName, bucketId = '' }) => ({ collectionName, bucketId }),
        copy,
      );
      return { ...old, collections: changed.map(changeOther) };
    }
    default: {
      const changed = takeTurns(buckets, ({ name = '' }) => ({ name }), copy);
      const tables = collections.filter(({ bucketId = '' }) => indexById(changed).has(bucketId)).map(changeOther);
      return { ...old, buckets: changed, collections: tables };
    }
  }
};

/** Any name may be in capital letters, each time that it is written. */
const respell = (model: Model, pick: Pick): Model => {
  const keywords = new Set(['name', 'collectionName', 'constraintName']);
  return JSON.parse(
    JSON.stringify(model, (keyword, value: unknown) =>
      keywords.has(keyword) && typeof value === 'string' && pick([true, false]) ? value.toUpperCase() : value,
    ),
  ) as Model;
};

/** Gives each table a check, and hands round the names of all keys and checks. */
const nameKeys = (model: Model, pick: Pick): Model => {
  const free = new Set('klmnopqrstuvw');
  const takeName = (): string => {
    const name = pick([...free]);
    free.delete(name);
    return name;
  };
  return {
    ...model,
    collections: (model.collections ?? []).map((entity) => ({
      ...entity,
      primaryKey: [{ ...(entity['primaryKey'] as [object])[0], constraintName: takeName() }],
      chkConstr: [
        {
          id: `${entity.id}c`,
          chkConstrName: takeName(),
          constrExpression: `${entity.properties?.[0]?.name} <> 'none'`,
        },
      ],
    })),
    relationships: (model.relationships ?? []).map((each) => ({ ...each, name: takeName() })),
  };
};

const deactivateSome = (model: Model, pick: Pick): Model => {
  const switchOff = <Item extends object>(item: Item): Item =>
    pick([true, true, true, false]) ? item : { ...item, isActivated: false };
  const switchFields = <Item extends Entity | View>(item: Item): Item => {
    // Without any column, a table is off, too.
    const isWithoutColumns = 'collectionName' in item && pick([true, false, false, false, false, false]);
    const switchField = (field: Field): Field =>
      isWithoutColumns ? { ...field, isActivated: false } : field.required ? field : switchOff(field);
    return { ...switchOff(item), properties: (item.properties ?? []).map(switchField) };
  };
  return {
    ...model,
    buckets: (model.buckets ?? []).map(switchOff),
    collections: (model.collections ?? []).map(switchFields),
    // What a person's query reads may be off.
    views: (model.views ?? []).map((view) =>
      view.selectStatement ? { ...view, isActivated: false } : switchOff(view),
    ),
  };
};

/** Views that nobody can make before a person has changed their query. */
const findStuck = (old: Model, present: Model): ReadonlySet<string> => {
  const [before, given, right] = [old, present, writeQuery(present)].map(
    ({ views }) => indexById(views).get('v2')?.selectStatement,
  );
  const isStuck = given !== undefined && given === before && given !== right;
  const readers = present.views?.filter(({ viewOn }) => viewOn === 'v2') ?? [];
  return new Set(isStuck ? ['v2', ...readers.map(({ id }) => id)] : []);
};

const nameViews = ({ buckets, views = [] }: Model, ids: ReadonlySet<string>): readonly string[] =>
  views.flatMap(({ id, name, bucketId }) =>
    ids.has(id) ? `${indexById(buckets).get(String(bucketId))?.name}.${name}` : [],
  );

const rename = (model: Model, pick: Pick, keeps = () => false): Model => {
  const handOut = <Item extends { readonly id: string }>(items: readonly Item[], getName: (item: Item) => unknown) => {
    const free = new Set(names);
    const kept = new Map(
      items.flatMap((item) => {
        const name = String(getName(item));
        return keeps() && free.delete(name) ? [[item.id, name] as const] : [];
      }),
    );
    const take = (name: string): string => {
      free.delete(name);
      return name;
    };
    return new Map(items.map(({ id }) => [id, kept.get(id) ?? take(pick([...free]))]));
  };
  const nameFields = <Item extends Entity | View>(item: Item): Item => {
    const fields: readonly Field[] = item.properties ?? [];
    const given = handOut(fields, ({ name }) => name);
    return { ...item, properties: fields.map((field) => ({ ...field, name: given.get(field.id) ?? '' })) };
  };
  const { buckets = [], collections = [], views = [] } = model;
  const schemas = handOut(buckets, ({ name }) => name);
  const objects = new Map(
    buckets.flatMap(({ id }) => {
      const inside = [...collections, ...views].filter(({ bucketId }) => bucketId === id);
      return [...handOut<Entity | View>(inside, (item) => item.collectionName ?? item.name)];
    }),
  );
  return {
    ...model,
    buckets: buckets.map((bucket) => ({ ...bucket, name: schemas.get(bucket.id) ?? '' })),
    collections: collections.map((entity) => nameFields({ ...entity, collectionName: objects.get(entity.id) ?? '' })),
    views: views.map((view) => nameFields({ ...view, name: objects.get(view.id) ?? '' })),
  };
};
