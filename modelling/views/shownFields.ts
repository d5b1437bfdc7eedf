import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getReference } from '../items/newFields.ts';
import { getDefinitionByReference, getItemByPath } from '../navigation.ts';
import { createRefText } from '../references/definitions.ts';
import { getReferenceNames } from '../references/referenceNames.ts';

/** A field of a view that shows a field of an entity. */
export const showField = (
  model: Model,
  { code, isActivated = true }: Field,
  { refIdPath, name }: { readonly refIdPath: IdPath; readonly name: string },
): Field =>
  getReference({
    $ref: createRefText('collectionReference', getReferenceNames(model, refIdPath)),
    refType: 'collectionReference',
    refIdPath,
    name,
    data: { ...(code && { code }), isActivated },
  });

interface PlacedField {
  readonly field: Field;
  readonly path: IdPath;
}

/**
 * Finds the field whose type a field has: that of a view shows one of an entity, or of another view. Where that one
 * refers to a definition, the type is the definition's.
 */
export const findTypedField = (model: Model, placed: PlacedField, steps = 0): PlacedField => {
  const { refType, refIdPath = [] } = placed.field;
  if (refType === 'collectionReference') {
    const field = getItemByPath(model, refIdPath) as Field | undefined;
    return field && steps < mostViewsOfViews ? findTypedField(model, { field, path: refIdPath }, steps + 1) : placed;
  }
  const isShownByView = steps > 0;
  const definition = isShownByView ? getDefinitionByReference(placed.field, model, 'shown') : undefined;
  return definition ? { field: definition, path: [definition.id] } : placed;
};

/** In a damaged model, views may show each other in a circle. */
export const mostViewsOfViews = 20;
