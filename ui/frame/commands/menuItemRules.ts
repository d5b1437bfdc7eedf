import { getProperty } from '../../../model/objects.ts';
import {
  canBeMoreThanOneSameChoice,
  checkFeature,
  checkNestingFeature,
  checkStrictlyFeatureByPath,
  hasNestedEntities,
} from '../../../config/features/features.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { fieldCategories, holdingCategories, type ItemCategory } from '../../../model/itemKinds.ts';
import { isFixedPart } from '../../../modelling/edits/placeRules.ts';
import { getParent, isInForeignContent } from '../../../modelling/edits/fieldTree.ts';
import { isAmongCopies, isInsideCopy } from '../../../modelling/external/copies.ts';
import { getChildValueTypes, isStructureType, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { holdsFields } from '../../../modelling/fieldTypes/nesting.ts';
import { getItemByPath, isReference } from '../../../modelling/navigation.ts';
import { isSource } from '../../../modelling/references/definitionSources.ts';
import { isCrossTargetReference, isReferenceToPolyglot } from '../../../modelling/references/referenceKinds.ts';
import type { DiagramType, SelectedContext } from './selectedContext.ts';

/** Main menu, toolbar, context menu and keys give the same answers, since all of them ask here. */
export const isEnableDuplicate = (context: SelectedContext): boolean => {
  const { category, item, selectedPaths } = context;
  if (item?.quorvelanMeta?.disableAppend || isStructureType(item) || !isEnableClipboardOption(category)) return false;
  if (item?.type === 'choice' && !canBeMoreThanOneSameChoice(context.target)) return false;
  if (item?.type === 'conditional' || isFixedPart(item)) return false;
  if (isRootOfTree(context) || category === 'diagramView' || isInsideCopy(context.model, context.path)) return false;
  if (isApiResponse(context)) return selectedPaths.length >= 2;

  return selectedPaths.length < 2 && !isNestedEntityVirtual(context);
};

/** Where `resetInsteadOfDelete` is set, deleting gives the item back its first content. */
export const isEnableDeleteItem = (context: SelectedContext): boolean => {
  const { target, model, category, path, item } = context;
  if (item?.quorvelanMeta?.disableDelete) return isSource(item);
  // What a reference shows of another file goes from this reference alone.
  const isDifference = category === 'reference' && isInForeignContent(model, path.slice(0, -1));
  const isLine = category === 'relationship' || category === 'graphConnection';
  if (!isEnableClipboardOption(category) && !isLine && !isDifference) return false;
  if (isRootOfTree(context) || isInsideCopy(model, path)) return false;
  if (item?.partitionKey && checkFeature(target, 'partitionKeys.disableDelete')) return false;

  return !isStructureType(item) || Boolean(item?.quorvelanMeta?.resetInsteadOfDelete);
};

export const isEnableCopyItem = (context: SelectedContext): boolean => {
  const { category, item, selectedPaths, diagramType } = context;
  if (!isEnableClipboardOption(category) && category !== 'relationship') return false;
  if (isRootOfTree(context)) return false;
  if (category === 'diagramView' && diagramType === 'diagramView') return false;
  if (isOfTwoKinds(selectedPaths)) return false;
  if (isApiResponse(context) || isNestedEntityVirtual(context)) return false;

  return !isFixedPart(item);
};

/** Several go onto the clipboard together, but fields aren't pasted where whole objects are. */
const isOfTwoKinds = (paths: SelectedContext['selectedPaths']): boolean =>
  new Set(paths.map(({ length }) => length > 1)).size > 1;

/** Whether a field can be added inside the selected thing. */
export const isEnableAddAttribute = (context: SelectedContext): boolean => {
  const { target, model, category, path, item, selectedPaths } = context;
  if (!item || item.quorvelanMeta?.disableAdd || selectedPaths.length > 1 || isLookupRefArray(item)) return false;
  if (isAmongCopies(model, path)) return false;
  switch (category) {
    case 'definitions': {
      const types = getChildValueTypes(target, typeOf(item), item.subtype);
      const { childOf } = target.fieldConfiguration.parentChildMap;
      return types.length === 0 || types.some((type) => Object.hasOwn(childOf, type));
    }
    case 'field':
    case 'patternField':
    case 'referenceRoot': {
      const holder = isReference(item) ? getParent(model, path) : item;
      return holdingTypes.has(holder?.type ?? '') || holdsFields(target, holder);
    }
    case 'collection':
    case 'nestedCollection':
      return canEntityTakeFields(context);
    case 'view':
    case 'graphConnection':
      return true;
    default:
      return false;
  }
};

/** What holds fields in every target. */
const holdingTypes: ReadonlySet<string> = new Set(['joinSubquery', 'document', 'array', 'definitions', 'object']);

const canEntityTakeFields = (context: SelectedContext): boolean => {
  const { target, model, path } = context;
  if (checkFeature(target, 'disableChildren.entityLevel') || isNestedEntityVirtual(context)) return false;
  const entity = getItemByPath(model, path.slice(0, 1));
  return !isReference(entity) || (isReferenceToPolyglot(entity) && !isCrossTargetReference(entity, model));
};

/** Before or after the selected field, beside its siblings. An array whose items have one type takes no more of them. */
export const isEnabledInsert = ({ model, category, path, item, selectedPaths }: SelectedContext): boolean =>
  fieldCategories.has(category) &&
  !isAmongCopies(model, path) &&
  selectedPaths.length < 2 &&
  !isLookupRef(item) &&
  !isFixedPart(item) &&
  !item?.quorvelanMeta?.disableAppend &&
  !isStructureType(item);

const alignedOn: readonly DiagramType[] = ['erd', 'diagramView', 'erdDefinitions', 'graph', 'graphDiagramView'];

/** To stand apart evenly takes three boxes, to stand in line two. A nested box goes where its parent goes. */
export const isEnableAlignBoxes = (
  { target, model, selectedPaths, diagramType }: SelectedContext,
  how: 'align' | 'distribute',
): boolean => {
  if (!alignedOn.includes(diagramType)) return false;
  // Only on the diagram of definitions are fields boxes.
  if (diagramType !== 'erdDefinitions' && selectedPaths.some(({ length }) => length > 1)) return false;
  const hasMultipleParents = checkNestingFeature(target, 'hasMultipleParents');
  const isFree = (id: Id): boolean => {
    const entity = indexById(model.collections).get(id);
    return entity ? !entity.parentCollection || hasMultipleParents : !indexById(model.buckets).has(id);
  };
  return (
    selectedPaths.length >= (how === 'align' ? 2 : 3) && selectedPaths.filter(([id = '']) => isFree(id)).length >= 2
  );
};

export const isFitToPaneEnabled = ({ target, model, diagramType }: SelectedContext): boolean => {
  if (diagramType === 'dtd') return true;
  if (diagramType === 'erdDefinitions') {
    const names = checkStrictlyFeatureByPath(target, 'erdDefinitions.propertyNames');
    const definitions = model.definitions?.properties;
    const shown =
      Array.isArray(names) && names.length > 0
        ? definitions?.find(({ name }) => name === names[0])?.properties
        : definitions;
    return Boolean(shown?.length);
  }
  const drawn = [model.collections, model.graphConnections, model.decorativeSymbols, model.buckets, model.views];
  return alignedOn.includes(diagramType) && drawn.some((list) => Boolean(list?.length));
};

/** What can be copied, and pasted somewhere else. */
const isEnableClipboardOption = (category: ItemCategory): boolean => !notOnClipboard.has(category);

const notOnClipboard: ReadonlySet<ItemCategory> = new Set(['model', 'definitions', 'reference', 'relationship']);

/** The tree of one object can't do without its root. Other objects can be chosen in the browser meanwhile. */
const isRootOfTree = ({ category, diagramType, path, selectedPaths, shownId }: SelectedContext): boolean =>
  diagramType === 'dtd' && holdingCategories.has(category) && [path, ...selectedPaths].some(([id]) => id === shownId);

const isApiResponse = ({ target, item }: SelectedContext): boolean =>
  getProperty(item, 'entityType') === 'response' && checkFeature(target, 'apiTarget') && hasNestedEntities(target);

/** Shown inside its parent, without being stored anywhere by itself. */
const isNestedEntityVirtual = ({ target, item }: SelectedContext): boolean =>
  Boolean(item?.parentCollection) && checkNestingFeature(target, 'isVirtual');

const isLookupRef = (item: TreeItem | undefined): boolean => item?.isLookupRef === true;
const isLookupRefArray = (item: TreeItem): boolean => isLookupRef(item.properties?.[0]);

/** Fields go where fields can be; whole objects go onto the diagram, whatever is selected there. */
export const isPasteAllowed = ({ model, category, path }: SelectedContext, copied: ItemCategory | undefined): boolean =>
  copied !== undefined &&
  (fieldCategories.has(copied)
    ? (fieldCategories.has(category) || holdingCategories.has(category)) && !isAmongCopies(model, path)
    : // Among the model's definitions stand no entities.
      !(path.length > 1 && path[0] === model.id));
