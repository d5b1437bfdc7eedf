import type { Sliced } from '../../common/breathe.ts';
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
import type { Entity } from '../../model/entity.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { definitionBlocks, itemLists } from '../../model/modelParts.ts';
import { omit, ownValue, textOrEmpty } from '../../model/objects.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { isUsed } from '../../modelling/external/unusedDefinitions.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { getOriginId } from '../../modelling/polyglot/links.ts';
import type { KeyOf } from '../visual/alignIds.ts';
import { pairWithContent } from '../visual/pairWithContent.ts';

export interface Version {
  readonly model: Model;
  /** Ids that objects of other versions have as well. These stay. */
  readonly taken: readonly Pick<IdSet, 'has'>[];
}

interface Versions {
  readonly own: Version;
  readonly other: Version;
  readonly target: TargetConfigs;
}

export type IdSet = ReadonlySet<Id>;

const isFree = ({ taken }: Version, id: Id): boolean => !taken.some((ids) => ids.has(id));

/** What another model defines may have fields and blocks in it that something else had before it was derived anew. */
const isNew = (version: Version, { id, definitionEntityType, properties, definitions }: TreeItem): boolean =>
  isFree(version, id) &&
  (!definitionEntityType || [...collectIds([properties, definitions])].every((below) => isFree(version, below)));

/**
 * What both have and each has under an id of its own, by its names and its place: from ids of the other version to those of
 * the own one.
 */
export function* pairModels({ target, own, other }: Versions): Sliced<IdMap> {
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
 * fields: what is in them was never the same. Joined, each would bring its fields into what uses the other one.
 */
const haveSameOrigin = (search: Search, own: TreeItem, other: TreeItem): boolean => {
  const [ofOwn, ofOther] = [listFormerIds(search.own, own), listFormerIds(search.other, other)];
  if (ofOwn.size > 0 && ofOther.size > 0) return [...ofOwn].some((id) => ofOther.has(id));

  const [names, others] = [nameFields(own), nameFields(other)];
  const isShared = (name: string): boolean => names.includes(name) && others.includes(name);
  return own.link !== undefined || names.every(isShared) || others.every(isShared);
};

const nameFields = ({ properties = [] }: TreeItem): readonly string[] =>
  properties.map((field) => nameField(field, textOrEmpty, 'technical'));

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
