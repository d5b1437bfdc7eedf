import type { TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick, withChanges } from '../../../model/objects.ts';
import { listAdded, resolveDiffOfTree } from '../../../model/referenceDiff.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { replaceIdsByMap } from '../../../model/replaceIds.ts';
import { copyNotesOfFields, getSourceNotes, placeOfNote, readDigest } from '../../../model/sourceDigest.ts';
import { withoutAddedMark } from '../../edits/moveField.ts';
import { getName } from '../../items/idToNames.ts';
import { isReference } from '../../navigation.ts';
import { keysOfReference, withDifferencesOf } from '../../references/generateDiff.ts';
import { addDefinitionsToPaths } from '../addDefinitionsToPaths.ts';
import {
  changeObjects,
  findDerivedObjects,
  getObjects,
  getOriginId,
  type ObjectDefinition,
  originKeys,
} from '../links.ts';
import { listOffered } from '../source.ts';
import { createDerivedObject } from './derivedObjects.ts';
import { getSurroundings } from './ownWork.ts';
import { findDefinition } from './places.ts';
import { findAddedIds, type UpdateRequest } from './plan.ts';

/**
 * The same file may be read into a polyglot model and into one that derives from it. What both have got from it since the
 * last update is the same: the notes of the two tell. The derived model's one is derived then, and what it has otherwise
 * becomes a difference.
 */
export const deriveReadByBoth = (request: UpdateRequest): Model => {
  const { model, source } = request;
  if (isBlank(model.quorvelanMeta?.sourceDigests) || isBlank(source.model.quorvelanMeta?.sourceDigests)) return model;

  const offered = listOffered(model, source);
  const addedIds = findAddedIds(request);
  const pairing: Pairing = { model, source: source.model, idMap: {} };
  /** What the source has told both, by the ids of the derived model's objects. */
  const definitions = new Map<Id, ObjectDefinition>();
  for (const [id = '', [object]] of findDerivedObjects(model)) {
    const [before, now] = [findDefinition(model, id), indexById(offered).get(id)];
    if (!object || !before || !now || listAdded(object.referenceDiff).length === 0) continue;
    const own = resolveDiffOfTree(before, object.referenceDiff);
    const known = withRead({ own, before, now }, createComparison(pairing, object.id, id), pairing);
    if (known !== before) definitions.set(object.id, known as ObjectDefinition);
  }
  const added = offered.filter(({ id }) => addedIds.has(id));
  const byName = new Map(added.flatMap((each) => listNames(source.model, each).map((name) => [name, each] as const)));
  const taken = new Set<ObjectDefinition>();
  for (const kind of ['collection', 'view', 'modelDefinition'] as const) {
    for (const object of getObjects(model, kind)) {
      const twin = getOriginId(object)
        ? undefined
        : listNames(model, object).flatMap((name) => byName.get(name) ?? [])[0];
      if (twin?.definitionEntityType !== kind || taken.has(twin)) continue;
      taken.add(twin);
      const viewId = kind === 'view' ? object.id : undefined;
      pairBelow(object, twin, createComparison(pairing, object.id, twin.id), { ...pairing, viewId });
      definitions.set(object.id, twin);
    }
  }
  return deriveRelationships(definitions.size > 0 ? deriveObjects(pairing, definitions) : model, added);
};

/** The objects as derived from these definitions. */
const deriveObjects = ({ model, idMap }: Pairing, definitions: ReadonlyMap<Id, ObjectDefinition>): Model => {
  const replaced = replaceIdsByMap(idMap, model);
  const noted = [...definitions.keys()].reduce((changed, id) => copyNotesOfFields(changed, id, idMap), replaced);
  const known = withDefinitions(noted, [...definitions.values()]);
  const around = getSurroundings(known);
  const derived = changeObjects(known, (objects) =>
    mapList(objects, (object) => {
      const definition = definitions.get(object.id);
      if (!definition) return object;
      const before = findDefinition(replaced, getOriginId(object));
      const created = before ? object : createDerivedObject(definition, object.id, around);
      if (!isReference(created)) return { ...object, ...pick(created, originKeys) };
      const content = mapFieldsBelow(
        before ? resolveDiffOfTree(before, object.referenceDiff) : object,
        withoutAddedMark,
      );
      const own = pick(object, Object.keys(omit(created, keysOfReference)));
      return withDifferencesOf({ ...created, ...own }, { content, definition });
    }),
  );
  return addDefinitionsToPaths(derived, derived);
};

const withDefinitions = (model: Model, definitions: readonly ObjectDefinition[]): Model => {
  const { vodaravoDefinitions: block } = model;
  const others = (block?.properties ?? []).filter(({ id }) => !indexById(definitions).has(id));
  return { ...model, vodaravoDefinitions: { id: '', ...block, properties: [...others, ...definitions] } };
};

/** Relationships are the same if they join the same fields. */
const deriveRelationships = (model: Model, added: readonly ObjectDefinition[]): Model => {
  const offered = added.filter(({ definitionEntityType }) => definitionEntityType === 'relationship');
  const free = new Map(offered.map((each) => [printEnds(each as RelationshipRecord), each]));
  free.delete('');
  const around = getSurroundings(model);
  const taken: ObjectDefinition[] = [];
  const relationships = mapList(model.relationships ?? [], (relationship) => {
    const ends = getOriginId(relationship) ? '' : printEnds(relationship);
    const twin = free.get(ends);
    if (!twin) return relationship;
    free.delete(ends);
    taken.push(twin);
    return { ...relationship, ...pick(createDerivedObject(twin, relationship.id, around), originKeys) };
  });
  return taken.length > 0 ? withDefinitions({ ...model, relationships }, taken) : model;
};

/** Empty for one that joins whole entities. */
const printEnds = ({ parentField, childField }: RelationshipRecord): string => {
  const ends = [parentField, childField].map((end) => getFieldPaths(end).map((path) => path.at(-1)));
  return ends.some(({ length }) => length === 0) ? '' : JSON.stringify(ends);
};

interface Pairing {
  readonly model: Model;
  readonly source: Model;
  /** From the ids of the derived model's fields to those that they have in the source. */
  readonly idMap: Record<Id, Id>;
  /** Views have fields of their own. */
  readonly viewId?: Id | undefined;
}

/** What the sources of an object have called it, and where. */
const listNames = (model: Model, { id }: TreeItem): readonly string[] =>
  Object.entries(getSourceNotes(model, id)).flatMap(([source, text]) => {
    const { find } = readDigest(text);
    const [name, schema] = ['name', 'schema'].map((subject) => find(placeOfNote(subject)));
    return name ? [source, name, schema].join(' ') : [];
  });

type Comparison = (own: TreeItem, other: TreeItem) => boolean;

/** Creates a check whether a field of the derived model and one of the source have come from the same file. */
const createComparison = ({ model, source }: Pairing, ownId: Id, id: Id): Comparison => {
  const [own, others] = [getSourceNotes(model, ownId), getSourceNotes(source, id)];
  const digests = Object.keys(own).flatMap((name) =>
    Object.hasOwn(others, name) ? [[own[name], others[name]].map(readDigest)] : [],
  );
  return (field, other) => {
    // The items of lists and alternatives have no names.
    if (!getName(field) || !getName(other)) return getName(field) === getName(other);
    return digests.some((both) => {
      const [place, placeThere] = both.map(({ find }, index) => find(placeOfNote(`id ${[field, other][index]?.id}`)));
      return place && placeThere && (place === placeThere || getName(field) === getName(other));
    });
  };
};

interface Versions<Item> {
  readonly own: TreeItem;
  /** The definition, as it was at the last update, and as it is now. */
  readonly before: Item;
  readonly now: TreeItem;
}

/** The former definition with what both have read since. */
const withRead = <Item extends TreeItem>(
  { own, before, now }: Versions<Item>,
  isSame: Comparison,
  pairing: Pairing,
): Item => {
  const properties = [...(before.properties ?? [])];
  const free = new Set(now.properties?.filter(({ id }) => !indexById(before.properties).has(id)));
  for (const field of own.properties ?? []) {
    const index = properties.findIndex(({ id }) => id === field.id);
    const [was, after] = [properties[index], indexById(now.properties).get(field.id)];
    const twin = was ? undefined : [...free].find((other) => isSame(field, other));
    if (was && after) properties[index] = withRead({ own: field, before: was, now: after }, isSame, pairing);
    if (!twin) continue;
    free.delete(twin);
    pairing.idMap[field.id] = twin.id;
    pairBelow(field, twin, isSame, pairing);
    properties.push(twin);
  }
  const [block, blockNow] = [own.definitions, now.definitions];
  const definitions =
    block && blockNow && before.definitions
      ? withRead({ own: block, before: before.definitions, now: blockNow }, isSame, pairing)
      : before.definitions;
  const isChanged = properties.some((field, index) => field !== before.properties?.[index]);
  return withChanges<TreeItem>(before, {
    ...(isChanged && { properties }),
    ...(definitions && { definitions }),
  }) as Item;
};

const pairBelow = (own: TreeItem, other: TreeItem, isSame: Comparison, pairing: Pairing): void => {
  if (own.definitions && other.definitions) pairBelow(own.definitions, other.definitions, isSame, pairing);
  const free = new Set(other.properties);
  for (const field of own.properties ?? []) {
    const twin = [...free].find((each) => isSame(field, each));
    if (!twin) continue;
    free.delete(twin);
    pairing.idMap[field.id] = pairing.viewId ? getAssociatedId(twin.id, pairing.viewId) : twin.id;
    pairBelow(field, twin, isSame, pairing);
  }
};
