import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById, changeByIds } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { hasSameWords } from '../../modelling/names/splitWords.ts';
import type { ModelParts } from '../reading/reader.ts';
import type { Joining } from './joining.ts';
import { listNames, withNamesOf } from './namesOfModel.ts';
import { joinRead } from './placeFields.ts';

interface Placed {
  readonly parts: ModelParts;
  /** The model's tables for read ones, by the ids of these. */
  readonly owners: ReadonlyMap<Id, Entity>;
}

/**
 * In a target without nesting, the document `home` becomes a table, and its holder gets the foreign key `home_id`. If the
 * model has that key already, the document belongs to the table that the key refers to, whatever that is called.
 */
export const placeInKeyTables = (model: Model, parts: ModelParts, joining: Joining): Placed => {
  const owners = new Map<Id, Entity>();
  const placed = (parts.relationships ?? []).reduce((changed, { id }) => {
    const relationship = indexById(changed.relationships).get(id);
    const table = relationship && findKeyTable(model, changed, relationship);
    if (!table) return changed;

    const { own, readId, holderId, partners } = table;
    const nameFields = (entity: Entity): Entity => ({
      ...entity,
      properties: entity.properties?.map((field) => withNamesOf(partners.get(field.id), field)),
    });
    const named = changeByIds(changed.collections ?? [], new Set([readId, holderId]), nameFields);
    const collections = changeById(named, readId, (read) => withNamesOf(own, read));
    // Several documents may belong to one table: `home` and `work`.
    const read = indexById(collections).get(readId);
    const first = collections.find((each) => each !== read && isCalled(own, each));
    owners.set(first?.id ?? readId, own);
    if (!first || !read) return { ...changed, collections };

    const idMap = {};
    const joined = joinRead(first as unknown as Field, read as unknown as Field, { ...joining, idMap });
    const others = collections.filter((each) => each !== read);
    return {
      ...changed,
      collections: changeById(others, first.id, () => joined as unknown as Entity),
      relationships: replaceIdsByMap(idMap, changed.relationships),
    };
  }, parts);
  return { parts: placed, owners };
};

const isCalled = (own: TreeItem, read: TreeItem): boolean => listNames(own).includes(getObjectName(read, 'technical'));

/** Finds the model's table for one that was made of a document, and the model's fields for those at both ends of the key. */
const findKeyTable = (
  model: Model,
  { collections }: ModelParts,
  { parentCollection = '', childCollection = '', parentField, childField }: RelationshipRecord,
) => {
  const [read, holder] = [parentCollection, childCollection].map((id) => indexById(collections).get(id));
  if (!read || !getProperty(read, 'normalizationSourceFieldId') || !holder || read === holder) return undefined;
  const ownHolders = model.collections?.filter((each) => each.id === holder.id || isCalled(each, holder)) ?? [];
  const [foreignKey = ''] = findEnds(childField);
  const field = indexById(holder.properties).get(foreignKey);
  const ownField = ownHolders.length === 1 && field && findKey(ownHolders[0], field);
  const key = ownField && model.relationships?.find((each) => findEnds(each.childField).join() === ownField.id);
  const own = key && indexById(model.collections).get(key.parentCollection ?? '');
  if (!own) return undefined;

  const ownKeys = findEnds(key.parentField).map((id) => indexById(own.properties).get(id));
  const keys = findEnds(parentField).map((id, index) => [id, ownKeys[index]] as const);
  return { own, readId: read.id, holderId: holder.id, partners: new Map([...keys, [foreignKey, ownField]]) };
};

const findEnds = (end: RelationshipRecord['childField']): readonly Id[] =>
  getFieldPaths(end).map((path) => path.at(-1) ?? '');

/** The foreign key may be called `HomeId` in the model. */
const findKey = ({ properties = [] }: TreeItem = { id: '' }, read: Field): Field | undefined =>
  properties.find((own) => isCalled(own, read)) ??
  properties.find((own) => listNames(own).some((name) => hasSameWords(name, getObjectName(read, 'technical'))));
