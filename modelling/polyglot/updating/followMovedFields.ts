import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList, without } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import { mergeThreeWay } from '../../../model/mergeThreeWay.ts';
import type { Model } from '../../../model/model.ts';
import { omit, withChanges } from '../../../model/objects.ts';
import { noteOrigins } from '../../edits/moveField.ts';
import { findFieldById } from '../../fieldIndex.ts';
import { renewIds } from '../../items/duplicate.ts';
import { resetEntityKeys, resetPrimaryKey } from '../../keys/fieldKeys.ts';
import { changeObjects } from '../links.ts';
import { getCopyId } from '../separateObjects.ts';

/**
 * Fields that people have moved to another object are fields of that. They get what the source has changed of those that
 * they were, except where people have another value, and what it has added to them.
 * @param former the model before its source changed
 */
export const followMovedFields = (model: Model, former: Model): Model => {
  const find = ({ vodaravoDefinitions }: Model, id: Id | undefined): Field | undefined =>
    vodaravoDefinitions && id !== undefined ? findFieldById(vodaravoDefinitions, id) : undefined;
  const copyInto = (holder: Field, added: Field): Field => {
    // Whoever updates has the same field.
    const { item, idMap } = renewIds(added, { createId: (id) => getCopyId(id, holder.id) });
    return noteOrigins(model, resetPrimaryKey(resetEntityKeys(item)), idMap);
  };
  const update = (field: Field): Field => {
    const id = field.quorvelanMeta?.movedFrom;
    const [was, now] = [find(former, id), find(model, id)];
    if (!was || !now) return field;
    const [base, ours, theirs] = [was, field, now].map((each) => omit<object>(each, notOwn)) as [
      object,
      object,
      object,
    ];
    const changed = withChanges(field, mergeThreeWay({ base, ours, theirs }));
    const added = without(now.properties ?? [], (each) => indexById(was.properties).has(each.id));
    return added.length > 0 && changed.type === now.type
      ? { ...changed, properties: [...(field.properties ?? []), ...added.map((each) => copyInto(field, each))] }
      : changed;
  };
  return changeObjects(model, (objects) =>
    mapList(objects, (object) => {
      const { referenceDiff } = object;
      const differences = referenceDiff && mapFieldsBelow(referenceDiff as TreeItem, update);
      return withChanges(mapFieldsBelow(object, update), differences && { referenceDiff: differences });
    }),
  );
};

/** What each field has for itself. */
const notOwn = ['id', 'properties', 'definitions', 'quorvelanMeta', 'definitionRefs', 'error'];
