import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isTextList, textOrEmpty } from '../../model/objects.ts';
import { resolveDiffOfTree } from '../../model/referenceDiff.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { getDefinitionByReference, getItemByPath, isReference, isThere } from '../navigation.ts';

/** Where a field stands in the documents of its entity. */
export interface DocumentPath {
  /** The names in the database. Items of arrays, choices and definitions have none there. */
  readonly names: readonly string[];
  /** The fields from the entity's own one down to the one at the end of the path. */
  readonly fields: readonly TreeItem[];
  /** Whether neither the field nor any around it is deactivated. */
  readonly isActivated: boolean;
}

/** The document path of a key's field. Where the key has the whole way to it, that tells two uses of a definition apart. */
export const findKeyInDocument = (
  model: Model,
  entity: TreeItem,
  { keyId, path }: Readonly<Record<string, unknown>>,
): DocumentPath | undefined =>
  isTextList(path) && isThere(model, path)
    ? getDocumentPath(model, path)
    : findDocumentPath(model, entity, textOrEmpty(keyId));

/** The document path of a field, also inside of a definition that the entity refers to. */
export const findDocumentPath = (model: Model, entity: TreeItem, fieldId: Id): DocumentPath | undefined => {
  const entered = new Set<Id>();
  const search = (item: TreeItem): readonly TreeItem[] | undefined => {
    if (isReference(item)) {
      // The reference's own differences replace those that the model has for the definition.
      const definition = getDefinitionByReference(item, model, item.referenceDiff ? 'stored' : 'shown');
      if (!definition || entered.has(definition.id)) return undefined;
      entered.add(definition.id);
      return definition.id === fieldId ? [] : search(resolveDiffOfTree(definition, item.referenceDiff));
    }
    const own = item.properties?.find(({ id }) => id === fieldId);
    if (own) return [own];

    for (const field of item.properties ?? []) {
      const below = search(field);
      if (below) return [field, ...below];
    }
    return undefined;
  };

  const fields = search(entity);
  return fields && toDocumentPath(fields);
};

/**
 * The document path of the field at an id path that begins with its entity. A deactivated entity deactivates its
 * fields, too.
 */
export const getDocumentPath = (model: Model, path: IdPath): DocumentPath | undefined => {
  const items = path.map((_id, index) => getItemByPath(model, path.slice(0, index + 1)));
  const fields = items.slice(1).filter((_item, index) => !isReference(items[index]));

  if (fields.length === 0 || !fields.every((field) => field !== undefined)) return undefined;

  return { ...toDocumentPath(fields), ...(items[0]?.isActivated === false && { isActivated: false }) };
};

/** Finds the field with these names in the documents, through all arrays and choices around it. */
export const findByDocumentNames = (owner: TreeItem, names: readonly string[]): TreeItem | undefined => {
  const [name, ...others] = names;
  for (const field of owner.properties ?? []) {
    const isMeant = isMember(field) && getNameInDatabase(field) === name;
    if (isMeant && others.length === 0) return field;
    const found = isMeant || !isMember(field) ? findByDocumentNames(field, isMeant ? others : names) : undefined;
    if (found) return found;
  }
  return undefined;
};

const toDocumentPath = (fields: readonly TreeItem[]): DocumentPath => ({
  names: fields.filter(isMember).map(getNameInDatabase),
  fields,
  isActivated: fields.every(({ isActivated }) => isActivated !== false),
});

/** Whether a field stands in a document under a name. */
export const isMember = (field: TreeItem): boolean =>
  !field.arrayItem && !field.subschema && !namelessTypes.has(typeOf(field));

const namelessTypes = new Set(['choice', 'conditional', 'conditionalItem', 'multipleDocument', 'multipleArray']);
