import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { isDocument, typeOf } from '../fieldTypes/fieldTypes.ts';
import { canContainType, parentOf } from '../fieldTypes/nesting.ts';
import { getDefinitionByReference } from '../navigation.ts';
import { getReferenceChain, getShownDefinition } from './chains.ts';

/** Whether a reference to the definition may stand in an item. */
export const canHoldDefinition = (
  { target, model, holder }: ModelOfTarget & { readonly holder: TreeItem },
  definition: Field,
): boolean => {
  const shown = getShownDefinition(model, definition);
  return canContainType(target, { ...parentOf(holder), nestedType: typeOf(shown), isNestedFieldReference: true });
};

/** Whether a definition is the item itself, or finally refers to it. A reference to it would then have no content. */
export const standsFor = (model: Model, definition: TreeItem, id: Id | undefined): boolean =>
  getReferenceChain(definition, (each) => getDefinitionByReference(each, model, 'shown')).some(
    (item) => item.id === id,
  );

/** An entity has named fields, so a definition that it refers to must have them, too, or show one that has. */
export const canStandForEntity = ({ target, model }: ModelOfTarget, definition: Field): boolean => {
  const shown = getShownDefinition(model, definition);
  return shown.type === 'document' || isDocument(target, typeOf(shown));
};
