import { isEqual } from '../../common/records.ts';
import { shortenList } from '../../common/shortenList.ts';
import { validateSample } from '../../config/values/checks/samples.ts';
import { checkFeature, checkFeatureOfField } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import { getProperty, isBlank, listOrEmpty, omit, pick, withChanges } from '../../model/objects.ts';
import { fieldRoleKeys, nameKeys } from '../../model/propertyRoles.ts';
import { getSourceNotes, readDigest } from '../../model/sourceDigest.ts';
import { addFieldToMultiple, convertMultipleToRegularField } from '../../modelling/convert/multipleTypes.ts';
import { arrangeParts } from '../../modelling/edits/multipleParts.ts';
import { isArray, isComplexType, isMultipleStructureField, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { markOfDocuments, note } from '../reading/objectNotes.ts';
import { arrangeTypes } from './arrangeAsRead.ts';
import { canHold, hasBson, hasKnownType, isDate, isGuess } from './compareTypes.ts';
import { printType, tellType } from './describeReplaced.ts';
import { hasSaidType } from './fitsDefinition.ts';
import { joinItem } from './joinItems.ts';
import type { Joining } from './joining.ts';
import { isOfSchema } from './knownSources.ts';
import {
  change,
  follow,
  listBelow,
  listNamesTo,
  listValuesFound,
  look,
  type Opened,
  type Place,
  type Scope,
  warnOnce,
} from './places.ts';
import {
  describeType,
  getFormat,
  getTypeKeywords,
  joinPlace,
  listPlaces,
  noteOfGiven,
  stateType,
} from './statements.ts';

// Documents show only some of what there may be: a price may happen to be a whole number in all of them. So the model's
// fields stay as they are, and get what they lack.

/**
 * Lets the model take a value that documents have. It is enough if one of the places allows it.
 * @returns what is below the value
 */
export const widenField = (scope: Scope, group: readonly Place[], read: Field): readonly Opened[] => {
  const { joining } = scope;
  const isRepeated = (value: Field): boolean =>
    [read, { ...value, id: read.id }].some((each) => hasSaidType(scope, each)) && !hasOtherFormat(scope, read);
  const shown = group.map((place) => follow(scope, { ...place, item: look(scope, place.item) }));
  if (isGuess(read)) return [{ places: openDocuments(scope, shown, read), read }];
  return listValues(read).map(({ value, id }) => {
    const listFitting = (): readonly Place[] => shown.filter(({ item }) => accepts(scope, item, value));
    const isMissing = listFitting().length === 0;
    // A person may have given the field another type since. A validator with that refuses the documents.
    const [kept] = isMissing && isRepeated(value) ? shown : [];
    if (isMissing && !kept) for (const place of shown) addValue(scope, place, value);
    if (kept && hasBson(joining.target))
      tellType(scope, { own: kept.item, read: value }, 'IMPORT___DECIDED_TYPE', kept.names);
    const fitting = listFitting();
    const [only, ...others] = fitting;
    const refused = listRefused(scope, fitting, { value, found: listValuesFound(scope, id) });
    if (only && refused.length > 0) tellRefused(scope, only, refused);
    else if (only?.use === 'own' && others.length === 0) addDetails(scope, only, value);
    return { places: fitting, read: value, isList: isArray(joining.target, getHeldType(joining.target, value)) };
  });
};

/** Whether the documents have had only dates here so far, or dates of another kind. The type doesn't tell that. */
const hasOtherFormat = ({ search: { digest }, places }: Scope, read: Field): boolean => {
  const place = joinPlace(places.get(read.id) ?? '', 'format');
  return digest.own.has(place) && !digest.own.hasSaid({ place, value: getFormat(read) });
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

/** One field for each type that was read. Where a target has no type for null, that says nothing. */
const listValues = (read: Field): readonly { readonly value: Field; readonly id: Id }[] => {
  if (read.type !== 'multiple') return hasKnownType(read) || read.type === 'null' ? [{ value: read, id: read.id }] : [];
  return (read.multipleTypes ?? []).map((each) => ({ value: convertMultipleToRegularField(read, each), id: each.id }));
};

/** The values that none of these places allows: they aren't in an enumeration, are too long or too large. */
const listRefused = (
  scope: Scope,
  places: readonly Place[],
  { value, found = [] }: { readonly value: Field; readonly found: readonly unknown[] | undefined },
): readonly unknown[] => {
  const isAllowed = (each: unknown): boolean =>
    places.some(({ item }) => accepts(scope, item, { ...value, enum: [each] } as Field));
  // There may be hundreds of values, and most fields take any.
  const takesAny = ({ item }: Place): boolean =>
    listChoices(scope, item).length === 0 &&
    listTypeFields(item as Field).some(
      (each) => typeOf(each) === typeOf(value) && limits.every((keyword) => isBlank(getProperty(each, keyword))),
    );
  return places.length === 0 || places.some(takesAny) ? [] : found.filter((each) => !isAllowed(each));
};

const limits =
  `enum const pattern format minLength maxLength minimum maximum exclusiveMinimum exclusiveMaximum multipleOf
  divisibleBy uniqueItems`.split(/\s+/);

/** People have chosen what a field allows, so that stays as it is. */
const tellRefused = (scope: Scope, place: Place, refused: readonly unknown[]): void => {
  const name = listNamesTo(scope, place).join('.');
  const values = shortenList(refused.map((each) => JSON.stringify(each))).join(', ');
  warnOnce(scope, getTargetText(scope.joining.target, 'IMPORT___REFUSED_VALUES', { name, values }));
};

/** Whether a field takes values of this type. What is in a document isn't compared here. */
export const accepts = (scope: Scope, item: TreeItem, value: Field, above: readonly Id[] = []): boolean => {
  const field = look(scope, isReference(item) ? getShownDefinition(scope.search.model, item) : item) as Field;
  if (above.includes(field.id)) return false;
  const isFitting = (alternative: Field): boolean => accepts(scope, alternative, value, [...above, field.id]);
  return (
    listTypeFields(field).some((each) => allows(scope, each, value) && hasValues(scope, each, value)) &&
    listChoices(scope, field).every((choice) => {
      const alternatives = listBelow(scope, choice);
      return choice.choice === 'allOf' ? alternatives.every(isFitting) : alternatives.some(isFitting);
    })
  );
};

/** Whether the model allows these values here: by an enumeration or a constant, and by all other limits. */
const hasValues = ({ joining: { target } }: Scope, own: Field, value: Field): boolean => {
  const [allowed = [], found = []] = [own, value].map((field) => [
    ...listOrEmpty(getProperty(field, 'enum')),
    ...[getProperty(field, 'const') ?? []].flat(),
  ]);
  const texts = allowed.map(String);
  // What kind of date a text is has been compared with its type.
  const field = isDate(own.format) ? omit(own, ['format']) : own;
  return found.every((each) =>
    Array.isArray(each)
      ? own.uniqueItems !== true
      : (allowed.length === 0 || texts.includes(String(each))) && !validateSample({ target, field, value: each }),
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
  // A number without a mode has any, and a schema has one word for all whole numbers.
  const isOfMode =
    !own.mode || own.mode === value.mode || (isWhole(value) && own.quorvelanMeta?.untoldMode === own.mode);
  if (hasExactTypes(scope)) return typeOf(own) === typeOf(value) && isOfMode;
  const [held, found] = [own, value].map((field) => getHeldType(target, field));
  if (isComplexType(target, found ?? '')) return held === found;
  if (!hasBson(target) && isText(target, own) && isText(target, value)) {
    const [format, other] = [own, value].map((field) => getStandardType(target, field).format ?? field.format);
    // Where dates have types of their own, a date is a time of that day, too.
    const isOfDay = format === 'date-time' && other === 'date' && typeOf(own) !== typeOf(value);
    return !isDate(format) || format === other || isOfDay;
  }
  return (typeOf(own) === typeOf(value) && (own.mode ?? '') === (value.mode ?? '')) || canHold(target, own, value);
};

/** In files, a text may stand for a date, and a whole number for any other. */
const hasExactTypes = ({ joining }: Scope): boolean => Boolean(joining.isOfDatabase) && hasBson(joining.target);

const isText = (target: TargetConfigs, field: Field): boolean => getStandardType(target, field).type === 'string';

const isWhole = ({ mode = '' }: Field): boolean => mode.startsWith('integer');

/** Whether the same documents have brought the field, and none of them a value for it. */
const isUnknown = ({ search: { digest }, places, changed }: Scope, own: Field): boolean => {
  const place = places.get(own.id);
  if (place === undefined || changed.has(own.id) || digest.has(joinPlace(place, 'type')) || !hasKnownType(own))
    return false;
  return digest.own.hasSaid(note(`id ${own.id}`, place));
};

/** Adds a type to a place, and to the choices there that have no alternative for it. */
const addValue = (scope: Scope, place: Place, value: Field): void => {
  const field = look(scope, place.item) as Field;
  if (place.use !== 'own' && !scope.newIds.has(field.id))
    return tellType(scope, { own: field, read: value }, 'IMPORT___KEPT_TYPE', place.names);
  const hasRoom = (): boolean => listTypeFields(look(scope, field) as Field).some((each) => allows(scope, each, value));
  if (!hasRoom()) addType(scope, place, value);
  if (!hasRoom()) return;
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
const isNarrow = (scope: Scope, own: Field, value: Field): boolean =>
  listTypeFields(own).some((each) => canTakeOver(scope, each, value));

const canTakeOver = (scope: Scope, own: Field, value: Field): boolean => {
  const { target } = scope.joining;
  const areTexts = isText(target, own) && isText(target, value);
  if (hasExactTypes(scope) || (areTexts && hasBson(target))) return typeOf(own) === typeOf(value);
  return areTexts || canHold(target, value, own);
};

/** A wider type takes the place of the model's one, and any other stands beside it. */
const addType = (scope: Scope, place: Place, value: Field): void => {
  const { joining, places, search } = scope;
  const { target } = joining;
  const field = look(scope, place.item) as Field;
  const isNested = [...listTypeFields(field), value].some((each) => isComplexType(target, getHeldType(target, each)));
  const isOneOnly =
    checkFeatureOfField({ target, path: 'disableMultipleTypes', field }) ||
    (isNested && checkFeature(target, 'disableMultipleNonScalarTypes'));
  const isFree = !field.multipleTypes && (isUnknown(scope, field) || (isOneOnly && !hasKnownType(field)));
  // Where there is only one type, null isn't another, and a text holds all that isn't nested.
  const isPlainText = !isFree && !isNested && isEqual(getStandardType(target, field), { type: 'string' });
  if (isOneOnly && (!hasKnownType(value) || isPlainText)) return;
  if (isFree) return change(place, withType(joining, field, value));

  const tellers = listTellers(scope, field);
  const narrow = findNarrow(scope, { field, value, tellers });
  const isOtherNumber = hasBson(target) && Boolean(narrow?.mode) && typeOf(narrow) === typeOf(value);
  // What people have chosen stays, and where there is one type only, that of a script.
  const given = noteOfGiven(places.get(field.id) ?? '', field);
  const isGiven = search.digest.has(given.place) ? search.digest.hasSaid(given) : tellers.length > 0;
  const isChosen = isOtherNumber && !isGiven && !field.multipleTypes;
  const isTold = isOneOnly && tellers.some((each) => each !== joining.source && !each.startsWith(markOfDocuments));
  if (isChosen || isTold) tellType(scope, { own: field, read: value }, 'IMPORT___DECIDED_TYPE', place.names);
  else if (narrow) {
    const wider = withType(joining, narrow, isOtherNumber ? { ...value, mode: '' } : value);
    const multipleTypes = field.multipleTypes && changeById(field.multipleTypes, narrow.id, () => wider);
    change(place, multipleTypes ? { ...field, multipleTypes } : wider);
  } else if (isOneOnly) chooseType(scope, place, value);
  else change(place, withTypeBeside(joining, field, value));
};

/** The type of the field that the one of the value has room for. */
const findNarrow = (
  scope: Scope,
  { field, value, tellers }: { readonly field: Field; readonly value: Field; readonly tellers: readonly string[] },
): Field | undefined => {
  const { target } = scope.joining;
  // Plain JSON has no words for dates and ids, of which a database says the same more exactly.
  const isInJson = hasExactTypes(scope) && tellers.length > 0 && tellers.every((each) => isOfSchema(each));
  return listTypeFields(field).find(
    (each) => canTakeOver(scope, each, value) || (isInJson && isText(target, each) && isText(target, value)),
  );
};

const withTypeBeside = (joining: Joining, field: Field, value: Field): Field => {
  const { target } = joining;
  const whole = arrangeParts(target, addFieldToMultiple(target, field, typeOf(value)));
  const multipleTypes = whole.multipleTypes?.map((each, index, { length }) =>
    index === length - 1 ? withType(joining, each, value) : each,
  );
  // A new part has what the field had, and no item that is made up.
  const known = indexById(field.properties);
  const properties = whole.properties?.map((part) =>
    known.has(part.id) ? part : { ...part, properties: part.properties?.filter(({ id }) => known.has(id)) ?? [] },
  );
  return { ...whole, multipleTypes, ...(properties && { properties }) } as Field;
};

/** The sources that have given the field its type. */
const listTellers = ({ search, joining, own, places }: Scope, field: Field): readonly string[] => {
  const place = places.get(field.id) ?? listPlaces(own).get(field.id) ?? '';
  const type = stateType(joining.target, field, place);
  const notes = Object.entries(getSourceNotes(search.model, own.id));
  return notes.flatMap(([source, text]) => (readDigest(text).hasSaid(type) ? source : []));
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

/** A sample, and whether the field tells the kinds of documents, unless another one does. */
const addDetails = (scope: Scope, place: Place, value: Field): void => {
  const tellsKind = ({ documentKind }: Field): boolean => documentKind === true;
  const known = look(scope, place.item) as Field;
  const field = tellsKind(value) && !scope.own.properties?.some(tellsKind) ? { ...known, documentKind: true } : known;
  if (field !== known) change(place, field);
  const isSame = field.type !== 'multiple' && typeOf(field) === typeOf(value);
  if (isSame && (field.sample ?? field.examples) === undefined)
    change(place, withChanges(field, pick(value, ['sample', 'examples'])));
};
