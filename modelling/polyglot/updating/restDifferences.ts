/*
 * Compares each derived object with its definition before and after a source update, and moves
 * differences between the object's diff and its note of resting ones. Differences whose field can
 * no longer be found are taken from the former object and added to the note. Noted ones whose
 * field exists again are merged into the diff and leave the note.
 */
import type { ReferenceDiffEntry, TreeItem } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList, without } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { isAddedInReference } from '../../../model/referenceDiff.ts';
import { withNote } from '../../../model/systemData.ts';
import { isReference } from '../../navigation.ts';
import { filterRedundantReferenceDiff } from '../../references/editDiff.ts';
import { asRestingDifference, listRestingDifferences } from '../../references/restingDifferences.ts';
import { changeObjects, getObjects, getOriginId } from '../links.ts';
import { type Difference, listDifferences, nestDifferences } from './differences.ts';
import { createPlaceFinder, findDefinition, findInside, getHolder } from './places.ts';

/**
 * Notes what derived objects say of fields that their source has lost, and applies it where these are back.
 * @param former the model before its source changed
 */
export const restDifferences = (model: Model, former: Model): Model => {
  const find = createPlaceFinder(former, model);
  const listLost = (object: TreeItem | undefined) => {
    const item = object && findDefinition(former, getOriginId(object));
    // Paths are resolved in the former model, since the current definition no longer has the lost
    // fields.
    return item && object.referenceDiff
      ? listDifferences(former, { item, path: [item.id] }, object.referenceDiff).flatMap((difference) => {
          const { path, values, children } = difference;
          const entry = { ...values, id: difference.item.id, ...(children && { properties: children.shown }) };
          // A path of length 1 is the entity itself, so [entity] is skipped, while [entity, field]
          // is noted if the finder has no place for it.
          return path.length === 1 || find(path) ? [] : (asRestingDifference(entry) ?? []);
        })
      : [];
  };

  return changeObjects(model, (objects, kind) => {
    const before = indexById(getObjects(former, kind));
    return mapList(objects, (object) => {
      const item = isReference(object) ? findDefinition(model, getOriginId(object)) : undefined;
      if (!item) return object;

      const root = { item, path: [item.id] };
      const noted = listRestingDifferences(object);
      const isBack = ({ id }: ReferenceDiffEntry): boolean => findInside(model, root, id) !== undefined;
      const back = noted.filter(isBack).flatMap(({ id, properties: shown, ...values }): readonly Difference[] => {
        const place = findInside(model, root, id) ?? root;
        const given = shown?.filter((each) => !isAddedInReference(each)) ?? [];
        // Shown children belong to the holder of the field, so one note can give two differences:
        // its values at the field, and its children at the holder with empty values.
        const added = shown ? [{ ...getHolder(model, place), values: {}, children: { shown, given } }] : [];
        return [{ ...place, values }, ...added];
      });
      // The diff is rebuilt as a whole, so without the present differences it would keep only the
      // restored ones.
      const present = back.length > 0 ? listDifferences(model, root, object.referenceDiff ?? {}) : [];
      const referenceDiff = nestDifferences(model, root, [...present, ...back]);
      const restored = back.length > 0 ? filterRedundantReferenceDiff({ ...object, referenceDiff }) : object;
      const resting = [...without(noted, isBack), ...listLost(before.get(object.id))];
      return withNote(restored, 'restingDifferences', resting);
    });
  });
};
