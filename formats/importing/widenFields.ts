import { boundedMatch } from '../../common/boundedMatch.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { checkFeature, checkFeatureOfField } from '../../config/features/features.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { changeById, mapList } from '../../model/lists.ts';
import { getProperty, omit, pick, withChanges } from '../../model/objects.ts';
import { fieldRoleKeys, nameKeys, referenceOnlyKeys } from '../../model/propertyRoles.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { addFieldToMultiple, convertMultipleToRegularField } from '../../modelling/convert/multipleTypes.ts';
import { arrangeParts } from '../../modelling/edits/multipleParts.ts';
import { isTransparent } from '../../modelling/edits/sameFields.ts';
import { findFieldById } from '../../modelling/fieldIndex.ts';
import { isArray, isComplexType, isMultipleStructureField, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { note, readNotes } from '../reading/objectNotes.ts';
import { arrangeTypes } from './arrangeAsRead.ts';
import { getOnlyChoice } from './arrangeChoices.ts';
import { printType } from './describeReplaced.ts';
import { joinItem } from './joinItems.ts';
import type { Joining } from './joining.ts';
import type { Edit, Sides } from './keepValues.ts';
import { findPartnersInPlace, type PartnerSearch } from './partnersInPlace.ts';
import {
  describeType,
  getTypeKeywords,
  isSilent,
  joinPlace,
  listPlaces,
  withoutIds,
  type Places,
} from './statements.ts';
import { canHold, hasKnownType, isGuess, isTold } from './compareTypes.ts';

// Documents show only some of what there may be: a price may happen to be a whole number in all of them. So the model's
// fields stay as they are, and get what they lack. Each value is followed to its place, through references, choices, lists
// and maps.

interface Scope {
  readonly search: PartnerSearch;
  readonly joining: Joining;
  readonly own: TreeItem;
  /** Where the file has the fields, also by the ids of the model. */
  readonly places: Map<Id, string>;
  /** What has changed below the object, by id. Each item lists its fields as they were until it is put together. */
  readonly changed: Map<Id, TreeItem>;
  /** The same for the definitions of the model, which several objects may widen. */
  readonly definitions: Map<Id, TreeItem>;
  /** What the documents have added. Nobody else has decided its types. */
  readonly newIds: Set<Id>;
  /** What a file says anew of the model's fields, by its own ids. Documents say none of that. */
  readonly values?: ReadonlyMap<Id, object> | undefined;
  /** What such a file has replaced, though no source has said it. */
  readonly edits: Edit[];
  /** Where the data of the object's own fields come from, too. */
  readonly sources: Map<Id, Field['sources']>;
}

/** Where the model has a value, or one of several places that it may belong to. */
interface Place {
  readonly item: TreeItem;
  readonly names: readonly string[];
  /** Others use a definition, too, so its types stay. What another model or file defines doesn't change at all. */
  readonly use: 'own' | 'definition' | 'elsewhere';
  /** Collects what changes there. */
  readonly changes: Map<Id, TreeItem>;
}

/**
 * The object of the model with all that its documents add to it.
 * @returns `read` is the same, with what the documents note of each field
 */
export const widenFields = (
  search: PartnerSearch,
  { own, read }: Sides<TreeItem, TreeItem>,
  { joining, definitions, values }: Pick<Scope, 'joining' | 'definitions' | 'values'>,
): Sides<TreeItem, TreeItem> & { readonly places: Places; readonly edits: readonly Edit[] } => {
  const places = new Map(search.places);
  const scope: Scope = {
    search: { ...search, places },
    joining,
    own,
    places,
    changed: new Map(),
    definitions,
    values,
    newIds: new Set(),
    edits: [],
    sources: new Map(),
  };
  if (read.properties?.some((field) => !field.primaryKey))
    widenDocuments(scope, [{ item: own, names: [], use: 'own', changes: scope.changed }], read);
  const widened = putTogether(own, (item) => look(scope, item));
  const withSources = (field: Field): Field => {
    const sources = scope.sources.get(field.id);
    return sources ? { ...field, sources } : field;
  };
  return {
    own: widened,
    read: scope.sources.size > 0 ? mapFieldsBelow(widened, withSources) : widened,
    places,
    edits: scope.edits,
  };
};

/** An item as it is after all changes, with those below it. */
export const putTogether = <Item extends TreeItem>(item: Item, find: (item: TreeItem) => TreeItem): Item => {
  const { properties, definitions, ...now } = find(item);
  const below = <Below extends TreeItem>(each: Below): Below => putTogether(each, find);
  return withChanges<TreeItem>(find(item), {
    ...now,
    ...(properties && { properties: mapList(properties, below) }),
    ...(definitions && { definitions: below(definitions) }),
  }) as Item;
};

const look = ({ changed, definitions }: Scope, item: TreeItem): TreeItem =>
  changed.get(item.id) ?? definitions.get(item.id) ?? item;

const change = ({ changes }: Place, item: TreeItem): void => void changes.set(item.id, item);

/** It is enough if one of the places allows a value. */
const widen = (scope: Scope, group: readonly Place[], read: Field): void => {
  const { search, joining, places } = scope;
  const type = { place: joinPlace(places.get(read.id) ?? '', 'type'), value: describeType(joining.target, read) };
  const isRepeated = search.digest.hasSaid(type);
  const values = scope.values?.get(read.id);
  if (values) for (const place of group) changeValues(scope, place, { values, read });
  const shown = group.map((place) => follow(scope, { ...place, item: look(scope, place.item) }));
  if (isTold(read)) {
    if (isArray(joining.target, getHeldType(joining.target, read))) widenItems(scope, shown, read);
    else if (read.properties) widenDocuments(scope, shown, read);
    return;
  }
  if (isGuess(read)) return widenDocuments(scope, openDocuments(scope, shown, read), read);
  for (const value of listValues(read)) {
    const listFitting = (): readonly Place[] => shown.filter(({ item }) => accepts(scope, item, value));
    // A person may have given the field another type since.
    if (listFitting().length === 0 && !isRepeated) for (const place of shown) addValue(scope, place, value);
    const fitting = listFitting();
    const [only, ...others] = fitting;
    if (only?.use === 'own' && others.length === 0) addSample(scope, only, value);
    if (isArray(joining.target, getHeldType(joining.target, value))) widenItems(scope, fitting, value);
    else if (value.properties) widenDocuments(scope, fitting, value);
  }
};

/** What a file says anew of a field. Its own definition may be one of the model by now. */
const changeValues = (
  scope: Scope,
  place: Place,
  { values, read }: { readonly values: object; readonly read: Field },
): void => {
  const { joining } = scope;
  const { required, ...others } = values as Partial<Field>;
  if ('required' in values) change(place, { ...look(scope, place.item), required: required === true });
  if (Object.keys(others).length === 0) return;
  const content = follow(scope, place);
  const field = look(scope, content.item) as Field;
  if (content.use === 'elsewhere') return void joining.missedNames.push(content.names.join('.'));
  const { target } = joining;
  const isPlain = (each: Field): boolean => !isComplexType(target, getHeldType(target, each)) && !each.multipleTypes;
  const isOtherType = others.type !== undefined && !(isPlain(field) && isPlain(read) && field.type !== 'any');
  const value = omit<Field>(read, ['_fallbackType']) as Field;
  const isAccepted = isOtherType && accepts(scope, field, value);
  // Others use the definition, too, so a field that is something else now leaves it.
  const leaves = isOtherType && !isAccepted && isReference(place.item);
  noteEdits(scope, leaves ? place : content, { values: others, read });
  if (leaves) {
    const left = omit<TreeItem>(look(scope, place.item), referenceOnlyKeys);
    return change(place, withType(joining, { ...left, type: value.type } as Field, value));
  }
  if (isOtherType) return isAccepted ? undefined : addValue(scope, { ...content, use: 'own' }, value);
  const lost = Object.entries(others).flatMap(([keyword, value]) => (value === undefined ? keyword : []));
  const type = others.type === undefined ? pick(field, ['type', 'childType', 'mode']) : {};
  const told = { ...type, ...omit(others, lost), id: field.id } as Field;
  change(content, joinInPlace(joining, omit<Field>(field, lost) as Field, told));
};

const noteEdits = (
  { search, joining: { target }, own, places, edits }: Scope,
  { item, names }: Place,
  { values, read }: { readonly values: object; readonly read: Field },
): void => {
  const ofType = getTypeKeywords(target, item);
  const changed = Object.keys(values).map((keyword) => (ofType.includes(keyword) ? 'type' : keyword));
  for (const keyword of new Set(changed)) {
    const before = keyword === 'type' ? describeType(target, item) : getProperty(item, keyword);
    const place = joinPlace(places.get(read.id) ?? '', keyword);
    if (!isSilent(keyword, before) && !search.digest.hasSaid({ place, value: withoutIds(before, places) }))
      edits.push({ names: [getName(own), ...names], itemId: item.id, keyword, before });
  }
};

/** The documents of these places, or of the lists there: an index doesn't tell which of both it means. */
const openDocuments = (scope: Scope, places: readonly Place[], read: Field): readonly Place[] =>
  places.flatMap((place): readonly Place[] => {
    const below = listBelow(scope, place.item);
    const parts = below.flatMap((field) => (isMultipleStructureField(field) ? listBelow(scope, field) : field));
    const items = parts.flatMap((field) => (field.arrayItem ? follow(scope, { ...place, item: field }) : []));
    if (items.length > 0) return openDocuments(scope, items, read);
    return read.properties && accepts(scope, place.item, read) ? [place] : [];
  });

/** One field for each type that was read. A value that happens to be null in all documents may be anything else. */
const listValues = (read: Field): readonly Field[] => {
  if (read.type !== 'multiple') return hasKnownType(read) ? [read] : [];
  return (read.multipleTypes ?? []).map((each) => convertMultipleToRegularField(read, each));
};

/** The content that a place shows. */
const follow = (scope: Scope, place: Place): Place => {
  const { own, search, changed, definitions } = scope;
  const { item } = place;
  if (!isReference(item)) return place;
  const definition = getShownDefinition(search.model, item);
  const isIn = (block: TreeItem | undefined): boolean => Boolean(block && findFieldById(block, definition.id));
  const changes = isIn(own.definitions) ? changed : definitions;
  return item.referenceDiff || !(isIn(own.definitions) || isIn(search.model.definitions))
    ? { item: definition, names: [getName(item)], use: 'elsewhere', changes }
    : { item: definition, names: [getName(definition)], use: 'definition', changes };
};

/** The fields below an item as they are by now. */
const listBelow = (scope: Scope, item: TreeItem): readonly Field[] =>
  (look(scope, item).properties ?? []).map((field) => look(scope, field) as Field);

/** Whether a field takes values of this type. What is in a document isn't compared here. */
const accepts = (scope: Scope, item: TreeItem, value: Field, above: readonly Id[] = []): boolean => {
  const field = look(scope, isReference(item) ? getShownDefinition(scope.search.model, item) : item) as Field;
  if (above.includes(field.id)) return false;
  const isFitting = (alternative: Field): boolean => accepts(scope, alternative, value, [...above, field.id]);
  return (
    listTypeFields(field).some((each) => allows(scope, each, value)) &&
    listChoices(scope, field).every((choice) => {
      const alternatives = listBelow(scope, choice);
      return choice.choice === 'allOf' ? alternatives.every(isFitting) : alternatives.some(isFitting);
    })
  );
};

const listTypeFields = (field: Field): readonly Field[] => field.multipleTypes ?? [field];

/** The choices that each value of the field has to pass. */
const listChoices = (scope: Scope, item: TreeItem): readonly Field[] =>
  listBelow(scope, item).flatMap((field) =>
    isMultipleStructureField(field) ? listChoices(scope, field) : field.choice && field.choice !== 'not' ? field : [],
  );

const allows = (scope: Scope, own: Field, value: Field): boolean => {
  const { target } = scope.joining;
  if (own.type === 'any') return true;
  if (isUnknown(scope, own)) return false;
  const [held, found] = [own, value].map((field) => getHeldType(target, field));
  if (isComplexType(target, found ?? '')) return held === found;
  if (hasDatesInTexts(target) && isText(target, own) && isText(target, value)) {
    const [format, other] = [own, value].map((field) => getStandardType(target, field).format ?? field.format);
    return !isDate(format) || format === other;
  }
  return (typeOf(own) === typeOf(value) && (own.mode ?? '') === (value.mode ?? '')) || canHold(target, own, value);
};

/** If documents have their own type for dates, texts aren't compared with that. */
const hasDatesInTexts = (target: TargetConfigs): boolean =>
  !checkFeature(target, 'forwardEngineering.jsonData.enableBson');

const isText = (target: TargetConfigs, field: Field): boolean => getStandardType(target, field).type === 'string';

const isDate = (format: unknown): boolean => /date|time|duration/.test(String(format));

/** Whether the same documents have brought the field, and none of them a value for it. */
const isUnknown = ({ search: { digest }, places }: Scope, own: Field): boolean => {
  const place = places.get(own.id);
  if (place === undefined || digest.has(joinPlace(place, 'type')) || !hasKnownType(own)) return false;
  return digest.own.hasSaid(note(`id ${own.id}`, place));
};

/** Adds a type to a place, and to the choices there that have no alternative for it. */
const addValue = (scope: Scope, place: Place, value: Field): void => {
  const field = look(scope, place.item) as Field;
  if (place.use !== 'own' && !scope.newIds.has(field.id))
    return tellType(scope, { own: field, read: value }, place.names);
  if (!listTypeFields(field).some((each) => allows(scope, each, value))) addType(scope, place, value);
  for (const choice of listChoices(scope, field)) {
    const alternatives = listBelow(scope, choice).map((each) => follow(scope, { ...place, item: each }));
    const refusing = alternatives.filter((each) => !accepts(scope, each.item, value));
    const isRefused = refusing.length === alternatives.length;
    // Beside a whole number, another alternative for any number would make "one of" refuse both.
    const narrow = refusing.filter((each) => isNarrow(scope, look(scope, each.item) as Field, value));
    const extended = choice.choice === 'allOf' ? refusing : isRefused ? narrow : [];
    for (const each of extended) addValue(scope, each, value);
    if (isRefused && extended.length === 0)
      change(place, { ...choice, properties: [...(choice.properties ?? []), createAlternative(value)] });
  }
};

const createAlternative = (value: Field): Field =>
  ({
    ...omit(value, [...nameKeys, ...fieldRoleKeys, 'required', 'primaryKey', 'properties']),
    id: getNewGuid(),
    subschema: true,
    ...(value.properties && { properties: [] }),
  }) as Field;

/** Whether the type that was read has room for all values of the model's one. */
const isNarrow = ({ joining: { target } }: Scope, own: Field, value: Field): boolean =>
  listTypeFields(own).some((each) => canTakeOver(target, each, value));

const canTakeOver = (target: TargetConfigs, own: Field, value: Field): boolean =>
  hasDatesInTexts(target) && isText(target, own) && isText(target, value) ? true : canHold(target, value, own);

/** A wider type takes the place of the model's one, and any other stands beside it. */
const addType = (scope: Scope, place: Place, value: Field): void => {
  const { joining } = scope;
  const { target } = joining;
  const field = look(scope, place.item) as Field;
  const types = listTypeFields(field);
  const narrow = isUnknown(scope, field) ? field : types.find((each) => canTakeOver(target, each, value));
  if (narrow) {
    const wider = withType(joining, narrow, value);
    const multipleTypes = field.multipleTypes && changeById(field.multipleTypes, narrow.id, () => wider);
    return change(place, multipleTypes ? { ...field, multipleTypes } : wider);
  }
  const isNested = [...types, value].some((each) => isComplexType(target, getHeldType(target, each)));
  const isOneOnly =
    checkFeatureOfField({ target, path: 'disableMultipleTypes', field }) ||
    (isNested && checkFeature(target, 'disableMultipleNonScalarTypes'));
  if (isOneOnly) return chooseType(scope, place, value);

  const whole = arrangeParts(target, addFieldToMultiple(target, field, typeOf(value)));
  const multipleTypes = whole.multipleTypes?.map((each, index, { length }) =>
    index === length - 1 ? withType(joining, each, value) : each,
  );
  const properties = whole.properties?.map((part) =>
    part.multipleParentType === typeOf(value) ? { ...part, properties: [] } : part,
  );
  change(place, { ...whole, multipleTypes, ...(properties && { properties }) });
};

const withType = (joining: Joining, field: Field, value: Field): Field => {
  const ofType = [...getTypeKeywords(joining.target, value), '_hasNoSize', 'sample', 'examples'];
  const read = { ...omit(pick(value, ofType), ['properties', 'multipleTypes']), id: field.id } as Field;
  // The format of a date is no rule for texts.
  const own = isDate(field.format) ? (omit(field, ['format']) as Field) : field;
  return joinInPlace(joining, own, read);
};

/** Whatever its type is now, the item of a list, a pattern or an alternative stays one. */
const joinInPlace = ({ target }: Joining, field: Field, read: Field): Field => ({
  ...joinItem(field, read, { target, category: 'field' }),
  ...pick(field, fieldRoleKeys),
});

/** Where the target allows only one type: a document stays one, and beside other values, texts hold most. */
const chooseType = (scope: Scope, place: Place, value: Field): void => {
  const { joining } = scope;
  const { target } = joining;
  const field = look(scope, place.item) as Field;
  const isNested = (each: Field): boolean => isComplexType(target, getHeldType(target, each));
  // A document may have become the item of a list, or the other way round.
  const arranged = isNested(field) && isNested(value) ? arrangeTypes(target, field, value) : field;
  const isTaken = isNested(value) ? !isNested(field) : !isNested(field) && isText(target, value);
  const chosen = isTaken ? withType(joining, field, value) : arranged.properties?.length ? arranged : field;
  if (chosen !== field) change(place, chosen);
  const [type = '', other = ''] = [field, value].map((each) => printType(describeType(target, each)));
  const texts = { name: place.names.join('.'), types: [type, other], type: printType(describeType(target, chosen)) };
  joining.warnings.push(getTargetText(target, 'READING___TYPES_REDUCED', texts));
};

const tellType = ({ joining }: Scope, { own, read }: Sides<Field, Field>, names: readonly string[]): void => {
  if (!hasKnownType(read)) return;
  const [type, found] = [own, read].map((field) => printType(describeType(joining.target, field)));
  joining.warnings.push(
    getTargetText(joining.target, 'IMPORT___KEPT_TYPE', {
      name: names.join('.'),
      type: type ?? '',
      found: found ?? '',
    }),
  );
};

const addSample = (scope: Scope, place: Place, value: Field): void => {
  const field = look(scope, place.item) as Field;
  const isSame = field.type !== 'multiple' && typeOf(field) === typeOf(value);
  if (isSame && (field.sample ?? field.examples) === undefined)
    change(place, withChanges(field, pick(value, ['sample', 'examples'])));
};

const widenItems = (scope: Scope, places: readonly Place[], value: Field): void => {
  const items = places.flatMap((place) => {
    const holder = findHolder(scope, place, value);
    return listBelow(scope, holder.item).flatMap((field) => (field.arrayItem ? { ...holder, item: field } : []));
  });
  for (const item of value.properties ?? []) {
    if (items.length > 0) widen(scope, items, item);
    else if (places[0]) addField(scope, findHolder(scope, places[0], value), item);
  }
};

/** The part of a field of several types that has the children of this one. */
const findHolder = (scope: Scope, place: Place, value: TreeItem): Place => {
  const part = listBelow(scope, place.item).find(
    (field) => isMultipleStructureField(field) && field.multipleParentType === typeOf(value),
  );
  return part ? { ...place, item: part } : place;
};

/** A document of the model, and its fields for those that were read, by their ids. */
interface Document {
  readonly place: Place;
  readonly partners: Map<Id, Field>;
}

const widenDocuments = (scope: Scope, places: readonly Place[], read: TreeItem): void => {
  const { joining } = scope;
  const whole = places.map((place) => findFields(scope, place, read));
  const inChoices = places.flatMap((place) => listInChoices(scope, place, read));
  const groups = [whole, ...inChoices];
  for (const [index, field] of (read.properties ?? []).entries()) {
    const found = groups.map((documents) =>
      documents.flatMap(({ place, partners }): readonly Place[] => {
        const item = partners.get(field.id);
        return item ? [{ ...place, item, names: [...place.names, getName(item)] }] : [];
      }),
    );
    const known = found.flat()[0];
    if (!known && isTold(field)) continue;
    if (!known && places[0]) {
      const next = read.properties?.slice(index + 1).find(({ id }) => whole[0]?.partners.has(id));
      const closed = inChoices.flatMap((documents) => listClosed(scope, documents));
      for (const [at, place] of closed.entries()) addField(scope, place, at === 0 ? field : renewIds(field).item);
      if (closed.length > 0) continue;
      addField(scope, chooseDocument(scope, places[0], read), field, whole[0]?.partners.get(next?.id ?? ''));
      whole[0]?.partners.set(field.id, field);
    }
    // Many keys may belong to one pattern.
    if (known && Boolean((known.item as Field).isPatternField) === Boolean(field.isPatternField)) {
      joining.idMap[field.id] = known.item.id;
      scope.places.set(known.item.id, scope.places.get(field.id) ?? '');
      if (field.sources && known.use === 'own') scope.sources.set(known.item.id, field.sources);
    }
    for (const group of found) if (group.length > 0) widen(scope, group, field);
  }
  if (scope.values || (read.properties?.length && read.properties.every((field) => isGuess(field) || field.primaryKey)))
    return;
  // Of several alternatives, nobody knows which one a document has meant.
  for (const [document, ...others] of groups) if (document && others.length === 0) relax(scope, document, read);
};

const findFields = (scope: Scope, place: Place, read: TreeItem): Document => {
  const holder = findHolder(scope, place, read);
  const properties = listBelow(scope, holder.item);
  const partners = new Map(findPartnersInPlace(scope.search, { own: { ...holder.item, properties }, read }));
  const patterns = properties.filter(({ isPatternField, name }) => isPatternField && name);
  const [onlyPattern, ...others] = patterns;
  for (const field of read.properties ?? []) {
    const { id, isPatternField, name, sampleName } = field;
    if (partners.has(id)) continue;
    const key = String(isPatternField ? sampleName : name);
    // A file may have no words for the pattern itself.
    const isOnly = isPatternField && isTold(field) && others.length === 0;
    const pattern = isOnly ? onlyPattern : patterns.find((each) => boundedMatch(each.name ?? '', key));
    if (pattern) partners.set(id, pattern);
  }
  return { place: holder, partners };
};

/** For each choice or condition of a document, the alternatives that are documents, at any depth. */
const listInChoices = (
  scope: Scope,
  place: Place,
  read: TreeItem,
  above: readonly Id[] = [],
): readonly (readonly Document[])[] =>
  [place.item, findHolder(scope, place, read).item]
    .flatMap((item, index, [first]) => (index > 0 && item === first ? [] : listBelow(scope, item)))
    .filter((field) => isTransparent(field) && !isMultipleStructureField(field) && field.choice !== 'not')
    .map((choice) =>
      listBelow(scope, choice).flatMap((alternative): readonly Document[] => {
        const branch = follow(scope, { ...place, item: alternative });
        if (alternative.conditional === 'if' || above.includes(branch.item.id)) return [];
        if (listBelow(scope, branch.item).length === 0) return [];
        const below = listInChoices(scope, branch, read, [...above, branch.item.id]).flat();
        return [findFields(scope, branch, read), ...below];
      }),
    );

/**
 * The alternatives that refuse fields which they don't have themselves: those that know others of these, or else all of
 * them.
 */
const listClosed = (scope: Scope, documents: readonly Document[]): readonly Place[] => {
  const fitting = documents.filter(({ partners }) => partners.size > 0);
  return (fitting.length > 0 ? fitting : documents).flatMap(({ place }) =>
    look(scope, place.item).additionalProperties === false ? place : [],
  );
};

/** If a choice is only one between a document and something else, new fields belong to that document. */
const chooseDocument = (scope: Scope, place: Place, read: TreeItem): Place => {
  const holder = findHolder(scope, place, read);
  const choice = getOnlyChoice({ ...place.item, properties: listBelow(scope, place.item) } as Field);
  if (!choice || (holder.item !== place.item && listBelow(scope, holder.item).length > 0)) return holder;
  const [only, ...others] = listBelow(scope, choice)
    .map((alternative) => follow(scope, { ...place, item: alternative }))
    .filter(({ item }) => listBelow(scope, item).length > 0);
  return only && others.length === 0 ? chooseDocument(scope, only, read) : holder;
};

/** Adds a field in front of the next one that the documents have, too. Other documents may lack it. */
const addField = (scope: Scope, place: Place, read: Field, next?: Field): void => {
  const { joining, places, search, newIds } = scope;
  if (place.use === 'elsewhere') {
    const isNew = !search.digest.has(joinPlace(places.get(read.id) ?? '', 'type'));
    if (isNew) joining.missedNames.push([...place.names, getName(read)].join('.'));
    return;
  }
  const { properties = [] } = look(scope, place.item);
  const isFirst = properties.every(({ id, primaryKey }) => primaryKey || newIds.has(id));
  const field = isFirst || !read.required ? read : { ...read, required: false };
  for (const id of collectIds(field)) {
    newIds.add(id);
    joining.idMap[id] ??= id;
  }
  const known = properties.findIndex(({ id }) => id === next?.id);
  const last = properties.findLastIndex((each) => !isTransparent(each)) + 1;
  const added = place.use === 'own' ? field : (omit(field, ['compositeKey']) as Field);
  change(place, { ...look(scope, place.item), properties: properties.toSpliced(known < 0 ? last : known, 0, added) });
};

/** A field that some of the documents lack isn't required, unless a person has decided that. */
const relax = (scope: Scope, { place, partners }: Document, read: TreeItem): void => {
  const required = new Set(
    read.properties?.flatMap((field) => (field.required ? (partners.get(field.id)?.id ?? []) : [])),
  );
  for (const field of listBelow(scope, place.item)) {
    const isLacking = field.required && !field.primaryKey && !required.has(field.id) && place.use !== 'elsewhere';
    if (isLacking && (scope.newIds.has(field.id) || !isChosen(scope, place, field)))
      change(place, { ...field, required: false });
  }
};

/** Whether the model requires a field of which no source has said that. */
const isChosen = ({ search, joining, own, definitions, places }: Scope, { changes }: Place, { id }: Field): boolean => {
  const { model } = search;
  const isOwner = (item: TreeItem): boolean => item.id === id || findFieldById(item, id) !== undefined;
  const owner = changes === definitions ? model.definitions?.properties?.find(isOwner) : own;
  if (!owner) return false;
  const digest = owner === own ? search.digest : readNotes(model, owner.id, joining);
  const named = [places.get(id), listPlaces(owner).get(id)];
  return !digest.isEmpty && !named.some((place) => place !== undefined && digest.has(joinPlace(place, 'required')));
};
