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

// People give objects and fields better names than files have, and leave them their technical ones. By these they are
// known again: what is read gets the names that it has in the model. Else each would be there twice after an import.

/** Finds the item of the model that a file knows by its technical name, unless one is shown by that name. */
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

/** The same for all fields of an object. */
export const keepFieldNames = <Item extends TreeItem>(model: Model, own: TreeItem, read: Item): Item =>
  withChanges<TreeItem>(read, {
    ...(read.properties && { properties: renameFields(model, listNamed(model, own), read.properties) }),
    ...(read.definitions &&
      own.definitions && { definitions: keepFieldNames(model, own.definitions, read.definitions) }),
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
    return own ? keepFieldNames(model, own, withNamesOf(renamed, field)) : field;
  });
};

/** The fields of a document that may be null, or is an item of a list, stand one step below. */
const listNamed = (model: Model, item: TreeItem, above: readonly (Id | undefined)[] = []): readonly Field[] => {
  const { id, properties = [] } = getDefinitionByReference(item, model) ?? item;
  if (above.includes(id)) return [];
  return properties.flatMap((field) => (isNamed(field) ? [field] : listNamed(model, field, [...above, id])));
};

const isNamed = (field: Field): boolean => Boolean(field.name) && !isMultipleStructureField(field);
