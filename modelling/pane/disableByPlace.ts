import { memoizeWith } from '../../common/memoize.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { isField } from '../checks/itemErrors.ts';
import { getContainerLevelKeyConfig, isKeyField } from '../convert/containerKeys.ts';
import { findPolyglotDefinition } from '../edits/derivedDefinitions.ts';
import { isAmongCopies, isInsideCopy } from '../external/copies.ts';
import { getParentEntityData } from '../owners.ts';
import { getEditableState, isActiveForPolyglot } from '../references/overridable.ts';
import { drawnAsEntities, type Selection } from './itemOptions.ts';

/**
 * Disables properties that can't be set at the place of a field: in a definition, in a view, or as an item of an array.
 * In a comparison of two models, everything is disabled.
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

  const reason =
    (isFixedByOtherFile(selection, descriptor) && 'EXTERNAL_DEFINITIONS___IS_A_COPY') ||
    (isFixedByPolyglotModel(selection, descriptor, item) &&
      'PROPERTIES_PANE___REASON_OF_DISABLING_PROPERTIES_ON_REFERENCE') ||
    (isFixedByContainer(selection, descriptor, item) &&
      'PROPERTIES_PANE___REASON_OF_DISABLING_CHANGING_TYPE_ON_CONTAINER_LEVEL_KEY');
  return reason
    ? { ...descriptor, disabled: true, fixedTooltipMessage: getTargetText(selection.target, reason) }
    : descriptor;
};

/** A container gives its key the same type in all of its entities. */
const isFixedByContainer = ({ target }: Selection, { fieldKeyword = '' }: PropertyDescriptor, item: object): boolean =>
  ['type', 'childType'].includes(fieldKeyword) &&
  getContainerLevelKeyConfig(target).some((key) => !key.isInDocuments && isKeyField(item as Field, key));

const isFixedByOtherFile = ({ model, path }: Selection, { fieldKeyword }: PropertyDescriptor): boolean =>
  fieldKeyword === 'name' ? isInsideCopy(model, path) : isAmongCopies(model, path);

/**
 * Whether a property of a derived field must stay as in the polyglot model. Rows are disabled together with their
 * group.
 */
const isFixedByPolyglotModel = (
  { model, path, category }: Selection,
  descriptor: PropertyDescriptor,
  item: object,
): boolean => {
  const field = item as TreeItem;
  const isOwnProperty = isField(category) && path.slice(-2).includes(field.id) && Boolean(descriptor.changeAction);
  // The property that shows the path of a definition stays enabled, since it has the button to update the definition.
  if (!isOwnProperty || isAddedInReference(field) || descriptor.fieldKeyword === 'refPath') return false;

  if (findPolyglotDefinition(model, field)) return !isActiveForPolyglot({ isEditableReference: true }, descriptor);

  return (
    isBelowPolyglotReference(field, model, path) &&
    !isActiveForPolyglot(getEditableState(model, field, true), descriptor)
  );
};

/** Remembered, since this is asked for each property of a field, and walks the whole path each time. */
const isBelowPolyglotReference = memoizeWith((field: TreeItem, model: Model, path: IdPath): boolean => {
  const ownPath = path.slice(0, path.lastIndexOf(field.id) + 1);
  const { isPolyglotReference, rootPath } = getParentEntityData(model, ownPath);
  return isPolyglotReference && rootPath.length !== ownPath.length;
});

/** Whether the field is in a definition. Some targets draw definitions as entities, which can have relationships. */
const isInDefinition = ({ target, model, path }: Selection): boolean => {
  const [rootId = '', blockId] = path;
  const root = indexById(model.collections).get(rootId);
  return rootId === model.id
    ? drawnAsEntities(target, model, path) === undefined
    : blockId !== undefined && root?.definitions?.id === blockId;
};

const isInView = ({ model, path }: Selection): boolean => indexById(model.views).has(path[0] ?? '');
