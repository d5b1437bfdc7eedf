import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { Joining } from './joining.ts';
import { listNames, withNamesOf } from './namesOfModel.ts';
import { joinRead } from './placeFields.ts';

/**
 * In a target without nesting, the document `home` becomes a table, and its holder gets the foreign key `home_id`. If the
 * model has that key already, the document belongs to the table that the key refers to, whatever that is called.
 */
export const placeInKeyTables = (model: Model, parts: ModelParts, joining: Joining): ModelParts => {
  const placed = new Map<Id, Id>();
  return (parts.relationships ?? []).reduce((changed, { id }) => {
    const relationship = indexById(changed.relationships).get(id);
    const table = relationship && findKeyTable(model, changed, relationship);
    if (!table) return changed;

    const { own, read, keys } = table;
    const properties = keys.reduce(
      (fields, [ownKey, key]) => changeById(fields, key, (field) => withNamesOf(ownKey, field)),
      read.properties ?? [],
    );
    const named: Entity = { ...withNamesOf(own, read), properties };
    const firstId = placed.get(own.id) ?? changed.collections?.find((each) => each !== read && isCalled(own, each))?.id;
    placed.set(own.id, firstId ?? read.id);
    const first = indexById(changed.collections).get(firstId ?? '');
    if (!first) return { ...changed, collections: changeById(changed.collections ?? [], read.id, () => named) };

    // Several documents may belong to one table: `home` and `work`.
    const idMap = {};
    const joined = joinRead(first as unknown as Field, named as unknown as Field, { ...joining, idMap });
    const others = changed.collections?.filter((each) => each !== read) ?? [];
    return {
      ...changed,
      collections: changeById(others, first.id, () => joined as unknown as Entity),
      relationships: replaceIdsByMap(idMap, changed.relationships),
    };
  }, parts);
};

const isCalled = (own: TreeItem, read: TreeItem): boolean => listNames(own).includes(getObjectName(read, 'technical'));

const findKeyTable = (
  model: Model,
  { collections }: ModelParts,
  { parentCollection = '', childCollection = '', parentField, childField }: RelationshipRecord,
) => {
  const [read, holder] = [parentCollection, childCollection].map((id) => indexById(collections).get(id));
  if (!read || !getProperty(read, 'normalizationSourceFieldId') || !holder || read === holder) return undefined;
  const ownHolder = model.collections?.filter((each) => isCalled(each, holder)) ?? [];
  const findEnds = (end: RelationshipRecord['childField']) => getFieldPaths(end).map((path) => path.at(-1) ?? '');
  const [foreignKey = ''] = findEnds(childField);
  const field = holder.properties?.find(({ id }) => id === foreignKey);
  const ownField = ownHolder.length === 1 && field && ownHolder[0]?.properties?.find((each) => isCalled(each, field));
  const key = ownField && model.relationships?.find((each) => findEnds(each.childField).join() === ownField.id);
  const own = key && indexById(model.collections).get(key.parentCollection ?? '');
  if (!own || isCalled(own, read)) return undefined;

  const ownKeys = findEnds(key.parentField).flatMap((id) => own.properties?.find((each) => each.id === id) ?? []);
  const keys = findEnds(parentField).flatMap((id, index) => {
    const ownKey = ownKeys[index];
    return ownKey ? [[ownKey, id] as const] : [];
  });
  return { own, read, keys };
};
