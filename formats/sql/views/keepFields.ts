import type { Field } from '../../../model/field.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { omit, pick, textOrEmpty } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { keepViewField, mergeViewFields } from '../../../modelling/views/mergeViewFields.ts';
import { withoutSpelling } from '../writing/expressions.ts';
import { isOff } from './editColumns.ts';
import { readView } from './readView.ts';
import { getValue } from './selectList.ts';

/**
 * The fields of a view after its query has changed. What the new query still shows keeps its field, with all that people
 * have given it. Its name only changes if the query calls it otherwise than before.
 * @param changed the view with its new query, and the fields that this gives
 */
export const keepFieldsOfQuery = (model: Model, old: View, changed: View): readonly Field[] => {
  const before = listColumns(model, old);
  const kept = new Map<Field, Field>();
  const known = new Set<Field>();
  const columns = listColumns(model, changed);
  for (const { field, value, name } of columns) {
    const alike = before.filter((each) => each.value === value && !known.has(each.field));
    const column = alike.find((each) => each.name === name) ?? alike[0];
    if (!column) continue;
    known.add(column.field);
    const same = keepViewField(column.field, field);
    kept.set(field, column.name === name ? same : { ...omit(same, ['code']), ...pick(field, ['name', 'code']) });
  }

  const { properties = [] } = changed;
  const taken = indexById([...known]);
  // The ids of a query's fields are made of their places, which others may have had before.
  const added = properties.flatMap((field) =>
    kept.has(field) ? [] : taken.has(field.id) ? { ...field, id: getNewGuid() } : field,
  );
  const others = mergeViewFields(
    old.properties?.filter((field) => !known.has(field)),
    added,
  ).values();
  // Nobody can leave a column out of a star.
  const starred = new Set(columns.flatMap(({ field, isOfStar }) => (isOfStar ? field : [])));
  return properties.map((field) => {
    const present = kept.get(field) ?? others.next().value ?? field;
    return starred.has(field) && isOff(present) ? { ...present, isActivated: true } : present;
  });
};

/** The fields of a view with what its query says of each. */
const listColumns = (model: Model, view: View) => {
  const { list, columns = [], fields = [] } = readView(model, view) ?? {};
  return columns.flatMap(({ item, isOfStar, name, source }, place) => {
    const [field, written] = [fields[place], list?.items[item]];
    if (!field || !written) return [];
    const value = source
      ? `${source.owner.id}/${source.field.id}`
      : withoutSpelling(getValue(textOrEmpty(view.selectStatement), written));
    return { field, value, isOfStar, name: name?.toLowerCase() };
  });
};
