import type { TreeItem } from '../../model/field.ts';
import { getProperty, isBlank, omit } from '../../model/objects.ts';

/** Properties for which an empty value means something else than no value. */
const keptWhenBlank: ReadonlySet<string> = new Set([
  'isActivated',
  'additionalProperties',
  '_index',
  'index',
  'source',
]);

/**
 * Sets a property, or removes it when nothing was entered. A reference keeps an empty value, which overrides that of
 * its definition.
 */
export const setOrFilterProperty = <Item extends TreeItem>({
  item,
  fieldKeyword,
  value,
  alsoKeep = [],
}: {
  readonly item: Item;
  readonly fieldKeyword: string;
  readonly value: unknown;
  readonly alsoKeep?: readonly string[];
}): Item => {
  const isKept =
    !isBlank(value) || item.type === 'reference' || keptWhenBlank.has(fieldKeyword) || alsoKeep.includes(fieldKeyword);
  if (!isKept) return omit(item, [fieldKeyword]);

  return getProperty(item, fieldKeyword) === value && Object.hasOwn(item, fieldKeyword)
    ? item
    : { ...item, [fieldKeyword]: value };
};
