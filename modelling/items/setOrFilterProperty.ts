import type { TreeItem } from '../../model/field.ts';
import { isBlank, omit } from '../../model/objects.ts';

/** These keep an empty value: it means something else there than no value. */
const keptWhenBlank: ReadonlySet<string> = new Set([
  'isActivated',
  'additionalProperties',
  '_index',
  'index',
  'source',
]);

/**
 * Sets a property, or takes it away when nothing was entered. A reference keeps the empty value: there it says that the
 * definition's value doesn't apply.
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

  return item[fieldKeyword] === value && Object.hasOwn(item, fieldKeyword) ? item : { ...item, [fieldKeyword]: value };
};
