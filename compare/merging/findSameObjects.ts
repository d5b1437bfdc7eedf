import type { Sliced } from '../../common/breathe.ts';
import { memoize } from '../../common/memoize.ts';
import { followInEntity } from '../../formats/following/followNames.ts';
import { getRelationshipKey } from '../../formats/importing/joinRelationships.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { foldCase, getFieldKey } from '../../formats/importing/findPartners.ts';
import {
  getAlternatives,
  pairAddedInReference,
  pairRowIds,
  pairSources,
  type Pairing,
} from '../../formats/importing/pairIds.ts';
import { canShareSchema } from '../../formats/importing/typesOfSchemas.ts';
import { areNamesWithoutCase } from '../../formats/sql/dialectNames.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, itemLists } from '../../model/modelParts.ts';
import { omit, ownValue, textOrEmpty } from '../../model/objects.ts';
import { collectIds, replaceIdsByMap } from '../../model/replaceIds.ts';
import { isUsed } from '../../modelling/external/unusedDefinitions.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getOriginId } from '../../modelling/polyglot/links.ts';
import { deriveRead, withSharedDefinitions } from './deriveRead.ts';
import { withReadByBoth } from './restoreRead.ts';
import { determineMatching, pairObjects, type KeyOf } from '../visual/alignIds.ts';
import { pairWithContent } from '../visual/pairWithContent.ts';
import { takeSaidCardinalities } from './unsaidCardinalities.ts';
import { withCommonIds } from '../visual/commonIds.ts';
import type { ComparisonRequest } from '../visual/comparison.ts';

interface SameObjects<Base> {
  readonly left: Document;
  readonly right: Document;
  readonly base: Base;
  /** All ids in the base, but for those in entities that are the same in all versions. */
  readonly baseIds: ReadonlySet<Id>;
}

/**
 * All versions with one id for each object. Two people may have read one database, or added the same table or column,
 * each under ids of its own: the merged model would have all that twice, and nobody would be asked about what differs in
 * it. Which id stays doesn't depend on who merges.
 */
export function* findSameObjects<Base extends Document>(
  { target, left: ours, right: theirs, options: { matching = 'id' } = {} }: ComparisonRequest,
  ancestor: Base,
): Sliced<SameObjects<Base>> {
  const [one, another, origin] = withCommonIds([ours, theirs, ancestor] as const);
  const [left, given] = [deriveRead(target, one, another), deriveRead(target, another, one)];
  const former = withSharedDefinitions(target, origin, { left, right: given });
  yield;
  const versions = { left: left.model, right: given.model, base: former.model };
  const base = { ...former, model: withReadByBoth(target, versions) };
  yield;
  const takenOver = pairTakenOver({ ...versions, base: base.model });
  const right = replaceIds(takenOver, given);
  // Versions share most entities of a large model. What is the same in all of them needn't be looked into.
  const isShared = (entity: Entity): boolean =>
    [base, left, right].every(({ model }) => indexById(model.collections).get(entity.id) === entity);
  const listIds = memoize(({ model }: Document): IdSet => {
    const { collections = [] } = model;
    const changed = collections.filter((entity) => !isShared(entity));
    return collectIds({ ...model, collections: changed }, new Set(collections.map(({ id }) => id)));
  });
  const ofLeft = listIds(left);
  const ofRight = listIds(right);
  const ofBase = listIds(base);
  yield;
  // What was deleted and created anew under its name has another id on that side.
  const replacedByLeft = yield* pairModels({
    target,
    own: { model: left.model, taken: [ofBase, ofRight] },
    other: { model: base.model, taken: [ofLeft] },
  });
  const known = replaceIds(replacedByLeft, base);
  const renamed = replaceIds(replacedByLeft, right);
  const ofKnown = listIds(known);
  const replacedByRight = yield* pairModels({
    target,
    own: { model: known.model, taken: [listIds(renamed)] },
    other: { model: renamed.model, taken: [ofKnown, ofLeft] },
  });
  const followed = replaceIds(replacedByRight, renamed);

  const areApart = matching !== 'id' && determineMatching(left.model, followed.model) !== 'id';
  // What both have added. Or one has renamed or moved something, and the other one lacks that, and has a new one in its
  // place: a database does so when it is read again.
  const addedByRight = areApart
    ? yield* pairObjects({ target, left, right: followed, matching })
    : yield* pairModels({
        target,
        own: { model: left.model, taken: [listIds(followed)] },
        other: { model: followed.model, taken: [ofKnown, ofLeft] },
      });
  const joined = replaceIds(addedByRight, followed);
  const addedByLeft = areApart
    ? {}
    : yield* pairModels({
        target,
        own: { model: left.model, taken: [ofKnown, listIds(joined)] },
        other: { model: joined.model, taken: [ofLeft] },
      });
  const paired = replaceIds(addedByLeft, joined);
  const found = [takenOver, replacedByLeft, replacedByRight, addedByRight, addedByLeft].flatMap((idMap) =>
    Object.entries(idMap).filter(([id, ownId]) => id !== ownId && (!areApart || ofLeft.has(ownId))),
  );
  if (found.length === 0) return { left, right, base, baseIds: ofBase };

  const ofAll = { left: left.model, right: paired.model, base: known.model };
  const saidByRight = { model: ofAll.left, other: ofAll.right, base: ofAll.base };
  const saidByLeft = { model: ofAll.right, other: ofAll.left, base: ofAll.base };
  const [own, other, common] = withCommonIds(
    [
      { ...left, model: takeSaidCardinalities(target, saidByRight) },
      { ...paired, model: takeSaidCardinalities(target, saidByLeft) },
      known,
    ] as const,
    found,
  );
  return { left: own, right: other, base: common, baseIds: listIds(common) };
}

const replaceIds = <Version extends Document>(idMap: IdMap, document: Version): Version =>
  Object.keys(idMap).length > 0 ? replaceIdsByMap(idMap, document) : document;

/**
 * One person may have given a derived entity its content, and the other one may have broken the link with its source:
 * the ids of the first are made of those that the second has kept. From ids of the right version to those of the left.
 */
const pairTakenOver = ({ left, right, base }: Readonly<Record<'left' | 'right' | 'base', Model>>): IdMap => {
  const pairs = (base.collections ?? []).filter(isReference).flatMap(({ id }) => {
    const [own, other] = [left, right].map(({ collections }) => indexById(collections).get(id));
    if (!own || !other || isReference(own) || isReference(other)) return [];

    const ofOwn = collectIds(own);
    const ofOther = collectIds(other);
    return [...ofOwn, ...ofOther].flatMap((keptId): readonly (readonly [Id, Id])[] => {
      if (ofOwn.has(keptId) && ofOther.has(keptId)) return [];

      const madeId = getAssociatedId(keptId, id);
      if (ofOwn.has(keptId)) return ofOther.has(madeId) ? [[madeId, keptId]] : [];
      return ofOwn.has(madeId) ? [[keptId, madeId]] : [];
    });
  });
  if (pairs.length === 0) return {};

  // Where another entity has such an id, or a definition that is still there, each keeps its own.
  const idMap = Object.fromEntries(pairs);
  const inEntities = collectIds(right.collections);
  const inDefinitions = collectIds(right.vodaravoDefinitions);
  const canChange = ([id, ownId]: readonly [Id, Id]): boolean =>
    !inDefinitions.has(id) && (!inEntities.has(ownId) || Object.hasOwn(idMap, ownId));
  return Object.fromEntries(pairs.filter(canChange));
};

interface Version {
  readonly model: Model;
  /** Ids that objects of other versions have as well. These stay. */
  readonly taken: readonly IdSet[];
}

interface Versions {
  readonly own: Version;
  readonly other: Version;
  readonly target: TargetConfigs;
}

type IdSet = ReadonlySet<Id>;

const isFree = ({ taken }: Version, id: Id): boolean => !taken.some((ids) => ids.has(id));

/** What another model defines may have fields and blocks in it that something else had before it was derived anew. */
const isNew = (version: Version, { id, definitionEntityType, properties, definitions }: TreeItem): boolean =>
  isFree(version, id) &&
  (!definitionEntityType || [...collectIds([properties, definitions])].every((below) => isFree(version, below)));

/** From ids of the other version to those of the own one. */
function* pairModels({ target, own, other }: Versions): Sliced<IdMap> {
  const pairing: Pairing = {
    target,
    idMap: {},
    displayName: 'technical',
    ignoresCase: areNamesWithoutCase(target),
  };
  const search = { own, other, pairing };
  const parts = [own, other].map(({ model }) => omit(model, [...itemLists, ...definitionBlocks])) as [Model, Model];
  pairSources(...parts, pairing);
  pairRowIds(...parts, pairing);
  // Those of the model may refer to those of other files, and have differences there.
  for (const block of definitionBlocks.toReversed()) {
    const [owns, others] = [own, other].map(({ model }) => usedFirst(model[block]?.properties));
    pairBlock(pairing, own.model[block], other.model[block]);
    yield* pairAdded(search, owns, others, { nameOf: nameDefinition, areSame: areOneDefinition });
  }
  for (const [list, nameOf] of lists)
    yield* pairAdded(search, own.model[list], other.model[list], { nameOf, isObject: true });

  return Object.fromEntries(
    Object.entries(pairing.idMap).filter(([id, ownId]) => isFree(other, id) && isFree(own, ownId)),
  );
}

/** Definitions may share a name. One that was left behind isn't taken for one that an entity stands for. */
const usedFirst = (definitions: readonly Definition[] = []): readonly Definition[] => [
  ...definitions.filter(isUsed),
  ...definitions.filter((definition) => !isUsed(definition)),
];

interface Search {
  readonly own: Version;
  readonly other: Version;
  /** From ids of the other version to those of the own one. */
  readonly pairing: Pairing;
}

interface Sameness {
  readonly nameOf?: KeyOf;
  /** Whether two new objects of one name can be the same. */
  readonly areSame?: (search: Search, own: TreeItem, other: TreeItem) => boolean;
  /** Whether these are objects. Where each side has derived one from the same definition, they are the same. */
  readonly isObject?: boolean;
}

/** Among siblings, and in what is in them on both sides. */
function* pairAdded(
  search: Search,
  owns: readonly TreeItem[] = [],
  others: readonly TreeItem[] = [],
  { nameOf = nameField, areSame = () => true, isObject = false }: Sameness = {},
): Sliced<void> {
  const { pairing } = search;
  const twins = findTwins(search, { owns, others }, { nameOf, areSame, isObject });
  for (const item of others) {
    const own = indexById(owns).get(item.id);
    const twin = twins.get(item);
    if (twin) pairWithContent(twin, item, pairing);
    if (!own || own === item) continue;

    pairBlock(pairing, own.definitions, item.definitions);
    yield* pairAdded(search, own.properties, item.properties);
    yield* pairAdded(search, own.definitions?.properties, item.definitions?.properties);
    yield* pairAdded(search, getAlternatives(own), getAlternatives(item), { nameOf: nameType });
    pairAddedInReference(own.referenceDiff, item.referenceDiff, pairing);
    pairSources(own, item, pairing);
    pairRowIds(own, item, pairing);
    // A check that both have names its columns as each side calls them.
    const named = followInEntity(item as Entity, search.own.model, [search.other.model]);
    if (named !== item) pairRowIds(own, named, pairing);
    yield;
  }
}

/**
 * By new objects of the other version, those of the own one. What the database calls the same is the same, and what is
 * left may have a name in common that people have given it, or come from one object of a polyglot model.
 */
const findTwins = (
  search: Search,
  { owns, others }: Readonly<Record<'owns' | 'others', readonly TreeItem[]>>,
  { nameOf, areSame, isObject }: Required<Sameness>,
): ReadonlyMap<TreeItem, TreeItem> => {
  const { idMap, ignoresCase } = search.pairing;
  const idOf = (id: unknown): string => ownValue(idMap, textOrEmpty(id)) ?? textOrEmpty(id);
  const newOwns = owns.filter((item) => isNew(search.own, item));
  const newOthers = newOwns.length > 0 ? others.filter((item) => isNew(search.other, item)) : [];
  const twins = new Map<TreeItem, TreeItem>();
  if (newOthers.length === 0) return twins;

  const taken = new Set<TreeItem>();
  const byOrigin = [newOwns, newOthers].map((items) => Map.groupBy(items, getOriginId));
  const nameOrigin = (item: TreeItem): string => {
    const id = isObject ? getOriginId(item) : undefined;
    return id && byOrigin.every((groups) => groups.get(id)?.length === 1) ? id : '';
  };
  const keysOf: readonly ((item: TreeItem, nameId: typeof idOf) => string)[] = [
    (item, nameId) => nameOf(item, nameId, 'technical'),
    (item, nameId) => nameOf(item, nameId, 'business'),
    nameOrigin,
  ];
  for (const keyOf of keysOf) {
    const left = newOwns.filter((item) => !taken.has(item));
    const keys = new Map(left.map((item) => [item, keyOf(item, textOrEmpty)]));
    const otherKeys = new Map(newOthers.map((item) => [item, twins.has(item) ? '' : keyOf(item, idOf)]));
    const fold = ignoresCase ? foldCase([...keys.values()], [...otherKeys.values()]) : String;
    const free = Map.groupBy(left, (item) => fold(keys.get(item) ?? ''));
    for (const [item, key] of otherKeys) {
      const twin =
        (key && free.get(fold(key))?.find((own) => !taken.has(own) && areSame(search, own, item))) || undefined;
      if (!twin) continue;
      taken.add(twin);
      twins.set(item, twin);
    }
  }
  return twins;
};

/** Each model or entity has one block of a kind, whatever its id is. */
const pairBlock = ({ idMap }: Pairing, own: TreeItem | undefined, other: TreeItem | undefined): void => {
  if (own && other && own.id !== other.id) idMap[other.id] = own.id;
};

/** An item of an array has no name, but two people who give it the same type mean the same. */
const nameField: KeyOf = (item, _, kind) => {
  const field = item as Field;
  if (field.arrayItem || field.subschema) return `item ${typeOf(field)}`;
  return field.choice || field.conditional || getObjectName(item) ? getFieldKey(field, kind) : '';
};

/** A field has each of its types once. */
const nameType: KeyOf = (item) => typeOf(item as Field);

const nameDefinition: KeyOf = (item, ...rest) =>
  `${textOrEmpty(item.link)} ${textOrEmpty(item.definitionEntityType)} ${nameField(item, ...rest)}`;

const areOneDefinition: Sameness['areSame'] = (search, own, other) =>
  canShareSchema(own, other) && haveSameOrigin(search, own, other);

/**
 * A field that becomes a definition takes its content along. Two people may make a definition `address` of different
 * fields: what is in them was never the same.
 */
const haveSameOrigin = (search: Search, own: TreeItem, other: TreeItem): boolean => {
  const [ofOwn, ofOther] = [listFormerIds(search.own, own), listFormerIds(search.other, other)];
  return ofOwn.size === 0 || ofOther.size === 0 || [...ofOwn].some((id) => ofOther.has(id));
};

const listFormerIds = (version: Version, { properties, definitions }: TreeItem): IdSet =>
  new Set([...collectIds([properties, definitions])].filter((id) => !isFree(version, id)));

const nameObject: KeyOf = (item, _, kind) => getObjectName(item, kind);

const nameInContainer: KeyOf = (item, idOf, kind) => `${idOf(item.bucketId)} ${getObjectName(item, kind)}`;

const lists: readonly (readonly ['buckets' | 'collections' | 'views' | 'relationships' | 'graphConnections', KeyOf])[] =
  [
    ['buckets', nameObject],
    ['collections', nameInContainer],
    ['views', nameInContainer],
    ['relationships', getRelationshipKey],
    // An edge has the id of its relationship.
    ['graphConnections', ({ id }, idOf) => idOf(id)],
    // The indexes of a container name fields, which are known by now.
    ['buckets', nameObject],
  ];
