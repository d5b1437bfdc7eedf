import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { convertReferenceToAttribute } from '../convert/references.ts';
import { isReference, isThere } from '../navigation.ts';
import { findAllReferences } from '../references/allReferences.ts';

interface Move {
  readonly target: TargetConfigs;
  /** The model that the field comes from. */
  readonly source: Model;
  readonly model: Model;
}

/** A field from another model, or from this one as it was, with the content of all definitions that this one doesn't have. */
export const bringContent = (move: Move, field: Field, above: ReadonlySet<Id> = new Set()): Field => {
  const { target, source, model } = move;
  const { ref = '' } = field;
  // In what it has otherwise than its definition, a reference may have further ones.
  const isLost =
    isReference(field) &&
    [field, ...findAllReferences(field).map(({ reference }) => reference)].some(
      ({ refIdPath = [] }) => !isThere(model, refIdPath),
    );
  const content = isLost ? convertReferenceToAttribute(target, field, source) : field;
  // A definition that contains itself has no end.
  if (isLost && above.has(ref)) return omit(content, ['properties']);

  const around = isLost ? new Set([...above, ref]) : above;
  const properties = content.properties && mapList(content.properties, (child) => bringContent(move, child, around));
  return properties === content.properties ? content : { ...content, properties };
};
