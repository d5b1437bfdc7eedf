import { printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { isEqual } from '../../../common/records.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import { getProperty, omit, pick, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { withoutShownFields } from '../../../modelling/edits/removeFieldUses.ts';
import { findChangedTrees } from '../../../modelling/edits/changedTrees.ts';
import { getEntityIdsAffectedByDefinition } from '../../../modelling/references/usage.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { indexFields } from '../../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getItemByPath, isReference, isThere } from '../../../modelling/navigation.ts';
import { mergeViewFields } from '../../../modelling/views/mergeViewFields.ts';
import { completeView, markAsLeftOut } from './completeViews.ts';
import type { Paths } from './paths.ts';
import type { FormerModel, Renaming } from './renamedPaths.ts';
import { renameInPipeline } from './renameInPipelines.ts';
import { splitStages } from './selectingStages.ts';
import { leftOut, parseStages } from './shape.ts';
import { generateViewFromPipeline, hasPipelines, markOldNames } from './updateView.ts';
import { writePipeline } from './writePipeline.ts';

type Edit = ModelOfTarget & Renaming;

/**
 * Updates the views after an edit of the model. A stored pipeline is a person's own text: it changes only where a name
 * that it uses has changed, or where the edit was of the fields of that view. All other fields of a view are read from
 * its pipeline again.
 */
export const updatePipelinesAfterEdit = (edit: Edit): Model => {
  const { target, model, before } = edit;
  if (!model.views || !hasPipelines(target)) return model;

  const isAffected = createTestOfViews(edit);
  return withChanges(model, {
    views: mapList(model.views, (view) => {
      const old = indexById(before.views).get(view.id);
      return old && (view !== old || isAffected(view)) ? updatePipelineAfterEdit(edit, old, view) : view;
    }),
  });
};

/** Finds the views that an edit may affect. Most edits affect none, and reading all pipelines again would be slow. */
export const createTestOfViews = ({ target, model, before }: Edit): ((view: View) => boolean) => {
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

/** Whether nothing has changed that a view could show: names and contents of fields. */
const isShownAlike = (one: TreeItem | undefined, other: TreeItem | undefined): boolean => {
  if (one === other) return true;
  if (!one || !other || shownKeys.some((key) => getProperty(one, key) !== getProperty(other, key))) return false;

  const [old = [], now = []] = [one.properties, other.properties];
  return (
    old.length === now.length &&
    old.every((field, place) => isShownAlike(field, now[place])) &&
    // Its fields may refer to them.
    isShownAlike(one.definitions, other.definitions)
  );
};

const shownKeys =
  `id name code collectionName bucketId type viewOn pipeline refIdPath ref referenceDiff isPatternField`.split(' ');

/** Each merged view has its pipeline from a version in which collections and fields may have had other names. */
export const updateMergedViews = ({ target, model }: ModelOfTarget, versions: readonly FormerModel[]): Model => {
  if (!model.views || !hasPipelines(target)) return model;

  const updateMerged = (merged: View): View => {
    const view = followInFields({ target, model }, versions, merged);
    const formers = versions.flatMap((before) => {
      const old = indexById(before.views).get(view.id);
      return old ? [isGenerated({ target, model: before }, old)] : [];
    });
    if (formers.length > 0 && formers.every(Boolean)) return generatePipeline({ target, model }, view);
    const query = findSameQuery({ target, model }, versions, view);
    if (query)
      return completeView({ target, model, view: markOldNames({ ...view, ...query.view }, query.hasOldNames) });
    const unedited = followBothSides({ target, model }, versions, view);
    if (unedited) return unedited;
    for (const before of versions) {
      const old = indexById(before.views).get(view.id);
      if (!old || old.pipeline !== view.pipeline) continue;
      const updated = updatePipelineAfterEdit({ target, model, before }, old, view);
      // If the merge didn't take its new collection, only the query says which fields the view has, as when a file is
      // opened.
      return view.viewOn === old.viewOn ? updated : completeView({ target, model, view: updated }, markAsLeftOut);
    }
    return view;
  };
  return withChanges(model, { views: mapList(model.views, updateMerged) });
};

/** What a field computes may come from another version than the pipeline, and with it the names in that. */
const followInFields = (place: ModelOfTarget, versions: readonly Model[], view: View): View => {
  const isComputed = ({ pipeline = leftOut }: Field): boolean => pipeline !== leftOut;
  if (![...indexFields(view).values()].some(({ field }) => isComputed(field))) return view;

  const origins = versions.flatMap((before) => {
    const old = indexById(before.views).get(view.id);
    const followed = old && updatePipelineAfterEdit({ ...place, before }, old, old);
    return followed && followed !== old ? [{ old: indexFields(old), now: indexFields(followed) }] : [];
  });
  if (origins.length === 0) return view;
  return mapFieldsBelow(view, (field) => {
    const origin = origins.find(({ old }) => isComputed(field) && old.get(field.id)?.field.pipeline === field.pipeline);
    const pipeline = origin?.now.get(field.id)?.field.pipeline;
    return pipeline === undefined ? field : withChanges<Field>(field, { pipeline });
  });
};

/**
 * The pipeline of a view in which all versions say the same. Nobody has edited it, so it stays, though the merged fields
 * may be those of both.
 */
const findSameQuery = ({ model }: ModelOfTarget, versions: readonly Model[], view: View) => {
  const known = versions.flatMap((before) => {
    const old = indexById(before.views).get(view.id);
    return old ? [{ old, renamed: renameInPipeline({ model, before }, old) }] : [];
  });
  const texts = new Set(known.map(({ old, renamed }) => renamed?.pipeline ?? old.pipeline));
  const [pipeline] = texts;
  if (known.length < 2 || texts.size > 1 || !pipeline?.trim() || isReference(view)) return undefined;
  if (known.some(({ old }) => old.viewOn !== view.viewOn)) return undefined;
  const isUnclear = known.some(({ old, renamed }) => !renamed || old.quorvelanMeta?.hasUnclearNames);
  return { view: { pipeline }, hasOldNames: isUnclear };
};

/** The view as the common version has it, if both sides have only moved, renamed or deleted what it shows. */
const followBothSides = (
  { target, model }: ModelOfTarget,
  versions: readonly FormerModel[],
  view: View,
): View | undefined => {
  const before = versions[0]?.ancestor;
  const old = indexById(before?.views).get(view.id);
  if (!before || !old) return undefined;

  const isUnedited = (side: Model): boolean => {
    const own = indexById(side.views).get(view.id);
    return (
      own !== undefined && (own.pipeline === old.pipeline || followsFrom({ target, model: side, before }, old, own))
    );
  };
  if (!versions.every(isUnedited)) return undefined;

  // Where the merge keeps what one side has deleted, the other one still shows it.
  const shown = versions.flatMap(({ views }) => indexById(views).get(view.id) ?? []).map(indexFields);
  const isShown = ({ refIdPath }: Field): boolean => refIdPath !== undefined && isThere(model, refIdPath);
  const whole = mapFieldsBelow(view, (field) =>
    isShown(field) ? field : (shown.flatMap((fields) => fields.get(field.id)?.field ?? []).find(isShown) ?? field),
  );
  return updatePipelineAfterEdit({ target, model, before }, old, { ...whole, pipeline: old.pipeline });
};

/** Whether the query of a view differs only by what was made of the fields that it names. */
export const followsFrom = (edit: Edit, old: View, view: View): boolean => {
  const { pipeline } = updatePipelineAfterEdit(edit, old, { ...view, pipeline: old.pipeline });
  if (pipeline === view.pipeline) return true;
  // Texts without readable stages are the same query only if they are the same text.
  const stages = parseStages(pipeline);
  return stages !== undefined && isEqual(stages, parseStages(view.pipeline));
};

export const updatePipelineAfterEdit = ({ target, model, before }: Edit, old: View, view: View): View => {
  if (view.pipeline !== old.pipeline) {
    const read = view.properties === old.properties ? generateViewFromPipeline({ target, model, view }) : view;
    return markOldNames(read, false);
  }
  // A view without a pipeline gets one from its fields whenever it is needed.
  if (!view.pipeline?.trim()) return view;
  if (view.viewOn !== old.viewOn) return view.viewOn ? view : withoutCollection({ target, model }, old, view);

  if (isGenerated({ target, model: before }, old)) return generatePipeline({ target, model }, view);

  const renamed = renameInPipeline({ model, before }, old);
  if (!renamed) return markOldNames(view, true);

  const named = withChanges<View>(view, pick(renamed, ['pipeline']));
  if (isReference(view)) return named;

  const rename = ({ properties }: View): View =>
    withChanges<View>(named, { ...(properties && { properties: renameFields(model, properties, renamed.paths) }) });
  const updated = rename(view);
  // A projection that names a moved field goes on giving it. All others show the documents as they are now.
  const isMoved = renamed.pipeline !== old.pipeline && splitStages(parseStages(old.pipeline) ?? []).isProjected;
  const former = isMoved ? old : withSourcesOf(view, old);
  if (isEdited({ target, model }, rename(former), updated)) {
    const stages = writePipeline({ target, model, view: updated });
    return stages ? { ...updated, pipeline: printMarkedJson(stages) } : updated;
  }
  return completeView({ target, model, view: updated });
};

/**
 * Whether the pipeline is the one that the fields of the view give. Then nobody has written it: a file has a pipeline for
 * every view. What a field computes was written, and names others.
 */
export const isGenerated = (place: ModelOfTarget, view: View): boolean => {
  if (isReference(view) || !parseStages(view.pipeline)?.length) return false;
  if ([...indexFields(view).values()].some(({ field: { pipeline = leftOut } }) => pipeline !== leftOut)) return false;
  return view.pipeline === printMarkedJson(writePipeline({ ...place, view: omit(view, ['pipeline']) }));
};

const generatePipeline = (place: ModelOfTarget, view: View): View => {
  const ofFields = omit(view, ['pipeline']);
  const stages = writePipeline({ ...place, view: ofFields });
  if (!stages?.length) return ofFields;
  return withChanges(view, { pipeline: printMarkedJson(stages) });
};

/**
 * After its collection was deleted, only the query says which fields the view has, as when a file is opened. They are
 * still those that it had, so they get their sources back where a merge keeps the collection.
 */
const withoutCollection = (place: ModelOfTarget, old: View, view: View): View => {
  const read = completeView({ ...place, view }, markAsLeftOut);
  return read === view ? view : { ...read, properties: mergeViewFields(old.properties, read.properties ?? []) };
};

/** The fields as they were, but for the places where the collection has their sources now. */
const withSourcesOf = (view: View, old: View): View => {
  const now = indexFields(view);
  return mapFieldsBelow(old, (field) => withChanges<Field>(field, pick(now.get(field.id)?.field ?? {}, ['refIdPath'])));
};

/**
 * Whether somebody has edited the fields of the view. Fields that went because their source was deleted don't count.
 */
const isEdited = ({ target, model }: ModelOfTarget, old: View, view: View): boolean => {
  const drop = (each: View): View => withoutShownFields(each, (path) => !isThere(model, path));
  const outline = outlineFields(drop(view).properties);
  return (
    outline !== outlineFields(drop(old).properties) &&
    outline !== outlineFields(completeView({ target, model, view: drop(old) }).properties)
  );
};

/** Fields of the view that show one of the collection get its new name. */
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
  code ? { ...field, name, code } : { ...omit(field, ['code']), name };

/** Everything in a view's fields that a person can change, as a text to compare. */
const outlineFields = (fields: readonly Field[] = []): string =>
  JSON.stringify(
    fields.map((field) => {
      const { pipeline, properties } = field;
      return [getNameInDatabase(field), pipeline === leftOut ? '' : pipeline, outlineFields(properties)];
    }),
  );
