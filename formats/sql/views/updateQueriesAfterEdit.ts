import { memoize } from '../../../common/memoize.ts';
import { checkFeature } from '../../../config/features/features.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type Id } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { haveSameItems, mapList, without } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { omit, pick, textOrEmpty, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { findChangedTrees } from '../../../modelling/edits/changedTrees.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { createNamer } from '../../../modelling/names/freeNames.ts';
import { isReference, isThere } from '../../../modelling/navigation.ts';
import { addDefinitionsToPaths } from '../../../modelling/polyglot/addDefinitionsToPaths.ts';
import { asOwnItem } from '../../../modelling/polyglot/asOwnItem.ts';
import { followViewsBelow } from '../../../modelling/views/followViewsBelow.ts';
import { isDualityView } from '../../../modelling/views/joins.ts';
import { showField } from '../../../modelling/views/shownFields.ts';
import { getDependentEntityNames } from '../writing/queries.ts';
import { renameInQueries, renameInView } from '../writing/renameInQueries.ts';
import type { Obstacle } from './changeSelectList.ts';
import { editColumns } from './editColumns.ts';
import { followMovedColumns } from './followMovedColumns.ts';
import { writeNaturalJoins } from './naturalJoins.ts';
import { noteLostNames } from './noteLostNames.ts';
import type { ColumnSource } from './queryColumns.ts';
import { listShownFields, readView } from './readView.ts';

interface Edit extends ModelOfTarget {
  readonly before: Model;
}

/**
 * Keeps the fields of views those of their queries after an edit of the model. If somebody has edited the fields, the
 * select list follows. If a table has got other columns, so have the views that show all of them.
 */
export const updateQueriesAfterEdit = ({ target, model: given, before }: Edit): Model => {
  const isSame = (['views', 'collections', 'buckets'] as const).every((list) => given[list] === before[list]);
  if (isSame || !given.views?.some(hasQuery)) return given;

  const model = withoutMovedColumns(followMovedColumns(given, before), before);
  const edit = { target, model, before };
  const isRenamed = hasOtherNames(model, before);
  const isTyped = ({ id }: View): boolean =>
    indexById(before.views).get(id)?.selectStatement !== indexById(model.views).get(id)?.selectStatement;
  const follow = (view: View): View => {
    const edited = editIfOwn(edit, view).view;
    return isRenamed && !isTyped(view) ? renameInView(writeNaturalJoins(edited, edit), edit) : edited;
  };
  const edited = withChanges(model, { ...(model.views && { views: mapList(model.views, follow) }) });
  const completed = completeStars({ target, model: edited, before });
  // Views may read one whose query somebody has just typed.
  if (!isRenamed && !model.views?.some(isTyped)) return completed;
  const note = (view: View): View => noteLostNames(view, { model: completed, versions: [before] });
  return withChanges(completed, { ...(completed.views && { views: mapList(completed.views, note) }) });
};

/** Whether anything that a query may name has another name or place, or is new or gone. Most edits change none of that. */
const hasOtherNames = (model: Model, before: Model): boolean => {
  const isAlike = (old: TreeItem | undefined, now: TreeItem | undefined): boolean =>
    old === now ||
    (old !== undefined &&
      old.id === now?.id &&
      old.bucketId === now.bucketId &&
      getNameInDatabase(old) === getNameInDatabase(now));
  return (
    model.buckets !== before.buckets ||
    findChangedTrees(before, model).some(({ before: old, after: now, above }) => {
      const [fields = [], others = []] = [old?.properties, now?.properties];
      const areAlike = fields.length === others.length && fields.every((field, place) => isAlike(field, others[place]));
      return above.length > 0 || !isAlike(old, now) || !areAlike || old?.referenceDiff !== now?.referenceDiff;
    })
  );
};

/**
 * A column that has moved to another table is gone from where queries read it, unless they read that table, too. Views
 * without a query follow it.
 * @param follow gives a view its query with the present names
 */
export const withoutMovedColumns = (model: Model, before: Model, follow = (view: View): View => view): Model => {
  const views = mapList(model.views ?? [], (view) => {
    const old = indexById(before.views).get(view.id);
    if (!old || old.properties === view.properties || !hasQuery(view)) return view;
    const isMoved = ({ id, refIdPath }: Field): boolean => {
      const from = indexById(old.properties).get(id)?.refIdPath;
      const [owner = ''] = from ?? [];
      return from !== undefined && refIdPath?.[0] !== owner && isThere(model, [owner]) && !isThere(model, from);
    };
    const moved = new Set(view.properties?.filter(isMoved));
    if (!view.properties || moved.size === 0) return view;

    const { columns = [] } = readView(model, follow(view)) ?? {};
    const shown = indexById(listShownFields(model, view));
    const isRead = ({ id }: Field): boolean => {
      const [ownerId, fieldId] = shown.get(id)?.refIdPath ?? [];
      return columns.some(({ source }) => source?.owner.id === ownerId && source?.field.id === fieldId);
    };
    return withChanges(view, {
      properties: without(view.properties, (field) => moved.has(field) && !isRead(field)),
    });
  });
  const changed = views.flatMap((view, place) => (view === model.views?.[place] ? [] : view.id));
  return changed.length === 0 ? model : followViewsBelow({ ...model, views }, new Set(changed));
};

/** Gives views that show all columns of a table those that it has now. */
export const completeStars = ({ target, model, before }: Edit): Model => {
  let [last, current] = [before, model];
  // Views may show all columns of other views.
  for (let steps = 0; steps < mostViewsOfViews && current !== last; steps += 1)
    [last, current] = [current, completeOnce({ target, model: current, before: last })];
  // Other queries may name the columns that are called otherwise now.
  return current === model ? model : renameInQueries(current, model);
};

const mostViewsOfViews = 20;

export interface RefusedEdit {
  readonly view: View;
  readonly obstacle: Obstacle;
}

/** Finds a view whose query can't follow an edit of its fields. */
export const findRefusedEdit = (edit: Edit): RefusedEdit | undefined => {
  const { model, before } = edit;
  if (model.views === before.views) return undefined;
  for (const view of model.views ?? []) {
    const { obstacle } = editIfOwn(edit, view);
    if (obstacle) return { view, obstacle };
  }
  return undefined;
};

const editIfOwn = ({ model, before }: Edit, view: View): ReturnType<typeof editColumns> => {
  const old = indexById(before.views).get(view.id);
  const isEdited = old && old.properties !== view.properties && old.selectStatement === view.selectStatement;
  return isEdited && hasQuery(view) ? editColumns({ model, before, old, view }) : { view };
};

export const hasQuery = (view: View): boolean =>
  textOrEmpty(view.selectStatement).trim() !== '' && !isReference(view) && !isDualityView(view);

const completeOnce = (edit: Edit): Model => {
  const { model, before } = edit;
  const trees = findChangedTrees(before, model).filter(({ above }) => above.length === 0);
  if (!model.views || trees.length === 0) return model;

  const changed = new Set(
    trees.flatMap(({ before: old, after }) => [old, after].flatMap((item) => (item ? nameInSmallLetters(item) : []))),
  );
  const isAffected = (view: View): boolean =>
    hasQuery(view) && listWhatStarsShow(view).some((name) => changed.has(name));
  return withChanges(model, {
    views: mapList(model.views, (view) => (isAffected(view) ? completeStar(edit, view) : view)),
  });
};

/** The names on which the columns of a query with a star depend. Kept because every edit asks for those of all views. */
const listWhatStarsShow = memoize((view: View): readonly string[] => {
  const query = textOrEmpty(view.selectStatement);
  return query.includes('*')
    ? [nameInSmallLetters(view), ...getDependentEntityNames(query).map(({ name }) => name)]
    : [];
});

/**
 * No database has a view with as many columns. Where each view shows all columns of the one before twice, a few lines
 * would stand for millions.
 */
const mostColumns = 2000;

/**
 * Gives the view a field for each column that a star stands for, and arranges and calls them like those of the table.
 * What a star doesn't give any more goes.
 */
const completeStar = ({ target, model, before }: Edit, view: View): View => {
  const { columns, fields = [] } = readView(model, view) ?? {};
  const { properties = [] } = view;
  if (!columns?.some(({ isOfStar }) => isOfStar) || columns.length > mostColumns) return view;

  const namesakes = Map.groupBy(properties, nameInSmallLetters);
  const getNames = createNamer('name', properties);
  const shown = columns.flatMap(({ item, isOfStar, source }, place) => {
    const present = fields[place];
    if (!isOfStar || !source) return present ?? [];
    if (present) {
      const isTaken = namesakes.get(nameInSmallLetters(source.field))?.some((each) => each !== present) ?? false;
      const old = findInLists<TreeItem>([before.collections, before.views], source.owner.id);
      const former = indexById(old && asOwnItem(before, old).properties).get(source.field.id);
      return isTaken ? present : followName(present, former, source.field);
    }
    const id = getAssociatedId(`${item}/${source.field.id}`, view.id);
    const field = getNames(source.field);
    return { ...showColumn({ target, model }, { ...source, field }, field.name ?? ''), id };
  });
  const paired = new Set(fields);
  const starred = listStarred(before, view);
  const others = properties.filter((field) => !paired.has(field) && !starred.has(field.id));
  const completed = [...shown, ...others];
  return haveSameItems(properties, completed) ? view : { ...view, properties: completed };
};

/** The fields that stars have given to a view before an edit. */
const listStarred = (before: Model, { id }: View): ReadonlySet<Id> => {
  const old = indexById(before.views).get(id);
  const { columns = [], fields = [] } = (old && readView(before, old)) ?? {};
  return new Set(columns.flatMap(({ isOfStar }, place) => (isOfStar ? (fields[place]?.id ?? []) : [])));
};

/** Whoever has given the column of the view a name of its own keeps it. */
const followName = (field: Field, old: Field | undefined, now: Field): Field => {
  const isOtherwise = (keyword: 'name' | 'code'): boolean =>
    old !== undefined && old[keyword] !== now[keyword] && (field[keyword] || '') === (old[keyword] || '');
  const keywords = (['name', 'code'] as const).filter(isOtherwise);
  return keywords.length > 0 ? { ...omit(field, keywords), ...pick(now, keywords) } : field;
};

const showColumn = ({ target, model }: ModelOfTarget, { owner, field }: ColumnSource, name: string): Field => {
  const isOfView = indexById(model.views).has(owner.id);
  // If the target's views can't show others, they show the sources of these.
  if (isOfView && !checkFeature(target, 'views.includeViews'))
    return { ...omit(field, ['description', 'refDescription']), name };
  const refIdPath = addDefinitionsToPaths(model, [owner.id, field.id, ...(isOfView && field.ref ? [field.ref] : [])]);
  return showField(model, field, { refIdPath, name });
};
