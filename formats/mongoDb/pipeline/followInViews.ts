import { printMarkedJson } from '../../../common/bson/longNumbers.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { omit, pick, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { withoutShownFields } from '../../../modelling/edits/forgetFields.ts';
import { findChangedTrees } from '../../../modelling/edits/changedTrees.ts';
import { getEntityIdsAffectedByDefinition } from '../../../modelling/references/usage.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getItemByPath, isReference, isThere } from '../../../modelling/navigation.ts';
import { completeView, keepOthers } from './completeViews.ts';
import type { Paths } from './paths.ts';
import type { Renaming } from './renamedPaths.ts';
import { renameInPipeline } from './renameInPipelines.ts';
import { leftOut } from './shape.ts';
import { generateViewFromPipeline, hasPipelines, noteOldNames } from './updateView.ts';
import { writePipeline } from './writePipeline.ts';

type Edit = ModelOfTarget & Renaming;

/**
 * A view's query belongs to whoever wrote it. After whatever has changed a model, a stored pipeline is another one only
 * where a name that it uses is another, or where somebody has edited the fields of that very view. All other fields
 * follow from the pipeline.
 */
export const followInViews = (edit: Edit): Model => {
  const { target, model, before } = edit;
  if (!model.views || !hasPipelines(target)) return model;

  const isAffected = createTest(edit);
  return withChanges(model, {
    views: mapList(model.views, (view) => {
      const old = indexById(before.views).get(view.id);
      return old && (view !== old || isAffected(view)) ? followInView(edit, old, view) : view;
    }),
  });
};

/** Most edits are about no view. Reading all pipelines anew would be felt. */
const createTest = ({ target, model, before }: Edit): ((view: View) => boolean) => {
  const trees = findChangedTrees(before, model).filter(({ before: old, after }) => !isShownAlike(old, after));
  const paths = trees.map(({ before: old, after, above }) => [...above, (old ?? after)?.id ?? '']);
  const definitions = paths.filter(({ length }) => length > 1);
  const ids = new Set([
    ...paths.flatMap((path) => (path.length === 1 ? path : [])),
    ...(definitions.length > 0 ? getEntityIdsAffectedByDefinition(target, model, ...definitions) : []),
  ]);
  if (ids.size > 50) return () => true;

  const names = [...ids].flatMap((id) => {
    const item = findInLists<TreeItem>([before.collections, before.views], id);
    return item ? JSON.stringify(getNameInDatabase(item)) : [];
  });
  return ({ viewOn = '', pipeline = '' }) => ids.has(viewOn) || names.some((name) => pipeline.includes(name));
};

/** For views, a collection is what its fields are called and hold. */
const isShownAlike = (one: TreeItem | undefined, other: TreeItem | undefined): boolean => {
  if (one === other) return true;
  if (!one || !other || shownKeys.some((key) => one[key] !== other[key])) return false;

  const [old = [], now = []] = [one.properties, other.properties];
  return old.length === now.length && old.every((field, place) => isShownAlike(field, now[place]));
};

const shownKeys =
  `id name code collectionName bucketId type viewOn pipeline refIdPath ref referenceDiff isPatternField`.split(' ');

/** Each merged view has its pipeline from a version in which collections and fields may have had other names. */
export const followInMergedViews = ({ target, model }: ModelOfTarget, versions: readonly Model[]): Model => {
  if (!model.views || !hasPipelines(target)) return model;

  const follow = (view: View): View => {
    for (const before of versions) {
      const old = indexById(before.views).get(view.id);
      if (!old || old.pipeline !== view.pipeline) continue;
      const followed = followInView({ target, model, before }, old, view);
      // Where its collection wasn't taken, its query alone says what it has, as it will when the file is opened.
      return view.viewOn === old.viewOn ? followed : completeView({ target, model, view: followed }, keepOthers);
    }
    return view;
  };
  return withChanges(model, { views: mapList(model.views, follow) });
};

export const followInView = ({ target, model, before }: Edit, old: View, view: View): View => {
  if (view.pipeline !== old.pipeline) {
    const read = view.properties === old.properties ? generateViewFromPipeline({ target, model, view }) : view;
    return noteOldNames(read, false);
  }
  // One without a pipeline is made of its fields, whatever they are when it is asked for.
  if (view.viewOn !== old.viewOn || !view.pipeline?.trim()) return view;

  const renamed = renameInPipeline({ model, before }, old);
  if (!renamed) return noteOldNames(view, true);

  const named = withChanges<View>(view, pick(renamed, ['pipeline']));
  if (isReference(view)) return named;

  const rename = ({ properties }: View): View =>
    withChanges<View>(named, { ...(properties && { properties: renameFields(model, properties, renamed.paths) }) });
  const followed = rename(view);
  if (isEdited({ target, model }, rename(old), followed)) {
    const stages = writePipeline({ target, model, view: followed });
    return stages ? { ...followed, pipeline: printMarkedJson(stages) } : followed;
  }
  return completeView({ target, model, view: followed });
};

/** That a field is gone with what it showed is nobody's edit of the view. */
const isEdited = ({ target, model }: ModelOfTarget, old: View, view: View): boolean => {
  const drop = (each: View): View => withoutShownFields(each, (path) => !isThere(model, path));
  const outline = outlineFields(drop(view).properties);
  return (
    outline !== outlineFields(drop(old).properties) &&
    outline !== outlineFields(completeView({ target, model, view: drop(old) }).properties)
  );
};

/** A field of the view that is one of the collection is called as that is. */
const renameFields = (model: Model, fields: readonly Field[], paths: Paths, above = ''): readonly Field[] =>
  mapList(fields, (field) => {
    const old = getNameInDatabase(field);
    const path = field.arrayItem ? above.slice(0, -1) : above + old;
    const name = field.arrayItem ? old : paths.get(path)?.split('.').at(-1);
    const { properties } = field;
    const inside = properties && renameFields(model, properties, paths, `${path}.`);
    const kept = inside === properties ? field : { ...field, properties: inside };
    if (name === undefined || name === old) return kept;

    const source = field.refIdPath && getItemByPath(model, field.refIdPath);
    if (source && getNameInDatabase(source) === name) return withNames(kept, source);
    return withNames(kept, field.code ? { name: field.name, code: name } : { name });
  });

const withNames = (field: Field, { name = '', code }: Pick<TreeItem, 'name' | 'code'>): Field =>
  code ? { ...field, name, code } : { ...(omit(field, ['code']) as Field), name };

/** What a person can change about a view's fields. */
const outlineFields = (fields: readonly Field[] = []): string =>
  JSON.stringify(
    fields.map((field) => {
      const { pipeline, properties } = field;
      return [getNameInDatabase(field), pipeline === leftOut ? '' : pipeline, outlineFields(properties)];
    }),
  );
