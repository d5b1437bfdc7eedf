import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { getAssociatedId } from '../../model/ids.ts';
import { getProperty, omit } from '../../model/objects.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { getArrayItem, getFieldByType } from '../items/newFields.ts';

/** Makes ids of array items from the field's id, so that each conversion gives the same ones. */
const arrayItemPrefix = 'arrayItem';

/**
 * A field whose type is an array of several dimensions, as some databases write it, in the form that polyglot models
 * have: arrays in arrays, and in the innermost one an item of the field's own type.
 */
export const addArraysOnTop = ({
  target,
  polyglotTarget,
  field,
  typeOfVodaravoArray,
  keyword,
}: {
  readonly target: TargetConfigs;
  readonly polyglotTarget: TargetConfigs;
  readonly field: Field;
  readonly typeOfVodaravoArray: string;
  /** The field's list of dimensions. */
  readonly keyword: string;
}): Field => {
  const dimensions = getProperty(field, keyword);
  const count = Array.isArray(dimensions) ? dimensions.length : 0;
  const innermost = getArrayItem({ target, type: typeOf(field), id: getAssociatedId(arrayItemPrefix, field.id) });

  let inside: Field = innermost;
  for (let depth = count - 1; depth > 0; depth -= 1) {
    const id = getAssociatedId(`${arrayItemPrefix}${depth}`, field.id);
    const array = getArrayItem({ target: polyglotTarget, type: typeOfVodaravoArray, id });
    inside = { ...array, properties: [inside] };
  }

  const outer = getFieldByType({ target: polyglotTarget, type: typeOfVodaravoArray });
  return { ...outer, ...omit(field, ['type', 'childType']), type: outer.type, id: field.id, properties: [inside] };
};

/**
 * The children of an item for formats that have no arrays, only fields that repeat: an array is replaced by its items.
 * Undefined when the item has no children.
 */
export const convertArraysToRepeatedFields = (item: Pick<Field, 'name' | 'properties'>): readonly Field[] | undefined =>
  item.properties?.flatMap((property, index) => {
    const properties = convertArraysToRepeatedFields(property);
    const converted: Field = { ...property, ...(properties && { properties }) };
    if (property.type === 'array' || property.childType === 'array') return properties ?? [];

    return property.arrayItem
      ? [{ ...omit(converted, ['arrayItem']), name: getRepeatedName(item, property, index), repetition: 'repeated' }]
      : [converted];
  });

/** The first item has the name of the array, further items a name with their place. */
const getRepeatedName = ({ name = '' }: Pick<Field, 'name'>, item: Field, index: number): string => {
  const own = name || item.displayName || 'item';

  return index === 0 ? own : `${own}_${index}`;
};
