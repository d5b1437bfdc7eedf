/*
 * Makes small random database models and changed successors of them, along with helpers for
 * comparing two such models. Ids tell what is the same object in both, while names are drawn from
 * a few letters and handed round, so a name often belongs to something else afterwards. A model is
 * built in a fixed order: tables first, then the views and foreign keys that point at them, then
 * names, and last the query text, which copies those names. The functions return new models and
 * leave their input as it was, and choices are made through the given pick.
 */
import { isEqual } from '../common/records.ts';
import type { Container } from '../model/container.ts';
import type { Entity } from '../model/entity.ts';
import type { Field } from '../model/field.ts';
import { indexById } from '../model/indexById.ts';
import { mapList } from '../model/lists.ts';
import type { Model } from '../model/model.ts';
import type { RelationshipRecord } from '../model/relationship.ts';
import type { View } from '../model/view.ts';
import type { createPicker } from './edits/chance.ts';
import { exampleTarget } from './examplePlugin.ts';
import type { Dialect, StoredColumn } from './standInDatabase.ts';

/**
 * Within this module, this hides TypeScript's utility type of the same name.
 */
type Pick = ReturnType<typeof createPicker>;

/** The same few names for everything, so that they are always somebody else's. */
const names = [...'abcdefgh'];

/**
 * Names stay empty until rename fills them in. The query comes last, because it has the names of
 * its source written into its text.
 */
export const createModel = (pick: Pick): Model => {
  const buckets = ['s1', 's2', 's3'].map((id): Container => ({ id, name: '' }));
  const collections = ['t1', 't2', 't3', 't4'].map((id) => createEntity(id, pick(buckets).id, pick));
  const model = { id: 'model', appTarget: exampleTarget.target.link, modelName: '', buckets, collections };
  return writeQuery(rename(withDependents(model, pick), pick));
};

/**
 * Ids follow from that of the table: t1 has the key t1k, the columns t1x and t1y and the primary
 * key t1p. Other functions rely on this, and on the key being the first and a required property.
 */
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
  // Grows as the views are made, so the order of the ids matters: v3 chooses among v1 and v2,
  // which have to be there by then.
  const views: View[] = [];
  for (const id of ['v1', 'v2', 'v3']) {
    const known = indexById(model.views).get(id);
    // An old view can stay only if its schema, its source and the shown field still exist. Among
    // the views, only those made so far count. If v1 now shows t2x instead of t1x, its field is
    // v1t2x instead of v1t1x, and a v3 that read the old one is made anew.
    const isSound = indexById(buckets).has(String(known?.bucketId)) && findShown({ ...model, views }, known);
    views.push(known && isSound && keeps() ? known : createView(id, id === 'v3' ? views : collections, buckets, pick));
  }
  // Rows can't refer to a table that has none yet.
  const filled = collections.filter(({ id }) => id !== 'new');
  // Foreign keys are drawn anew each time, even for a model that had some. Only the parent must be
  // a filled table; the child may be the new one, or the parent itself.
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
  // If both lead from t2k to t1k, for example, only r1 remains. Without any relationships both
  // sides are undefined, and the list is empty either way.
  return { ...model, views, relationships: isEqual(first, second) ? relationships.slice(0, 1) : relationships };
};

/**
 * A view with a single column, whose id joins those of the view and the shown field, such as
 * v1t2x. There is a field to pick in each source, since tables keep their key and views have this
 * one column.
 */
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

/**
 * Follows the reference of a view's only column by ids. The result is undefined if the view, its
 * source or the field is gone, so callers can use it as a test as well.
 */
const findShown = ({ collections = [], views = [] }: Model, view: View | undefined) => {
  const [sourceId = '', fieldId = ''] = view?.properties?.[0]?.refIdPath ?? [];
  const source = indexById<Entity | View>([...collections, ...views]).get(sourceId);
  const field = indexById<Field>(source?.properties).get(fieldId);
  return source && field && { source, field };
};

/** The second view has the query that a person would write by the names that there are. */
const writeQuery = (model: Model): Model => {
  const views = (model.views ?? []).map((view) => {
    // Other views pass unchanged, and so does the second one if its source is missing.
    const shown = view.id === 'v2' && findShown(model, view);
    if (!shown) return view;
    const schema = indexById(model.buckets).get(String(shown.source.bucketId))?.name;
    const from = `${schema}.${String(shown.source.collectionName)}`;
    // The names are fixed in this text from here on. A later rename doesn't reach them, and
    // findStuck looks for just that.
    return { ...view, selectStatement: `SELECT ${shown.field.name} AS ${view.properties?.[0]?.name} FROM ${from}` };
  });
  return { ...model, views };
};

/** For each of these, Redshift needs a new column or a new table. */
const fillings: readonly Partial<Field>[] = [{}, {}, {}, { default: 'z' }, { required: true }];

/** Some go, some come, some move, and then the names are handed round. */
export const changeModel = (
  old: Model,
  pick: Pick,
  format: Dialect,
  { keepsNames = false, movesColumn = false } = {},
): Model => {
  // True in about three of four cases. It decides on schemas, tables and columns, and below also
  // on whether a view may stay.
  const stays = (): boolean => pick([true, true, true, false]);
  // The new schema is there in any case, so a table that has lost its own one finds another even
  // if all the old ones go.
  const buckets = [...(old.buckets ?? []).filter(stays), { id: 'new schema', name: '' }];
  const isHomeless = ({ bucketId = '' }: Entity): boolean => !indexById(buckets).has(bucketId);
  // Only its id tells where a table has gone.
  const canMove = !keepsNames;
  // Snowflake makes no text shorter.
  const lengths = format === 'snowflake' ? [9] : [5, 9];
  // Foreign keys join all of them, so they change together.
  const keyLength = keepsNames ? 9 : pick([9, 9, 12]);
  // A table whose schema is gone moves to another one, or is dropped where names have to be kept.
  // Required fields stay as they are, which saves the key; other columns may go, or get another
  // length and one of the fillings. At the end, the keys of all tables, the new one included, get
  // the same length.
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
  const placed = movesColumn ? moveColumn(old, collections, pick) : collections;
  // With keepsNames, a name is kept wherever it is still free; otherwise a draw decides for each
  // one. The name i, given to the new table below, isn't among the letters that rename hands out,
  // so no other table can have it.
  const renamed = rename(
    withDependents({ ...old, buckets, collections: placed }, pick, stays),
    pick,
    () => keepsNames || pick([true, false]),
  );
  // By the name of another table, the new one would be that one, and have its rows.
  const present =
    keepsNames || movesColumn
      ? {
          ...renamed,
          collections: mapList(renamed.collections!, (each) =>
            each.id === 'new' ? { ...each, collectionName: 'i' } : each,
          ),
        }
      : renamed;
  // In the other half of the cases, a second view that has stayed keeps the query with its old
  // names, and one made anew has none.
  return pick([true, false]) ? writeQuery(present) : present;
};

/** A column goes to another table, which may require its values, and its own one may be gone. */
const moveColumn = (old: Model, collections: readonly Entity[], pick: Pick): readonly Entity[] => {
  const from = pick(old.collections!);
  // The key is first and stays out of the draw. The old table therefore needs another column, as
  // those from createModel have with x and y.
  const column = pick(from.properties!.slice(1));
  // There is a table left to choose in any case, because the new one is in the list and has an id
  // that isn't in a model from createModel.
  const to = pick(collections.filter(({ id }) => id !== from.id));
  const required = pick([true, false]);
  return collections.map((entity) => {
    // The column is taken out of its old table, if it is still there, before the other one
    // receives it. So its id occurs once, even when the change before had already dropped it. It
    // arrives with the length that it had in the old model.
    const properties = entity.properties!.filter(({ id }) => id !== column.id);
    return { ...entity, properties: entity === to ? [...properties, { ...column, required }] : properties };
  });
};

/** One object goes, another one gets its name, and maybe a new one the name of that. Maybe something else changes, too. */
export const handOn = (old: Model, pick: Pick): Model => {
  const { buckets = [], collections = [] } = old;
  // Of a, b and c, a may go and b get its name, which leaves b called a, and c. A new item is made
  // from the heir as it was before, so it is called b. At least two items are needed.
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
  // Replaces the id wherever it occurs in the item's text, so that dependent ids follow: a copy of
  // t2 has the key newk and the primary key newp, and the reference between them still holds.
  const copy = <Item extends { readonly id: string }>(item: Item): Item =>
    JSON.parse(JSON.stringify(item).replaceAll(item.id, 'new')) as Item;
  const changeFields = (entity: Entity): Entity => {
    // The key takes no part in the turn, so a table doesn't lose it and the foreign keys keep
    // their ends.
    const [key, ...fields] = entity.properties ?? [];
    return { ...entity, properties: [key!, ...takeTurns(fields, ({ name }) => ({ name }), copy)] };
  };
  const other = pick(collections);
  const changeOther = (entity: Entity): Entity => {
    // Compared by id, since the heir is a new object by now. If the drawn table is the one that
    // went, nothing else changes.
    if (entity.id !== other.id || pick([true, false])) return entity;
    // Either only the key and the first column remain, or a column is added. Its name is a whole
    // word and so can't meet one of the single letters.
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
      // Tables go with their schema. Those of the heir stay in it by its id and so appear under
      // the name of the schema that went.
      const tables = collections.filter(({ bucketId = '' }) => indexById(changed).has(bucketId)).map(changeOther);
      return { ...old, buckets: changed, collections: tables };
    }
  }
};

/** Any name may be in capital letters, each time that it is written. */
export const respell = (model: Model, pick: Pick): Model => {
  // Only the values of these keywords change. Ids have to stay as they are, because they link the
  // parts of the model, and the text of a query isn't touched either.
  const keywords = new Set(['name', 'collectionName', 'constraintName']);
  return JSON.parse(
    JSON.stringify(model, (keyword, value: unknown) =>
      keywords.has(keyword) && typeof value === 'string' && pick([true, false]) ? value.toUpperCase() : value,
    ),
  ) as Model;
};

/** Gives each table a check, and hands round the names of all keys and checks. */
export const nameKeys = (model: Model, pick: Pick): Model => {
  // These letters don't occur among the names that rename gives. There are 13, and each table
  // takes two and each relationship one: four tables and two relationships need 10, and with a
  // fifth table it is 12.
  const free = new Set('klmnopqrstuvw');
  const takeName = (): string => {
    const name = pick([...free]);
    free.delete(name);
    return name;
  };
  // The check is written with the present name of the first column, so names have to be given
  // before this. A rename afterwards would leave the old name in the expression.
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

/**
 * Switches off about a quarter of the objects and of the columns that aren't required. Parts are
 * drawn separately, so a table may be off while its columns are on.
 */
export const deactivateSome = (model: Model, pick: Pick): Model => {
  const switchOff = <Item extends object>(item: Item): Item =>
    pick([true, true, true, false]) ? item : { ...item, isActivated: false };
  const switchFields = <Item extends Entity | View>(item: Item): Item => {
    // Without any column, a table is off, too.
    const isWithoutColumns = 'collectionName' in item && pick([true, false, false, false, false, false]);
    // In about one of six tables all columns go off, even the key. Otherwise a required field
    // stays on. Views have no collectionName, so that case doesn't arise for them.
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
export const findStuck = (old: Model, present: Model): ReadonlySet<string> => {
  // The query of the second view three times: as it was, as it is now, and as it would read by the
  // present names.
  const [before, given, right] = [old, present, writeQuery(present)].map(
    ({ views }) => indexById(views).get('v2')?.selectStatement,
  );
  // Stuck means that the query is the old one and no longer fits. If a table has gone from a to b
  // and the query still says a, the view can't be made. A view without a query is not affected.
  const isStuck = given !== undefined && given === before && given !== right;
  const readers = present.views?.filter(({ viewOn }) => viewOn === 'v2') ?? [];
  // Views that read the stuck one can't be made either. One level is enough, since only v3 reads
  // other views.
  return new Set(isStuck ? ['v2', ...readers.map(({ id }) => id)] : []);
};

/**
 * Gives the full names, such as b.c, in the order of the model's views. Ids that the model doesn't
 * have are passed over.
 */
export const nameViews = ({ buckets, views = [] }: Model, ids: ReadonlySet<string>): readonly string[] =>
  views.flatMap(({ id, name, bucketId }) =>
    ids.has(id) ? `${indexById(buckets).get(String(bucketId))?.name}.${name}` : [],
  );

const rename = (model: Model, pick: Pick, keeps = () => false): Model => {
  // Works in two passes. Names that stay are reserved first, and only then do the other items draw
  // from what is left; in a single pass, an item could draw a name that a later one is to keep.
  const handOut = <Item extends { readonly id: string }>(items: readonly Item[], getName: (item: Item) => unknown) => {
    const free = new Set(names);
    const kept = new Map(
      items.flatMap((item) => {
        const name = String(getName(item));
        // Deleting succeeds only for a name that is still free. An empty one, one that isn't among
        // the letters, or one that another item has already kept fails here, and the item draws a
        // new name.
        return keeps() && free.delete(name) ? [[item.id, name] as const] : [];
      }),
    );
    const take = (name: string): string => {
      free.delete(name);
      return name;
    };
    // Each name is given once, so there can't be more items than the eight letters. Four old
    // tables, the new one and three views in one schema use up exactly these.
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
      // Tables and views of a schema draw from the same letters, because a database doesn't allow
      // a table and a view of one name there. Other schemas start with the full set again.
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

/** What the columns of one model hold that the other one has as well, by their ids. */
export const pickKept = (
  columns: readonly StoredColumn[],
  model: Model,
  other: Model,
  keyword: 'values' | 'place' = 'values',
) => {
  // The stored columns are known by schema, table and column in one name, such as a.b.c, which is
  // put together below from the model's names.
  const stored = new Map(columns.map((column) => [column.name, column[keyword]]));
  return Object.fromEntries(
    (model.collections ?? []).flatMap(({ id, bucketId = '', collectionName, properties = [] }) => {
      // Looks in the table of the same id, so a column that has moved to another table isn't
      // counted as kept.
      const known = indexById(indexById(other.collections).get(id)?.properties);
      const table = `${indexById(model.buckets).get(bucketId)?.name}.${collectionName}`;
      // A kept column that the database doesn't have appears with undefined under its id, so that
      // a comparison can notice it.
      return properties.flatMap((field) =>
        known.has(field.id) ? [[field.id, stored.get(`${table}.${field.name}`)]] : [],
      );
    }),
  );
};
