import type { Field, TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { pick, withChanges } from '../../model/objects.ts';
import { isMultipleStructureField } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { getDefinitionByReference } from '../../modelling/navigation.ts';

// People give objects and fields better names than files have, and leave them their technical ones. What is read is
// matched by technical names and gets the names of the model. Otherwise everything renamed would be there twice after
// an import.

/**
 * Creates a function that finds the model's item for a technical name in the file, unless some item is shown under that
 * name.
 */
export const createNameFinder = <Item extends TreeItem>(
  existing: readonly Item[],
  groupOf: (item: Item) => string = () => '',
): ((item: Item) => Item | undefined) => {
  const keyOf = (item: Item, name: string): string => `${groupOf(item)} ${name}`;
  const named = new Set(existing.map((item) => keyOf(item, getName(item))));
  const coded = new Map(existing.flatMap((item) => (item.code ? [[keyOf(item, item.code), item]] : [])));

  return (item) => {
    const isKnown = indexById(existing).has(item.id) || named.has(keyOf(item, getName(item)));
    return isKnown ? undefined : coded.get(keyOf(item, getObjectName(item, 'technical')));
  };
};

export const withNamesOf = <Item extends TreeItem>(own: TreeItem | undefined, item: Item): Item => {
  if (!own) return item;

  const named = { ...item, ...pick(own, ['name', 'collectionName', 'code', 'quorvelanMeta']) };
  const { validatorOnServer } = item.quorvelanMeta ?? {};
  return validatorOnServer ? { ...named, quorvelanMeta: { ...own.quorvelanMeta, validatorOnServer } } : named;
};

/** The read item with the model's names on all of its fields. */
export const withFieldNamesOf = <Item extends TreeItem>(model: Model, own: TreeItem, read: Item): Item =>
  withChanges<TreeItem>(read, {
    ...(read.properties && { properties: renameFields(model, listNamed(model, own), read.properties) }),
    ...(read.definitions &&
      own.definitions && { definitions: withFieldNamesOf(model, own.definitions, read.definitions) }),
  }) as Item;

const renameFields = (model: Model, existing: readonly Field[], read: readonly Field[]): readonly Field[] => {
  const findRenamed = createNameFinder(existing);
  const byName = new Map(existing.map((field) => [getName(field), field]));

  return mapList(read, (field) => {
    if (!isNamed(field))
      return field.properties
        ? withChanges(field, { properties: renameFields(model, existing, field.properties) })
        : field;
    const renamed = findRenamed(field);
    const own = renamed ?? byName.get(getName(field));
    return own ? withFieldNamesOf(model, own, withNamesOf(renamed, field)) : field;
  });
};

/** The named fields of an item. In a document that may be null, and in the items of a list, they are one step below. */
const listNamed = (model: Model, item: TreeItem, above: readonly (Id | undefined)[] = []): readonly Field[] => {
  const { id, properties = [] } = getDefinitionByReference(item, model, 'shown') ?? item;
  if (above.includes(id)) return [];
  return properties.flatMap((field) => (isNamed(field) ? [field] : listNamed(model, field, [...above, id])));
};

const isNamed = (field: Field): boolean => Boolean(field.name) && !isMultipleStructureField(field);
