import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { changeById } from '../../model/lists.ts';
import { omit, pick } from '../../model/objects.ts';
import { typeKeys } from '../../model/propertyRoles.ts';
import { convertMultipleToRegularField } from '../../modelling/convert/multipleTypes.ts';
import { isMultipleStructureField } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { hasKnownType } from './compareTypes.ts';
import { keysOfPlace } from './joinItems.ts';

/**
 * Fits a field to a choice in the file, or a choice to a plain field, so that their fields aren't there twice. Mostly
 * the choice is one between a type and null. Where the file has the choice, the model's plain field becomes the
 * alternative of its type; where the file has a plain field, that alternative becomes the field.
 */
export const arrangeChoice = (target: TargetConfigs, own: Field, read: Field): Field => {
  if (!hasKnownType(read)) return own;
  if (getOnlyChoice(read)) {
    if (own.properties?.some(({ choice }) => choice)) return own;
    const isOther = listAlternatives(target, read, own).length === 0;
    return isOther && own.properties?.length ? { ...own, properties: [] } : (putIntoChoice(target, own, read) ?? own);
  }
  // The file says what stands beside the choice, too.
  if (getOnlyChoice(own) && read.properties?.some(({ choice }) => choice && choice !== 'not'))
    // One of several types has its fields in a part, which `arrangeTypes` opens.
    return own.type === 'multiple' ? own : { ...own, ...pick(read, typeKeys) };
  const [alternative, ...others] = listAlternatives(target, own, read);
  // A plain value has no room for the alternatives.
  if (!alternative && getOnlyChoice(own) && !read.properties?.length) return omit<Field>(own, ['properties']) as Field;
  return alternative && others.length === 0 ? { ...omit(alternative, ['subschema']), ...pick(own, keysOfPlace) } : own;
};

/** The plain field within a choice like that of another field, if that has one alternative of its type. */
const putIntoChoice = (target: TargetConfigs, field: Field, like: Field): Field | undefined => {
  const choice = getOnlyChoice(like);
  const countShared = createCounter(withoutNull(field));
  const [alternative, next] = listAlternatives(target, like, field).toSorted(
    (one, other) => countShared(other) - countShared(one),
  );
  if (!choice || !alternative || (next && countShared(next) === countShared(alternative))) return undefined;

  const value = { ...omit(withoutNull(field), keysOfPlace), ...pick(alternative, ['id', 'subschema']) };
  const alternatives = choice.properties?.map((each) => (each === alternative ? value : each));
  const properties = like.properties?.map((each) => (each === choice ? { ...choice, properties: alternatives } : each));
  return { ...like, ...pick(field, keysOfPlace), properties };
};

/** The choice that describes the whole field. */
export const getOnlyChoice = (field: Field): Field | undefined => {
  const [only, ...others] = field.properties?.filter((child) => !isMultipleStructureField(child)) ?? [];
  return others.length === 0 && only?.choice && only.choice !== 'not' ? only : undefined;
};

/**
 * The alternatives with the type of the plain field. Of several documents, the only one that has fields in common with
 * it.
 */
const listAlternatives = (target: TargetConfigs, field: Field, plain: Field): readonly Field[] => {
  const value = withoutNull(plain);
  const type = getHeldType(target, value);
  const ofType = getOnlyChoice(field)?.properties?.filter((each) => getHeldType(target, each) === type) ?? [];
  const sharing = ofType.filter(createCounter(value));
  return sharing.length === 1 ? sharing : ofType;
};

/** Creates a function that counts the fields which a document has in common with this one. */
const createCounter = ({ properties: known }: Field): ((document: Field) => number) => {
  const names = new Set(known?.map(({ name }) => name));
  return ({ properties = [] }) => properties.filter(({ name }) => name && names.has(name)).length;
};

/** If the field is of one type or null, the field with only that type. */
export const withoutNull = (field: Field): Field => {
  const [only, ...others] = field.multipleTypes?.filter(hasKnownType) ?? [];
  return only && others.length === 0 && !getOnlyChoice(field) ? convertMultipleToRegularField(field, only) : field;
};

/** "One of" in the file and "any of" in the model, or the other way round, have the same alternatives. */
export const renameChoice = (own: readonly Field[], read: readonly Field[]): readonly Field[] => {
  const findOther = (fields: readonly Field[], others: readonly Field[]): Field | undefined =>
    fields.find(({ choice = '' }) => /^(one|any)Of$/.test(choice) && !others.some((other) => other.choice === choice));
  const known = findOther(own, read);
  const found = findOther(read, own);
  return known && found ? changeById(own, known.id, (field) => ({ ...field, ...pick(found, ['choice']) })) : own;
};
