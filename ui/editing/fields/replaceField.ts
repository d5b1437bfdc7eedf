import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Model } from '../../../model/model.ts';
import { pick } from '../../../model/objects.ts';
import { relationshipLinkKeys } from '../../../model/propertyRoles.ts';
import { indexFields } from '../../../modelling/fieldIndex.ts';
import { deleteRelationshipLinks } from '../../../modelling/items/relationshipLinks.ts';
import type { FieldEditing } from './editFields.ts';
import { changeField, findChild } from '../../../modelling/edits/fieldTree.ts';
import { listMovesInside, replaceMovedPaths } from '../../../modelling/edits/replaceMovedPaths.ts';
import { withoutField } from '../../../modelling/edits/withoutField.ts';

/**
 * Changes a field together with what is below it. Children that it loses are forgotten everywhere, and whatever leads
 * to one that stands elsewhere below it now goes on leading there.
 */
export const replaceField = (
  { target, model }: Pick<FieldEditing, 'target' | 'model'>,
  path: IdPath,
  change: (field: Field) => Field,
): Model => {
  const field = findChild(model, path);
  const changed = field && change(field);
  if (!changed || changed === field) return model;

  const above = path.slice(0, -1);
  const kept = indexFields(changed);
  const before = [...indexFields(field).values()];
  const moves = listMovesInside(field, changed, above);
  // A lost field may have held one that stays, so it can't be removed with all that is in it: links to it are dropped
  // at the end of the edit.
  const isLost = (lost: Field): boolean =>
    !kept.has(lost.id) && ![...indexFields(lost).keys()].some((id) => kept.has(id));
  const withoutLost = before
    .filter((each) => isLost(each.field))
    .reduce((left, lost) => withoutField({ target, model: left }, [...above, ...lost.path]), model);

  const replaced = changeField(withoutLost, path, (left) =>
    left === field ? changed : { ...deleteRelationshipLinks(changed), ...pick(left, relationshipLinkKeys) },
  );
  return moves.length > 0 ? replaceMovedPaths(target, replaced, moves) : replaced;
};
