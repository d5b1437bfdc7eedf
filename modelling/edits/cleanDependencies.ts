import { checkDependency, type DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { chooseOptions } from '../../config/descriptors/filterConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getOptionValue, groupByKeyword } from '../../config/descriptors/search.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { isRecord, omit } from '../../model/objects.ts';

type Row = Readonly<Record<string, unknown>>;

interface Cleaning<Item> {
  readonly item: Item;
  /** The item as it was before the edit. */
  readonly oldItem: object | undefined;
  readonly descriptors: readonly PropertyDescriptor[];
  readonly context: DependencyContext;
}

/**
 * Drops the values that an edit made meaningless: a property whose condition held before the edit and doesn't hold any
 * more, and a choice that isn't offered any more since another property has changed. A value that didn't fit before the
 * edit either stays: it came with a file or a plugin.
 */
export const cleanItemDependencies = <Item extends object>({ item, ...cleaning }: Cleaning<Item>): Item => {
  const cleaned = cleanOnce({ item, ...cleaning });

  // One dropped value may have been the condition of another.
  return cleaned === item ? item : cleanItemDependencies({ ...cleaning, item: cleaned });
};

const cleanOnce = <Item extends object>({ item, oldItem, descriptors, context }: Cleaning<Item>): Item => {
  const isMet = ({ dependency }: PropertyDescriptor, subject: object | undefined): boolean =>
    !dependency || checkDependency({ condition: dependency, item: subject, context });
  // Several descriptors may share a keyword, each under a condition of its own.
  const stillMet = new Set(descriptors.filter((each) => isMet(each, item)).map(({ fieldKeyword }) => fieldKeyword));
  const lost = descriptors.filter(
    (each) =>
      !each.preserveOnCleanDependencies &&
      !stillMet.has(each.fieldKeyword) &&
      oldItem !== undefined &&
      isMet(each, oldItem),
  );

  // The descriptor that holds now may offer other choices than the one before.
  const hasLostChoice = (keyword: string | undefined, alternatives: readonly PropertyDescriptor[]): boolean => {
    const value: unknown = Reflect.get(item, keyword ?? '');
    const isOffered = (subject: object | undefined): boolean =>
      alternatives.some(
        (each) =>
          isMet(each, subject) &&
          (!each.options || each.typeable || each.options.some((option) => getOptionValue(option) === value)),
      );
    return (
      alternatives.length > 1 && value !== undefined && stillMet.has(keyword) && isOffered(oldItem) && !isOffered(item)
    );
  };
  const lostChoices = [...groupByKeyword(descriptors)].flatMap(([keyword, alternatives]) =>
    hasLostChoice(keyword, alternatives) ? (keyword ?? []) : [],
  );

  return descriptors.reduce(
    (cleaned, descriptor) => {
      const { fieldKeyword = '', structure, dependencyOptions } = descriptor;
      if (dependencyOptions) return dropLostChoice(cleaned, oldItem, descriptor);
      return structure
        ? cleanInside({ item: cleaned, oldItem, descriptors: structure, context }, fieldKeyword)
        : cleaned;
    },
    omit(item, [...lost.flatMap(({ fieldKeyword }) => fieldKeyword ?? []), ...lostChoices]),
  );
};

const dropLostChoice = <Item extends object>(
  item: Item,
  oldItem: object | undefined,
  descriptor: PropertyDescriptor,
): Item => {
  const { fieldKeyword = '', parentObject } = descriptor;
  const owner: unknown = parentObject ? Reflect.get(item, parentObject) : item;
  if (!isRecord(owner) || !Object.hasOwn(owner, fieldKeyword)) return item;

  const isOffered = (subject: object | undefined): boolean =>
    (chooseOptions(descriptor, subject).options ?? []).some((option) => getOptionValue(option) === owner[fieldKeyword]);
  if (isOffered(item) || !isOffered(oldItem)) return item;
  return parentObject ? { ...item, [parentObject]: omit(owner, [fieldKeyword]) } : omit(item, [fieldKeyword]);
};

/** Cleans the rows of a group, or a block, in the same way. */
const cleanInside = <Item extends object>({ item, oldItem, ...cleaning }: Cleaning<Item>, keyword: string): Item => {
  const value: unknown = Reflect.get(item, keyword);
  const oldValue: unknown = oldItem && Reflect.get(oldItem, keyword);
  if (value === oldValue || typeof value !== 'object' || value === null) return item;

  const oldRows = indexById(Array.isArray(oldValue) ? (oldValue as readonly (Row & { readonly id: string })[]) : []);
  const cleaned = Array.isArray(value)
    ? mapList<unknown>(value, (row) =>
        isRecord(row)
          ? cleanItemDependencies({ ...cleaning, item: row, oldItem: oldRows.get(String(row['id'])) })
          : row,
      )
    : cleanItemDependencies({ ...cleaning, item: value, oldItem: isRecord(oldValue) ? oldValue : undefined });

  return cleaned === value ? item : { ...item, [keyword]: cleaned };
};
