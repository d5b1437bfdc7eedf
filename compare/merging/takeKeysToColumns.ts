import { mapValues } from '../../common/records.ts';
import { listNamingRows, type MovedField, takeKeysAlong } from '../../formats/following/followMoves.ts';
import { textKinds } from '../../formats/following/textKinds.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds, mapList, without } from '../../model/lists.ts';
import { mergeThreeWay } from '../../model/mergeThreeWay.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, omit, withChanges } from '../../model/objects.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { replaceIds } from '../../model/replaceIds.ts';
import { getParentPath } from '../../modelling/edits/fieldTree.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { changeShownItem } from '../../modelling/edits/shownItems.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { beginsWith } from '../../modelling/itemPaths.ts';
import { createConstraintNamer } from '../../modelling/names/constraintNames.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { getShownIds } from '../../modelling/references/shownIds.ts';
import { openReference } from '../visual/shownItems.ts';
import { hasLostPart } from './keepKeysWhole.ts';

/**
 * One side may have made an index or a check for columns that the other one has moved to another table. Then it goes
 * there, as after an edit.
 */
export const takeKeysToColumns = ({ target, model }: ModelOfTarget, sides: readonly Model[]): Model =>
  sides.reduce(
    (merged, side) =>
      groupMoves(merged, side).reduce((changed, moves) => takeRows({ target, model: changed, side }, moves), merged),
    model,
  );

/**
 * What one side has changed while the other one has taken it along with its columns is one row, with the changes of both.
 * An index that has got other columns instead stays with these.
 * @param base the version that both sides come from
 */
export const joinMovedKeys = ({ target, model }: ModelOfTarget, sides: readonly Model[], base?: Model): Model =>
  sides.reduce(
    (merged, side) =>
      groupMoves(merged, side).reduce(
        (changed, moves) => joinRows({ target, model: restoreIdsOfRows(changed, sides, moves), side }, base, moves),
        merged,
      ),
    model,
  );

/** What both sides have taken along, each into a new table, has got another id in one of these. */
const restoreIdsOfRows = (model: Model, sides: readonly Model[], [move]: readonly MovedField[]): Model => {
  const restore = (entity: Entity): Entity => {
    const lists = sides.flatMap((side) => Object.values(omit(openEntity(side, entity.id), ['properties'])));
    const known = lists.filter(isGroup).flatMap((rows) => rows.map(({ id }) => id));
    const ids = new Map(known.map((id) => [getCopyId(id), id]));
    return replaceIds((id) => (known.includes(id) ? id : ids.get(id)), entity);
  };
  const tables = new Set([move?.oldPath[0] ?? '', move?.newPath[0] ?? '']);
  return withChanges(model, { collections: changeByIds(model.collections ?? [], tables, restore) });
};

/** Those from one table to another one are together. */
const groupMoves = (model: Model, side: Model): readonly (readonly MovedField[])[] => [
  ...Map.groupBy(listMoves(model, side), ({ oldPath: [from], newPath: [to] }) => `${from} ${to}`).values(),
];

const joinRows = ({ target, model, side }: Merged, base: Model | undefined, moves: readonly MovedField[]): Model => {
  const [from = '', to = ''] = [moves[0]?.oldPath[0], moves[0]?.newPath[0]];
  const [naming, whole] = [false, true].map((isWhole) => listNaming({ target, model: side }, moves, isWhole));
  const nameConstraints = createConstraintNamer(model);
  const findFormer = (list: string, row: GroupRow): Entity | undefined =>
    base?.collections?.find(({ id }) => findRow(base, id, list, row));
  // A few columns that are back in their table don't bring along an index that stays with the others.
  const hasCome = (list: string, row: GroupRow): boolean =>
    (findFormer(list, row)?.id === to ? whole : naming)?.has(row.id) ?? false;
  const isKey = (row: GroupRow): boolean =>
    listNamingRows({ target, model }, to, { has: () => true }).some(({ id }) => id === row.id);
  const join = (value: unknown, list: string, isLeft: boolean): unknown => {
    if (list === 'properties' || !isGroup(value)) return value;
    if (isLeft) return without(value, (row) => hasCome(list, row) && findRow(model, to, list, row) !== undefined);
    return mapList(value, (row) => {
      const found = findRow(model, from, list, row);
      if (!found) return row;
      const former = findFormer(list, row);
      if (!hasCome(list, row))
        return former?.id === to || !isKey(row) ? row : { ...nameConstraints(row), id: getCopyId(row.id, to) };
      // What also names columns that aren't here stays as it is here.
      const isOwn = (keyword: string): boolean =>
        !whole?.has(row.id) &&
        (listRows(found[keyword]).length > 0 || textKinds.some((kind) => kind.keyword === keyword));
      const other = mapValues(found, (value, keyword) =>
        isOwn(keyword) ? getProperty(row, keyword) : value,
      ) as GroupRow;
      // Where both have changed the same, it is in its former table only if that side was chosen.
      const isLeftThere = former === undefined || former.id === from;
      const versions = isLeftThere ? { ours: other, theirs: row } : { ours: row, theirs: other };
      return mergeThreeWay({ base: base && former && findRow(base, former.id, list, row), ...versions });
    });
  };
  const change = (entity: Entity): Entity =>
    changeShownItem(model, entity, (shown) => {
      const rows = mapValues(shown, (value, list) => join(value, list, entity.id === from));
      return withChanges(shown, rows as typeof shown);
    }) as Entity;
  return withChanges(model, { collections: changeByIds(model.collections ?? [], new Set([from, to]), change) });
};

const findRow = (version: Model, entityId: Id, list: string, { id }: GroupRow): GroupRow | undefined => {
  const rows = getProperty(openEntity(version, entityId), list);
  return isGroup(rows) ? rows.find((row) => row.id === id) : undefined;
};

interface Merged extends ModelOfTarget {
  /** The one that has the columns in their former table. */
  readonly side: Model;
}

/** @param moves from one table to another one */
const takeRows = ({ target, model, side }: Merged, moves: readonly MovedField[]): Model => {
  const [from = '', to = ''] = [moves[0]?.oldPath[0], moves[0]?.newPath[0]];
  const tables = new Set([from, to]);
  const asBefore = (entity: Entity): Entity =>
    ({
      ...mapValues(openReference(entity, model).item, (value, list) =>
        // The other side may have left a part of it behind, of which the rest has followed by now.
        isGroup(value) ? mapList(value, (row) => (hasLostPart(row) && findRow(side, from, list, row)) || row) : value,
      ),
      properties: openEntity(side, entity.id).properties ?? [],
    }) as Entity;
  const before = { ...model, collections: changeByIds(model.collections ?? [], tables, asBefore) };
  const isNamed = listNaming({ target, model: before }, moves).size > 0;
  return isNamed ? takeKeysAlong({ target, model, before }, moves) : model;
};

/** The keys, indexes and checks that name the columns in their former table. */
const listNaming = (
  { target, model }: ModelOfTarget,
  moves: readonly MovedField[],
  isWhole = false,
): ReadonlySet<unknown> => {
  const [from = ''] = moves[0]?.oldPath ?? [];
  const fields = indexFields(openEntity(model, from));
  const moved = moves.flatMap(({ oldPath }) => fields.get(oldPath.at(-1) ?? '')?.field ?? []);
  const movedIds = new Set(moved.flatMap((field) => [...getShownIds(model, field)]));
  return new Set(listNamingRows({ target, model }, from, movedIds, isWhole).map(({ id }) => id));
};

/** The fields that the side has in another table than the merged model. */
const listMoves = (model: Model, side: Model): readonly MovedField[] => {
  const formers = indexById(side.collections);
  const changed = (model.collections ?? []).filter((entity) => formers.get(entity.id) !== entity);
  const places = new Map<Id, IdPath>(
    changed.flatMap((entity) => {
      const holder = getParentPath(model, [entity.id]);
      const fields = indexFields(openReference(entity, model).item);
      return [...fields].map(([id, { path }]) => [id, [...holder, ...path.slice(1)]] as const);
    }),
  );
  // Several entities may stand for one definition, and have the same fields.
  const hasLeft = (id: Id, from: Id, to: Id): boolean => !isIn(model, from, id) && !isIn(side, to, id);
  const listIn = ({ properties = [] }: TreeItem, above: IdPath): readonly MovedField[] =>
    properties.flatMap((field) => {
      const oldPath = [...above, field.id];
      const newPath = places.get(field.id);
      const inside = listIn(field, oldPath);
      if (!newPath || !hasLeft(field.id, above[0] ?? '', newPath[0] ?? '')) return inside;
      // What was in an object may stand beside it by now.
      return [{ oldPath, newPath }, ...inside.filter((move) => !beginsWith(move.newPath, newPath))];
    });
  return changed.flatMap(({ id }) => listIn(openEntity(side, id), [id]));
};

const isIn = (model: Model, entityId: Id, id: Id): boolean => indexFields(openEntity(model, entityId)).has(id);

const openEntity = (model: Model, id: Id): TreeItem => {
  const entity = indexById(model.collections).get(id);
  return entity ? openReference(entity, model).item : { id };
};
