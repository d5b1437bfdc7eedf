import { expect, test } from 'vitest';
import type { WrittenDialect } from '../config/writtenDialect.ts';
import type { Id } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import { emptyLayout } from '../model/layout.ts';
import type { Model } from '../model/model.ts';
import type { RelationshipRecord } from '../model/relationship.ts';
import { findKeyFault } from '../modelling/relationships/keyFault.ts';
import { changeTypeOfField } from '../ui/editing/fields/fieldType.ts';
import { removeFields } from '../ui/editing/fields/removeFields.ts';
import { changeItemProperty } from '../ui/editing/items/changeItemProperty.ts';
import type { WindowServices } from '../ui/store/services.ts';
import { createWindowStore, type Thunk } from '../ui/store/store.ts';
import { type Chance, createChance, createPicker, listSeeds, NothingToPick } from './edits/chance.ts';
import { randomEdits } from './edits/randomEdits.ts';
import { writeDdl } from './exampleDdl.ts';
import { exampleTarget as target } from './examplePlugin.ts';
import { type StandInDatabase, startDatabase } from './standInDatabase.ts';
import { readTable } from './typedTables.ts';
import { writeAlter } from './writeAlter.ts';

// Its start takes longer than a test may.
await startDatabase('redshift');

const tables = [
  'ward: id int | name, head int',
  'bed: ward_id int, bed_no int | kind char',
  'staff: id int | name, ward_id int, manager int',
  'stay: id bigint | ward_id int, bed_no int, staff_id int',
];
const hospital: Model = {
  id: 'model',
  appTarget: target.target.link,
  modelName: 'Hospital',
  buckets: [{ id: 's', name: 's' }],
  collections: tables.map((line) => ({ ...readTable(line), bucketId: 's' })),
  relationships: [],
};

const pickColumn = ({ pick, model }: Chance) => {
  const { id, properties } = pick(model.collections);
  return { category: 'field', path: [id, pick(properties).id] } as const;
};

/**
 * An id such as `ab-cd` becomes `own_ab_cd`. Only twelve characters of the id are kept, so names
 * differ only if the ids do so within these.
 */
const toName = (id: Id): string => `own_${id.replaceAll(/\W/g, '_').slice(0, 12)}`;

/** One or two columns of a table, in a list with this keyword. */
const pickKey = <Keyword extends string>({ pick, model }: Chance, keyword: Keyword) => {
  const { id, properties } = pick(model.collections);
  // Drawing the same column twice leaves one in the set, which is how a key of a single column
  // comes about.
  const columns = new Set([pick(properties), pick(properties)]);
  return { id, [keyword]: [...columns].map((column) => ({ keyId: column.id })) } as const;
};

/** Relationships are drawn, broken and mended, and so are the keys below them. */
const edits: Readonly<Record<string, (chance: Chance) => Thunk<unknown>>> = {
  ...Object.fromEntries(
    [
      'draw a relationship',
      'add a child field',
      'add a parent field',
      'remove a child field',
      'remove a parent field',
      'choose another parent',
      'choose another child',
      'remove a relationship',
    ].map((name, place) => [`${name} ${place}`, randomEdits[name]!]),
  ),
  'mark a key': (chance) =>
    changeItemProperty({
      selected: pickColumn(chance),
      fieldKeyword: chance.pick(['primaryKey', 'unique']),
      value: chance.pick([true, false]),
    }),
  'change a type': (chance) =>
    changeTypeOfField({
      path: pickColumn(chance).path,
      value: chance.pick(['int', 'bigint', 'decimal', 'char', 'date']),
    }),
  'allow no empty value': (chance) =>
    changeItemProperty({ selected: pickColumn(chance), fieldKeyword: 'required', value: true }),
  'replace the unique key of a table': (chance) => {
    const { id, compositeUniqueKey } = pickKey(chance, 'compositeUniqueKey');
    // The whole list is replaced, and the id depends on the table alone. A second draw therefore
    // changes the same key, as seen by scripts that match by id, and doesn't add another.
    const value = [{ id: `${id} key`, constraintName: `${id}_key`, compositeUniqueKey }];
    return changeItemProperty({ selected: { category: 'collection', path: [id] }, fieldKeyword: 'uniqueKey', value });
  },
  'replace the unique index of a table': (chance) => {
    const { id, indxKey } = pickKey(chance, 'indxKey');
    const value = [{ id: `${id} index`, indxName: `${id}_index`, uniqueIndx: true, indxKey }];
    return changeItemProperty({ selected: { category: 'collection', path: [id] }, fieldKeyword: 'Indxs', value });
  },
  'rename a column': (chance) => {
    const selected = pickColumn(chance);
    return changeItemProperty({ selected, fieldKeyword: 'name', value: toName(selected.path[1]) });
  },
  'delete a column': (chance) => removeFields({ paths: [pickColumn(chance).path] }),
};

/** The models between which a person saves: each after a few more edits. */
const editInRounds = (seed: number, names = Object.keys(edits)): readonly Model[] => {
  // One picker and one store serve all eight rounds, so each model builds on the one before.
  const pick = createPicker(seed);
  const preloadedState = { targets: new Map([[target.target.link, target]]), mainModel: hospital, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  return Array.from({ length: 8 }, (_, round) => {
    const drawn = Array<string>(round === 0 ? 20 : 4).fill('draw a relationship 0');
    // The first round makes 20 attempts to draw a relationship and nothing else; each later round
    // makes 4 and then 5 edits from `names`. The names of a round are picked before its first edit
    // runs, and the edits then draw from the same picker.
    for (const name of [...drawn, ...Array.from({ length: round === 0 ? 0 : 5 }, () => pick(names))]) {
      try {
        // Each edit has to choose from the model as the last one left it, since that may have
        // deleted a column or a relationship.
        dispatch(edits[name]!(createChance(target, getState().mainModel, pick)));
      } catch (error) {
        if (!(error instanceof NothingToPick)) throw error;
      }
    }
    return getState().mainModel;
  });
};

/**
 * A relationship that isn't there counts as not marked. The test of updates relies on this: a key
 * whose relationship was removed isn't one that the update has to keep.
 */
const isMarked = (model: Model, dialect: WrittenDialect, relationship: RelationshipRecord | undefined): boolean =>
  relationship !== undefined && findKeyFault({ target, model, dialect }, relationship) !== undefined;

const listUnmarked = (model: Model, dialect: WrittenDialect): readonly string[] =>
  (model.relationships ?? []).filter((each) => !isMarked(model, dialect, each)).map(getKeyName);

const getKeyName = ({ name }: RelationshipRecord): string => name.toLowerCase();

/** What each foreign key says, by its name. */
const listKeys = async (database: StandInDatabase): Promise<ReadonlyMap<string, string>> =>
  new Map(
    (await database.describe())
      .filter(({ definition }) => definition.includes('FOREIGN KEY'))
      .map(({ name, definition }) => [name.toLowerCase(), definition]),
  );

test.each(listSeeds(6))('a server takes each relationship that isn’t marked, and no other (seed %i)', async (seed) => {
  const database = await startDatabase('redshift');
  for (const model of editInRounds(seed)) {
    await database.clear();
    await database.run(await writeDdl(model, { format: 'redshift' }));
    expect([...(await listKeys(database)).keys()].toSorted()).toEqual(listUnmarked(model, 'redshift').toSorted());
  }
});

/**
 * Only the names made from `randomEdits` end in a space and a digit, so this finds the eight edits
 * of relationships.
 */
const editsOfRelationships = Object.keys(edits).filter((name) => / \d$/.test(name));

test.each(listSeeds(6))(
  'updates add each new key, and keep one that is only half-finished now (seed %i)',
  async (seed) => {
    const database = await startDatabase('redshift');
    const versions = editInRounds(seed, editsOfRelationships);
    let isUpToDate = false;
    for (const [round, old] of versions.slice(0, -1).entries()) {
      const model = versions[round + 1]!;
      // The database is built anew in the first round and after a script with a type change.
      // Otherwise it stays as the last script left it, so updates also run on top of earlier
      // updates.
      if (!isUpToDate) {
        await database.clear();
        await database.run(await writeDdl(old, { format: 'redshift' }));
      }
      const before = await listKeys(database);
      const script = await writeAlter(old, model, { matching: 'id', format: 'redshift' });
      await database.run(script);
      const after = await listKeys(database);

      // These relationships are in both models, without a fault in the old one and with a fault in
      // the new one. The update must leave their former keys in place.
      const broken = old.relationships!.filter(
        (each) =>
          !isMarked(old, 'redshift', each) && isMarked(model, 'redshift', indexById(model.relationships).get(each.id)),
      );
      // The same key may stand under another name, if a person has drawn it again.
      expect([...after.values()]).toEqual(expect.arrayContaining(broken.map((each) => before.get(getKeyName(each)))));
      // This database doesn't change the types of its columns.
      const late = script.split('\n\n').filter((statement) => statement.includes('Once both ends have the same'));
      // A key also counts as present if the script puts it off until the types match. The spaces
      // around the name keep `key_1` from being found in `key_10`.
      const isThere = (name: string) => after.has(name) || late.some((each) => each.includes(` ${name} `));
      expect(listUnmarked(model, 'redshift').filter((name) => !isThere(name))).toEqual([]);
      // Column types that the script changes stay as they were in this database, so it no longer
      // equals the new model and can't serve the next round.
      isUpToDate = !script.includes('ALTER COLUMN');
    }
  },
);

/** A generated name changes with what the relationship joins. */
const withOwnNames = (model: Model): Model => ({
  ...model,
  relationships: model.relationships!.map((each) => ({ ...each, name: toName(each.id) })),
});

/** Snowflake doesn't compare the types of keys, as the stand-in does. */
const strangeEdits = { mssql: [], redshift: [], snowflake: ['change a type'] } as const satisfies Readonly<
  Record<string, readonly string[]>
>;

test.each(
  (['mssql', 'redshift', 'snowflake'] as const).flatMap((format) =>
    listSeeds(6).map((seed) => [format, seed] as const),
  ),
)('%s: an update without deletions takes no key away that a person hasn’t deleted (seed %i)', async (format, seed) => {
  const database = await startDatabase(format);
  const names = Object.keys(edits).filter((name) => !strangeEdits[format].some((each) => each === name));
  // Names made from ids stay the same for as long as the relationship does, so the same name
  // before and after means the same relationship.
  const versions = editInRounds(seed, names).map(withOwnNames);
  for (const [round, old] of versions.slice(0, -1).entries()) {
    const model = versions[round + 1]!;
    await database.clear();
    // PostgreSQL makes one of two equal keys that it finds in a table's statement.
    const choices = { primaryKeys: 'separate', uniqueKeys: 'separate' } as const;
    await database.run(await writeDdl(old, { format, choices }));
    const before = await listKeys(database);
    const script = await writeAlter(old, model, { matching: 'id', format, applyDropStatements: false });
    await database.run(script);
    const after = await listKeys(database);
    // Only relationships that the new model still has are looked at, so a key that went with a
    // deleted relationship isn't counted as lost.
    const lost = model.relationships!.map(getKeyName).filter((name) => before.has(name) && !after.has(name));
    expect(
      lost.map((name) => `${name}: ${before.get(name)}`),
      `Round ${round}\n${script}`,
    ).toEqual([]);
  }
});
