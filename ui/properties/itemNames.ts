import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { shownFieldCategories, type ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { omit, textOrEmpty } from '../../model/objects.ts';
import { getItemById } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { getFieldName } from '../../modelling/labels/fieldName.ts';
import { getParent } from '../../modelling/edits/fieldTree.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import type { OptionsState } from '../store/options.ts';
import type { Values } from './owner.ts';

/** What the target calls an item of a kind: "Collection". */
export const getKindName = (target: TargetConfigs, category: ItemCategory, { type }: Values): string =>
  category === 'decorativeSymbol' && type === 'rectangle'
    ? getTargetText(target, 'OBJECT___BROWSER_RECTANGLE_DEFAULT_NAME')
    : (findText(target, kindNames[category]) ?? (category === 'view' ? 'View' : ''));

const kindNames: Readonly<Record<ItemCategory, string>> = {
  model: 'DOCUMENTATION___MODEL',
  bucket: 'DOCUMENTATION___BUCKET',
  collection: 'DOCUMENTATION___COLLECTION',
  nestedCollection: 'DOCUMENTATION___COLLECTION',
  view: 'DOCUMENTATION___VIEW',
  field: 'DOCUMENTATION___FIELD',
  patternField: 'DOCUMENTATION___FIELD',
  reference: 'DOCUMENTATION___FIELD',
  referenceRoot: 'DOCUMENTATION___FIELD',
  relationship: 'DOCUMENTATION___RELATIONSHIP',
  graphConnection: 'DOCUMENTATION___RELATIONSHIP',
  decorativeSymbol: 'OBJECT___BROWSER_ANNOTATIONS_DEFAULT_NAME',
  definitions: 'OBJECT___BROWSER_INTERNAL_DEFINITIONS',
  diagramView: 'DOCUMENTATION___ER_DIAGRAM_VIEW',
};

type DisplayName = OptionsState['namingConvention']['displayName'];

/** The name of an item that a property refers to. One that is gone is shown by its id. */
export const getItemName = (model: Model, id: Id, displayName: DisplayName): string => {
  const item = getItemById(model, id);
  return item ? getShownName(item, displayName) : id;
};

export const getShownName = (item: TreeItem & { readonly modelName?: unknown }, displayName: DisplayName): string =>
  (displayName === 'technical' && item.code) || textOrEmpty(item.modelName) || getName(item);

/** The name over the properties of an item. Where it has none of its own, the tree's name tells it from its siblings. */
export const getHeading = (
  model: Model,
  { category, path }: SelectedItem,
  item: TreeItem,
  displayName: DisplayName,
): string => {
  if (!shownFieldCategories.has(category)) return getShownName(item, displayName);

  const ownPath = getReferenceRootPath(model, path);
  const siblings = getParent(model, ownPath.slice(0, -1))?.properties ?? [];
  const place = siblings.findIndex(({ id }) => id === item.id);
  return getFieldName({ field: item as Field, place, displayName });
};

/** The definition that an edit at this path changes for all that refer to it, and not only where it was selected. */
export const findSharedDefinition = (model: Model, path: IdPath): Definition | undefined => {
  const ownPath = getReferenceRootPath(model, path);
  for (let length = ownPath.length - 1; length > 1; length -= 1) {
    const item = getItemByPath(model, ownPath.slice(0, length));
    if (isReference(item))
      return item?.refType === 'model' || item?.refType === 'internal'
        ? getDefinitionByReference(item, model, 'shown')
        : undefined;
  }
  return undefined;
};

/**
 * What tells a row of a group from the others: its present name, or else the first text that somebody wrote in it. The
 * order is that of the group's properties, and not the one in which they were filled in.
 */
export const getRowName = (row: Values, index: number, structure: readonly PropertyDescriptor[]): string => {
  // What was chosen from a list, such as a storage engine, is mostly the same in all of them.
  const chosen = structure.flatMap(({ fieldType, fieldKeyword }) => (fieldType === 'select' && fieldKeyword) || []);
  const keywords = structure.flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
  // Also of what the row refers to, as a field's source to one of the model's.
  const names = structure.flatMap(({ fieldKeyword = '', propertySource }) =>
    [fieldKeyword, propertySource?.source ?? ''].some((keyword) => /name$/i.test(keyword)) ? fieldKeyword : [],
  );
  const written = [...names, ...keywords, ...Object.keys(omit(row, ['id']))].filter((each) => !chosen.includes(each));
  const all = ['name', 'sourceName', ...written];
  const filled = all.find((keyword) => textOrEmpty(row[keyword]).trim() !== '');
  return filled === undefined ? String(index + 1) : textOrEmpty(row[filled]);
};
