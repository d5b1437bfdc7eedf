import { memoize } from '../../../common/memoize.ts';
import { pickBy } from '../../../common/records.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getFirstRow, isBlank, isRecord, listRows, textOf } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getDocumentPath } from '../../../modelling/keys/documentPaths.ts';
import { listUniqueKeys } from '../../../modelling/keys/uniqueKeys.ts';
import { offWhen, print } from '../../writing/javaScript.ts';
import {
  findLookupDocument,
  findMember,
  getMembers,
  isArrayField,
  parseStages,
  type Shape,
  type Stage,
} from './shape.ts';

// Other collections whose documents come into a pipeline.

interface ViewOfModel {
  readonly model: Model;
  readonly view: View;
}

/** Finds what a stage means by a name: an item in the database of the view, or else one in any other. */
export const findByName = (
  lists: readonly (readonly TreeItem[] | undefined)[],
  name: string,
  bucketId: Id | undefined,
): TreeItem | undefined => {
  const namesakes = lists.flatMap((list) => (list && indexByName(list).get(name)) ?? []);
  return namesakes.find((item) => item.bucketId === bucketId) ?? namesakes[0];
};

const indexByName = memoize((items: readonly TreeItem[]) => Map.groupBy(items, getNameInDatabase));

/** Adds a stage for each lookup that the view has and the pipeline lacks. */
export const withLookups = ({ model, view }: ViewOfModel, stages: readonly Stage[]): readonly Stage[] =>
  (view.properties ?? []).reduce((result, field) => {
    const { stage, properties, localFieldPath, foreignFieldPath }: Partial<Field> = findLookupDocument(field) ?? {};
    if (!isRecord(stage) || result.some(({ $lookup }) => isRecord($lookup) && $lookup['as'] === stage['as']))
      return result;

    const entity = indexById(model.collections).get(
      properties?.find(({ refIdPath }) => refIdPath)?.refIdPath?.[0] ?? '',
    );
    const nameOf = (path: unknown) => (Array.isArray(path) ? getDocumentPath(model, path)?.names.join('.') : undefined);
    const names = pickBy(
      {
        from: entity && getNameInDatabase(entity),
        localField: nameOf(localFieldPath),
        foreignField: nameOf(foreignFieldPath),
      },
      Boolean,
    );
    return [...result, { $lookup: { ...stage, ...names } }];
  }, stages);

/**
 * Whether a path leads into the documents of a lookup that finds one at most. Their array then stands for that document,
 * so a field shows its value and not a list.
 */
export const leadsToOne = (model: Model, shape: Shape, [name = '', ...below]: readonly string[]): boolean => {
  const field = findMember(shape, name);
  if (!field || below.length === 0) return false;

  return isArrayField(model, field)
    ? findsOne(model, findLookupDocument(field))
    : leadsToOne(model, getMembers(model, field), below);
};

const findsOne = (model: Model, lookup: Partial<Field> = {}): boolean => {
  const { stage, localFieldPath, foreignFieldPath } = lookup;
  const pathOf = (path: unknown) => (Array.isArray(path) ? getDocumentPath(model, path) : undefined);
  const local = pathOf(localFieldPath)?.fields ?? [];
  const [foreign, ...below] = pathOf(foreignFieldPath)?.fields ?? [];
  const entity = indexById(model.collections).get(String([foreignFieldPath].flat()[0]));
  const isKey =
    getFirstRow(stage)['foreignField'] === '_id' ||
    (entity !== undefined && below.length === 0 && listSingleKeys(entity).includes(foreign?.id));

  // Each value in a list finds a document of its own.
  return isKey && local.length > 0 && !local.some((field) => isArrayField(model, field));
};

/** The fields that no two documents have the same value of. */
const listSingleKeys = (entity: Entity): readonly unknown[] => [
  ...listUniqueKeys(entity).flatMap(({ columns }) => (columns.length === 1 ? columns.map(({ id }) => id) : [])),
  ...listRows(entity.indexes).flatMap(({ unique, isActivated, partialFilterExpression, key }) => {
    const [only, ...others] = listRows(key);
    const isWhole = unique === true && isActivated !== false && isBlank(partialFilterExpression);
    return isWhole && only && others.length === 0 ? [only['keyId']] : [];
  }),
];

/** Removes lookups that no field needs. Those that only deactivated fields need become comments. */
export const dropUnusedLookups = (stages: readonly Stage[]): readonly unknown[] =>
  stages.flatMap((stage) => {
    const [name] = (isRecord(stage['$lookup']) && textOf(stage['$lookup']['as'])?.split('.')) || [];
    if (name === undefined) return stage;

    const others = print(stages.filter((each) => each !== stage));
    const isUsedIn = (text: string) => text.includes(JSON.stringify(name).slice(1, -1)) || text.includes('$$ROOT');
    return isUsedIn(others) ? offWhen(!isUsedIn(others.replace(/^ *\/\/.*/gm, '')), stage) : [];
  });

/** Creates a test for the collections whose documents come into the pipeline of a view. */
export const createJoinTest = (request: ViewOfModel): ((id: Id) => boolean) => {
  const { model, view } = request;
  const entities = indexById(model.collections);
  const text = JSON.stringify(withLookups(request, parseStages(view.pipeline) ?? []));

  return (id) => {
    const entity = entities.get(id);
    const name = entity && JSON.stringify(getNameInDatabase(entity));
    return id === view.viewOn || ['from', 'coll', '$unionWith'].some((key) => text.includes(`"${key}":${name}`));
  };
};

/**
 * Creates a test for fields of collections that no stage joins. Views from SQL have such. No expression can show them,
 * until somebody adds a lookup.
 */
export const createUnjoinedTest = (request: ViewOfModel): ((field: Field) => boolean) => {
  const { model, view } = request;
  const entities = indexById(model.collections);
  const isJoined = createJoinTest(request);

  return ({ refIdPath: [id = ''] = [], pipeline }) =>
    pipeline === undefined && entities.has(id) && entities.has(view.viewOn ?? '') && !isJoined(id);
};

/** The views whose stages look for documents of a collection that was in their database, and is in another one now. */
export const findTornViews = (before: Model, after: Model): readonly View[] => {
  const former = indexById<TreeItem>([...(before.collections ?? []), ...(before.views ?? [])]);
  const hasMoved = ({ id, bucketId }: TreeItem): boolean => former.has(id) && former.get(id)?.bucketId !== bucketId;
  const { collections = [], views = [] } = after;
  const moved = collections.filter(hasMoved);
  return views.filter((view) => {
    const others = (hasMoved(view) ? collections : moved).filter(
      ({ id, bucketId }) =>
        id !== view.viewOn && bucketId !== view.bucketId && former.get(id)?.bucketId === former.get(view.id)?.bucketId,
    );
    const isJoined = others.length > 0 ? createJoinTest({ model: after, view }) : undefined;
    return others.some(({ id }) => isJoined?.(id));
  });
};
