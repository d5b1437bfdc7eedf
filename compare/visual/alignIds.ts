import type { Sliced } from '../../common/breathe.ts';
import { isRecordOrList } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getEndsKey } from '../../formats/importing/joinRelationships.ts';
import { createMatcher, foldCase, getFieldKey } from '../../formats/importing/findPartners.ts';
import { pairIds, pairRowIds, type Pairing } from '../../formats/importing/pairIds.ts';
import { canShareSchema } from '../../formats/importing/typesOfSchemas.ts';
import { areNamesWithoutCase } from '../../formats/sql/dialectNames.ts';
import type { Document } from '../../model/document.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, itemLists } from '../../model/modelParts.ts';
import { getProperty, omit, ownValue, textOrEmpty } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { isUsed } from '../../modelling/external/unusedDefinitions.ts';
import { getObjectName, type NameKind } from '../../modelling/labels/objectName.ts';
import { getModelSources } from '../../modelling/lineage/sources.ts';
import { connectsEntitiesOnly } from '../../modelling/items/newFields.ts';
import { isReference } from '../../modelling/navigation.ts';
import type { Matching } from './comparison.ts';
import { pairShownFields } from './pairShownFields.ts';
import { getOtherKind, pairWithContent } from './pairWithContent.ts';

interface Sides {
  readonly target: TargetConfigs;
  readonly left: Document;
  readonly right: Document;
  readonly matching?: Matching | undefined;
}

/**
 * The right document under the ids of the left one, wherever an object of it is found there. From then on, the same id
 * means the same object, also where one names another.
 */
export function* alignIds(sides: Sides): Sliced<Document> {
  const idMap = yield* pairObjects(sides);
  const isSame = Object.keys(idMap).every((id) => idMap[id] === id);

  return isSame ? sides.right : replaceIdsByMap(idMap, sides.right);
}

/** From ids of the right document to those of the left one. */
export function* pairObjects({ target, left, right, matching = 'id' }: Sides): Sliced<IdMap> {
  const idMap: Record<Id, Id> = {};
  const displayName = matching === 'technicalName' ? 'technical' : 'business';
  if (matching === 'id') pairBlocks(left.model, right.model, idMap);
  else
    yield* pairByNames(left.model, right.model, {
      target,
      idMap,
      displayName,
      ignoresCase: areNamesWithoutCase(target),
      ignoresIds: true,
      references: [],
    });
  yield;
  if (matching !== 'id') leaveTakenIds(left.model, right.model, idMap);
  return idMap;
}

/** Pairs the models and all blocks of definitions, whatever their ids are: each model or entity has one of a kind. */
const pairBlocks = (left: Model, right: Model, idMap: Record<Id, Id>): void => {
  const pair = (own: TreeItem | undefined, other: TreeItem | undefined): void => {
    if (own && other) idMap[other.id] = own.id;
  };
  pair(left as TreeItem, right as TreeItem);
  for (const name of definitionBlocks) pair(left[name], right[name]);
  for (const entity of right.collections ?? []) {
    const own = indexById(left.collections).get(entity.id);
    // The name of a reference is empty; its definition has one.
    if (!isReference(own) && !isReference(entity)) pair(own?.definitions, entity.definitions);
  }
};

/** Some targets let a person choose one of the model's sources for a property, which then holds its id. */
const pairSources = (left: Model, right: Model, idMap: Record<Id, Id>): void => {
  const sources = getModelSources(right);
  const findOwn = createMatcher(getModelSources(left), sources, ({ sourceName }) => String(sourceName), true);
  for (const source of sources) {
    const own = findOwn(source);
    if (own) idMap[source.id] = own.id;
  }
};

function* pairByNames(left: Model, right: Model, pairing: Required<Pairing>): Sliced<void> {
  const { target, idMap, displayName } = pairing;
  idMap[right.id] = left.id;
  pairRowIds(omit(left, itemLists), omit(right, itemLists), pairing);
  pairSources(left, right, idMap);
  const users = new Map([...nameUsers(left, displayName), ...nameUsers(right, displayName)]);
  for (const name of definitionBlocks) {
    const own = left[name];
    const other = right[name];
    if (!own || !other) continue;
    idMap[other.id] = own.id;
    // Files may have definitions of one name, and in one file an entity and a field may have it.
    const ofKind: KeyOf = (item, _, kind) => `${item.definitionEntityType} ${getFieldKey(item as Field, kind)}`;
    const inFile: KeyOf = (item, ...rest) => `${item.link} ${ofKind(item, ...rest)}`;
    const withUser =
      (keyOf: KeyOf): KeyOf =>
      (item, ...rest) =>
        `${users.get(item.id) ?? isUsed(item as Definition)} ${keyOf(item, ...rest)}`;
    for (const keyOf of [withUser(inFile), inFile, withUser(ofKind), ofKind]) {
      yield* pairList(own.properties, other.properties, { ...pairing, keyOf, areSame: canShareSchema });
    }
  }

  const nameOf: KeyOf = (item, _, kind) => getObjectName(item, kind);
  const inContainer: KeyOf = (item, idOf, kind) => `${idOf(item.bucketId)} ${getObjectName(item, kind)}`;
  // Each table names its own foreign keys, and each pair of nodes its edges.
  const ends = ['childCollection', ...(connectsEntitiesOnly(target) ? ['parentCollection'] : [])];
  const atEnds: KeyOf = (item, idOf, kind) =>
    [...ends.map((end) => idOf(getProperty(item, end))), getObjectName(item, kind)].join(' ');
  const lists: readonly (readonly [(typeof itemLists)[number], KeyOf])[] = [
    ['buckets', nameOf],
    ['collections', inContainer],
    ['views', inContainer],
    ['relationships', (item, idOf, kind) => `${getEndsKey(item, idOf)} ${getObjectName(item, kind)}`],
    ['relationships', getEndsKey],
    ['relationships', atEnds],
    ['diagramViews', nameOf],
    ['decorativeSymbols', (item, _, kind) => `${item.type} ${getObjectName(item, kind)}`],
  ];
  for (const [list, keyOf] of lists) yield* pairList(left[list], right[list], { ...pairing, keyOf });
  for (const edge of right.graphConnections ?? []) {
    const own = indexById(left.graphConnections).get(ownValue(idMap, edge.id) ?? '');
    if (own) pairIds(own, edge, pairing);
  }
  yield;
  pairShownFields(left, right, pairing);
}

/** By definition, the object that stands for it. It tells definitions of one name apart. */
const nameUsers = (model: Model, displayName: NameKind): ReadonlyMap<Id, string> => {
  const users = new Map<Id, string>();
  const counts = new Map<string, number>();
  for (const list of itemLists) {
    for (const item of (model[list] ?? []) as readonly TreeItem[]) {
      if (!item.ref) continue;
      const name = `${list} ${getObjectName(item, displayName)}`;
      const count = counts.get(name) ?? 0;
      counts.set(name, count + 1);
      if (!users.has(item.ref)) users.set(item.ref, `${name} ${count}`);
    }
  }
  return users;
};

/** The key by which an object is found on the other side. The ids in it are those of the left model. */
export type KeyOf = (item: TreeItem, idOf: (id: unknown) => string, kind: NameKind) => string;

interface Search extends Pairing {
  readonly keyOf: KeyOf;
  /** Whether two objects of one key can be the same. */
  readonly areSame?: (own: TreeItem, other: TreeItem) => boolean;
}

/**
 * Objects with the same key are paired in their order, unless a better key has paired them already. People may call
 * something otherwise than its database: what is left by one kind of name is looked for by the other.
 */
function* pairList(
  left: readonly TreeItem[] = [],
  right: readonly TreeItem[] = [],
  { keyOf, areSame = () => true, ...pairing }: Search,
): Sliced<void> {
  const { idMap, displayName, ignoresCase } = pairing;
  // What has no partner is nothing that the left model has, even under the same id.
  const idOf = (id: unknown): string => ownValue(idMap, textOrEmpty(id)) ?? (id ? `right ${textOrEmpty(id)}` : '');
  for (const kind of [displayName, getOtherKind(displayName)]) {
    const taken = new Set(right.flatMap(({ id }) => ownValue(idMap, id) ?? []));
    const owns = left.filter(({ id }) => !taken.has(id));
    const others = right.filter(({ id }) => !Object.hasOwn(idMap, id));
    if (owns.length === 0 || others.length === 0) return;

    const keyOfOwn = (item: TreeItem): string => keyOf(item, textOrEmpty, kind);
    const keyOfOther = (item: TreeItem): string => keyOf(item, idOf, kind);
    const fold = ignoresCase ? foldCase(owns.map(keyOfOwn), others.map(keyOfOther)) : String;
    const free = Map.groupBy(owns, (item) => fold(keyOfOwn(item)));
    for (const item of others) {
      const found = free.get(fold(keyOfOther(item))) ?? [];
      const place = found.findIndex((own) => areSame(own, item));
      const [own] = place < 0 ? [] : found.splice(place, 1);
      if (own) pairWithContent(own, item, pairing);
      yield;
    }
  }
}

/** An id that another object has on the left would make one of two. */
const leaveTakenIds = (left: Model, right: Model, idMap: Record<Id, Id>): void => {
  const unpaired = new Set(listIds(right, (id) => !Object.hasOwn(idMap, id)));
  const taken = unpaired.size > 0 ? listIds(left, (id) => unpaired.has(id)) : [];
  for (const id of taken) idMap[id] = getAssociatedId('right', id);
};

/** The objects of a few ids, out of hundreds of thousands. */
const listIds = (value: unknown, isWanted: (id: Id) => boolean, found: Id[] = []): readonly Id[] => {
  if (!isRecordOrList(value)) return found;

  const { id } = value;
  if (typeof id === 'string' && isWanted(id)) found.push(id);
  for (const key in value) if (typeof value[key] === 'object') listIds(value[key], isWanted, found);
  return found;
};

/** By ids, as long as the models share any: then they are versions of one model. */
export const determineMatching = (left: Model, right: Model): Matching => {
  const old = left.collections ?? [];
  const current = right.collections ?? [];
  const areApart = old.length > 0 && current.length > 0 && !current.some(({ id }) => indexById(old).has(id));
  return areApart ? 'technicalName' : 'id';
};
