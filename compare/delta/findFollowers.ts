import { isEqual } from '../../common/records.ts';
import { findUsedDefinitions, indexUsers } from '../../formats/delta/definitionUse.ts';
import type { Versions } from '../../formats/delta/delta.ts';
import type { Difference } from '../../formats/delta/nodes.ts';
import { countColumns, getDependentEntityNames } from '../../formats/sql/writing/queries.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { pick, textOrEmpty } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { listUniqueKeys } from '../../modelling/keys/uniqueKeys.ts';
import { listConstraintNames } from '../../modelling/names/constraintNames.ts';
import { isReference } from '../../modelling/navigation.ts';

type Differences = ReadonlyMap<Id, Difference>;

/**
 * Objects that stay as they are, and that a database must change all the same: columns of a type whose definition has
 * changed, keys between columns that have, types that a further schema needs, what is in a schema that is activated, and
 * views that call their sources by the old names, or hold on to what changes below them. A script also looks at the tables
 * of schemas that hand their names on, since it can't tell them apart by these.
 */
export const findFollowers = (
  models: Versions<Model>,
  given: Differences,
  { remakesKeys, remakesTables, hasKeyNamesInSchema }: FollowerOptions,
): ReadonlyMap<Id, Difference> => {
  const definitions = findReferringDefinitions(models.new, given);
  const differences = new Map([...given, ...definitions]);
  const entities = findUsers(models, differences);
  const known = new Map([...differences, ...entities]);
  const remade = new Set(
    remakesTables ? (models.new.collections ?? []).flatMap(({ id }) => (known.has(id) ? id : [])) : [],
  );
  const switched = findSwitched(models);
  const related = findRelatedOtherwise(models);
  const views = findViews(models, related);
  const others = [
    ...findKeysInUse(models.new, related),
    ...switched,
    ...(remakesKeys ? findRelationships(models, known, new Set([...switched, ...remade])) : []),
    ...views,
    ...findViewsAbove(models, known, [...views, ...remade]),
    ...findTypes(models),
    ...findInNamesakes(models),
    ...(hasKeyNamesInSchema ? findSharedNames(models, known) : []),
  ].filter((id) => !known.has(id));
  return new Map([...definitions, ...entities, ...others.map((id) => [id, unchanged] as const)]);
};

interface FollowerOptions {
  /** Whether the application writes the script. A plugin is only told of foreign keys that have changed themselves. */
  readonly remakesKeys: boolean;
  /** Whether the database may need a new table for a change, and with it everything that hangs on the old one. */
  readonly remakesTables: boolean;
  /** Whether a database may refuse a key since another table of the schema has one of its name. */
  readonly hasKeyNamesInSchema: boolean;
}

const unchanged: Difference = { keywords: [], fieldIds: new Set() };

/** Types that are only other names of a changed one. */
const findReferringDefinitions = (model: Model, differences: Differences): ReadonlyMap<Id, Difference> =>
  new Map(
    (model.definitions?.properties ?? [])
      .filter((definition) => isReference(definition) && !differences.has(definition.id))
      .filter((definition) => [...findUsedDefinitions(model, definition)].some(({ id }) => differences.has(id)))
      .map(({ id }) => [id, unchanged]),
  );

const findUsers = (models: Versions<Model>, differences: Differences): ReadonlyMap<Id, Difference> => {
  const found = new Map<Id, Difference>();
  for (const [definitionId, users] of indexUsers(models.new)) {
    if (!differences.has(definitionId)) continue;
    for (const [entityId, fieldIds] of users) {
      const known = found.get(entityId) ?? differences.get(entityId) ?? { keywords: [], fieldIds: [] };
      found.set(entityId, { ...known, fieldIds: new Set([...known.fieldIds, ...fieldIds]) });
    }
  }
  return found;
};

const findRelationships = (
  models: Versions<Model>,
  differences: Differences,
  switched: ReadonlySet<Id>,
): readonly Id[] => {
  // Thousands of relationships may begin at one table.
  const withOtherKeys = new Set([...differences].flatMap(([id, each]) => (hasOtherKeys(models, id, each) ? id : [])));
  const isOtherwise = (id = ''): boolean => switched.has(id) || withOtherKeys.has(id);
  return (models.new.relationships ?? []).flatMap(
    ({ id, parentField, childField, parentCollection, childCollection }) =>
      isOtherwise(parentCollection) ||
      isOtherwise(childCollection) ||
      [...getFieldPaths(parentField), ...getFieldPaths(childField)].some((path) =>
        hasOtherType(models, differences, path),
      )
        ? id
        : [],
  );
};

/** A foreign key needs the key that it refers to, and that may also change by a column which only the key has. */
const hasOtherKeys = (models: Versions<Model>, id: Id, { keywords }: Difference): boolean => {
  const listKeys = ({ collections }: Model) => {
    const entity = indexById(collections).get(id);
    return entity && listUniqueKeys(entity).map(({ kind, columns }) => [kind, ...columns.map((column) => column.id)]);
  };
  return (
    keywords.some((keyword) => keywordsOfKeys.includes(keyword)) || !isEqual(listKeys(models.old), listKeys(models.new))
  );
};

const hasOtherType = (models: Versions<Model>, differences: Differences, path: IdPath): boolean => {
  const [entityId = '', fieldId = ''] = [path[0], path.at(-1)];
  if (!differences.get(entityId)?.fieldIds.has(fieldId)) return false;
  const [old, now] = [models.old, models.new].map((model) => {
    const entity = indexById(model.collections).get(entityId);
    const field = entity && findFieldById(entity, fieldId);
    if (!field) return undefined;
    // Both versions may refer to a definition that has another type or name now.
    const definitions = [...findUsedDefinitions(model, field)];
    return [
      definitions.map((definition) => getObjectName(definition, 'technical')),
      [field, ...definitions].map((item) => pick(item, keywordsOfType)),
    ];
  });
  return old !== undefined && now !== undefined && !isEqual(old, now);
};

/** By these, the keys and indexes of entities and fields change. */
const keywordsOfKeys = 'isActivated primaryKey uniqueKey Indxs unique primaryKeyOptions uniqueKeyOptions'.split(' ');

const keywordsOfType = [
  ...'type childType mode length maxLength hasMaxLength precision scale ref refIdPath required default'.split(' '),
  ...keywordsOfKeys,
];

/** Every schema has the types that its tables use, and no others. */
const findTypes = (models: Versions<Model>): readonly Id[] => {
  const before = listHomes(models.old);
  const now = listHomes(models.new);
  return [...new Set([...before.keys(), ...now.keys()])].filter((id) => !isEqual(before.get(id), now.get(id)));
};

const listHomes = (model: Model): ReadonlyMap<Id, readonly string[]> => {
  const entities = indexById(model.collections);
  const containers = indexById(model.buckets);
  const describe = (id = ''): string => `${id} ${containers.get(id)?.isActivated !== false}`;
  return new Map(
    [...indexUsers(model)].map(([id, users]) => {
      const homes = new Set([...users.keys()].map((user) => describe(entities.get(user)?.bucketId)));
      return [id, [...homes].toSorted()];
    }),
  );
};

/** What lies in a container that has been activated or deactivated, or has moved to such a one. */
const findSwitched = ({ old, new: present }: Versions<Model>): ReadonlySet<Id> => {
  const isHomeOn = ({ buckets }: Model, { bucketId }: TreeItem): boolean =>
    indexById(buckets).get(String(bucketId))?.isActivated !== false;
  const before = indexById(listEntitiesAndViews(old));
  return new Set(
    listEntitiesAndViews(present).flatMap((item) => {
      const known = before.get(item.id);
      return known && isHomeOn(old, known) !== isHomeOn(present, item) ? item.id : [];
    }),
  );
};

/** The tables of a schema that has the former name of another one. */
const findInNamesakes = ({ old, new: present }: Versions<Model>): readonly Id[] => {
  const getName = (bucket: TreeItem): string => getObjectName(bucket, 'technical').toLowerCase();
  const before = new Map((old.buckets ?? []).map((bucket) => [getName(bucket), bucket.id]));
  const ids = new Set(
    (present.buckets ?? []).flatMap((bucket) => {
      const namesake = before.get(getName(bucket)) ?? bucket.id;
      return namesake === bucket.id ? [] : [namesake, bucket.id];
    }),
  );
  if (ids.size === 0) return [];
  const [known, now] = [old, present].map(({ collections = [] }) => collections) as [
    readonly Entity[],
    readonly Entity[],
  ];
  const isIn = ({ bucketId = '' }: Entity): boolean => ids.has(bucketId);
  return now.flatMap((entity) => (isIn(entity) || isIn(indexById(known).get(entity.id) ?? entity) ? entity.id : []));
};

/** Tables that have a key or a check by the name of one in a changed table: the script names both. */
const findSharedNames = ({ old, new: present }: Versions<Model>, differences: Differences): readonly Id[] => {
  const before = indexById(old.collections);
  const owners = (present.collections ?? []).flatMap((entity) =>
    listConstraintNames(entity).flatMap(({ name, isIndex }) =>
      isIndex ? [] : { id: entity.id, key: `${entity.bucketId} ${name.toLowerCase()}` },
    ),
  );
  return [...Map.groupBy(owners, ({ key }) => key).values()].flatMap((group) =>
    group.some(({ id }) => differences.has(id) || !before.has(id))
      ? group.flatMap(({ id }) => (before.has(id) ? id : []))
      : [],
  );
};

const findViews = (models: Versions<Model>, related: ReadonlySet<Id>): readonly Id[] =>
  (models.new.views ?? []).flatMap(({ id, viewOn, properties = [], selectStatement }) => {
    const paths = [
      ...(viewOn ? [[viewOn]] : []),
      ...properties.flatMap(({ refIdPath }) => (refIdPath ? [refIdPath] : [])),
    ];
    // Without a query, its tables are joined by their relationships.
    const isJoined = !selectStatement && new Set(paths.map(([source]) => source)).size > 1;
    const isJoinedOtherwise = isJoined && paths.some(([source = '']) => related.has(source));
    return isJoinedOtherwise || paths.some((path) => isCalledOtherwise(models, path)) ? id : [];
  });

/** Tables in which a key takes several rows without a value only as long as no foreign key refers to it. */
const findKeysInUse = ({ collections }: Model, related: ReadonlySet<Id>): readonly Id[] =>
  [...related].filter((id) =>
    indexById(collections)
      .get(id)
      ?.properties?.some(({ quorvelanMeta }) => quorvelanMeta?.repeatsEmpty),
  );

/** The tables at both ends of relationships that are new, gone or between other columns. */
const findRelatedOtherwise = ({ old, new: present }: Versions<Model>): ReadonlySet<Id> => {
  const [before, now] = [old, present].map(({ relationships }) => indexById(relationships));
  const keywords = ['parentCollection', 'childCollection', 'parentField', 'childField', 'isActivated', 'keyFault'];
  return new Set(
    [...(old.relationships ?? []), ...(present.relationships ?? [])].flatMap(
      ({ id, parentCollection = '', childCollection = '' }) => {
        const [known, next] = [before, now].map((relationships) => pick(relationships?.get(id) ?? {}, keywords));
        return isEqual(known, next) ? [] : [parentCollection, childCollection];
      },
    ),
  );
};

/** Whether a table or view, its schema or the column that the path leads to has another name, or is switched on or off. */
const isCalledOtherwise = (models: Versions<Model>, [sourceId = '', fieldId]: IdPath): boolean => {
  const [old, now] = [models.old, models.new].map((model) => {
    const source = findInLists<TreeItem>([model.collections, model.views], sourceId);
    const container = indexById(model.buckets).get(String(source?.bucketId));
    const field = source && fieldId ? indexById(source.properties).get(fieldId) : undefined;
    return [source, container, field].map((item) => item && [getObjectName(item, 'technical'), isThere(item)]);
  });
  return !isEqual(old, now);
};

/** No database has a table without columns. */
const isThere = ({ isActivated, collectionName, properties = [] }: TreeItem): boolean =>
  isActivated !== false && (collectionName === undefined || properties.some((field) => field.isActivated !== false));

/** Views that read a view that is made anew, or a table that is gone, renamed or has other columns. */
const findViewsAbove = (
  models: Versions<Model>,
  differences: Differences,
  renamedViews: readonly Id[],
): readonly Id[] => {
  const { collections = [], views = [] } = models.old;
  const present = { entities: indexById(models.new.collections), views: indexById(models.new.views) };
  const hasOtherColumns = ({ id, properties = [] }: TreeItem): boolean => {
    const fields = indexById(present.entities.get(id)?.properties);
    return properties.some(
      (field) =>
        !fields.has(field.id) ||
        hasOtherType(models, differences, [id, field.id]) ||
        isCalledOtherwise(models, [id, field.id]),
    );
  };
  const changed = new Set<Id>([
    ...collections.flatMap((entity) =>
      !present.entities.has(entity.id) ||
      isCalledOtherwise(models, [entity.id]) ||
      (differences.has(entity.id) && hasOtherColumns(entity))
        ? entity.id
        : [],
    ),
    ...views.flatMap(({ id }) => (!present.views.has(id) || differences.has(id) ? id : [])),
    ...renamedViews,
  ]);
  const gaining = new Set(
    collections.flatMap((entity) => {
      const now = differences.has(entity.id) ? present.entities.get(entity.id)?.properties : undefined;
      return now?.some((field) => !indexById(entity.properties).has(field.id)) ? entity.id : [];
    }),
  );
  if (changed.size + gaining.size === 0 || views.length === 0) return [];

  const namesakes = Map.groupBy<string, TreeItem>([...collections, ...views], (item) =>
    getObjectName(item, 'technical').toLowerCase(),
  );
  const readings = views.flatMap(({ id: reader, viewOn, properties = [], selectStatement }) => {
    const statement = textOrEmpty(selectStatement);
    const query = getDependentEntityNames(statement);
    const showsAll = statement ? countColumns(statement) === undefined : properties.length === 0;
    const sources = [
      viewOn ?? [],
      properties.flatMap(({ refIdPath }) => refIdPath?.[0] ?? []),
      query.flatMap(({ name }) => (namesakes.get(name) ?? []).map((item) => item.id)),
    ].flat();
    return [...new Set(sources)].map((source) => ({ source, reader, showsAll }));
  });
  const readers = Map.groupBy(readings, ({ source }) => source);
  const found = new Set<Id>();
  for (const { source, reader, showsAll } of readings) {
    if (!showsAll || !gaining.has(source) || !present.views.has(reader)) continue;
    changed.add(reader);
    found.add(reader);
  }
  // The list grows while it is read.
  for (const id of changed) {
    for (const { reader } of readers.get(id) ?? []) {
      changed.add(reader);
      if (present.views.has(reader)) found.add(reader);
    }
  }
  return [...found];
};
