import type { Sliced } from '../../common/breathe.ts';
import { getFieldKey, pairIds, pairRowIds } from '../../formats/importing/pairIds.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { definitionBlocks } from '../../model/modelParts.ts';
import { ownValue, textOrEmpty } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { alignIds, describeEnds, determineMatching, type KeyOf } from '../visual/alignIds.ts';
import type { ComparisonRequest } from '../visual/comparison.ts';

/**
 * The right version under the ids of the left one, where both mean the same object. Two people may have read one
 * database, or added the same table or column, each under ids of its own: the merged model would have all that twice,
 * and nobody would be asked about what differs in it.
 */
export function* findSameObjects(
  { left, right, options: { matching = 'id' } = {} }: ComparisonRequest,
  base: Document,
): Sliced<Document> {
  const areApart = determineMatching(left.model, right.model) !== 'id';
  if (areApart && matching !== 'id') return yield* alignIds({ left, right, matching });

  // Versions share most entities of a large model. What is the same in all of them needn't be looked into.
  const isShared = (entity: Entity): boolean =>
    [base, left, right].every(({ model }) => indexById(model.collections).get(entity.id) === entity);
  const listIds = ({ model }: Document): IdSet =>
    collectIds({ ...model, collections: model.collections?.filter((entity) => !isShared(entity)) });
  const [known, ofLeft, ofRight] = [listIds(base), listIds(left), listIds(right)];
  yield;
  const search = { known, ofLeft, ofRight, idMap: {} as Record<Id, Id> };
  for (const block of definitionBlocks) {
    yield* pairAdded(search, left.model[block]?.properties, right.model[block]?.properties, nameDefinition);
  }
  for (const [list, keyOf] of lists) yield* pairAdded(search, left.model[list], right.model[list], keyOf);

  // What has a place of its own keeps it, also where a row of the same name was deleted and added again.
  const found = Object.entries(search.idMap).filter(
    ([id, own]) => !known.has(id) && !ofLeft.has(id) && !ofRight.has(own),
  );
  return found.length > 0 ? replaceIdsByMap(Object.fromEntries(found), right) : right;
}

type IdSet = ReadonlySet<Id>;

interface Search {
  /** The ids of the version that both come from. */
  readonly known: IdSet;
  readonly ofLeft: IdSet;
  readonly ofRight: IdSet;
  /** From those of the right side to those of the left one. */
  readonly idMap: Record<Id, Id>;
}

/** Among siblings, and in what is in them on both sides. */
function* pairAdded(
  search: Search,
  left: readonly TreeItem[] = [],
  right: readonly TreeItem[] = [],
  keyOf: KeyOf = nameField,
): Sliced<void> {
  const { known, ofLeft, ofRight, idMap } = search;
  const idOf = (id: unknown): string => ownValue(idMap, textOrEmpty(id)) ?? textOrEmpty(id);
  const free = Map.groupBy(
    left.filter(({ id }) => !known.has(id) && !ofRight.has(id)),
    (item) => keyOf(item, textOrEmpty),
  );
  for (const item of right) {
    const own = indexById(left).get(item.id);
    const key = !known.has(item.id) && !ofLeft.has(item.id) && keyOf(item, idOf);
    const twin = key ? free.get(key)?.shift() : undefined;
    if (twin) pairIds(twin, item, { idMap, displayName: 'business' });
    if (!own || own === item) continue;

    yield* pairAdded(search, own.properties, item.properties);
    yield* pairAdded(search, own.definitions?.properties, item.definitions?.properties);
    pairRowIds(own, item, { idMap });
    yield;
  }
}

/** What has no name, such as the items of an array, may well be there twice. */
const nameField: KeyOf = (item) => {
  const { choice, conditional, arrayItem, subschema } = item as Field;
  return getObjectName(item) && !choice && !conditional && !arrayItem && !subschema
    ? getFieldKey(item as Field, 'business')
    : '';
};

const nameDefinition: KeyOf = (item, idOf) =>
  `${textOrEmpty(item['link'])} ${textOrEmpty(item['definitionEntityType'])} ${nameField(item, idOf)}`;

const nameInContainer: KeyOf = (item, idOf) => `${idOf(item['bucketId'])} ${getObjectName(item)}`;

/** Between the same fields, it is the same one. Entities may have many to each other. */
const nameRelationship: KeyOf = (item, idOf) => {
  const { parentField, childField } = item as Partial<RelationshipRecord>;
  const hasFields = parentField?.length && childField?.length;
  return `${describeEnds(item, idOf)} ${hasFields ? '' : getObjectName(item)}`;
};

const lists = [
  ['buckets', (item: TreeItem) => getObjectName(item)],
  ['collections', nameInContainer],
  ['views', nameInContainer],
  ['relationships', nameRelationship],
] as const;
