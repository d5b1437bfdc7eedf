import { boundedMatch } from '../../common/boundedMatch.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { mapList, without } from '../../model/lists.ts';
import { omit, pick, withChanges } from '../../model/objects.ts';
import { addFieldToMultiple, getMultipleShredProperties } from '../../modelling/convert/multipleTypes.ts';
import { arrangeParts } from '../../modelling/edits/multipleParts.ts';
import { isMultipleStructureField, listTypes, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findNumberKind, findTypeOfKind } from '../drafts/typeOfKind.ts';
import { numberKinds, type ValueKind } from '../drafts/valueKinds.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { arrangeTypes } from './arrangeAsRead.ts';
import { getOnlyChoice } from './arrangeChoices.ts';
import { findPartners } from './findPartners.ts';
import { keysOfPlace } from './joinItems.ts';

/**
 * The fields that were read from documents, with the types of the model wherever those allow all values that were
 * found. Documents show only some of the possible values: a price may happen to be a whole number in all of them, and a
 * field may happen never to be null.
 */
export const withTypesOf = <Item extends TreeItem>(
  target: TargetConfigs,
  { own, read }: { readonly own: TreeItem; readonly read: Item },
  displayName: NameKind,
): Item => {
  if (!read.properties) return read;

  const known = findPartners(own.properties, read.properties, { displayName });
  const items = own.properties?.filter(({ arrayItem }) => arrayItem) ?? [];
  const loneItem = items.length === 1 ? items[0] : undefined;
  const patterns = own.properties?.filter(({ isPatternField, name }) => isPatternField && name) ?? [];
  // Keys may be data, such as a day. They belong to a pattern field then.
  const isOfPattern = (field: Field): boolean =>
    Boolean(field.name && !field.isPatternField && !isMultipleStructureField(field)) &&
    !known.has(field.id) &&
    patterns.some(
      (pattern) =>
        boundedMatch(pattern.name ?? '', field.name ?? '') &&
        (isReference(pattern) || listTypes(pattern).includes(typeOf(field)) || canHold(target, pattern, field)),
    );
  const properties = mapList(without(read.properties, isOfPattern), (field) => {
    // If the document may also be null in the model, its fields are in a part for that type.
    const isOwnPart = isMultipleStructureField(field) && field.multipleParentType === typeOf(own);
    if (isOwnPart) return withTypesOf(target, { own, read: field }, displayName);
    const partner = known.get(field.id) ?? (field.arrayItem ? loneItem : undefined);
    if (!partner || isReference(partner)) return field;
    return withTypesOf(target, { own: partner, read: withTypeOf(target, partner, field) }, displayName);
  });
  return withChanges<TreeItem>(read, { properties }) as Item;
};

const withTypeOf = (target: TargetConfigs, own: Field, read: Field): Field => {
  if (getOnlyChoice(own)) return getOnlyChoice(read) ? read : { ...read, _fallbackType: true };
  if (own.type !== 'multiple') {
    if (canHold(target, own, read)) return { ...read, _fallbackType: true };
    const ownType = omit(own, getMultipleShredProperties(target, own));
    // A customer's id may stand in place of the customer.
    if (own.properties?.length && !arrangeTypes(target, own, read).properties?.length) {
      const several = { ...own, type: 'multiple', multipleTypes: [{ ...ownType, id: getNewGuid() }] };
      return checkFeature(target, 'disableMultipleNonScalarTypes')
        ? { ...read, _fallbackType: true }
        : withTypeOf(target, several, read);
    }
    const withOwnType = (each: Field): Field => (canHold(target, own, each) ? { ...ownType, id: each.id } : each);
    return withChanges(read, read.multipleTypes && { multipleTypes: mapList(read.multipleTypes, withOwnType) });
  }

  const types = listTypes(own);
  const extend = (field: Field, type: string): Field => addFieldToMultiple(target, field, type);
  const isKnown = listTypes(read).every((type) => types.includes(type));
  const whole = isKnown ? own : arrangeParts(target, types.reduce(extend, read));
  const shown = read.multipleTypes ?? [omit(read, getMultipleShredProperties(target, read))];
  const ownTypes = (own.multipleTypes ?? []).map((known) => {
    const isAlike = (each: Field): boolean =>
      typeOf(each) === typeOf(known) || findNumberKind(target, each) !== undefined;
    const wider = shown.find((each) => isAlike(each) && canHold(target, each, known) && !canHold(target, known, each));
    return wider ? { ...wider, id: known.id } : known;
  });
  const isHeld = (each: Field): boolean =>
    ownTypes.some((known) => typeOf(known) === typeOf(each) || canHold(target, known, each));
  const added = whole.multipleTypes?.filter((each) => !isHeld(each)) ?? [];
  const parts = whole.properties?.filter(isMultipleStructureField) ?? [];
  const properties =
    parts.length > 0
      ? parts.map((part) => ({ ...part, properties: listChildren(read, String(part.multipleParentType)) }))
      : read.properties;
  return {
    ...(pick(read, keysOfPlace) as Field),
    // An item of a list is recognized by its types, and would be added beside the old one.
    ...(own.arrayItem && { id: own.id }),
    type: 'multiple',
    multipleTypes: [...ownTypes, ...added],
    ...(properties && { properties }),
  };
};

/** The fields that a value of this type has. */
const listChildren = (field: Field, type: string): readonly Field[] => {
  const isWhole = field.type !== 'multiple' && typeOf(field) === type;
  const holder = isWhole ? field : field.properties?.find((child) => child.multipleParentType === type);
  return holder?.properties ?? [];
};

/** Whether a field of the model's type can hold each value of the type that was read. */
export const canHold = (target: TargetConfigs, own: TreeItem, read: TreeItem): boolean => {
  if (own.type === 'any') return true;
  const [known, shown] = [own, read].map((field) => getStandardType(target, field));
  if (known?.type === 'string' && shown?.type === 'string') {
    const plainType = findTypeOfKind(target, 'string')?.type;
    const isDate = (format: unknown): boolean => /date|time|duration/.test(String(format));
    // If documents have their own type for dates, texts aren't checked for that.
    const findsDates = !checkFeature(target, 'forwardEngineering.jsonData.enableBson');
    // If the field has had a value that wasn't a date, the next one may not be a date either.
    const hadValue = (own.sample ?? own.examples) !== undefined;
    if (findsDates && isDate(shown.format ?? read.format)) return typeOf(own) === plainType && !own.format && hadValue;
    // A UUID or a code is read as a plain text, but a text that isn't a date can't have a date's type.
    return typeOf(read) === plainType && typeOf(own) !== typeOf(read) && !(findsDates && isDate(known.format));
  }
  const [ownKind, kind] = [own, read].map((field) => findNumberKind(target, field));
  // Decimals can hold every kind of number that documents show: whole numbers and fractions.
  if (ownKind && kind) return rankNumber(ownKind) > rankNumber(kind === 'number' ? 'double' : kind);
  // A polyglot model's "number" has no size, and holds those of any.
  const isOfAnySize = ['number', 'integer'].includes(typeOf(own)) && known?.type === typeOf(own);
  return (known?.type === 'number' && shown?.type === 'integer') || (isOfAnySize && known.type === shown?.type);
};

/**
 * Whether a schema in plain JSON says what it would say of the model's type. It has no word for an `objectId` or a
 * decimal, and takes neither away.
 */
export const isSameInJson = (target: TargetConfigs, own: TreeItem, read: TreeItem): boolean => {
  const [known, shown] = [own, read].map((field) => getStandardType(target, field));
  const kind = shown?.type === 'string' || shown?.type === 'number' ? shown.type : undefined;
  const plain = kind && findTypeOfKind(target, kind);
  return (
    Boolean(plain) &&
    !isReference(own) &&
    known?.type === kind &&
    (typeOf(own) !== typeOf(read) || own.mode !== read.mode) &&
    plain?.type === typeOf(read) &&
    (plain.values?.['mode'] ?? '') === (read.mode ?? '') &&
    known?.format === read.format &&
    known?.pattern === read.pattern
  );
};

const rankNumber = (kind: ValueKind): number => [...numberKinds, 'number'].indexOf(kind);
