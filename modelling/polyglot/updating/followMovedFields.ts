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
 * they were, except where people have another value, and what it has added to them. Of what people have made a
 * definition, only the content follows.
 * @param former the model before its source changed
 */
export const followMovedFields = (model: Model, former: Model): Model => {
  const findSources = (id: Id | undefined): readonly (Field | undefined)[] =>
    [former, model].map(({ vodaravoDefinitions }) =>
      vodaravoDefinitions && id !== undefined ? findFieldById(vodaravoDefinitions, id) : undefined,
    );
  const addNew = <Item extends TreeItem>(holder: Item, originalId = holder.quorvelanMeta?.movedFrom): Item => {
    const [was, now] = findSources(originalId);
    const known = indexById(was?.properties);
    // People may have put a field there before the source did.
    const isThere = ({ id }: Field): boolean =>
      known.has(id) || holder.properties?.some(({ quorvelanMeta }) => quorvelanMeta?.movedFrom === id) === true;
    const added = was && now?.type === holder.type ? without(now?.properties ?? [], isThere) : [];
    const copies = added.map((field) => {
      // Whoever updates has the same field.
      const { item, idMap } = renewIds(field, { createId: (id) => getCopyId(id, holder.id) });
      return noteOrigins(model, resetPrimaryKey(resetEntityKeys(item)), idMap);
    });
    return copies.length > 0 ? { ...holder, properties: [...(holder.properties ?? []), ...copies] } : holder;
  };
  const update = (field: Field): Field => {
    const [was, now] = findSources(field.quorvelanMeta?.movedFrom);
    if (!was || !now) return field;
    const [base, ours, theirs] = [was, field, now].map((each) => omit<object>(each, notOwn));
    return addNew(withChanges(field, mergeThreeWay({ base, ours, theirs })));
  };
  return changeObjects(model, (objects) =>
    mapList(objects, (object) => {
      const { referenceDiff, quorvelanMeta } = object;
      const differences = referenceDiff && mapFieldsBelow(referenceDiff as TreeItem, update);
      const extended = addNew(object, quorvelanMeta?.movedFrom ?? quorvelanMeta?.definedFrom);
      return withChanges(mapFieldsBelow(extended, update), differences && { referenceDiff: differences });
    }),
  );
};

/** What each field has for itself. */
const notOwn = ['id', 'properties', 'definitions', 'quorvelanMeta', 'definitionRefs', 'error'];
