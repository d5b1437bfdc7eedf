import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { isDocument, typeOf } from '../fieldTypes/fieldTypes.ts';
import { canContainType, parentOf } from '../fieldTypes/nesting.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';

/** Whether a reference to the definition may stand in an item. */
export const canHoldDefinition = (
  { target, model, holder }: ModelOfTarget & { readonly holder: TreeItem },
  definition: Field,
): boolean => {
  const shown = getShownDefinition(model, definition);
  return canContainType(target, { ...parentOf(holder), nestedType: typeOf(shown), isNestedFieldReference: true });
};

/** What an item is in the end, however many references lead there. */
export const getShownDefinition = (model: Model, item: TreeItem): TreeItem | undefined =>
  followReferences(model, item).at(-1);

/** Whether a definition is the item itself, or only refers on to it. The item would then be made of nothing. */
export const standsFor = (model: Model, definition: TreeItem, id: Id | undefined): boolean =>
  followReferences(model, definition).some((item) => item.id === id);

/** Those of a damaged file may lead back to themselves. */
const followReferences = (model: Model, first: TreeItem): readonly TreeItem[] => {
  const passed = new Map<Id, TreeItem>();
  for (let item: TreeItem | undefined = first; item && !passed.has(item.id);) {
    passed.set(item.id, item);
    item = isReference(item) ? getDefinitionByReference(item, model) : undefined;
  }
  return [...passed.values()];
};

/** An entity has named fields, and so must what it stands for. */
export const canStandForEntity = ({ target }: ModelOfTarget, definition: Field): boolean =>
  definition.type === 'document' || isDocument(target, typeOf(definition));
