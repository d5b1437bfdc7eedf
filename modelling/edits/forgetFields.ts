import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { changeById, mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { indexFields } from '../fieldIndex.ts';
import { beginsWith } from '../itemPaths.ts';
import { removeFromCompositeKeys } from '../keys/compositeKeys.ts';
import { mapKeyRows, type KeyRow } from '../keys/keyLinks.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';

/** Takes a field, and all below it, out of the keys and indexes of its entity and of containers. */
export const forgetInKeys = (target: TargetConfigs, model: Model, { field, path }: FieldAtPath): Model => {
  const ids: ReadonlySet<Id> = new Set([field.id, ...indexFields(field).keys()]);
  const change = (row: KeyRow): KeyRow | undefined =>
    ids.has(row.keyId ?? '') || (row.path && beginsWith(row.path, path)) ? undefined : row;
  const [ownerId = ''] = path;
  const { collections, buckets } = model;

  return {
    ...model,
    ...(collections && {
      collections: changeById(collections, ownerId, (entity) =>
        mapPropertiesWithDefinitions(
          removeFromCompositeKeys(target, entity, ids),
          <Item extends TreeItem>(item: Item) =>
            mapKeyRows({ target, item, category: item.id === ownerId ? 'collection' : 'field', change }),
        ),
      ),
    }),
    ...(buckets && { buckets: mapList(buckets, (item) => mapKeyRows({ target, item, category: 'bucket', change })) }),
  };
};

export interface FieldAtPath {
  readonly field: Field;
  readonly path: IdPath;
}

/**
 * Takes a field, and all below it, out of relationships, each with the one that it is paired with. A relationship that
 * joins nothing any more is removed.
 */
export const forgetInRelationships = (model: Model, path: IdPath): Model =>
  forgetEnds(model, path.slice(0, 1), (end) => beginsWith(end, path));

/** The same for whichever fields of these entities are gone. */
export const forgetEnds = (model: Model, ownerIds: Iterable<Id>, isGone: (end: IdPath) => boolean): Model => {
  const joined = [...ownerIds].flatMap((id) => relationshipsOf(model, id));
  const affected = new Set(joined.filter((each) => getEnds(each).some(isGone)));
  if (affected.size === 0) return model;

  const { relationships = [] } = model;
  return withRelationships(
    model,
    relationships.flatMap((each) => (affected.has(each) ? (withoutPairs(each, isGone) ?? []) : each)),
  );
};

const getEnds = ({ parentField, childField }: RelationshipRecord): readonly IdPath[] => [
  ...getFieldPaths(parentField),
  ...getFieldPaths(childField),
];

const withoutPairs = (
  relationship: RelationshipRecord,
  isGone: (path: IdPath) => boolean,
): RelationshipRecord | undefined => {
  const [parents, children] = [getFieldPaths(relationship.parentField), getFieldPaths(relationship.childField)];
  const isKept = (path: IdPath | undefined): boolean => !path || !isGone(path);
  const stays = (_path: IdPath, index: number): boolean => isKept(parents[index]) && isKept(children[index]);
  const childField = children.filter(stays);
  // One between whole entities goes on joining those.
  return childField.length > 0 || relationship.level === 'entity'
    ? { ...relationship, parentField: parents.filter(stays), childField }
    : undefined;
};

/** What views show of a field goes with it. */
export const forgetInViews = (model: Model, path: IdPath): Model => {
  const { views } = model;
  const changed = mapList(views ?? [], (view) => withoutShownFields(view, (shown) => beginsWith(shown, path)));

  return views && changed !== views ? { ...model, views: changed } : model;
};

/** A view without the fields that show these, also inside of its lookups and subqueries. */
export const withoutShownFields = <Item extends TreeItem>(item: Item, isLost: (path: IdPath) => boolean): Item => {
  const { properties } = item;
  if (!properties) return item;

  const kept = without<Field>(properties, ({ refIdPath }) => refIdPath !== undefined && isLost(refIdPath));
  const changed = mapList(kept, (field) => withoutShownFields(field, isLost));
  return changed === properties ? item : { ...item, properties: changed };
};
