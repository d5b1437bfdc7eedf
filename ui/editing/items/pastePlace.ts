import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { fieldCategories, holdingCategories } from '../../../model/itemKinds.ts';
import type { Model } from '../../../model/model.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getChildren, getParent } from '../../../modelling/edits/fieldTree.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { canPasteInto } from '../../../modelling/edits/placeRules.ts';
import { holdsFields } from '../../../modelling/fieldTypes/nesting.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { CopiedField, PastedFields } from '../fields/pasteFields.ts';

type PlaceForFields = Pick<PastedFields, 'path' | 'position'>;

interface PasteRequest extends ModelOfTarget {
  readonly fields: readonly CopiedField[];
  /** The model that they were copied from. */
  readonly source: Model;
  readonly selected: SelectedItem;
}

/** Fields go into what is selected if it can hold them, or else behind it. */
export const findPastePlace = ({
  target,
  model,
  fields,
  source,
  selected,
}: PasteRequest): PlaceForFields | undefined => {
  const { path, category } = selected;
  const ownPath = getReferenceRootPath(model, path);
  const item = getItemByPath(model, ownPath);
  const isField = fieldCategories.has(category);
  if (!item || (!isField && !holdingCategories.has(category))) return undefined;

  const isOriginal = fields.some(({ value }) => value.id === item.id);
  // What a view shows of an entity takes no fields of the view's.
  const holder = item.refType === 'collectionReference' ? undefined : getParent(model, ownPath);
  const takes = (parentPath: IdPath): boolean =>
    fields.every(
      ({ value, originalPath }) =>
        isSamePath(originalPath.slice(0, -1), parentPath) || canPasteInto({ target, model, parentPath }, value, source),
    );
  const isInside = !isOriginal && (!isField || (holdsFields(target, holder) && takes(ownPath)));
  return isInside ? { path: ownPath } : findPlaceBeside(model, ownPath, takes);
};

/** Behind a field, or behind the nearest one around it whose parent takes what is pasted. */
const findPlaceBeside = (model: Model, fieldPath: IdPath, takes: (parentPath: IdPath) => boolean): PlaceForFields => {
  const path = fieldPath.slice(0, -1);
  const parentPath = getReferenceRootPath(model, path);
  const isTop = parentPath.length <= 1 || getItemByPath(model, parentPath)?.type === 'definitions';
  if (!isTop && !takes(path)) return findPlaceBeside(model, parentPath, takes);

  return { path, position: getChildren(model, path).findIndex(({ id }) => id === fieldPath.at(-1)) + 1 };
};

/** The fields at these places, as a paste needs them. */
export const findCopiedFields = (source: Model, items: readonly SelectedItem[]): readonly CopiedField[] =>
  items.flatMap(({ path }) => {
    const originalPath = getReferenceRootPath(source, path);
    const value = getItemByPath(source, originalPath);
    return value ? [{ value: value as Field, originalPath }] : [];
  });
