import { memoizeWith } from '../../common/memoize.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { isField } from '../checks/itemErrors.ts';
import { findPolyglotDefinition } from '../edits/derivedDefinitions.ts';
import { isAmongCopies, isInsideCopy } from '../external/copies.ts';
import { getParentEntityData } from '../owners.ts';
import { getEditableState, isActiveForPolyglot } from '../references/overridable.ts';
import { drawnAsEntities, type Selection } from './itemOptions.ts';

/**
 * Disables what a field can't be given where it stands: in a definition, in a view, or as an item of an array. What has
 * changed between two models can only be looked at.
 */
export const disableByPlace = (
  selection: Selection,
  descriptor: PropertyDescriptor,
  item: object,
): PropertyDescriptor => {
  const { disableForDefinitions, disabledOnTab, arrayItem, arrayItemDisabled } = descriptor;
  const isDisabled =
    selection.model.compMode ||
    (disableForDefinitions && isInDefinition(selection)) ||
    (disabledOnTab === 'view' && isInView(selection)) ||
    ((arrayItemDisabled || arrayItem === false) && Reflect.get(item, 'arrayItem') === true);
  if (isDisabled) return { ...descriptor, disabled: true };

  const reason = isFixedByOtherFile(selection, descriptor)
    ? 'EXTERNAL_DEFINITIONS___IS_A_COPY'
    : isFixedByPolyglotModel(selection, descriptor, item) &&
      'PROPERTIES_PANE___REASON_OF_DISABLING_PROPERTIES_ON_REFERENCE';
  return reason
    ? { ...descriptor, disabled: true, fixedTooltipMessage: getTargetText(selection.target, reason) }
    : descriptor;
};

const isFixedByOtherFile = ({ model, path }: Selection, { fieldKeyword }: PropertyDescriptor): boolean =>
  fieldKeyword === 'name' ? isInsideCopy(model, path) : isAmongCopies(model, path);

/** A field that comes from a polyglot model can differ from it in some respects only. Rows follow their group. */
const isFixedByPolyglotModel = (
  { model, path, category }: Selection,
  descriptor: PropertyDescriptor,
  item: object,
): boolean => {
  const field = item as TreeItem;
  const isOwnProperty = isField(category) && path.slice(-2).includes(field.id) && Boolean(descriptor.changeAction);
  // The path is no value of the field, and has the button that updates it.
  if (!isOwnProperty || isAddedInReference(field) || descriptor.fieldKeyword === 'refPath') return false;

  if (findPolyglotDefinition(model, field)) return !isActiveForPolyglot({ isEditableReference: true }, descriptor);

  return (
    isBelowPolyglotReference(field, model, path) &&
    !isActiveForPolyglot(getEditableState(model, field, true), descriptor)
  );
};

/** Asked for each of a field's properties, and each time the whole way down to the field would be gone. */
const isBelowPolyglotReference = memoizeWith((field: TreeItem, model: Model, path: IdPath): boolean => {
  const ownPath = path.slice(0, path.lastIndexOf(field.id) + 1);
  const { isPolyglotReference, rootPath } = getParentEntityData(model, ownPath);
  return isPolyglotReference && rootPath.length !== ownPath.length;
});

/** Some targets draw their definitions as entities. Those can be joined by relationships, as others can. */
const isInDefinition = ({ target, model, path }: Selection): boolean => {
  const [rootId = '', blockId] = path;
  const root = indexById(model.collections).get(rootId);
  return rootId === model.id
    ? drawnAsEntities(target, model, path) === undefined
    : blockId !== undefined && root?.definitions?.id === blockId;
};

const isInView = ({ model, path }: Selection): boolean => indexById(model.views).has(path[0] ?? '');
