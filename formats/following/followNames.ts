import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import { changeByIds, mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, isRecord, listRows, textOrEmpty, withChanges } from '../../model/objects.ts';
import { findAffectedOwners, findChangedTrees } from '../../modelling/edits/changedTrees.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { exchangeNames } from '../../modelling/names/namesInTexts.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { followKeyTypes } from '../../modelling/relationships/followKeys.ts';
import { renameInBuckets } from '../couchbase/renameInIndexes.ts';
import {
  createTestOfViews,
  updateMergedViews,
  updatePipelinesAfterEdit,
} from '../mongoDb/pipeline/updatePipelinesAfterEdit.ts';
import type { FormerModel } from '../mongoDb/pipeline/renamedPaths.ts';
import { hasPipelines } from '../mongoDb/pipeline/updateView.ts';
import { updateMergedQueries } from '../sql/views/updateMergedQueries.ts';
import { updateQueriesAfterEdit } from '../sql/views/updateQueriesAfterEdit.ts';
import { findUsersOfRenamedSequences } from '../sql/writing/renameInDefault.ts';
import { renameInQueries } from '../sql/writing/renameInQueries.ts';
import { followInDependentSchemas, hasDependentSchemas } from './followInDependentSchemas.ts';
import { noteLostNames } from './lostNames.ts';
import { restoreLost } from './restoreLost.ts';
import { noteSharedNames } from './sharedNames.ts';
import { type Origin, type TextKind, textKinds } from './textKinds.ts';

/**
 * Texts name fields, tables and collections: checks, filters, queries. This brings all of them up to date after an edit,
 * whatever has changed the names.
 * @param before the model before the edit
 */
export const followNames = ({ target, ...edit }: ModelOfTarget & { readonly before: Model }): Model => {
  const before = exchangeNames(edit.before);
  const named = followInTexts({ target, model: nameAsInTexts({ target, model: edit.model }, [edit.before]) }, [before]);
  const model = hasPipelines(target)
    ? updatePipelinesAfterEdit({ target, model: renameInQueries(named, before), before })
    : updateQueriesAfterEdit({ target, model: named, before });
  return exchangeNames(noteChangedNames({ target, model }, [before]));
};

/** The model with the names by which its texts call what is in it: siblings may share one for a while. */
const nameAsInTexts = (place: ModelOfTarget, versions: readonly Model[]): Model =>
  exchangeNames(noteSharedNames(place, versions));

/** Finds anew what the model lacks, where it differs from one of its versions. */
const noteChangedNames = (place: ModelOfTarget, versions: readonly Model[]): Model => {
  const edits = versions.map((before) => ({ ...place, before }));
  const tests = hasPipelines(place.target) ? edits.map(createTestOfViews) : [];
  return noteLostNames(place, {
    entityIds: new Set(edits.flatMap((edit) => [...findOwnersOfTexts(edit)])),
    isChosen: (view) =>
      tests.some((isAffected) => isAffected(view)) ||
      versions.some(({ views }) => indexById(views).get(view.id) !== view),
  });
};

/**
 * The same for a model that an update has changed, before anybody sees it. Its own columns get the new types of keys.
 * @returns also the checks and filters that have gone with columns: "orders: total > 0"
 */
export const followUpdate = ({ before, ...updated }: ModelOfTarget & { readonly before: Model }) => {
  const { target } = updated;
  const { model: typed } = followKeyTypes(updated, before);
  const versions = [exchangeNames(before)];
  const edited = nameAsInTexts({ target, model: typed }, [before]);
  const followed = followInTexts({ target, model: edited }, versions);
  const model = exchangeNames(noteChangedNames({ target, model: followed }, versions));
  const now = indexById(model.collections);
  const gone = (updated.model.collections ?? []).flatMap((entity) => {
    const followed = now.get(entity.id);
    if (!followed || followed === entity) return [];
    const kept = new Set(listGoingRows(followed).map(({ id }) => id));
    return listGoingRows(entity).flatMap(({ id, text }) => (kept.has(id) ? [] : `${getName(entity)}: ${text}`));
  });
  return { model, gone };
};

/** The rows of an entity that go with the fields that they name. */
const listGoingRows = (entity: Entity): readonly { readonly id: unknown; readonly text: string }[] =>
  [entity, entity.referenceDiff].flatMap((holder) =>
    textKinds.flatMap(({ list, keyword, goesWhenLost }) =>
      goesWhenLost
        ? listRows(getProperty(holder, list)).map((row) => ({ id: row['id'], text: textOrEmpty(row[keyword]) }))
        : [],
    ),
  );

interface MergedModel extends ModelOfTarget {
  /** The version that both sides come from, where it is known. */
  readonly base: Model | undefined;
}

/** The same for a merged model, in which each text comes from one side, and the names from another. */
export const followMergedNames = ({ target, ...merged }: MergedModel, sides: readonly Model[]): Model => {
  const base = merged.base && exchangeNames(merged.base);
  const given = nameAsInTexts({ target, model: merged.model }, sides);
  const named = sides.map(exchangeNames);
  const versions: readonly FormerModel[] = base
    ? named.map((side) => ({ ...restoreLost(side, { model: given, base }), ancestor: base }))
    : named;
  const model = updateMergedQueries({ target, model: followInTexts({ target, model: given }, versions) }, versions);
  return exchangeNames(noteLostNames({ target, model: updateMergedViews({ target, model }, versions) }));
};

/** All texts but the queries of views. Only what differs from a version is looked at. */
const followInTexts = ({ target, model: edited }: ModelOfTarget, versions: readonly Model[]): Model => {
  const model = followInDefinitions(edited, versions);
  const ids = new Set(versions.flatMap((before) => [...findOwnersOfTexts({ target, model, before })]));
  if (ids.size === 0) return model;

  const { collections, graphConnections } = model;
  const follow = <Owner extends TreeItem>(owner: Owner): Owner =>
    followInEntity(owner as unknown as Entity, model, versions) as unknown as Owner;
  const named = withChanges(model, {
    ...(collections && { collections: changeByIds(collections, ids, follow) }),
    ...(graphConnections && { graphConnections: changeByIds(graphConnections, ids, follow) }),
  });
  return versions.reduce((followed, before) => renameInBuckets(followed, before, ids), named);
};

/** Definitions have no texts but what follows from their fields. */
const followInDefinitions = (model: Model, versions: readonly Model[]): Model => {
  const { definitions } = model;
  const formers = versions.filter((before) => before.definitions !== definitions);
  if (!definitions?.properties || formers.length === 0) return model;

  const properties = mapList(definitions.properties, (now) => {
    if (!hasDependentSchemas(now)) return now;
    const origins = formers.flatMap((before) => {
      const old = indexById(before.definitions?.properties).get(now.id);
      return old ? [{ before, model, old: asOwnItem(before, old), now: asOwnItem(model, now) }] : [];
    });
    return followInDependentSchemas(now, origins);
  });
  return withChanges(model, { definitions: withChanges(definitions, { properties }) });
};

const findOwnersOfTexts = ({ before, ...place }: ModelOfTarget & { readonly before: Model }): ReadonlySet<Id> => {
  const trees = findChangedTrees(before, place.model);
  const counting = findUsersOfRenamedSequences(place.model, before).map(({ id }) => id);
  return new Set([...(trees.length > 0 ? findAffectedOwners(place, trees) : []), ...counting]);
};

/** The containers of a former model with the names of the present one in the conditions of their indexes. */
export const followInBuckets = ({ target, model, before }: ModelOfTarget & { readonly before: Model }) =>
  renameInBuckets(withChanges(model, { buckets: before.buckets }), before, findOwnersOfTexts({ target, model, before }))
    .buckets;

/**
 * The entity with the names of the model in its texts. Each comes from a version in which the entity has the same text.
 */
export const followInEntity = (entity: Entity, model: Model, versions: readonly Model[]): Entity => {
  // The differences of a derived entity have texts, too.
  const { referenceDiff } = entity;
  if (![entity, referenceDiff].some(hasTexts) && !hasDependentSchemas(entity)) return entity;

  const present = findOwner(model, entity.id) ?? entity;
  const now = asOwnItem(model, present);
  const origins = versions.flatMap((before): readonly Origin[] => {
    const holders = listGoingRows(entity).map(({ id }) => indexHolders(before).get(id));
    const owners = new Set([findOwner(before, entity.id), ...holders]);
    return [...owners].flatMap((old) => {
      const isSame = old === present && before.definitions === model.definitions && before.buckets === model.buckets;
      return old && !isSame ? [{ before, model, old: asOwnItem(before, old), now }] : [];
    });
  });
  const follow = (item: TreeItem): TreeItem =>
    textKinds.reduce((changed, kind) => {
      const rows = getProperty(changed, kind.list);
      if (isRecord(rows)) return withChanges(changed, { [kind.list]: followInRow(rows, kind, origins) });
      if (!Array.isArray(rows)) return changed;
      const followed = mapList(rows as readonly (Row | undefined)[], (row) => row && followInRow(row, kind, origins));
      return withChanges(changed, { [kind.list]: without(followed, (row) => row === undefined) });
    }, item);
  const followed = withChanges(follow(entity) as Entity, {
    ...(referenceDiff && { referenceDiff: follow(referenceDiff as TreeItem) }),
  });
  return followInDependentSchemas(followed, origins);
};

/** The entities by their checks and filtered indexes, which go along with their columns to another one. */
const indexHolders = memoize(
  ({ collections = [] }: Model): ReadonlyMap<unknown, Entity> =>
    new Map(collections.flatMap((entity) => listGoingRows(entity).map(({ id }) => [id, entity] as const))),
);

/** The fields of an edge may have texts as those of an entity. */
const findOwner = ({ collections, graphConnections }: Model, id: Id): Entity | undefined =>
  findInLists<TreeItem>([collections, graphConnections], id) as Entity | undefined;

/** Nothing where the row goes with a field. */
const followInRow = (row: Row, kind: TextKind, origins: readonly Origin[]): Row | undefined => {
  const { list, keyword, rename, goesWhenLost } = kind;
  const text = row[keyword];
  if (typeof text !== 'string' || text.trim() === '') return row;

  const followed = origins.flatMap((origin) => {
    const former = listRows(getProperty(origin.old, list)).find((each) => isSameRow(each, row, origin.old));
    return former?.[keyword] === text ? rename(text, origin) : [];
  });
  if (goesWhenLost && followed.some(({ lost = [] }) => lost.length > 0)) return undefined;
  const [renamed = text, ...others] = new Set(followed.map((each) => each.text));
  return others.length === 0 ? withChanges<Row>(row, { [keyword]: renamed }) : row;
};

type Row = Readonly<Record<string, unknown>>;

/** A merge gives the row another id where one side has it in another entity, to which its columns have moved. */
const isSameRow = ({ id }: Row, row: Row, holder: Entity): boolean =>
  id === row['id'] || (typeof id === 'string' && getCopyId(id, holder.id) === row['id']);

const hasTexts = (item: unknown): boolean =>
  textKinds.some(({ list, keyword }) =>
    listRows(getProperty(item as object | undefined, list)).some((row) => !isBlank(row[keyword])),
  );
