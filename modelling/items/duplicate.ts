import { mapValues } from '../../common/records.ts';
import type { ReferenceDiff, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id, type IdMap } from '../../model/ids.ts';
import { isRecord, isTextList, omit, ownValue, recordOrEmpty } from '../../model/objects.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import type { SystemData } from '../../model/systemData.ts';
import { filterRedundantReferenceDiff } from '../references/editDiff.ts';
import { deleteRelationshipLinks } from './relationshipLinks.ts';

export interface Renewed<Item> {
  readonly item: Item;
  /** From the old ids to the new ones. Ids inside the tree have been replaced already. */
  readonly idMap: IdMap;
}

/**
 * Gives an item and everything below it new ids, also in its internal definitions, and removes what the fields repeat
 * of the original's relationships.
 * @param start.idMap ids that are decided already. The new ones are added, too
 * @param start.createId makes the new id of an old one, for copies whose ids must be the same each time
 */
export const renewIds = <Item extends TreeItem>(
  original: Item,
  start: { readonly id?: Id; readonly idMap?: Record<Id, Id>; readonly createId?: (oldId: Id) => Id } = {},
): Renewed<Item> => {
  const { createId = getNewGuid, idMap = {} } = start;

  const renewed = new Map<Id, Id>();

  /** An id that stands twice in the tree, such as that of a reference within its own content, gets two new ones. */
  const renewId = (oldId: Id, newId?: Id): Id => {
    const former = renewed.get(oldId);
    const id = former ? createId(former) : (idMap[oldId] = newId ?? idMap[oldId] ?? createId(oldId));
    renewed.set(oldId, id);
    return id;
  };

  // The rows of keys and indexes may name any field, and fields may require their siblings.
  const decideIds = ({ properties = [], definitions }: TreeItem): void => {
    for (const each of [...properties, ...(definitions ? [definitions] : [])]) {
      idMap[each.id] ??= createId(each.id);
      decideIds(each);
    }
  };

  const renew = <Any extends TreeItem>(item: Any, newId?: Id, isDecided = false): Any => {
    const id = renewId(item.id, newId);
    if (!isDecided) decideIds(item);
    const properties = item.properties?.map((field) => renew(field, undefined, true));
    const definitions = item.definitions && renew(item.definitions, undefined, true);
    const referenceDiff = item.referenceDiff && renewDifferences(item.referenceDiff);
    const copy: Any = {
      ...renewRows(deleteRelationshipLinks(item), idMap, renewId),
      id,
      ...(properties && { properties }),
      ...(definitions && { definitions }),
      ...(item.quorvelanMeta && { quorvelanMeta: renewNotes(item.quorvelanMeta, idMap) }),
    };
    // A difference that consisted of a relationship only is empty now.
    return referenceDiff ? filterRedundantReferenceDiff({ ...copy, referenceDiff }) : copy;
  };

  /**
   * Only fields that the reference has added get new ids. All other ids in the differences are those of the definition.
   */
  const renewDifferences = (difference: ReferenceDiff): ReferenceDiff => {
    const properties = difference.properties?.map((entry) =>
      isAddedInReference(entry) ? renew(entry as TreeItem) : renewDifferences(entry),
    );
    const definitions = difference.definitions && renewDifferences(difference.definitions);
    const own = omit(difference, relationshipLinkKeys) as TreeItem;
    return {
      ...renewRows(own, idMap),
      ...(properties && { properties }),
      ...(definitions && { definitions }),
    } as ReferenceDiff;
  };

  return { item: renew(original, start.id), idMap };
};

/** Rows and blocks of properties have ids, too, and those of keys name fields. */
const renewRows = <Item extends TreeItem>(item: Item, idMap: IdMap, renewId?: (oldId: Id) => Id): Item => {
  const renewValue = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(renewValue);
    if (!isRecord(value)) return value;

    const { id, keyId, path, ...others } = value;
    return {
      ...(typeof id === 'string' && { id: renewId ? renewId(id) : id }),
      ...(typeof keyId === 'string' && { keyId: idMap[keyId] ?? keyId }),
      ...('path' in value && { path: isTextList(path) ? path.map((step) => ownValue(idMap, step) ?? step) : path }),
      ...mapValues(others, renewValue),
    };
  };

  return mapValues(item, (value, key) => {
    if (key === 'dependencies' && Array.isArray(value)) return value.map((id: Id) => ownValue(idMap, id) ?? id);
    return typeof value !== 'object' || keysWithForeignIds.has(key) ? value : renewValue(value);
  }) as Item;
};

/** Some notes tell about the item's own fields. The others name what lies elsewhere. */
const renewNotes = (notes: SystemData, idMap: IdMap): SystemData => {
  const { keyOrder, validatorOnServer } = notes;
  const { fieldNames } = recordOrEmpty(validatorOnServer);
  const renew = (id: Id): Id => ownValue(idMap, id) ?? id;
  return {
    ...notes,
    ...(keyOrder && { keyOrder: keyOrder.map(renew) }),
    ...(isRecord(fieldNames) && {
      validatorOnServer: {
        ...recordOrEmpty(validatorOnServer),
        fieldNames: Object.fromEntries(Object.entries(fieldNames).map(([id, name]) => [renew(id), name])),
      },
    }),
  };
};

/** Properties whose ids belong to a definition or another item, or to fields that have been renewed already. */
const keysWithForeignIds: ReadonlySet<string> = new Set([
  'definitionRefs',
  'definitions',
  'properties',
  'quorvelanMeta',
  'refIdPath',
  'referenceDiff',
  'role',
]);

/** Marks of fields that decide where and in which order data is stored. */
export const dropPartSortKeys = <Item extends TreeItem>(item: Item): Item => omit(item, partAndSortKeys);

const partAndSortKeys = ['partitionKey', 'sortKey'];
