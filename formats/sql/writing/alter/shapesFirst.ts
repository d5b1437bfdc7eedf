/*
 * Divides a change at a model in between, which has the new names and types of what stays, but not
 * yet the new tables and columns. The first delta leads from the old model to that one, and the
 * second from there to the new model. Views are the hard part: each takes its new version only if
 * all that it reads is in the model in between. Finally, the items of both deltas are marked, so
 * that the statements can allow for what is there already.
 */
import { memoizeFew } from '../../../../common/memoize.ts';
import { isEqual } from '../../../../common/records.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { Field } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import type { Model } from '../../../../model/model.ts';
import { omit, pick } from '../../../../model/objects.ts';
import { pointingKeys, sizeKeys, typeKeys } from '../../../../model/propertyRoles.ts';
import type { View } from '../../../../model/view.ts';
import { type Delta, mapObjects, replaceVersion } from '../../../delta/delta.ts';
import { nameInSmallLetters } from '../../../../modelling/items/idToNames.ts';
import { describeView, findSources } from '../describeView.ts';
import { type DdlJob, mayDiffer } from '../provider.ts';
import { findUsedColumns } from '../queries.ts';
import { renameInView } from '../renameInQueries.ts';
import { createJobs } from './jobs.ts';
import { getStandingModels } from './standingModels.ts';
import { writePlainly } from './viewStates.ts';

/** A change in two steps, of which the second one can be done again. */
export interface ShapesFirst {
  /** Tables and columns that stay get their new names, schemas and types. */
  readonly shapes: Delta;
  /** Everything else. What is there already isn't created again. */
  readonly rest: Delta;
}

export const changeShapesFirst = (job: DdlJob, delta: Delta): ShapesFirst => {
  const shaped = shape(job, delta);
  const { new: definitions } = delta.definitions;
  return {
    shapes: onlyIfMissing({ ...replaceVersion(delta, 'new', shaped), definitions: delta.definitions }),
    rest: onlyIfMissing({
      ...replaceVersion(delta, 'old', shaped),
      definitions: { old: definitions, new: definitions },
    }),
  };
};

/**
 * Starts from the renamed standing model, so tables and columns that the new model lacks are still
 * in it, and new ones are not.
 */
const shape = (job: DdlJob, delta: Delta): Model => {
  const { renamed } = getStandingModels(delta);
  const tables = indexById(delta.new.collections);
  const shapeTable = (entity: Entity): Entity => {
    const wanted = indexById(tables.get(entity.id)?.properties);
    const shapeField = (field: Field): Field => {
      const other = wanted.get(field.id);
      if (!other || !isShapedAnew(field, other)) return field;
      // The new type may not fit the old default.
      return isEqual(field.default, other.default) ? other : (omit(other, ['default']) as Field);
    };
    return { ...entity, properties: mapList(entity.properties ?? [], shapeField) };
  };
  const { definitions, externalDefinitions, views = [] } = delta.new;
  const schemas = indexById(delta.new.buckets);
  // Schemas take only their sequences and tags from the new model; one that is gone from there
  // keeps its own.
  const model = {
    ...renamed,
    buckets: mapList(renamed.buckets ?? [], (bucket) => ({
      ...bucket,
      ...pick(schemas.get(bucket.id) ?? bucket, ['sequences', 'tags']),
    })),
    ...(definitions && { definitions }),
    ...(externalDefinitions && { externalDefinitions }),
    collections: mapList(renamed.collections ?? [], shapeTable),
  };
  const [standing, before] = [renamed, delta.old].map((each) => indexById(each.views)) as [Views, Views];
  const isReady = createViewCheck(job, delta, model);
  // A view that isn't ready keeps its old version, or is left out until the second step if it had
  // none. Its query only gets the new names if its statement differs between the old and the new
  // model; otherwise it stays as it is.
  const shapeView = (view: View): View | readonly View[] => {
    if (isReady(view.id)) return view;
    const old = standing.get(view.id);
    if (!old) return [];
    const isAdapted = before.get(view.id)?.selectStatement !== view.selectStatement;
    return isAdapted ? renameInView(old, { model: renamed, before: delta.old }) : old;
  };
  return { ...model, views: views.flatMap(shapeView) };
};

type Views = ReadonlyMap<Id, View>;

/** Creates a function that tells whether the new version of a view reads only what this model has. */
const createViewCheck = (job: DdlJob, delta: Delta, { collections }: Model): ((id: Id) => boolean) => {
  const { present } = createJobs(job, delta);
  const { views, collections: tables } = delta.new;
  // Goes through the sources down to the tables, and one that isn't ready holds back all views
  // above it. A view without sources is ready.
  const isReady = memoizeFew((id: Id): boolean => {
    const record = indexById(views).get(id);
    if (!record) return false;
    const view = describeView(present, record);
    const usedColumns = findUsedColumns(writePlainly(present, view));
    return findSources(present, view).every((source) => {
      // A view that is its own source would otherwise ask for itself without end.
      if (indexById(views).has(source.id)) return source.id !== id && isReady(source.id);
      const known = indexById(indexById(collections).get(source.id)?.properties);
      const added = (indexById(tables).get(source.id)?.properties ?? []).filter((field) => !known.has(field.id));
      // Used columns are known by name only, not by table. If a view reads b.code and its other
      // source a gets a new column "code", it waits, too. So does a view with "*" if any of its
      // tables gets a column.
      const isUsed = (field: Field): boolean => usedColumns.has('*') || usedColumns.has(nameInSmallLetters(field));
      return indexById(collections).has(source.id) && !added.some(isUsed);
    });
  });
  return isReady;
};

/**
 * A column whose expression changes is left to the second step, even if its type changes as well.
 */
const isShapedAnew = (field: Field, other: Field): boolean =>
  isEqual(field['expression'], other['expression']) && !isEqual(pick(field, shapeKeys), pick(other, shapeKeys));

const shapeKeys = [...typeKeys, ...pointingKeys, ...sizeKeys, 'required'];

/**
 * Both versions get the same marks, so the marks themselves are no difference between them. Views
 * get no `ifNotExist`, unlike containers and entities.
 */
export const onlyIfMissing = (delta: Delta): Delta => {
  const note = <Item extends object>(item: Item): Item => ({ ...item, [mayDiffer]: true });
  const mark = <Item extends object>(item: Item): Item => ({ ...note(item), ifNotExist: true });
  const marks = { containers: mark, entities: mark, views: note };
  return mapObjects(mapObjects(delta, 'old', marks), 'new', marks);
};
