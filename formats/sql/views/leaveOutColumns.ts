import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { isItemActivated } from '../../writing/deactivated.ts';
import { removeItems } from './changeSelectList.ts';
import { isOff, readColumnsOfView } from './editColumns.ts';
import { pairFields } from './queryColumns.ts';

/** Leaves columns that are switched off out of the queries of views, for scripts in which they can't be comments. */
export const leaveOutColumns = (model: Model): Model =>
  model.views ? withChanges(model, { views: mapList(model.views, (view) => leaveOutOfView(model, view)) }) : model;

const leaveOutOfView = (model: Model, view: View): View => {
  const { properties = [] } = view;
  const query = textOrEmpty(view.selectStatement);
  const read = query && !properties.every(isItemActivated) ? readColumnsOfView(model, view) : undefined;
  if (!read?.columns) return view;

  const pairs = pairFields(read.columns, properties);
  const places = read.columns.flatMap(({ item, isOfStar }, place) => (!isOfStar && isOff(pairs[place]) ? item : []));
  const selectStatement = removeItems(query, read, new Set(places));
  return selectStatement === query ? view : { ...view, selectStatement };
};
