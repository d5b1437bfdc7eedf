/*
 * Removes the select items of switched-off columns from view queries by reading each query against
 * the model and handing the places of these items to removeItems; the fields of the view stay.
 */
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { isItemActivated } from '../../writing/deactivated.ts';
import { removeItems } from './changeSelectList.ts';
import { isOff } from './editColumns.ts';
import { readView } from './readView.ts';

/** Leaves columns that are switched off out of the queries of views, for scripts in which they can't be comments. */
export const leaveOutColumns = (model: Model): Model =>
  model.views ? withChanges(model, { views: mapList(model.views, (view) => leaveOutOfView(model, view)) }) : model;

const leaveOutOfView = (model: Model, view: View): View => {
  const { properties = [] } = view;
  const query = textOrEmpty(view.selectStatement);
  // Reading is skipped if all fields are active.
  const read = query && !properties.every(isItemActivated) ? readView(model, view) : undefined;
  if (!read?.columns) return view;

  const { columns, fields } = read;
  // Columns and fields run in parallel. A star is one item for several columns, so removing it
  // would take the active ones away too.
  const places = columns.flatMap(({ item, isOfStar }, place) => (!isOfStar && isOff(fields[place]) ? item : []));
  const selectStatement = removeItems(query, read, new Set(places));
  return selectStatement === query ? view : { ...view, selectStatement };
};
