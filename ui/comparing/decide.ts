import type {
  ChosenSide,
  ComparedRow,
  Comparison,
  Decisions,
  PropertyDifference,
} from '../../compare/visual/comparison.ts';
import {
  changeDifference,
  changePropertyDifference,
  getDifferenceResolution,
  getMoveResolution,
  getPropertyResolution,
  takeSide as takeWhole,
  withLeftOut,
} from '../../compare/visual/decisions.ts';
import type { Thunk } from '../store/store.ts';
import type { Id } from '../../model/ids.ts';
import { canMerge, comparedFileChanged, getChoiceId, getShownFile } from './comparing.ts';
import { isAmong, isUndecided, listUndecided } from './conflicts.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import { decideDependents } from './dependents.ts';
import { getLeftOut } from './leftOut.ts';
import { findRowsAbove } from './shownRows.ts';

export type Side = 'left' | 'right';

export const otherSide = { left: 'right', right: 'left' } as const;

/** Whether the object has only moved. Its box then decides about its place, not about its properties. */
export const isMoveOnly = ({ types, properties, movedTo }: ComparedRow): boolean =>
  movedTo !== undefined || (types.includes('moved') && properties.length === 0);

/** The side whose version of an object the merged model has. Undefined where that differs from property to property. */
export const getTakenSide = (decisions: Decisions, row: ComparedRow): Side | undefined => {
  const { left, right, properties } = row;
  if (isMoveOnly(row)) {
    return getMoveResolution(decisions, row) ? 'right' : 'left';
  }
  if (left && right) {
    const sides = new Set(properties.flatMap(listEnds).map((key) => getPropertyResolution(decisions, row, key)));
    const [side] = sides;
    return sides.size === 1 && side !== 'both' ? side : undefined;
  }
  return getDifferenceResolution(decisions, row) === Boolean(right) ? 'right' : 'left';
};

/** The side that the merged model equals in all, if there is one. */
export const getWholeSide = (comparison: Comparison, decisions: Decisions): Side | undefined => {
  const { differences } = withLeftOut(comparison);
  const side = differences[0] && getTakenSide(decisions, differences[0]);
  return differences.every((row) => getTakenSide(decisions, row) === side) ? side : undefined;
};

export interface SideState {
  readonly isTaken: boolean;
  readonly isMixed: boolean;
}

/**
 * The box beside an object. A side that lacks the object has none: it has nothing to give, unless somebody has to say
 * whether the object goes.
 */
export const getSideBox = (decisions: Decisions, row: ComparedRow, side: Side): SideState | undefined => {
  if (row.types.length === 0 || !(row[side] || row.isConflict)) return undefined;
  const taken = getTakenSide(decisions, row);
  return { isTaken: taken === side, isMixed: taken === undefined };
};

/** The merged model gets the object as that side has it, even if that means without it. */
export const decideFor = (decisions: Decisions, row: ComparedRow, side: Side): Decisions => {
  const { left, right, properties } = row;
  const isRight = side === 'right';
  if (isMoveOnly(row)) {
    return changeDifference(decisions, row, { moved: isRight });
  }
  if (!left || !right) return changeDifference(decisions, row, { resolution: isRight === Boolean(right) });

  // Some begin otherwise than the object: what the right side has deleted stays, and a type may stay beside the new one.
  const decided = changeDifference(decisions, row, { resolution: isRight });
  return properties
    .flatMap(listEnds)
    .filter((key) => getPropertyResolution(decided, row, key) !== side)
    .reduce((changed, key) => changePropertyDifference(changed, row, key, side), decided);
};

/** Leaves out a part of an update, or takes it after all. */
export const pressUpdateBox = (definitionId: Id): Thunk =>
  function pressUpdateBoxAction(dispatch, getState) {
    const leftOut = new Set(getShownFile(getState())?.leftOut);
    // A relationship follows its entities.
    if (!leftOut.has(definitionId) && getLeftOut(getState()).has(definitionId)) return;
    if (!leftOut.delete(definitionId)) leftOut.add(definitionId);
    dispatch(comparedFileChanged({ leftOut }));
  };

/** A press on the box of a side. A second press takes the other side instead. */
export const pressSideBox = (row: ComparedRow, side: Side): Thunk =>
  function pressSideBoxAction(dispatch, getState) {
    const definitionId = getChoiceId(getState(), row);
    if (definitionId !== undefined) dispatch(pressUpdateBox(definitionId));
    const file = getShownFile(getState());
    if (!file || row.types.length === 0) return;
    const isTaken = !isUndecided(file, row) && getTakenSide(file.decisions, row) === side;
    dispatch(takeSide(row, isTaken ? otherSide[side] : side));
  };

export const takeSide = (row: ComparedRow, side: Side): Thunk =>
  function takeSideAction(dispatch, getState) {
    const file = getShownFile(getState());
    if (!file?.comparison || !canMerge(getState())) return;
    const { comparison, decisions } = file;
    // The answer to a conflict leaves what only the other side has changed in the same object.
    const asked = listUndecided(file, row);
    const decided =
      asked.length > 0
        ? asked.reduce((changed, key) => changePropertyDifference(changed, row, key, side), decisions)
        : decideFor(decisions, row, side);
    const adjust = isMoveOnly(row) ? takeContainer : decideDependents;
    dispatch(comparedFileChanged({ decisions: adjust(comparison, decided, row) }));
  };

/** An object can only stand in a container that the merged model has, so a missing one is taken, too. */
const takeContainer = ({ root }: Comparison, decisions: Decisions, row: ComparedRow): Decisions => {
  const { key, movedTo = key } = row;
  const place = getMoveResolution(decisions, row) ? movedTo : `${movedTo} before`;
  const missing = findRowsAbove(root, place).find(
    (above) => above.types.length > 0 && !(above.left && above.right) && !getDifferenceResolution(decisions, above),
  );
  return missing ? new Map(decisions).set(missing.key, { ...decisions.get(missing.key), resolution: true }) : decisions;
};

/**
 * The side whose value the merged model has; undefined for a list where that differs from row to row. An object that
 * one side lacks is taken with all its properties, or not at all.
 */
export const getPropertySide = (
  decisions: Decisions,
  row: ComparedRow,
  difference: PropertyDifference,
): ChosenSide | undefined => {
  if (!row.left || !row.right) return row.right ? 'right' : 'left';
  const sides = new Set(listEnds(difference).map((key) => getPropertyResolution(decisions, row, key)));
  return sides.size === 1 ? [...sides][0] : undefined;
};

/** The other side's box is cleared, unless a field can keep both of its types. */
export const pressPropertyBox = (row: ComparedRow, difference: PropertyDifference, side: Side): Thunk =>
  function pressPropertyBoxAction(dispatch, getState) {
    const file = getShownFile(getState());
    if (!file) return;
    const { decisions } = file;
    const isOpen = isAmong(listUndecided(file, row), difference);
    const taken = isOpen ? undefined : getPropertySide(decisions, row, difference);
    const isTaken = taken === side || taken === 'both';
    const wanted = isTaken ? otherSide[side] : difference.allowsBoth && !isOpen ? 'both' : side;
    dispatch(comparedFileChanged({ decisions: changePropertyDifference(decisions, row, difference.key, wanted) }));
  };

/** Makes the merged model equal to one side. */
export const takeWholeSide = (side: Side): Thunk =>
  function takeWholeSideAction(dispatch, getState) {
    const { comparison } = getShownFile(getState()) ?? {};
    if (comparison) dispatch(comparedFileChanged({ decisions: takeWhole(comparison, side) }));
  };
