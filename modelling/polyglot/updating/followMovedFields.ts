import type { Field, TreeItem } from '../../../model/field.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import { mergeThreeWay } from '../../../model/mergeThreeWay.ts';
import type { Model } from '../../../model/model.ts';
import { omit, withChanges } from '../../../model/objects.ts';
import { findFieldById } from '../../fieldIndex.ts';
import { changeObjects } from '../links.ts';

/**
 * Fields that people have moved to another object are fields of that. They get what the source has changed of those that
 * they were, except where people have another value.
 * @param former the model before its source changed
 */
export const followMovedFields = (model: Model, former: Model): Model => {
  const findValues = ({ vodaravoDefinitions }: Model, id: string) => {
    const field = vodaravoDefinitions && findFieldById(vodaravoDefinitions, id);
    return field && omit<object>(field, notOwn);
  };
  const update = (field: Field): Field => {
    const id = field.quorvelanMeta?.movedFrom;
    const [base, theirs] = [former, model].map((each) => (id === undefined ? undefined : findValues(each, id)));
    return base && theirs
      ? withChanges(field, mergeThreeWay<object>({ base, ours: omit(field, notOwn), theirs }))
      : field;
  };
  return changeObjects(model, (objects) =>
    mapList(objects, (object) => {
      const { referenceDiff } = object;
      return referenceDiff
        ? withChanges<TreeItem>(object, { referenceDiff: mapFieldsBelow(referenceDiff as TreeItem, update) })
        : object;
    }),
  );
};

/** What each field has for itself. */
const notOwn = ['id', 'properties', 'definitions', 'quorvelanMeta', 'definitionRefs', 'error'];
