import type { Field, TreeItem } from '../../model/field.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { isDocument, typeOf } from '../fieldTypes/fieldTypes.ts';
import { canContainType } from '../fieldTypes/nesting.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';

/** Whether a reference to the definition may stand in an item. */
export const canHoldDefinition = (
  { target, model, holder }: ModelOfTarget & { readonly holder: TreeItem },
  definition: Field,
): boolean => {
  const { subtype, physicalType } = holder;
  const shown = isReference(definition) ? getDefinitionByReference(definition, model) : definition;
  return canContainType(target, {
    parentType: typeOf(holder),
    nestedType: typeOf(shown),
    isNestedFieldReference: true,
    ...(typeof subtype === 'string' && { subtype }),
    ...(typeof physicalType === 'string' && { targetTypeOnJson: physicalType }),
  });
};

/** An entity has named fields, and so must what it stands for. */
export const canStandForEntity = ({ target }: ModelOfTarget, definition: Field): boolean =>
  definition.type === 'document' || isDocument(target, typeOf(definition));
