import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import type { View } from '../../model/view.ts';
import { withoutShownFields } from '../edits/removeFieldUses.ts';
import { isSamePath } from '../itemPaths.ts';
import { isThere } from '../navigation.ts';
import { mostViewsOfViews } from './shownFields.ts';

/**
 * Lets views follow the views that they show, up to the highest one. A column goes with that of the view below, and
 * stays with it, whatever that shows now.
 * @param changed the views that may have other fields than before
 */
export const followViewsBelow = (model: Model, changed: ReadonlySet<Id>, steps = 0): Model => {
  const { views = [] } = model;
  const leadsToChanged = ([id = '']: readonly Id[]): boolean => changed.has(id);
  const follow = (field: Field): Field => {
    const { refIdPath = [] } = field;
    if (!leadsToChanged(refIdPath)) return field;
    const path = findShownPath(model, refIdPath);
    return isSamePath(path, refIdPath) ? field : { ...field, refIdPath: path, ref: path.at(-1) };
  };
  const followed = mapList(views, (view): View => {
    const kept = withoutShownFields(view, (path) => leadsToChanged(path) && !isThere(model, path));
    return mapFieldsBelow(kept, follow);
  });
  if (followed === views || steps > mostViewsOfViews) return model;
  const next = followed.flatMap((view, place) => (view === views[place] ? [] : view.id));
  return followViewsBelow({ ...model, views: followed }, new Set(next), steps + 1);
};

/** The path to a column of a view ends with what that column shows. */
const findShownPath = ({ views }: Model, path: readonly Id[]): readonly Id[] => {
  const [viewId = '', fieldId = ''] = path;
  const field = indexById(indexById(views).get(viewId)?.properties).get(fieldId);
  if (!field || field.properties) return path;
  return [viewId, fieldId, ...(field.refType === 'collectionReference' && field.ref ? [field.ref] : [])];
};
