/*
 * Rearranges the children of one field when its set of types changes. A field of several types
 * gets one part per type that has children, reusing parts that exist and building missing ones
 * from the loose children. A field back at a single type takes over the children of the matching
 * part, and the other parts are dropped with what they hold.
 */
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getMultipleStructureType, isArray, isMultipleStructureField, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getPropertiesOfMultipleTypes } from '../fieldTypes/multipleTypes.ts';
import { getNewField } from '../items/fieldsInPlace.ts';

/**
 * Adds a part with children for each of a field's types that has any. With a single type left, the field holds the
 * children itself again.
 */
export const arrangeParts = (target: TargetConfigs, field: Field): Field => {
  const { properties = [] } = field;
  const parts = properties.filter(isMultipleStructureField);
  const choices = properties.filter(({ choice }) => choice !== undefined);
  if (field.type !== 'multiple') {
    // A part is matched by the type it was made for. Without a match, only the choices stay as
    // children.
    const part = parts.find((each) => each.multipleParentType === typeOf(field));
    return parts.length > 0 ? { ...field, properties: [...(part?.properties ?? []), ...choices] } : field;
  }
  if (checkFeature(target, 'disableMultipleNonScalarTypes')) return field;

  const loose = properties.filter((child) => !isMultipleStructureField(child));
  const arranged = (field.multipleTypes ?? []).flatMap((alternative): readonly Field[] => {
    const type = typeOf(alternative);
    const childType = getMultipleStructureType(target, type);
    const known = parts.find((part) => part.childType === childType && part.multipleParentType === type);
    // A part that exists is kept untouched, so loose children are not merged into it. A type
    // without a structure type of its own yields no part.
    if (!childType || known) return known ? [known] : [];

    const made = getPropertiesOfMultipleTypes({ target, multipleTypes: [alternative], properties: loose }) ?? [];
    return made.map((part) => withFirstItem(target, part, alternative));
  });
  // Those that are in no part are about the field, whichever type it has.
  const beside = choices.filter((choice) => !arranged.some((part) => part.properties?.includes(choice)));
  // A field with neither parts nor children is returned as the same object, without an empty list.
  return arranged.length + properties.length > 0 ? { ...field, properties: [...arranged, ...beside] } : field;
};

const withFirstItem = (target: TargetConfigs, part: Field, alternative: Field): Field =>
  isArray(target, typeOf(alternative)) && !part.properties?.length
    ? { ...part, properties: [getNewField({ target, parentField: alternative })] }
    : part;
