import { isEqual } from '../../common/records.ts';
import { indexUsers } from '../../formats/delta/definitionUse.ts';
import type { Versions } from '../../formats/delta/delta.ts';
import type { Difference } from '../../formats/delta/nodes.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';

type Differences = ReadonlyMap<Id, Difference>;

/**
 * Objects that stay as they are, and that a database must change all the same: columns of a type whose definition has
 * changed, keys between columns that have, and views that call their sources by the old names.
 */
export const findFollowers = (models: Versions<Model>, differences: Differences): ReadonlyMap<Id, Difference> => {
  const entities = findUsers(models, differences);
  const known = new Map([...differences, ...entities]);
  const others = [...findRelationships(models, known), ...findViews(models, known)];
  return new Map([...entities, ...others.map((id) => [id, { keywords: [], fieldIds: new Set<Id>() }] as const)]);
};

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

const findRelationships = (models: Versions<Model>, differences: Differences): readonly Id[] => {
  const hasChanged = (path: IdPath): boolean => {
    const [entityId = '', fieldId = ''] = [path[0], path.at(-1)];
    if (!differences.get(entityId)?.fieldIds.has(fieldId)) return false;
    const [old, now] = [models.old, models.new].map((model) => {
      const entity = indexById(model.collections).get(entityId);
      const field = entity && findFieldById(entity, fieldId);
      return field && pick(field, keywordsOfType);
    });
    return old !== undefined && now !== undefined && !isEqual(old, now);
  };
  return (models.new.relationships ?? []).flatMap(({ id, parentField, childField }) =>
    !differences.has(id) && [...getFieldPaths(parentField), ...getFieldPaths(childField)].some(hasChanged) ? id : [],
  );
};

const keywordsOfType =
  'type childType mode length maxLength hasMaxLength precision scale ref refIdPath isActivated'.split(' ');

const findViews = (models: Versions<Model>, differences: Differences): readonly Id[] => {
  const nameSource = (model: Model, path: IdPath): readonly unknown[] => {
    const source = findInLists<TreeItem>([model.collections, model.views], path[0] ?? '');
    const container = indexById(model.buckets).get(String(source?.['bucketId']));
    const field = source && path[1] ? indexById(source.properties).get(path[1]) : undefined;
    return [source, container, field].map((item) => item && pick(item, keywordsOfName));
  };
  return (models.new.views ?? []).flatMap(({ id, viewOn, properties = [] }) => {
    if (differences.has(id)) return [];
    const paths = [
      ...(viewOn ? [[viewOn]] : []),
      ...properties.flatMap(({ refIdPath }) => (refIdPath ? [refIdPath] : [])),
    ];
    return paths.every((path) => isEqual(nameSource(models.old, path), nameSource(models.new, path))) ? [] : id;
  });
};

const keywordsOfName = ['name', 'code', 'collectionName', 'isActivated'];
