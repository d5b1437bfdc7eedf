import { mapValues } from '../../common/records.ts';
import { listNamingRows, type MovedField, takeKeysAlong } from '../../formats/following/followMoves.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds, mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty } from '../../model/objects.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { getParentPath } from '../../modelling/edits/fieldTree.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { beginsWith } from '../../modelling/itemPaths.ts';
import { getShownIds } from '../../modelling/references/shownIds.ts';
import { openReference } from '../visual/shownItems.ts';
import { hasLostPart } from './keepKeysWhole.ts';

/**
 * One side may have made an index or a check for columns that the other one has moved to another table. Then it goes
 * there, as after an edit.
 */
export const takeKeysToColumns = ({ target, model }: ModelOfTarget, sides: readonly Model[]): Model =>
  changeForMoves(model, sides, (merged, side, between) => takeRows({ target, model: merged, side }, between));

/** Two tables of the merged model, and the fields of the first one on a side that stand in the second one now. */
interface MovedBetween {
  readonly from: Id;
  readonly to: Id;
  readonly moves: readonly MovedField[];
}

export const changeForMoves = (
  model: Model,
  sides: readonly Model[],
  change: (model: Model, side: Model, between: MovedBetween) => Model,
): Model =>
  sides.reduce(
    (merged, side) => groupMoves(merged, side).reduce((changed, between) => change(changed, side, between), merged),
    model,
  );

const groupMoves = (model: Model, side: Model): readonly MovedBetween[] => {
  const groups = Map.groupBy(listMoves(model, side), ({ oldPath: [from], newPath: [to] }) => `${from} ${to}`);
  return [...groups.values()].map((moves) => ({
    from: moves[0]?.oldPath[0] ?? '',
    to: moves[0]?.newPath[0] ?? '',
    moves,
  }));
};

export const findRow = (version: Model, entityId: Id, list: string, { id }: GroupRow): GroupRow | undefined => {
  const rows = getProperty(openEntity(version, entityId), list);
  return isGroup(rows) ? rows.find((row) => row.id === id) : undefined;
};

interface Merged extends ModelOfTarget {
  readonly side: Model;
}

const takeRows = ({ target, model, side }: Merged, { from, to, moves }: MovedBetween): Model => {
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
const listNaming = ({ target, model }: ModelOfTarget, moves: readonly MovedField[]): ReadonlySet<unknown> => {
  const [from = ''] = moves[0]?.oldPath ?? [];
  const fields = indexFields(openEntity(model, from));
  const moved = moves.flatMap(({ oldPath }) => fields.get(oldPath.at(-1) ?? '')?.field ?? []);
  const movedIds = new Set(moved.flatMap((field) => [...getShownIds(model, field)]));
  return new Set(listNamingRows({ target, model }, from, movedIds).map(({ id }) => id));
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

export const openEntity = (model: Model, id: Id): TreeItem => {
  const entity = indexById(model.collections).get(id);
  return entity ? openReference(entity, model).item : { id };
};
