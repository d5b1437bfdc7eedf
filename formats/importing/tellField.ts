import { isEqual } from '../../common/records.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getTextKeywords } from '../../config/levels/textProperties.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId } from '../../model/ids.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import { getProperty, omit, pick } from '../../model/objects.ts';
import { fieldRoleKeys, nameKeys, pointingKeys, shownThroughKeys } from '../../model/propertyRoles.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { convertMultipleToRegularField, getMultipleShredProperties } from '../../modelling/convert/multipleTypes.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { isExistingType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getReferenceProperties } from '../../modelling/references/referenceValues.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { arrangeTypes } from './arrangeAsRead.ts';
import { arrangeChoice, getOnlyChoice, withoutNull } from './arrangeChoices.ts';
import { hasKnownType } from './compareTypes.ts';
import { isAlternative } from './findPartners.ts';
import { fits, hasAll, hasSaidType, isOwnInFile } from './fitsDefinition.ts';
import { joinItem, keysOfPlace } from './joinItems.ts';
import { keepField, type Keeping } from './keepEdits.ts';
import type { Sides } from './keepValues.ts';
import { noteUse } from './definitionUses.ts';
import { isOwnOfObject } from './openReferences.ts';
import { pairIds } from './pairIds.ts';
import type { PartnerSearch } from './partnersInPlace.ts';
import { change, follow, look, type Opened, type Place, type Scope, withoutBelow } from './places.ts';
import { describeType, getPlaceKey, getTypeKeywords, isSilent, isStated, joinPlace, listPlaces } from './statements.ts';

// A database, a script or a schema tells all of its fields. So it also narrows and relaxes what nobody has decided.

/** A field that was read, and where the model has it. */
interface Telling {
  readonly place: Place;
  readonly read: Field;
}

/**
 * Puts what a source says of a field into the only place that the model has for it.
 * @returns what is below the field
 */
export const tellField = (scope: Scope, keeping: Keeping, { place, read: given }: Telling): readonly Opened[] => {
  const { search, joining, openedIds, moved, toldWords } = scope;
  const { target } = joining;
  const own = look(scope, place.item) as Field;
  const read = !toldWords && isReferenceOrNull(scope, own, given) ? (chooseNull(scope, given) ?? given) : given;
  const now = (isReference(read) ? getShownDefinition(search.file, read) : read) as Field;
  const alternative = isReference(read) ? findInChoice(search, own, { read, now }) : undefined;
  // A file without words for choices only says what the model would.
  if (alternative && (toldWords?.isTold(read) || hasSaidType(scope, read))) return [];
  if (alternative) {
    const item = { ...omit(alternative, ['subschema']), ...pick(own, keysOfPlace) } as Field;
    change(place, item);
    return tellField(scope, keeping, { place: { ...place, item }, read });
  }
  if (!isReference(own)) {
    const isInPlace =
      isReference(read) && Boolean(own.properties?.length) && getHeldType(target, own) === getHeldType(target, now);
    // A definition that contains itself may have its own content in place.
    const way = `${own.id} ${now.id}`;
    if (isInPlace && openedIds.has(way)) return [];
    if (isInPlace) openedIds.add(way);
    return tellContent(scope, keeping, { place, read: isInPlace ? putInPlace(scope, { own, read }, now) : read });
  }
  if (isReference(read) && !isOwnOfObject(own, read)) return tellContent(scope, keeping, { place, read });

  const content = follow(scope, place);
  // Keys belong to this place, not to all places that use the definition.
  const listOwn = (item: Field): object => omit(getReferenceProperties(target, typeOf(now), item), keysOfReference);
  // A script may repeat what people have written on this use.
  const written = [...getTextKeywords(target).notes].flatMap((key = '') =>
    getProperty(own, key) === getProperty(read, key) ? key : [],
  );
  const ofItsOwn = { ...listOwn(read), ...pick(read, written) };
  const shown = {
    own: look(scope, content.item) as Field,
    read: omit<object>(now, Object.keys(ofItsOwn)) as Field,
  };
  const isToldSame = toldWords !== undefined && isReference(toldWords.takeOverField(own, read));
  const isRetyped = joining.retypedIds?.has(content.item.id) === true;
  const isFitting =
    content.use === 'elsewhere' ? hasAll(scope, shown) : isRetyped || !hasKnownType(now) || fits(scope, shown);
  const isOwn = !isReference(read) && isOwnInFile(target, scope.asInFile, shown);
  if (!isToldSame && (!isFitting || isOwn)) {
    if (isReference(read) || toldWords) return tellContent(scope, keeping, { place, read });
    const inChoice = chooseNull(scope, read) ?? read;
    const around = putAround(scope, { own, read: inChoice }, shown.own);
    if (around) change(place, around);
    const below = tellContent(scope, keeping, { place, read: around ? inChoice : read });
    // What the source only repeats changes nothing, whatever people have made of the definition.
    const isReplaced = !around && !isReference(scope.said.get(own.id) ?? look(scope, own));
    if (isReplaced) noteUse(scope, shown, { place, content, isFitting: false });
    return below;
  }

  if (!toldWords && !isRetyped) noteUse(scope, shown, { place, content, isFitting: true, isOfFile: isReference(read) });
  const reference = { ...omit(own, Object.keys(listOwn(own))), ...ofItsOwn, ...pick(own, nameKeys), id: read.id };
  joinValues(scope, keeping, { place, read: reference as Field });
  if (isReference(read)) {
    joining.idMap[now.id] ??= content.item.id;
    if (read.ref && !moved.has(read.ref)) moved.set(read.ref, pick(own, pointingKeys));
  }
  if (content.use === 'elsewhere') return [];
  openedIds.add(now.id);
  // It may refer to itself.
  const way = `${content.item.id} ${now.id}`;
  if (!(now.properties?.length || isRetyped) || openedIds.has(way)) return [];
  openedIds.add(way);
  // What is said of one use, such as that it is required, isn't said of the definition.
  const ofUse = isReference(read) ? [] : Object.keys({ ...ofItsOwn, ...listOwn(shown.own) });
  const ofPlace = [...nameKeys, ...fieldRoleKeys, 'compositeKey', ...ofUse];
  const inDefinition = { ...omit(now, ofPlace), ...pick(content.item, ofPlace) } as Field;
  return tellContent(scope, keeping, { place: content, read: inDefinition });
};

/** What a file that only knows one type says anew of a field with several: that it is required, or how long a text may be. */
export const tellOneOfTypes = (scope: Scope, { place, read }: Telling): void => {
  const { search, joining, toldWords, places } = scope;
  const { digest } = search;
  const own = look(scope, place.item) as Field;
  const part = own.multipleTypes?.find((each) => typeOf(each) === typeOf(read));
  if (!part || !toldWords || place.use === 'elsewhere') return;
  const known = convertMultipleToRegularField(own, part);
  const now = toldWords.takeOverField(known, read);
  const isNew = (keyword: string): boolean => {
    const [before, value] = [known, now].map((field) => getProperty(field, keyword));
    const at = joinPlace(places.get(read.id) ?? '', keyword);
    if (!isStated(keyword, now) || isEqual(before, value)) return false;
    if (isSilent(keyword, value)) return !isSilent(keyword, before) && digest.isAlone({ place: at, value: before });
    return !digest.hasSaid({ place: at, value });
  };
  const news = [...new Set([...Object.keys(known), ...Object.keys(now)])].filter(isNew);
  if (news.length === 0) return;
  const shared = new Set(getMultipleShredProperties(joining.target, own));
  const take = <Item extends TreeItem>(item: Item, keywords: readonly string[]): Item =>
    ({ ...omit<TreeItem>(item, keywords), ...pick(now, keywords) }) as Item;
  const [ofField, ofType] = [true, false].map((isShared) => news.filter((each) => shared.has(each) === isShared));
  const multipleTypes = own.multipleTypes?.map((each) => (each === part ? take(each, ofType ?? []) : each));
  change(place, { ...take(own, ofField ?? []), multipleTypes } as Field);
};

/** The list or the choice that the source has around the content of a definition by now, with the reference to that. */
const putAround = (scope: Scope, { own, read }: Sides<Field, Field>, definition: Field): Field | undefined => {
  const parts = (read.properties ?? []).flatMap((field) => (field.choice ? (field.properties ?? []) : field));
  const [only, ...others] = parts.filter(
    (each) =>
      isAlternative(each) &&
      Boolean(each.properties?.length) &&
      fits(scope, { own: definition, read: each }) &&
      !isOwnInFile(scope.joining.target, scope.asInFile, { own: definition, read: each }),
  );
  // One that it refers to itself is another one.
  if (!only || others.length > 0 || parts.some(isReference)) return undefined;
  const reference = { ...pick(own, shownThroughKeys), ...pick(only, ['id', ...fieldRoleKeys]) } as Field;
  const around = mapFieldsBelow(read, (field) => (field.id === only.id ? reference : field));
  return { ...omit(around, keysOfPlace), ...pick(own, keysOfPlace) } as Field;
};

/** Whether a field is a choice between null and a reference to what was read. A reference may only be null in a choice. */
const isReferenceOrNull = ({ search, joining: { target } }: Scope, own: Field, read: Field): boolean => {
  const choice = getOnlyChoice(own);
  const [only, ...others] = choice?.properties?.filter(({ type }) => type !== 'null') ?? [];
  if (!only || !isReference(only) || others.length > 0 || choice?.choice === 'allOf') return false;
  const type = getHeldType(target, getShownDefinition(search.model, only) as Field);
  return read.multipleTypes?.some((each) => getHeldType(target, each) === type) === true;
};

/** A document that may be null as a choice between both. */
const chooseNull = ({ joining: { target }, places }: Scope, read: Field): Field | undefined => {
  const value = withoutNull(read);
  const isDocumentOrNull =
    value !== read && Boolean(value.properties?.length) && read.multipleTypes?.some(({ type }) => type === 'null');
  const isPossible = isExistingType(target, 'any') && !checkFeature(target, 'disableChoices');
  if (!isDocumentOrNull || !isPossible) return undefined;
  const place = places.get(read.id) ?? '';
  const [choiceId = '', valueId = '', nullId = ''] = ['choice', 'value', 'null'].map((each) => {
    const id = getAssociatedId(each, read.id);
    places.set(id, `${place}/${each}`);
    return id;
  });
  const alternatives = [
    { ...omit(value, keysOfPlace), id: valueId, subschema: true },
    { id: nullId, type: 'null', subschema: true },
  ];
  const choice = { id: choiceId, type: 'choice', choice: 'anyOf', properties: alternatives };
  return { ...pick(read, keysOfPlace), id: read.id, type: 'any', properties: [choice] } as Field;
};

/** A field with the content of its definition, which stays for others. */
const putInPlace = ({ places, own: object, search }: Scope, { own, read }: Sides<Field, Field>, now: Field): Field => {
  const { item, idMap } = renewIds(now);
  const above = [places.get(read.id) ?? '', listPlaces(object).get(own.id) ?? ''];
  for (const [id, copyId] of Object.entries(idMap)) {
    const [place = '', ...others] = above.map((each) => each + (listPlaces(item).get(copyId) ?? ''));
    const isNoted = (each: string): boolean => search.digest.findPlaces(each).length > 0;
    places.set(copyId, places.get(id) ?? [place, ...others].find(isNoted) ?? place);
  }
  return { ...omit(item, nameKeys), ...pick(read, keysOfPlace) } as Field;
};

/** The model's reference keeps these, whatever was read. */
const keysOfReference = ['name', 'code', 'displayName', 'isActivated', 'compositeKey'];

/** The alternative that refers to the same definition as a field of the file. */
const findInChoice = (
  { model }: PartnerSearch,
  own: Field,
  { read, now }: { readonly read: Field; readonly now: TreeItem },
): Field | undefined => {
  const isSame = (each: Field): boolean =>
    isReference(each) && (each.ref === read.ref || getName(getShownDefinition(model, each)) === getName(now));
  return isReference(own) ? undefined : getOnlyChoice(own)?.properties?.find(isSame);
};

const tellContent = (scope: Scope, keeping: Keeping, { place, read }: Telling): readonly Opened[] =>
  joinValues(scope, keeping, { place, read }) ? [{ places: [{ ...place, item: look(scope, place.item) }], read }] : [];

/**
 * Prepares both sides of a field for the merge, without what is below it. A definition is merged at once, since other
 * objects may say something of it, too.
 * @returns whether the model has room for what is below
 */
const joinValues = (scope: Scope, keeping: Keeping, { place, read: given }: Telling): boolean => {
  const { joining, changed, said, toldWords, search } = scope;
  const { target } = joining;
  const own = look(scope, place.item) as Field;
  if (said.has(own.id)) return !isReference(own);

  const read = toldWords?.takeOverField(own, given) ?? given;
  keeping.places.set(own.id, keeping.places.get(given.id) ?? '');
  const above = [getName(scope.own), ...place.names.slice(0, -1)];
  const { hasOwnContent = false, ...kept } = keepField(keeping, { own, read }, above);
  const left = ['properties', ...(place.use === 'own' ? [] : ['compositeKey'])];
  // A file may have no words for patterns.
  const ofPlace = [...fieldRoleKeys, ...(own.isPatternField ? nameKeys : [])];
  if (isKnownChoice(keeping, given)) ofPlace.push('choice');
  const told = { ...omit<TreeItem>(kept.read, left), id: own.id, ...pick(own, ofPlace) } as Field;
  const isToldSame = toldWords?.isTold(given) && isEqual(describeType(target, own), describeType(target, read));
  const asRead =
    hasOwnContent || isToldSame ? own : arrange(scope, own, { ...told, properties: read.properties } as Field);
  // What the source has around the field by now may have what people have put elsewhere.
  const arranged = withoutBelow(asRead, ({ id }) => search.movedFields?.has(id) === true && !indexFields(own).has(id));
  const [ofOwn = [], ofArranged = []] = [own, arranged].map((field) => getTypeKeywords(target, field));
  const before = {
    ...omit<TreeItem>(kept.own, ['properties', ...(arranged === own ? [] : ofOwn)]),
    ...pick(arranged, ['properties', ...(arranged === own ? [] : ofArranged)]),
  } as Field;
  if (place.changes === changed) {
    change(place, before);
    said.set(own.id, told);
  } else {
    pairIds(before, told, joining);
    const { tellsSizes } = keeping;
    change(place, joinItem(before, replaceIdsByMap(joining.idMap, told), { target, category: 'field', tellsSizes }));
  }
  return !hasOwnContent;
};

/** Whether the source had a choice of this kind there before. People may have made another kind of it since. */
const isKnownChoice = ({ digest, places }: Keeping, read: Field): boolean => {
  const place = places.get(read.id) ?? '';
  return read.choice !== undefined && place.endsWith(getPlaceKey(read)) && digest.has(joinPlace(place, 'type'));
};

/** The model's field with its content where the file has that. A source takes back a choice that it has told itself. */
const arrange = ({ joining: { target }, search: { digest }, ...scope }: Scope, own: Field, read: Field): Field => {
  const choice = getOnlyChoice(own);
  if (choice && read.properties?.length && !getOnlyChoice(read)) {
    const place = `${scope.places.get(own.id)}/${getPlaceKey(choice)}`;
    if (!digest.own.has(joinPlace(place, 'type'))) return own;
  }
  return arrangeTypes(target, arrangeChoice(target, own, read), read);
};
