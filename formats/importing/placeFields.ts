import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { getProperty, isBlank, omit, pick, withChanges } from '../../model/objects.ts';
import { fieldRoleKeys, nameKeys, pointingKeys } from '../../model/propertyRoles.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { isTransparent } from '../../modelling/edits/sameFields.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { checkIsTypeScalar, isMultipleStructureField, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getReferenceProperties } from '../../modelling/references/referenceValues.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { isAlike } from '../jsonSchema/copyIds.ts';
import { getOnlyChoice, withoutNull } from './arrangeChoices.ts';
import { findPartners, getFieldKey } from './findPartners.ts';
import { keysOfPlace, replaceSizesTogether, saysNothing } from './joinItems.ts';
import type { Joining } from './joining.ts';
import type { Sides } from './keepValues.ts';
import { isOwnOfObject, listUsed } from './openReferences.ts';
import { findPartnersInPlace, type PartnerSearch } from './partnersInPlace.ts';
import { describeType, getTypeKeywords, joinPlace } from './statements.ts';
import { canHold, hasKnownType } from './compareTypes.ts';

// A source speaks of paths, such as `customer.home.street`. The model knows where a path lives: in the object itself, in
// a definition behind references, in an alternative of a choice. So what was read is put there before the merge, which
// then only meets neighbours. Otherwise each reference would give way to a copy, and each choice would stand beside its
// own fields.

/** Both sides of an object, with what was read in the places that the model has for it. */
export interface Placed<Item> extends Sides<TreeItem, Item> {
  /** Where the file has the fields. */
  readonly places: Map<Id, string>;
  /** Definitions of the model that both sides have among their own until the object is aligned. */
  readonly lentIds: ReadonlySet<Id>;
}

interface Scope {
  readonly search: PartnerSearch;
  readonly joining: Joining;
  readonly own: TreeItem;
  readonly places: Map<Id, string>;
  /** What the source says of the model's definitions, by their ids. */
  readonly given: Map<Id, Field>;
  /**
   * The definitions of the file that have gone into one of the model, with the ids of the copies. They may refer to
   * themselves.
   */
  readonly copied: Map<string, IdMap>;
  /** How the model refers to its definitions for those of the file, by their ids there. */
  readonly moved: Map<Id, Partial<Field>>;
  /** Fields that the model doesn't have yet, or whose reference is new. */
  readonly newIds: Set<Id>;
}

export const placeFields = <Item extends TreeItem>(
  search: PartnerSearch,
  { own, read }: Sides<TreeItem, Item>,
  joining: Joining,
): Placed<Item> => {
  const places = new Map(search.places);
  const given = new Map<Id, Field>();
  const copied = new Map<string, IdMap>();
  const moved = new Map<Id, Partial<Field>>();
  const newIds = new Set<Id>();
  const scope: Scope = {
    search: { ...search, places },
    joining,
    own,
    places,
    given,
    copied,
    moved,
    newIds,
  };
  const refer = createReferrer(scope, read);
  const item = refer(placeBelow(scope, { own, read }));
  for (const [id, content] of given) given.set(id, refer(content));
  if (given.size === 0) return { own, read: withoutCopied(scope, read, item), places, lentIds: new Set() };

  const ofObject = own.definitions?.properties ?? [];
  const lent = [...given.keys()].flatMap((id) => (indexById(ofObject).has(id) ? [] : (findShared(search, id) ?? [])));
  const partners = findPartners(ofObject, item.definitions?.properties, search.naming);
  const known = (item.definitions?.properties ?? []).map((definition) => {
    const id = partners.get(definition.id)?.id ?? '';
    const added = given.get(id);
    given.delete(id);
    return added ? joinRead(definition, added, joining) : definition;
  });
  const block = own.definitions ?? item.definitions ?? { id: `${own.id} definitions`, type: 'definitions' as const };
  const definitions = { ...(item.definitions ?? block), properties: [...known, ...given.values()] };
  return {
    own: { ...own, definitions: { ...block, properties: [...ofObject, ...lent] } },
    read: withoutCopied(scope, read, { ...item, definitions }),
    places,
    lentIds: new Set(lent.map(({ id }) => id)),
  };
};

/** New fields refer to the model's definitions, too, where the file's own ones have gone into these. */
const createReferrer = ({ own, search, moved, newIds }: Scope, read: TreeItem) => {
  const kept = findPartners(own.definitions?.properties, read.definitions?.properties, search.naming);
  const refer = (field: Field): Field => {
    const { ref = '' } = field;
    return newIds.has(field.id) && !kept.has(ref) ? withChanges(field, moved.get(ref)) : field;
  };
  return <Item extends TreeItem>(item: Item): Item => (moved.size > 0 ? mapFieldsBelow(item, refer) : item);
};

/**
 * The item without definitions that only the file has, and to which it only refers in the model's words now. Links follow
 * the copies.
 */
const withoutCopied = <Item extends TreeItem>(
  { search, joining, own, copied }: Scope,
  read: Item,
  placed: Item,
): Item => {
  const { definitions } = placed;
  if (copied.size === 0 || !definitions?.properties) return placed;
  const listUsedBy = (item: TreeItem) => listUsed({ ...search.file, collections: [item as Entity] });
  const used = listUsedBy(read);
  const left = listUsedBy(placed);
  const partners = findPartners(own.definitions?.properties, definitions.properties, search.naming);
  const isGone = ({ id }: Field): boolean => used.has(id) && !left.has(id) && !partners.has(id);
  const gone = new Set(definitions.properties.filter(isGone).map(({ id }) => id));
  for (const [way, idMap] of copied) {
    const [definitionId = '', ownId = ''] = way.split(' ');
    if (!gone.has(definitionId)) continue;
    joining.idMap[definitionId] ??= ownId;
    for (const [id, copyId] of Object.entries(idMap)) joining.idMap[id] ??= joining.idMap[copyId] ?? copyId;
  }
  return { ...placed, definitions: { ...definitions, properties: without(definitions.properties, isGone) } };
};

/** A definition that belongs to the model as a whole. */
const findShared = ({ model: { definitions } }: PartnerSearch, id: Id): Field | undefined =>
  definitions && findFieldById(definitions, id);

/** What a source says of one definition in several places, or in several objects. The first use counts. */
export const joinRead = (first: Field, other: Field, joining: Joining): Field => {
  const { idMap } = joining;
  if ((idMap[other.id] ?? other.id) === other.id) idMap[other.id] = idMap[first.id] ?? first.id;
  if (!hasKnownType(first)) return { ...other, id: first.id };
  const partners = findPartners(first.properties, other.properties, joining);
  const others = new Map(other.properties?.map((field) => [partners.get(field.id)?.id ?? field.id, field]));
  const known = (first.properties ?? []).map((field) => {
    const more = others.get(field.id);
    others.delete(field.id);
    return more ? joinRead(field, more, joining) : field;
  });
  return first.properties || other.properties ? { ...first, properties: [...known, ...others.values()] } : first;
};

const placeBelow = <Item extends TreeItem>(scope: Scope, { own, read }: Sides<TreeItem, Item>): Item => {
  const partners = findPartnersInPlace(scope.search, { own, read });
  const place = (field: Field): Field => {
    // The items of a list may have been a choice.
    const isItem = isReference(field) && getOnlyItem(read) === field;
    const known = partners.get(field.id) ?? (isItem ? getOnlyItem(own) : undefined);
    if (known) return placeField(scope, { own: known, read: field });
    for (const id of collectIds(field)) scope.newIds.add(id);
    return field;
  };
  const definitions =
    own.definitions && read.definitions && placeBelow(scope, { own: own.definitions, read: read.definitions });
  const inBranches = splitByBranches(scope, { own, read }, partners);
  const properties = inBranches?.beside ?? read.properties;
  const placed = properties && mapList(properties, place);
  const branches = inBranches?.branches.map((sides) => placeField(scope, sides)) ?? [];
  return withChanges<TreeItem>(read, {
    ...(placed && { properties: branches.length > 0 ? [...placed, ...branches] : placed }),
    ...(definitions && { definitions }),
  }) as Item;
};

const placeField = (scope: Scope, { own, read }: Sides<Field, Field>): Field => {
  const field = withOwnId(scope, own, read);
  const alternative = isReference(own) ? undefined : findInChoice(scope, { own, read: field });
  const reference = alternative ?? own;
  if (isReference(field) && !hasSaidType(scope, field)) scope.newIds.add(field.id);
  if (isReference(reference)) {
    const placed = putIntoDefinition(scope, { own: reference, read: field });
    if (placed && field.ref && !scope.moved.has(field.ref)) scope.moved.set(field.ref, pick(placed, pointingKeys));
    // A person has made the choice of what the source only repeats.
    const isChosen = alternative && hasSaidType(scope, field) && (placed ?? !isOwnOfObject(alternative, field));
    return isChosen ? { ...own, ...pick(field, keysOfPlace) } : (placed ?? field);
  }
  if (isReference(field)) return field;
  // A document may have become the item of a list, or the other way round.
  const [ownItem, item] = [own, field].map(getOnlyItem);
  const isDocument = own.properties?.some(({ arrayItem }) => !arrayItem);
  if (item && isDocument) return { ...field, properties: [placeBelow(scope, { own, read: item })] };
  return placeBelow(scope, { own: item ? own : (ownItem ?? own), read: field });
};

/** The alternative that refers to the same definition as a field of the file, in the place of that field. */
const findInChoice = ({ search }: Scope, { own, read }: Sides<Field, Field>): Field | undefined => {
  if (!isReference(read)) return undefined;
  const name = getName(getShownDefinition(search.file, read));
  const alternative = getOnlyChoice(own)?.properties?.find(
    (each) => isReference(each) && getName(getShownDefinition(search.model, each)) === name,
  );
  return alternative && ({ ...omit(alternative, ['subschema']), ...pick(own, keysOfPlace) } as Field);
};

const hasSaidType = ({ search: { digest, places }, joining: { target } }: Scope, read: Field): boolean =>
  digest.hasSaid({ place: joinPlace(places.get(read.id) ?? '', 'type'), value: describeType(target, read) });

const getOnlyItem = ({ properties: [first, ...others] = [] }: TreeItem): Field | undefined =>
  first?.arrayItem && others.length === 0 ? first : undefined;

/** A field without a name is only recognized by its id. */
const withOwnId = ({ places, joining }: Scope, own: Field, read: Field): Field => {
  joining.idMap[read.id] = own.id;
  if (read.name || read.id === own.id) return read;
  places.set(own.id, places.get(read.id) ?? '');
  return { ...read, id: own.id };
};

/**
 * Divides fields that the model has in alternatives, or in conditions, from those beside these. One that several
 * alternatives have tells nothing new of any of them.
 */
const splitByBranches = (
  scope: Scope,
  { own, read }: Sides<TreeItem, TreeItem>,
  partners: ReadonlyMap<Id, Field>,
): { readonly beside: readonly Field[]; readonly branches: readonly Sides<Field, Field>[] } | undefined => {
  const branches = listBranches(own);
  const choice = own === scope.own ? undefined : getOnlyChoice(own as Field);
  const isChoiceGone = choice !== undefined && hasToldChoice(scope, choice, read);
  if (branches.length === 0 || isChoiceGone || !read.properties || read.properties.some(isTransparent))
    return undefined;

  const open = read.properties.filter((field) => field.name && !partners.has(field.id));
  const holders = branches.map((branch) => ({ branch, known: findInside(scope, branch, open), fields: [] as Field[] }));
  const beside = read.properties.filter((field) => {
    const found = holders.filter(({ known }) => known.has(field.id));
    const [holder] = found;
    if (!open.includes(field) || !holder) return true;
    const [known, ...others] = found.flatMap((each) => each.known.get(field.id) ?? []);
    if (known) scope.joining.idMap[field.id] = known.id;
    if (others.length === 0) holder.fields.push(field);
    return false;
  });
  const filled = holders.filter(({ fields }) => fields.length > 0);
  return {
    beside,
    branches: filled.map(({ branch, fields }) => ({ own: branch, read: createBranch(scope, branch, fields) })),
  };
};

/** A source takes back a choice that it has told itself. */
const hasToldChoice = ({ search: { digest }, places }: Scope, choice: Field, read: TreeItem): boolean => {
  const place = `${places.get(read.id)}/${getFieldKey(choice, 'technical').toLowerCase()}`;
  return digest.own.has(joinPlace(place, 'type'));
};

const listBranches = ({ properties = [] }: TreeItem): readonly Field[] =>
  properties.filter(
    (field) =>
      isTransparent(field) && !isMultipleStructureField(field) && field.choice !== 'not' && field.conditional !== 'if',
  );

/** The model's fields that mean these, by their ids, in an alternative and the alternatives within it. */
const findInside = (
  scope: Scope,
  branch: Field,
  fields: readonly Field[],
  above: readonly Id[] = [],
): ReadonlyMap<Id, readonly Field[]> => {
  const shown = getShownDefinition(scope.search.model, branch);
  if (fields.length === 0 || above.includes(shown.id)) return new Map();
  const partners = findPartnersInPlace(scope.search, { own: shown, read: { id: '', properties: fields } });
  const others = fields.filter(({ id }) => !partners.has(id));
  const below = listBranches(shown).map((each) => findInside(scope, each, others, [...above, shown.id]));
  return new Map(
    fields.flatMap(({ id }) => {
      const known = [partners.get(id) ?? [], ...below.map((found) => found.get(id) ?? [])].flat();
      return known.length > 0 ? [[id, known] as const] : [];
    }),
  );
};

/** The alternative as the source would have it, with only these fields. */
const createBranch = ({ search, joining }: Scope, branch: Field, properties: readonly Field[]): Field => {
  if (!isReference(branch)) return { ...omit(branch, ['properties']), properties };
  const shown = getShownDefinition(search.model, branch);
  return { ...pick(shown, getTypeKeywords(joining.target, shown)), ...pick(branch, keysOfPlace), properties } as Field;
};

/** The file may use its definition in other places, too. */
const copy = ({ places, copied }: Scope, definition: Field, way: string): Field => {
  const { item, idMap } = renewIds(definition);
  for (const [id, copyId] of Object.entries(idMap)) places.set(copyId, places.get(id) ?? '');
  copied.set(way, idMap);
  return item;
};

/** The model's reference, if what was read fits what it shows. What the source says of the content goes there. */
const putIntoDefinition = (scope: Scope, { own, read }: Sides<Field, Field>): Field | undefined => {
  const { search, joining } = scope;
  const { target } = joining;
  const definition = getShownDefinition(search.model, own) as Field;
  const content = (isReference(read) ? getShownDefinition(search.file, read) : withoutNull(read)) as Field;
  if ((isReference(read) && !isOwnOfObject(own, read)) || isReference(definition) || isReference(content))
    return undefined;

  // Keys belong to this place, not to all places that use the definition.
  const listOwn = (item: Field) => omit(getReferenceProperties(target, typeOf(content), item), keysOfReference);
  const ofItsOwn = listOwn(isReference(read) ? read : content);
  const reference = { ...omit(own, Object.keys(listOwn(own))), ...ofItsOwn, id: read.id } as Field;
  const way = `${content.id} ${definition.id}`;
  if (isReference(read) && scope.copied.has(way)) return reference;

  const described = omit(isReference(read) ? copy(scope, content, way) : content, Object.keys(ofItsOwn)) as Field;
  const isOfObject = indexById(scope.own.definitions?.properties).has(definition.id);
  // What another model or file defines stays as it is.
  const isFixed = own.referenceDiff !== undefined || !(isOfObject || findShared(search, definition.id));
  const sides = { own: definition, read: described };
  if (isFixed ? !hasAll(scope, sides) : hasKnownType(described) && !fits(scope, sides)) {
    // It stays the file's own in all places.
    scope.copied.delete(way);
    return undefined;
  }
  if (isFixed || !hasKnownType(described)) return reference;
  if (!described.properties || isPlainValue(target, described)) return reference;
  give(scope, definition, withoutNewKeys(scope, placeBelow(scope, { own: definition, read: described })));
  return reference;
};

/** Values may have an empty list of fields, too. */
const isPlainValue = (target: TargetConfigs, field: Field): boolean =>
  isBlank(field.properties) && checkIsTypeScalar(target, typeOf(field));

/** The model's reference keeps these, whatever was read. */
const keysOfReference = ['name', 'code', 'displayName', 'isActivated', 'compositeKey'];

const give = ({ given, places, joining }: Scope, definition: Field, content: Field): void => {
  const read = mapFieldsBelow(omit<Field>(content, ['compositeKey']) as Field, (field) => {
    // New fields will be there, too, though the object itself doesn't have them.
    joining.idMap[field.id] ??= field.id;
    return omit(field, ['compositeKey']);
  });
  const ofDefinition = [...nameKeys, ...fieldRoleKeys];
  const item = { ...omit<Field>(read, ofDefinition), ...pick(definition, ['id', ...ofDefinition]) } as Field;
  if (!places.has(definition.id)) places.set(definition.id, places.get(read.id) ?? '');
  const known = given.get(definition.id);
  given.set(definition.id, known ? joinRead(known, item, joining) : item);
};

/** Other users of the definition may lack its new fields. */
const withoutNewKeys = ({ joining }: Scope, read: Field): Field =>
  mapFieldsBelow(read, (field) => (Object.hasOwn(joining.idMap, field.id) ? field : omit(field, ['required'])));

/** Whether the model has all that was read of a definition, also in those that it refers to. */
const hasAll = (scope: Scope, { own, read }: Sides<Field, Field>, passed: readonly Id[] = []): boolean => {
  if (!fits(scope, { own, read })) return false;
  const { search } = scope;
  const partners = findPartnersInPlace(search, { own, read });
  return (read.properties ?? []).every((field) => {
    const known = partners.get(field.id);
    const shown = getShownDefinition(search.file, field) as Field;
    if (!known || passed.includes(shown.id)) return Boolean(known);
    return hasAll(scope, { own: getShownDefinition(search.model, known) as Field, read: shown }, [...passed, shown.id]);
  });
};

/**
 * Whether a definition is still that of a field. A document may say more than its definition does, and a single value
 * has to be the same, since other fields use the definition, too.
 */
const fits = ({ search, joining, places }: Scope, { own, read }: Sides<Field, Field>): boolean => {
  const { target } = joining;
  if (read.properties && own.properties && !isPlainValue(target, read)) {
    if (getHeldType(target, own) !== getHeldType(target, read)) return false;
    if (own.properties.length === 0 || read.properties.length === 0) return true;
    const partners = findPartnersInPlace(search, { own, read });
    // The definition may have a text where this place has a document.
    const isOther = (field: Field): boolean => {
      const known = partners.get(field.id);
      const now = getShownDefinition(search.file, field);
      if (!known || !now.properties?.length) return false;
      return getHeldType(target, getShownDefinition(search.model, known)) !== getHeldType(target, now);
    };
    return partners.size > 0 && !read.properties.some(isOther);
  }
  // In a few schemas, all values may happen to be texts. A database knows the types of its columns.
  if (!joining.isOfDatabase && canHold(target, own, read)) return true;
  const place = places.get(read.id) ?? '';
  const isRepeated = search.digest.hasSaid({ place: joinPlace(place, 'type'), value: describeType(target, read) });
  const ofType = isRepeated ? getTypeKeywords(target, read) : [];
  const { incoming, lost } = isRepeated ? { incoming: read, lost: [] } : replaceSizesTogether(own, read, joining);
  const isSaid = ([keyword, value]: [string, unknown]): boolean =>
    ofThePlace.has(keyword) ||
    ofType.includes(keyword) ||
    saysNothing(keyword, value) ||
    isAlike(getProperty(own, keyword) ?? false, value) ||
    search.digest.hasSaid({ place: joinPlace(place, keyword), value });
  return (isRepeated || typeOf(own) === typeOf(read)) && lost.length === 0 && Object.entries(incoming).every(isSaid);
};

/** Keywords that may differ from the definition. */
const ofThePlace: ReadonlySet<string> = new Set(
  'id name code required compositeKey sample examples sources quorvelanMeta isActivated arrayItem subschema'.split(' '),
);
