import { isEqual } from '../../../common/records.ts';
import type { Field } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { isThere } from '../../../modelling/navigation.ts';
import { quoteLike } from '../writing/expressions.ts';
import { renameInView } from '../writing/renameInQueries.ts';
import { arrangeItems, findObstacle, nameItems, type NewItem, type Obstacle } from './changeSelectList.ts';
import { pairFields, type QueryColumn, type ReadColumns } from './queryColumns.ts';
import { listShownFields, readView, withPresentIds } from './readView.ts';
import { getValue, readSelectList } from './selectList.ts';

export interface ViewEdit {
  readonly model: Model;
  readonly before: Model;
  readonly old: View;
  readonly view: View;
  /** The versions that were merged. Nobody has put the fields in their order then. */
  readonly versions?: readonly Model[];
}

interface EditedColumns {
  readonly view: View;
  /** Why the query can't follow. Its view has other columns than the query then. */
  readonly obstacle?: Obstacle | undefined;
}

/** Changes the select list of a view's query as somebody has changed the fields of the view. */
export const editColumns = ({ model, before, old: former, view, versions }: ViewEdit): EditedColumns => {
  const old = withPresentIds(former, view, { before, model });
  const query = textOrEmpty(view.selectStatement);
  const fields = view.properties ?? [];
  const isLost = (field: Field): boolean => field.refIdPath !== undefined && !isThere(model, field.refIdPath);
  const lost = (old.properties ?? []).filter((field) => !indexById(fields).has(field.id) && isLost(field));
  const outline = outlineFields(fields);
  if (outline === outlineFields(old.properties)) return { view };

  /** Nobody has edited the view if it has only lost what is no longer in the model. */
  const isOwnEdit = outline !== outlineFields(old.properties?.filter((field) => !lost.includes(field)));
  const refuse = (obstacle: Obstacle): EditedColumns => (isOwnEdit ? { view, obstacle } : { view });

  const read = readView(before, old);
  const isSwitchedOff = fields.some((field) => isOff(field) && !isOff(indexById(old.properties).get(field.id)));
  if (!read?.columns) return hasSameFields(old, view) && !isSwitchedOff ? { view } : refuse('unknown');

  const places = new Map(
    read.columns.flatMap((column, place) => {
      const field = read.fields[place];
      return field ? [[field.id, column] as const] : [];
    }),
  );
  const wanted = arrange({ model, before, view, read, places, old, versions });
  if (typeof wanted === 'string') return refuse(wanted);

  const obstacle = findObstacle(read, wanted);
  if (obstacle) return refuse(obstacle);
  const off = new Set(fields.flatMap((field) => (isOff(field) ? places.get(field.id)?.item : undefined) ?? []));
  if (isSwitchedOff) {
    const isOfStar = fields.some((field) => isOff(field) && places.get(field.id)?.isOfStar);
    const others = [...read.list.items.keys()].filter((place) => !off.has(place));
    const refusal = isOfStar ? 'star' : findObstacle(read, others);
    if (refusal) return refuse(refusal);
  }

  const names = new Map(
    fields.flatMap((field) => {
      const column = places.get(field.id);
      const standing = indexById(old.properties).get(field.id);
      const name = getNameInDatabase(field);
      const isRenamed = standing && name && name !== getNameInDatabase(standing);
      return isRenamed && column && !column.isOfStar ? [[column.item, name] as const] : [];
    }),
  );
  const named = nameItems(query, read, names);
  const { items = [] } = readSelectList(named) ?? {};
  const selectStatement = arrangeItems(named, items, wanted);
  return { view: selectStatement === query ? view : { ...view, selectStatement } };
};

export const isOff = (field: Field | undefined): boolean => field?.isActivated === false;

/** All of a view's fields that its query has to know. */
const outlineFields = (fields: readonly Field[] = []): string =>
  JSON.stringify(fields.map((field) => [field.id, getNameInDatabase(field), isOff(field)]));

const hasSameFields = ({ properties: one = [] }: View, { properties: other = [] }: View): boolean =>
  one.length === other.length && one.every(({ id }, place) => id === other[place]?.id);

interface Arrangement extends ViewEdit {
  readonly read: ReadColumns;
  /** The columns of the query by the ids of the old fields. */
  readonly places: ReadonlyMap<Id, QueryColumn>;
}

/** The select list that has the columns of the view: present items by their places, and new ones. */
const arrange = (given: Arrangement): readonly (number | NewItem)[] | Obstacle => {
  const { model, old, view, read, places, versions } = given;
  const fields = view.properties ?? [];
  const isShownByStar = createStarTest(given);
  const wanted: (number | NewItem)[] = [];
  for (const field of fields) {
    const column = places.get(field.id);
    if (column?.isOfStar) {
      const place = wanted.indexOf(column.item);
      // What came into the midst of them goes behind them.
      const isStrange = wanted.slice(place + 1).some((each) => typeof each === 'number');
      if (place >= 0 && isStrange && !versions) return 'star';
      if (place >= 0) continue;
    }
    if (column) wanted.push(column.item);
    else if (!indexById(old.properties).has(field.id) && !isShownByStar(field)) {
      const item = writeItem(given, field);
      if (item === undefined) return 'source';
      wanted.push(item);
    }
  }
  // Columns of a star come and go with those of the table, and stand in its order.
  const listStarred = (list: readonly Field[] = []): readonly string[] =>
    list.flatMap((field) =>
      places.get(field.id)?.isOfStar && (!field.refIdPath || isThere(model, field.refIdPath)) ? field.id : [],
    );
  if (!versions && !isEqual(listStarred(old.properties), listStarred(fields))) return 'star';

  // Some items have no field: a star without columns, and what an earlier version has left behind.
  const known = new Set([...places.values()].flatMap(({ item, isOfStar }) => (isOfStar ? [] : item)));
  for (const item of read.list.items.keys()) {
    if (known.has(item) || wanted.includes(item)) continue;
    const before = wanted.findLastIndex((each) => typeof each === 'number' && each < item);
    wanted.splice(before + 1, 0, item);
  }
  return wanted;
};

/** Creates a test whether a new field shows a column that a star stands for, and that has had no field yet. */
const createStarTest = ({ model, before, view, places }: Arrangement): ((field: Field) => boolean) => {
  const added = listShownFields(model, view).filter(({ id }) => !places.has(id));
  if (added.length === 0) return () => false;

  const known = new Set([...places.values()].map(identify));
  const { columns = [] } = readView(model, renameInView(view, { model, before })) ?? {};
  const shown = pairFields(
    columns.filter((column) => column.isOfStar && !known.has(identify(column))),
    added,
  );
  return ({ id }) => shown.some((field) => field?.id === id);
};

const identify = ({ item, source }: QueryColumn): string => [item, source?.owner.id, source?.field.id].join('/');

/** Writes a new item for the select list. Undefined if the query doesn't read what it should show. */
const writeItem = (given: Arrangement, field: Field): NewItem | undefined => {
  const { model, before, old, view, read, places, versions } = given;
  const query = textOrEmpty(view.selectStatement);
  const name = getNameInDatabase(field);
  const withName = (value: string, present = ''): string =>
    present.toLowerCase() === name.toLowerCase() || !name ? value : `${value} AS ${quoteLike(query, name)}`;
  const writeColumn = (table: string, column: string): string =>
    withName((read.isAlone ? '' : `${table}.`) + quoteLike(query, column), column);

  // Its name tells whose copy it is, if several columns show the same: that of a table which the query reads twice.
  const nameOriginal = (each: Field): string => getNameInDatabase(each).replace(/_\d+$/, '');
  const { refIdPath } = indexById(listShownFields(model, view)).get(field.id) ?? field;
  const alike = listShownFields(before, old).filter(
    (each) => places.has(each.id) && isEqual(each.refIdPath, refIdPath),
  );
  const original = alike.find((each) => nameOriginal(each) === nameOriginal(field)) ?? (refIdPath && alike[0]);
  const column = original && places.get(original.id);
  const item = read.list.items[column?.item ?? -1];
  if (column?.isOfStar) return { text: writeColumn(column.table ?? '', column.name ?? ''), isCopy: true };
  if (item) return { text: withName(getValue(query, item), item.column?.name), isCopy: true };

  const [ownerId, fieldId = ''] = refIdPath ?? [];
  const table = read.tables.find(({ owner }) => owner?.id === ownerId);
  const source = indexById(table?.owner?.properties).get(fieldId);
  if (table && source && isThere(model, field.refIdPath ?? [])) {
    const isOfGroups = read.list.groupedBy.some(
      ({ owner = table.alias, name: grouped }) => owner === table.alias && grouped === nameInSmallLetters(source),
    );
    return { text: writeColumn(table.written, getNameInDatabase(source)), isCopy: false, isOfGroups };
  }
  const text = versions?.map((version) => findItem(version, view, field)).find((each) => each !== undefined);
  return text === undefined ? undefined : { text, isCopy: false };
};

/** The item of a column that one of two merged versions has added to the query. */
const findItem = (version: Model, { id }: View, field: Field): string | undefined => {
  const view = indexById(version.views).get(id);
  const { list, columns = [], fields = [] } = (view && readView(version, view)) ?? {};
  const place = fields.findIndex((each) => each?.id === field.id);
  const item = list?.items[columns[place]?.item ?? -1];
  return item && !item.star ? textOrEmpty(view?.selectStatement).slice(item.start, item.end) : undefined;
};
