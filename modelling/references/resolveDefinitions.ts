import { memoizeWith } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { convertReferenceToAttribute } from '../convert/references.ts';
import { renewIds } from '../items/duplicate.ts';
import { isReference } from '../navigation.ts';

/**
 * An item whose references have the content of their definitions. Only the first reference to each definition gets its
 * children, which ends circles. The copies get the same ids each time.
 */
export const withResolvedDefinitions = memoizeWith((owner: TreeItem, model: Model, target: TargetConfigs): TreeItem => {
  const seen = new Set<string>();
  const resolve = (field: Field): Field => {
    const shown = isReference(field) ? resolveReference(field) : field;
    return withChanges<Field>(shown, { properties: shown.properties && mapList(shown.properties, resolve) });
  };
  const resolveReference = (reference: Field): Field => {
    const key = reference.refIdPath?.join() ?? reference.ref ?? reference.id;
    const field = convertReferenceToAttribute(target, reference, model);
    if (seen.has(key)) return field.properties ? { ...field, properties: [] } : field;

    seen.add(key);
    return renewIds(field, { id: reference.id, createId: (id) => getAssociatedId(reference.id, id) }).item;
  };
  return withChanges(owner, { properties: owner.properties && mapList(owner.properties, resolve) });
});
