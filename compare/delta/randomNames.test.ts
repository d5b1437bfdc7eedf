import { expect, test } from 'vitest';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { createPicker } from '../../testing/edits/chance.ts';
import { writeDdl } from '../../testing/exampleDdl.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { type Dialect, startDatabase } from '../../testing/standInDatabase.ts';
import { writeAlter } from '../../testing/writeAlter.ts';

// Whoever looks for faults asks for more: SEEDS=500 vitest run compare/delta/randomNames
const seeds = Array.from({ length: Number(process.env['SEEDS'] ?? 5) }, (_, index) => index + 1);

const dialects: readonly Dialect[] = ['mssql', 'redshift', 'snowflake'];

test.each(dialects)(
  'a %s database that runs the alter script has the new model, whoever takes whose name',
  async (format) => {
    const database = await startDatabase(format);
    for (const seed of seeds) {
      const old = createModel(seed);
      const present = changeModel(old, seed, format);
      const [script, whole] = [
        await writeAlter(old, present, { format, matching: 'id' }),
        await writeDdl(present, { format }),
      ];
      await database.run(await writeDdl(old, { format }));
      await database.run(script);
      const after = await database.describe();
      await database.clear();
      await database.run(whole);
      expect(after, `Seed ${seed}\n${script}`).toEqual(await database.describe());
      await database.clear();
    }
  },
  600_000,
);

type Pick = ReturnType<typeof createPicker>;

/** The same few names for everything, so that they are always somebody else's. */
const names = [...'abcdefgh'];

const createModel = (seed: number): Model => {
  const pick = createPicker(seed);
  const buckets = ['s1', 's2', 's3'].map((id): Container => ({ id, name: '' }));
  const collections = ['t1', 't2', 't3', 't4'].map((id) => createEntity(id, pick(buckets).id, pick));
  return rename(
    withDependents({ id: 'model', appTarget: exampleTarget.target.link, modelName: '', buckets, collections }, pick),
    pick,
    () => false,
  );
};

const createEntity = (id: string, bucketId: string, pick: Pick): Entity => ({
  id,
  bucketId,
  collectionName: '',
  properties: [key(`${id}k`), ...['x', 'y'].map((end) => createField(id + end, pick))],
  primaryKey: [{ id: `${id}p`, constraintName: `pk_${id}`, compositePrimaryKey: [{ keyId: `${id}k` }] }],
});

const key = (id: string): Field => ({ id, name: '', type: 'string', childType: 'varchar', length: 9, required: true });

const createField = (id: string, pick: Pick): Field => ({
  id,
  name: '',
  type: 'string',
  childType: 'varchar',
  length: pick([5, 9]),
});

/** Views and foreign keys. */
const withDependents = (model: Model, pick: Pick): Model => {
  const { collections = [] } = model;
  const views = ['v1', 'v2'].map((id): View => {
    const source = pick(collections);
    return {
      id,
      name: '',
      bucketId: pick(model.buckets).id,
      viewOn: source.id,
      properties: [pick(source.properties)].map(({ id: shown }) => ({
        id: `${id}${shown}`,
        name: '',
        type: 'reference',
        refType: 'collectionReference',
        refIdPath: [source.id, shown],
        ref: shown,
      })),
    } as unknown as View;
  });
  const relationships = ['r1', 'r2'].map((id): RelationshipRecord => {
    const [parent, child] = [pick(collections), pick(collections)];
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
  return { ...model, views, relationships };
};

/** Some go, some come, some move, and then the names are handed round. */
const changeModel = (old: Model, seed: number, format: Dialect): Model => {
  const pick = createPicker(seed + 1000);
  const stays = (): boolean => pick([true, true, true, false]);
  const buckets = [...(old.buckets ?? []).filter(stays), { id: `s${seed}new`, name: '' }];
  const move = (bucketId: unknown): string =>
    buckets.some(({ id }) => id === bucketId) && (format === 'redshift' || stays())
      ? String(bucketId)
      : pick(buckets).id;
  const collections = [
    ...(old.collections ?? [])
      .filter(stays)
      .filter(({ bucketId }) => format !== 'redshift' || buckets.some(({ id }) => id === bucketId))
      .map((entity) => ({
        ...entity,
        bucketId: move(entity.bucketId),
        properties: [
          ...(entity.properties ?? []).flatMap((field) =>
            field.required ? field : stays() ? { ...field, length: pick([5, 9]) } : [],
          ),
          ...pick([[], [createField(`${entity.id}new`, pick)]]),
        ],
      })),
    createEntity('new', pick(buckets).id, pick),
  ];
  const { views = [], relationships } = withDependents({ ...old, buckets, collections }, pick);
  return rename({ ...old, buckets, collections, views, relationships }, pick, () => pick([true, false]));
};

const rename = (model: Model, pick: Pick, keeps: () => boolean): Model => {
  const handOut = <Item extends { readonly id: string }>(
    items: readonly Item[],
    getName: (item: Item) => string,
  ): ReadonlyMap<string, string> => {
    const free = new Set(names);
    const kept = new Map(
      items.flatMap((item) => (keeps() && free.delete(getName(item)) ? [[item.id, getName(item)] as const] : [])),
    );
    const take = (name: string): string => {
      free.delete(name);
      return name;
    };
    return new Map(items.map(({ id }) => [id, kept.get(id) ?? take(pick([...free]))]));
  };
  const nameFields = <Item extends { readonly properties?: readonly Field[] }>(item: Item): Item => {
    const given = handOut(item.properties ?? [], ({ name = '' }) => name);
    return {
      ...item,
      properties: (item.properties ?? []).map((field) => ({ ...field, name: given.get(field.id) ?? '' })),
    };
  };
  const { buckets = [], collections = [], views = [] } = model;
  const schemas = handOut(buckets, ({ name }) => name);
  const objects = new Map(
    buckets.flatMap(({ id }) => [
      ...handOut<Entity | View>(
        [...collections, ...views].filter(({ bucketId }) => bucketId === id),
        (item) => String('collectionName' in item ? item.collectionName : item.name),
      ),
    ]),
  );
  return {
    ...model,
    buckets: buckets.map((bucket) => ({ ...bucket, name: schemas.get(bucket.id) ?? '' })),
    collections: collections.map((entity) => nameFields({ ...entity, collectionName: objects.get(entity.id) ?? '' })),
    views: views.map((view) => nameFields({ ...view, name: objects.get(view.id) ?? '' })),
  };
};
