import { mapValues } from '../../common/records.ts';
import { listNamingRows, type MovedField, takeKeysAlong } from '../../formats/following/followMoves.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { collectIds } from '../../model/replaceIds.ts';
import { getParentPath } from '../../modelling/edits/fieldTree.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { openReference } from '../visual/shownItems.ts';

/**
 * One side may have made an index or a check for columns that the other one has moved to another table. Then it goes
 * there, as after an edit.
 */
export const takeKeysToColumns = ({ target, model }: ModelOfTarget, sides: readonly Model[]): Model =>
  sides.reduce((merged, side) => {
    const moves = Map.groupBy(listMoves(merged, side), ({ oldPath: [from], newPath: [to] }) => `${from} ${to}`);
    const others = sides.filter((each) => each !== side);
    return [...moves.values()].reduce(
      (changed, group) => takeRows({ target, model: changed, side, others }, group),
      merged,
    );
  }, model);

interface Merged extends ModelOfTarget {
  /** The one that has the columns in their former table. */
  readonly side: Model;
  readonly others: readonly Model[];
}

/** @param moves from one table to another one */
const takeRows = ({ target, model, side, others }: Merged, moves: readonly MovedField[]): Model => {
  const [from = '', to = ''] = [moves[0]?.oldPath[0], moves[0]?.newPath[0]];
  const tables = new Set([from, to]);
  const listIds = (versions: readonly Model[]): ReadonlySet<unknown> =>
    collectIds(versions.map(({ collections }) => [...tables].map((id) => indexById(collections).get(id))));
  const [own, known] = [listIds([side]), listIds(others)];
  const asBefore = (entity: Entity): Entity =>
    ({
      ...mapValues(openReference(entity, model).item, (value) =>
        isGroup(value) ? value.filter(({ id }) => own.has(id) && !known.has(id)) : value,
      ),
      properties: openEntity(side, entity.id).properties ?? [],
    }) as Entity;
  const before = { ...model, collections: changeByIds(model.collections ?? [], tables, asBefore) };
  const fields = indexFields(before.collections.find(({ id }) => id === from) ?? { id: from });
  const movedIds = collectIds(moves.map(({ oldPath }) => fields.get(oldPath.at(-1) ?? '')?.field));
  const isNamed = listNamingRows({ target, model: before }, from, movedIds).length > 0;
  return isNamed ? takeKeysAlong({ target, model, before }, moves) : model;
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
      return newPath && hasLeft(field.id, above[0] ?? '', newPath[0] ?? '')
        ? { oldPath, newPath }
        : listIn(field, oldPath);
    });
  return changed.flatMap(({ id }) => listIn(openEntity(side, id), [id]));
};

const isIn = (model: Model, entityId: Id, id: Id): boolean => indexFields(openEntity(model, entityId)).has(id);

const openEntity = (model: Model, id: Id): TreeItem => {
  const entity = indexById(model.collections).get(id);
  return entity ? openReference(entity, model).item : { id };
};
