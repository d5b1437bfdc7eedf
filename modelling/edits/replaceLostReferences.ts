import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { convertReferenceToAttribute, convertReferenceToAttributeByDefinition } from '../convert/references.ts';
import { isReference, isThere } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';

interface Move {
  readonly target: TargetConfigs;
  /** The model that the field comes from. */
  readonly source: Model;
  readonly model: Model;
}

/** A field from another model, or from this one as it was, with the content of all definitions that this one doesn't have. */
export const replaceLostReferences = (move: Move, field: Field, above: ReadonlySet<Id> = new Set()): Field => {
  const { target, source, model } = move;
  const { ref = '' } = field;
  // In what it has otherwise than its definition, a reference may have further ones.
  const isLost =
    isReference(field) &&
    [field, ...findAllReferences(field).map(({ reference }) => reference)].some(
      ({ refIdPath = [] }) => !isThere(model, refIdPath),
    );
  if (isLost) {
    const content = convertReferenceToAttribute(target, field, source);
    // A definition may be a reference to another one, and that isn't here either.
    if (!above.has(ref)) return replaceLostReferences(move, content, new Set([...above, ref]));
    // One that contains itself has no end.
    return isReference(content)
      ? convertReferenceToAttributeByDefinition({ target, reference: field, definition: undefined })
      : omit(content, ['properties']);
  }
  const properties =
    field.properties && mapList(field.properties, (child) => replaceLostReferences(move, child, above));
  return properties === field.properties ? field : { ...field, properties };
};
