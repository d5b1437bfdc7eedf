import { memoize } from '../../common/memoize.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, pick } from '../../model/objects.ts';
import { getFieldPaths, type GraphConnection, type RelationshipRecord } from '../../model/relationship.ts';
import { connectsEntitiesOnly } from '../../modelling/items/newFields.ts';
import { newRelationshipName } from '../../modelling/items/newRelationships.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { isThere } from '../../modelling/navigation.ts';
import { createNamer } from '../../modelling/names/freeNames.ts';
import { getCustomKeywords } from '../../modelling/relationships/customProperties.ts';
import { isDefaultRelationshipName } from '../../modelling/relationships/relationshipName.ts';
import type { ModelParts } from '../reading/reader.ts';
import { foldName, spellName } from '../sql/dialectNames.ts';
import type { Joining } from './joining.ts';
import { keepEditsOfRecord } from './keepEdits.ts';
import { type Edit, isNameOfOthers } from './keepValues.ts';
import { joinEdge } from './joinEdge.ts';
import { joinValues } from './joinItems.ts';
import { withoutRepeatedCode } from './namesOfModel.ts';
import { note, placeOf, readNotes } from '../reading/objectNotes.ts';
import { describeName, joinPlace } from './statements.ts';

/**
 * Adds the relationships of a file. One that joins the same fields as one of the model, or has its id, is the same one,
 * and only updates values such as ON DELETE. Some join entities as a whole, as in a diagram without fields. Those are
 * recognized by name, and get the fields from the other side.
 */
export const joinRelationships = (
  before: Model,
  { relationships = [], graphConnections = [] }: ModelParts,
  joining: Joining & { readonly knownIds: ReadonlySet<Id> },
): Model => {
  const { target, convention, idMap, replaced, knownIds } = joining;
  if (relationships.length === 0) return before;

  // Kept because each relationship is compared with others several times.
  const keyOf = memoize((relationship: RelationshipRecord) => getRelationshipKey(relationship));
  // A column that is gone has left its foreign key, and comes back into that.
  const isShorter = (own: RelationshipRecord, read: RelationshipRecord): boolean =>
    !knownIds.has(read.id) && endsInFields.every((end) => isPart(getFieldPaths(own[end]), getFieldPaths(read[end])));
  const partners = pairRelationships({ own: before.relationships ?? [], read: relationships }, keyOf, isShorter);
  const edges = indexById(graphConnections);
  /** The edges of the file that the model has, too, by its ids. */
  const repeated = new Map<Id, GraphConnection>();
  const model = {
    ...before,
    relationships: mapList(before.relationships ?? [], (own) => {
      const found = partners.get(own);
      if (!found) return own;
      const isLasting = found.id === own.id;
      idMap[found.id] = own.id;
      const edge = edges.get(found.id);
      if (edge) repeated.set(own.id, edge);
      const inOwnWords = joining.ownWords?.takeOverKey(own, found) ?? found;
      const { read, edits } = keepEditsOfRecord(before, { own, read: inOwnWords }, joining);
      if (!isLasting && joinsFields(own) && !joinsFields(found)) return own;
      // A line that a person has drawn keeps its cardinalities, unless a source has told other ones before. Whatever
      // nests doesn't know how many share a row, so it only changes what it has told itself.
      const digest = readNotes(before, own.id, joining);
      const { has } = joining.isOfDocuments || joining.isSchema ? digest.own : digest;
      const told = cardinalityKeys.filter((keyword) => has(joinPlace('', keyword)));
      const ends = connectsEntitiesOnly(target) ? [] : endsInFields;
      const values = isLasting ? read : pick(read, [...ends, ...told, ...getCustomKeywords(target)]);
      const renamed = joining.isOfDatabase ? takeNewName(before, { own, read }, joining) : undefined;
      const merged = joinValues(own, { ...values, ...renamed?.values });
      replaced.push({ edits: [...edits, ...(renamed?.edits ?? [])], merged, category: 'relationship' });
      return merged;
    }),
    graphConnections: mapList(before.graphConnections ?? [], (own) => {
      const read = repeated.get(own.id);
      return read ? joinEdge(before, { own, read }, joining) : own;
    }),
  };
  const known = new Set(model.relationships?.filter(joinsFields).map(keyOf));
  const met = new Set(partners.values());
  const entities = indexById(model.collections);
  const hasEntity = (id: Id | undefined): boolean => !id || entities.has(id);
  // An alternative that a person has deleted stays away, with its fields.
  const hasEnds = ({ parentField, childField }: RelationshipRecord): boolean =>
    [parentField, childField].flatMap(getFieldPaths).every((path) => isThere(model, path));
  // Several files may have told of a field that is one in the model, and each of them has a relationship for it.
  const firsts = new Map(relationships.toReversed().map((each) => [keyOf(each), each]));
  const isRepeated = (each: RelationshipRecord): boolean =>
    joinsFields(each) && isDefaultRelationshipName(each.name) && firsts.get(keyOf(each)) !== each;
  const added = relationships.filter(
    (each) =>
      !isRepeated(each) &&
      !joining.ownWords?.isKeyAdded(each) &&
      !met.has(each) &&
      !known.has(keyOf(each)) &&
      !knownIds.has(each.id) &&
      hasEntity(each.parentCollection) &&
      hasEntity(each.childCollection) &&
      hasEnds(each),
  );
  const connections = graphConnections.filter(({ id }) => indexById(added).has(id));

  // If two tables of the same name were kept, their foreign keys have the same names too.
  const nameOf = ({ childCollection = '', name }: RelationshipRecord): string =>
    `${entities.get(childCollection)?.bucketId} ${name}`;
  const taken = new Set(model.relationships?.filter(joinsFields).map(nameOf));
  const nameApart = createNamer('name', model.relationships, convention);
  const named = added.map((each) => (joinsFields(each) && taken.has(nameOf(each)) ? nameApart(each) : each));

  return {
    ...model,
    relationships: [...(model.relationships ?? []), ...named],
    graphConnections: [...(model.graphConnections ?? []), ...connections],
  };
};

/**
 * The name that a foreign key has got in its database, unless that says the same as before. One that was named apart from
 * another, as after its table was renamed, is called like in the database as soon as the other one is gone.
 */
const takeNewName = (model: Model, { own, read }: Record<'own' | 'read', RelationshipRecord>, joining: Joining) => {
  const ownName = getObjectName(own, 'technical');
  const name = getObjectName(withoutRepeatedCode(own, read), 'technical');
  const digest = readNotes(model, own.id, joining);
  const isNamed = !isDefaultRelationshipName(ownName);
  const isNew =
    foldName(joining.target, name) !== foldName(joining.target, ownName) &&
    !isDefaultRelationshipName(name) &&
    !spellName(joining.target, getObjectName(read, 'technical')).some((each) => digest.hasSaid(note('name', each))) &&
    // Another source may call it otherwise.
    (!isNamed ||
      ((joining.isWritten || digest.own.has(placeOf('name'))) &&
        !isNameOfOthers({ digest, joining }, describeName(own))));
  const isFree = () => !model.relationships?.some((each) => getObjectName(each, 'technical') === name);
  const isNamedApart = /^_\d+$/.test(ownName.slice(name.length)) && ownName.startsWith(name);
  if (!isNew && !(isNamedApart && isFree())) return undefined;

  const isEdit = isNew && isNamed && !digest.hasSaid(describeName(own));
  const keyword = own.code ? 'code' : 'name';
  const edit: Edit = { names: [own.name ?? ''], itemId: own.id, keyword, before: ownName };
  // A name that a person has given for reading isn't the database's.
  const isDerived = !own.code || own.quorvelanMeta?.namingConvention === 'name';
  const values = { ...pick(read, isDerived ? ['name', 'code'] : []), ...(own.code && { code: name }) };
  return { values, edits: isEdit ? [edit] : [] };
};

const endsInFields = ['parentField', 'childField'] as const;
const cardinalityKeys = ['parentCardinality', 'childCardinality'] as const;

const isPart = (some: readonly IdPath[], all: readonly IdPath[]): boolean => {
  const known = new Set(all.map(String));
  return some.length < all.length && some.every((path) => known.has(String(path)));
};

/**
 * Finds the file's relationship for those of the model: with the same id, between the same fields, or else one of the two
 * joins entities as a whole, or the model's one lacks some of the fields.
 */
const pairRelationships = (
  { own, read }: Record<'own' | 'read', readonly RelationshipRecord[]>,
  keyOf: (relationship: RelationshipRecord) => string,
  isShorter: (own: RelationshipRecord, read: RelationshipRecord) => boolean,
): ReadonlyMap<RelationshipRecord, RelationshipRecord> => {
  const byFields = new Map(read.filter(joinsFields).map((each) => [keyOf(each), each]));
  const pairs = new Map(
    own.flatMap((each) => {
      const same = indexById(read).get(each.id) ?? byFields.get(keyOf(each));
      return same ? [[each, same] as const] : [];
    }),
  );
  const met = new Set(pairs.values());
  const joined = new Set([...pairs].flat().filter(joinsFields).map(keyOf));
  const left = Map.groupBy(
    read.filter((each) => !met.has(each) && !joined.has(keyOf(each))),
    getWholeKey,
  );
  for (const each of own) {
    const others = pairs.has(each) ? [] : (left.get(getWholeKey(each)) ?? []);
    const other = others.find(
      (candidate) => !joinsFields(each) || !joinsFields(candidate) || isShorter(each, candidate),
    );
    if (!other) continue;
    others.splice(others.indexOf(other), 1);
    pairs.set(each, other);
  }
  return pairs;
};

/** A generated name changes with the fields of a relationship, and with the relationships around it. */
const getWholeKey = (relationship: RelationshipRecord): string => {
  const { name = '' } = relationship;
  const isNamed = !isDefaultRelationshipName(name) && name.replace(/_\d+$/, '') !== newRelationshipName;
  return getRelationshipKey(omit(relationship, isNamed ? endsInFields : [...endsInFields, 'name']));
};

const joinsFields = ({ parentField, childField }: Partial<RelationshipRecord>): boolean =>
  [parentField, childField].some((end) => getFieldPaths(end).length > 0);

type IdOf = (id: unknown) => string;

/** The ends of a relationship as a text, with ids as the model has them. */
export const getEndsKey = (
  { parentCollection, childCollection, parentField, childField }: Partial<RelationshipRecord>,
  idOf: IdOf = String,
): string =>
  [parentCollection, childCollection, ...[parentField, childField].flatMap(getFieldPaths).flat()].map(idOf).join(' ');

/**
 * Two relationships between the same fields are the same one. Entities as a whole may be joined many times, with
 * different meanings.
 */
export const getRelationshipKey = (relationship: Partial<RelationshipRecord>, idOf?: IdOf): string => {
  const ends = getEndsKey(relationship, idOf);
  return joinsFields(relationship) ? ends : `${ends} ${relationship.name ?? ''}`;
};
