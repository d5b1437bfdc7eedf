import { getContainerLevel } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { pick, textOf, textOrEmpty } from '../../model/objects.ts';
import { sizeKeys } from '../../model/propertyRoles.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import type { View } from '../../model/view.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { indexUsers } from './definitionUse.ts';
import { findMeetings, isAlwaysFilled } from '../../modelling/relationships/joinedTables.ts';
import { relationshipsOf } from '../../modelling/relationships/relationshipsOf.ts';

// The objects around a changed one. They may be unchanged, but a script must be able to name them.

/** The container of an object. */
export interface ContainerData {
  readonly keyspaceName?: string;
  readonly bucketProperties?: Readonly<Record<string, unknown>>;
}

/** The parts of an entity or a view that its neighbours need. */
export interface Neighbour extends Entity {
  readonly compMod: ContainerData & {
    readonly newProperties: readonly [];
    /** Whether it really has no fields. Otherwise they are only left out, since none of them matters here. */
    readonly isEmpty?: boolean;
  };
}

export const describeContainer = (target: TargetConfigs, model: Model, { bucketId }: TreeItem): ContainerData => {
  const container = indexById(model.buckets).get(textOf(bucketId) ?? '');
  if (!container) return {};

  const keywords = getContainerLevel(target)[0]?.structure.flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
  return { keyspaceName: getNameInDatabase(container), bucketProperties: pick(container, keywords ?? []) };
};

export const readContainer = (id: Id, { keyspaceName = '', bucketProperties }: ContainerData): Container => ({
  name: keyspaceName,
  ...bucketProperties,
  id,
});

export interface RelationshipEnds {
  readonly parent?: Neighbour | undefined;
  readonly child?: Neighbour | undefined;
  /** Those of the old version, if it stays until the new one is a foreign key. */
  readonly standing?: RelationshipEnds;
}

export const describeEnds = (
  target: TargetConfigs,
  model: Model,
  { parentCollection, childCollection, parentField, childField }: RelationshipRecord,
): RelationshipEnds => {
  const describe = (id: Id | undefined, end: RelationshipRecord['parentField']) =>
    describeNeighbour(target, model, id, new Set(getFieldPaths(end).map((path) => path.at(-1) ?? '')));
  return { parent: describe(parentCollection, parentField), child: describe(childCollection, childField) };
};

/** The sources of a view. */
export interface Sources {
  readonly relatedEntities: readonly Neighbour[];
  /** The relationships that show how its entities are joined. */
  readonly relatedRelationships: readonly RelationshipRecord[];
}

/** @param read what its query reads. A script needs the names of all columns there to tell whose each one is. */
export const describeSources = (
  target: TargetConfigs,
  model: Model,
  { viewOn, properties = [], selectStatement }: View,
  read: readonly TreeItem[],
): Sources => {
  const shown = new Map<Id, Set<Id>>(viewOn ? [[viewOn, new Set()]] : []);
  for (const { refType, refIdPath: [entityId = '', fieldId = ''] = [] } of properties) {
    if (refType === 'collectionReference') shown.set(entityId, (shown.get(entityId) ?? new Set()).add(fieldId));
  }
  const isUsable = (id: Id): boolean => indexById(model.collections).get(id)?.isActivated !== false;
  const joining = textOrEmpty(selectStatement) ? [] : findMeetings(model, [...shown.keys()], isUsable);
  for (const id of joining) shown.set(id, new Set());
  const joins = new Set(
    [...shown.keys()].flatMap((id) =>
      relationshipsOf(model, id).filter(
        ({ parentCollection = '', childCollection = '' }) =>
          parentCollection !== childCollection && shown.has(parentCollection) && shown.has(childCollection),
      ),
    ),
  );
  for (const { parentField, childField } of joins) {
    for (const [entityId = '', fieldId = ''] of [...getFieldPaths(parentField), ...getFieldPaths(childField)])
      shown.get(entityId)?.add(fieldId);
  }
  for (const { id, properties: columns = [] } of read) shown.set(id, new Set(columns.map((column) => column.id)));
  return {
    relatedEntities: [...shown].flatMap(([id, fieldIds]) => describeNeighbour(target, model, id, fieldIds) ?? []),
    relatedRelationships: [...joins],
  };
};

/** The entities that use a definition, by the names of their containers, with the fields that do. */
export interface Users {
  readonly bucketsWithCurrentDefinition: Readonly<Record<string, readonly Neighbour[]>>;
}

export const describeUsers = (target: TargetConfigs, model: Model, definitionId: Id): Users => {
  const users = [...(indexUsers(model).get(definitionId) ?? [])].flatMap(
    ([entityId, fieldIds]) => describeNeighbour(target, model, entityId, fieldIds) ?? [],
  );
  const groups = Map.groupBy(users, ({ compMod: { keyspaceName = '' } }) => keyspaceName);
  return { bucketsWithCurrentDefinition: Object.fromEntries(groups) };
};

const describeNeighbour = (
  target: TargetConfigs,
  model: Model,
  id: Id | undefined,
  fieldIds: ReadonlySet<Id>,
): Neighbour | undefined => {
  const item = findInLists<TreeItem>([model.collections, model.views], id ?? '');
  if (!item) return undefined;

  const { properties = [] } = item;
  const fields = properties.filter((field) => fieldIds.has(field.id));
  const isEmpty = properties.length === 0 && indexById(model.collections).has(item.id);
  return {
    ...pick(item, ['code', 'isActivated', 'bucketId', 'isCaseSensitive']),
    id: item.id,
    collectionName: textOf(item.collectionName) ?? item.name ?? '',
    properties: fields.map(
      (field) =>
        ({ ...pick(field, keywordsOfNeighbour), ...(isAlwaysFilled(field) && { required: true }) }) as unknown as Field,
    ),
    compMod: { newProperties: [], ...(isEmpty && { isEmpty }), ...describeContainer(target, model, item) },
  };
};

/** With the sizes, by which a script sees whether a foreign key joins columns of one type. */
const keywordsOfNeighbour = [
  ...'id name code type childType mode isActivated expression ref refType refIdPath'.split(' '),
  ...sizeKeys,
];
