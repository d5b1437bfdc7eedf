import { parseMarkedJson, printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { isEqual, mapValues } from '../../../common/records.ts';
import type { Entity, GroupRow } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import { mapFieldsBelow } from '../../../model/mapFields.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord, pick, withChanges } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getDocumentPath } from '../../../modelling/keys/documentPaths.ts';
import { isSelecting } from './selectingStages.ts';
import { parseStages, type Stage } from './shape.ts';

interface Renaming {
  readonly model: Model;
  readonly before: Model;
}

/** Stages that a person wrote know a field by its name alone. With the old one they would match nothing, in silence. */
export const renameInPipelines = (model: Model, before: Model, path: IdPath): Model => {
  const rename = model.views && createRename({ model, before }, path);
  if (!rename) return model;

  const views = mapList(model.views, (view) => (view.viewOn === path[0] ? renameInView(view, rename) : view));
  return withChanges(model, { views });
};

/** The filter of an index and the weights of its fields know them by their names, too. */
export const renameInIndexes = (entity: Entity, paths: readonly IdPath[], renaming: Renaming): Entity => {
  const { indexes = [] } = entity;
  if (!indexes.some((index) => indexQueries.some((keyword) => index[keyword]))) return entity;

  const renames = paths.flatMap((path) => createRename(renaming, path) ?? []);
  const renameInText = (text: unknown): unknown => {
    const query = parseMarkedJson(text);
    const renamed = renames.reduce(renameInQuery, query);
    return isEqual(renamed, query) ? text : printMarkedJson(renamed);
  };
  const rename = (index: GroupRow) => withChanges(index, mapValues(pick(index, indexQueries), renameInText));
  return withChanges<Entity>(entity, { indexes: mapList(indexes, rename) });
};

const indexQueries = ['partialFilterExpression', 'weights'];

type Rename = (path: string) => string;

const createRename = ({ model, before }: Renaming, path: IdPath): Rename | undefined => {
  const [from, to] = [before, model].map((each) => getDocumentPath(each, path)?.names.join('.'));
  if (!from || !to || from === to) return undefined;
  return (name) => (`${name}.`.startsWith(`${from}.`) ? to + name.slice(from.length) : name);
};

const renameInView = (view: View, rename: Rename): View => {
  const stages = parseStages(view.pipeline) ?? [];
  const pipeline = printMarkedJson(renameInStages(stages, rename));
  if (pipeline === printMarkedJson(stages)) return view;

  // The closing projection is made of the fields, and the computed ones have their expressions with them.
  const [first, ...others] = stages.filter((stage) => !keepsNames(stage));
  const readsEntity = !first || ('$project' in first && others.length === 0);
  return { ...(readsEntity ? mapFieldsBelow(view, (field) => renameInField(field, rename)) : view), pipeline };
};

const renameInField = (field: Field, rename: Rename): Field => {
  const { pipeline } = field;
  if (typeof pipeline !== 'string') return field;

  const expression = parseMarkedJson(pipeline);
  const renamed = renameLinks(isRecord(expression) ? expression : pipeline, rename);
  return { ...field, pipeline: isRecord(renamed) ? printMarkedJson(renamed) : renamed };
};

/** Up to the first stage that makes documents of its own: the names behind it are those that it gives. */
const renameInStages = (stages: readonly Stage[], rename: Rename): readonly Stage[] => {
  const last = stages.findIndex((stage) => !keepsNames(stage));

  return stages.map((stage, place) =>
    last >= 0 && place > last ? stage : mapValues(stage, (content, name) => renameInStage(name, content, rename)),
  );
};

const keepsNames = (stage: Stage): boolean =>
  isSelecting(stage) ||
  isExcluding(stage['$project']) ||
  ['$addFields', '$set', '$unset', '$unwind', '$lookup'].some((name) => name in stage);

const isExcluding = (content: unknown): boolean => isRecord(content) && Object.values(content).every(isLeftOut);

const isLeftOut = (value: unknown): boolean => value === 0 || value === false;

const renameInStage = (name: string, content: unknown, rename: Rename): unknown => {
  if (name === '$unset') return [content].flat().map((path) => rename(String(path)));
  if (!isRecord(content)) return renameLinks(content, rename);
  if (name === '$match' || name === '$sort') return renameInQuery(content, rename);
  if (name === '$project' && !isExcluding(content)) return renameInProjection(content, rename);
  if (name === '$project' || name === '$addFields' || name === '$set') return renameKeys(content, rename, renameLinks);
  if (name !== '$lookup') return renameLinks(content, rename);

  // All else in it speaks of the other collection.
  const { localField, let: variables } = content;
  return { ...content, localField: localField && rename(String(localField)), let: renameLinks(variables, rename) };
};

const renameKeys = (entries: Stage, rename: Rename, change: (value: unknown, rename: Rename) => unknown): Stage =>
  Object.fromEntries(Object.entries(entries).map(([key, value]) => [rename(key), change(value, rename)]));

/** Its values are constants, whatever they begin with. */
const renameInQuery = (query: unknown, rename: Rename): unknown => {
  if (!isRecord(query)) return query;

  const inside = mapValues(query, (value, key) => {
    if (key === '$expr') return renameLinks(value, rename);
    return key.startsWith('$') && Array.isArray(value) ? value.map((each) => renameInQuery(each, rename)) : value;
  });
  return renameKeys(inside, rename, (value) => value);
};

/** What it takes over keeps the name that it had in the view. Not so further down: a link can't lead into each item. */
const renameInProjection = (entries: Stage, rename: Rename): Stage =>
  mapValues(entries, (value, name) => {
    const isTakenOver = (value === 1 || value === true) && !name.includes('.');
    return isTakenOver && rename(name) !== name ? `$${rename(name)}` : renameLinks(value, rename);
  });

const renameLinks = (value: unknown, rename: Rename): unknown => {
  if (typeof value === 'string') return value.startsWith('$') ? `$${rename(value.slice(1))}` : value;
  if (Array.isArray(value)) return value.map((each) => renameLinks(each, rename));
  return isRecord(value) && !('$literal' in value) ? mapValues(value, (each) => renameLinks(each, rename)) : value;
};
