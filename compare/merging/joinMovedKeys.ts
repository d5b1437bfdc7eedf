import { mapValues } from '../../common/records.ts';
import { changeEntity } from '../../formats/following/followMoves.ts';
import { textKinds } from '../../formats/following/textKinds.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { AnyItem, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds, mapList, without } from '../../model/lists.ts';
import { mergeThreeWay } from '../../model/mergeThreeWay.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, withChanges } from '../../model/objects.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { replaceIds } from '../../model/replaceIds.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { createConstraintNamer, nameRowApart } from '../../modelling/names/constraintNames.ts';
import { getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { getShownIds } from '../../modelling/references/shownIds.ts';
import { changeForMoves, findRow, openEntity } from './takeKeysToColumns.ts';
import { listColumns } from './tornKeys.ts';

/**
 * What one side has changed while the other one has taken it along with its columns is one row, with the changes of both.
 * An index that has got other columns instead stays with these, under another name.
 * @param base the version that both sides come from
 */
export const joinMovedKeys = ({ target, model }: ModelOfTarget, sides: readonly Model[], base?: Model): Model => {
  const joined = changeForMoves(model, sides, (merged, side, { from, to }) =>
    joinRows({ target, model: restoreIdsOfRows(merged, sides, [from, to]), side, base, from, to }),
  );
  return changeForMoves(joined, sides, (merged, side, { from, to }) =>
    separateRows({ target, model: merged, side, base, from, to }),
  );
};

interface Joining extends ModelOfTarget {
  /** It has some columns in the first table that are in the second one now. */
  readonly side: Model;
  readonly base: Model | undefined;
  readonly from: Id;
  readonly to: Id;
}

/** What both sides have taken along, each into a new table, has got another id in one of these. */
const restoreIdsOfRows = (model: Model, sides: readonly Model[], ids: readonly Id[]): Model => {
  const restore = (entity: Entity): Entity => {
    const rows = sides.flatMap((side) => Object.values(listRowsOf(openEntity(side, entity.id))).flat());
    const known = rows.map(({ id }) => id);
    const originals = new Map(known.map((id) => [getCopyId(id), id]));
    return replaceIds((id) => (known.includes(id) ? id : originals.get(id)), entity);
  };
  return withChanges(model, { collections: changeByIds(model.collections ?? [], new Set(ids), restore) });
};

const joinRows = ({ target, model, side, base, from, to }: Joining): Model => {
  const findFormer = (list: string, row: GroupRow): Id | undefined => {
    const isThere = (id: Id): boolean => base !== undefined && findRow(base, id, list, row) !== undefined;
    return [to, from].find(isThere) ?? base?.collections?.find(({ id }) => isThere(id))?.id;
  };
  const isInBoth = (list: string, row: GroupRow): boolean => findRow(model, to, list, row) !== undefined;
  const candidates = mapValues(listRowsOf(openEntity(model, from)), (rows, list) =>
    rows.filter((row) => isInBoth(list, row) || (base && findRow(base, to, list, row))),
  );
  if (Object.values(candidates).every(({ length }) => length === 0)) return model;

  const columns = listColumns({ target, model: side }, from);
  const [here, there] = [from, to].map((id) => getShownIds(model, openEntity(model, id)));
  const count = ({ id }: GroupRow, ids = there): number =>
    [...(columns.get(id) ?? [])].filter((columnId) => ids?.has(columnId)).length;
  // It stands where more of its columns do, or else in another table than before.
  const hasLeft = (list: string, row: GroupRow): boolean => {
    const isBack = findFormer(list, row) === to;
    const more = count(row) - count(row, here);
    // What goes along with all of its columns comes later.
    const isExpected = isInBoth(list, row) || count(row) < (columns.get(row.id)?.size ?? 0);
    return isExpected && count(row) > 0 && (isBack ? more > 0 : more >= 0);
  };
  const join = (list: string, row: GroupRow, other: GroupRow): GroupRow => {
    const namesColumns = (keyword: string): boolean =>
      listRows(other[keyword]).length > 0 || textKinds.some((kind) => kind.keyword === keyword);
    // Columns that have stayed can't come in.
    const fitting =
      count(row, here) > 0
        ? mapValues(other, (value, keyword) => (namesColumns(keyword) ? getProperty(row, keyword) : value))
        : other;
    const former = findFormer(list, row);
    // Where both have changed the same, it is in its former table only if that side was chosen.
    const isLeftThere = former === undefined || former === from;
    const versions = isLeftThere ? { ours: fitting, theirs: row } : { ours: row, theirs: fitting };
    return mergeThreeWay<object>({
      base: base && former !== undefined ? findRow(base, former, list, row) : undefined,
      ...versions,
    }) as GroupRow;
  };
  const moving = mapValues(candidates, (rows, list) => rows.filter((row) => hasLeft(list, row)));
  const left = changeRows(model, from, (rows, list) => without(rows, (row) => moving[list]?.includes(row) ?? false));
  return changeRows(
    left,
    to,
    (rows, list) => {
      const others = indexById(moving[list]);
      const joined = mapList(rows, (row) => {
        const other = others.get(row.id);
        return other ? join(list, row, other) : row;
      });
      const added = without(moving[list] ?? [], ({ id }) => indexById(rows).has(id));
      return added.length > 0 ? [...joined, ...added] : joined;
    },
    moving,
  );
};

/** Of two rows that were one, that in another table than before has a name of its own. So has what meets a namesake there. */
const separateRows = ({ target, model, side, base, from, to }: Joining): Model => {
  const nameConstraints = createConstraintNamer(model);
  const namesakes = listRowsOf(openEntity(side, to));
  const isKey = ({ id }: GroupRow): boolean => listColumns({ target, model }, to).has(id);
  return changeRows(model, to, (rows, list) =>
    mapList(rows, (row) => {
      const isRepeated = findRow(model, from, list, row) !== undefined;
      const hasCome = isRepeated || findRow(side, from, list, row) !== undefined;
      if (!hasCome || (base && findRow(base, to, list, row)) || !isKey(row)) return row;
      return isRepeated
        ? { ...nameConstraints(row), id: getCopyId(row.id, to) }
        : nameRowApart(row, namesakes[list] ?? []);
    }),
  );
};

/** The indexes, keys and other rows of an item, by their lists. */
const listRowsOf = (item: TreeItem): Readonly<Record<string, readonly GroupRow[]>> =>
  Object.fromEntries(
    Object.entries(item).flatMap(([list, rows]) => (list !== 'properties' && isGroup(rows) ? [[list, rows]] : [])),
  );

/** @param others lists that the entity may not have yet */
const changeRows = (
  model: Model,
  id: Id,
  change: (rows: readonly GroupRow[], list: string) => readonly GroupRow[],
  others: object = {},
): Model => {
  const changeLists = (shown: AnyItem): AnyItem => {
    const lists = listRowsOf(shown);
    const changed = Object.keys({ ...lists, ...others }).flatMap((list) => {
      const rows = change(lists[list] ?? [], list);
      return lists[list] || rows.length > 0 ? [[list, rows]] : [];
    });
    return withChanges(shown, Object.fromEntries(changed));
  };
  return changeEntity(model, id, changeLists);
};
