import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { omit, pick } from '../../model/objects.ts';
import { isArray, isDocument } from '../fieldTypes/fieldTypes.ts';
import { fitChild } from '../fieldTypes/fitChildren.ts';
import { getArrayItem } from '../items/newFields.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import { getPeculiarKeywords } from './fieldType.ts';

/**
 * Moves the document after a field has got another type: a document becomes the item of the new array, and the only
 * document in an array becomes the field itself. So its fields and properties are kept.
 */
export const preserveDocument = (target: TargetConfigs, before: Field, after: Field): Field => {
  const oldType = getHeldType(target, before);
  const newType = getHeldType(target, after);
  if (isDocument(target, oldType) && isArray(target, newType)) {
    if (!before.properties?.length) return after;

    const peculiar = pick(before, getPeculiarKeywords(target, oldType, newType));
    const item = { ...getArrayItem({ target, type: oldType }), ...peculiar, properties: before.properties };
    return { ...after, properties: [fitChild(target, after, item)] };
  }
  if (isArray(target, oldType) && isDocument(target, newType)) {
    const [item, ...others] = before.properties ?? [];
    const itemType = getHeldType(target, item);
    if (!item?.properties || others.length > 0 || !isDocument(target, itemType)) return after;

    const peculiar = pick(item, getPeculiarKeywords(target, itemType, oldType));
    return { ...after, ...omit(peculiar, ['properties']), properties: item.properties };
  }
  return after;
};
