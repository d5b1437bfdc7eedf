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

/**
 * A field that came from another model, or from an earlier state of this one. References to definitions that this model
 * doesn't have are replaced by their content.
 */
export const replaceLostReferences = (move: Move, field: Field, above: ReadonlySet<Id> = new Set()): Field => {
  const { target, source, model } = move;
  const { ref = '' } = field;
  // What a reference changes in its definition may contain further references.
  const isLost =
    isReference(field) &&
    [field, ...findAllReferences(field).map(({ reference }) => reference)].some(
      ({ refIdPath = [] }) => !isThere(model, refIdPath),
    );
  if (isLost) {
    const content = convertReferenceToAttribute(target, field, source);
    // The definition may be a reference to another one that is missing as well.
    if (!above.has(ref)) return replaceLostReferences(move, content, new Set([...above, ref]));
    // The content of a definition that contains itself ends here.
    return isReference(content)
      ? convertReferenceToAttributeByDefinition({ target, reference: field, definition: undefined })
      : omit(content, ['properties']);
  }
  const properties =
    field.properties && mapList(field.properties, (child) => replaceLostReferences(move, child, above));
  return properties === field.properties ? field : { ...field, properties };
};
