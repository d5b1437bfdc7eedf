/*
 * Converts the default of a field of several types, and divides its children among the types that
 * can hold them. Defaults are compared by JSON kind, while children are sorted by their arrayItem
 * flag. Both functions return new values and leave the field itself to the caller.
 */
import { parseJsonText } from '../../common/parseJson.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { getMultipleStructureType, isArray, isDocument, typeOf } from './fieldTypes.ts';
import { getKindOfValue, kindsByJsonType } from './jsonTypes.ts';

/** The default of a field of several types, converted to one of them. A value that fits none stays, or is cleared. */
export const getMultipleDefaultValue = ({
  value,
  multipleTypes,
  isClearedOnMismatch,
}: {
  readonly value: unknown;
  readonly multipleTypes: readonly Field[];
  readonly isClearedOnMismatch: boolean;
}): unknown => {
  const parsed = parseJsonText(value ?? '');
  // This compares common types and ignores childType. Names without an entry, such as "string",
  // stay as they are.
  const types = multipleTypes.map(({ type }) => kindsByType.get(type) ?? type);
  // The parsed value is returned, not the text: '12' becomes 12 if a numeric type is listed, even
  // next to a string.
  if (types.includes(getKindOfValue(parsed))) return parsed;

  return isClearedOnMismatch ? '' : value;
};

const kindsByType: ReadonlyMap<string, string> = new Map([
  ['numeric', 'number'],
  ['document', 'object'],
  ...kindsByJsonType,
]);

/** The parts that hold the children of a field of several types: one for its document, one for its array. */
export const getPropertiesOfMultipleTypes = ({
  target,
  multipleTypes,
  properties = [],
}: {
  readonly target: TargetConfigs;
  readonly multipleTypes: readonly Field[];
  readonly properties?: readonly Field[];
}): readonly Field[] | undefined => {
  // Undefined means that the target allows no such parts; an empty list means that none of the
  // types needs one.
  if (checkFeature(target, 'disableMultipleNonScalarTypes')) return undefined;

  // Only the first document and the first array count, so there are at most two parts.
  const documentType = multipleTypes.find((item) => isDocument(target, typeOf(item)));
  const arrayType = multipleTypes.find((item) => isArray(target, typeOf(item)));
  return [
    ...(documentType
      ? [
          createPart(
            target,
            documentType,
            properties.filter((field) => !field.arrayItem),
          ),
        ]
      : []),
    ...(arrayType
      ? [
          createPart(
            target,
            arrayType,
            properties.filter((field) => field.arrayItem),
          ),
        ]
      : []),
  ];
};

const createPart = (target: TargetConfigs, alternative: Field, properties: readonly Field[]): Field => {
  const multipleParentType = typeOf(alternative);
  const childType = getMultipleStructureType(target, multipleParentType) ?? 'multipleDocument';

  // The target's defaults may replace the type, but not the three values after them, which tie the
  // part to its alternative. Each call gives new ids.
  return {
    id: getNewGuid(),
    type: alternative.type,
    ...target.fieldConfiguration.defaultsValue[childType],
    childType,
    multipleParentType,
    properties,
  };
};
