import type {
  ChosenSide,
  ComparedRow,
  Comparison,
  Decisions,
  PropertyDifference,
} from '../../compare/visual/comparison.ts';
import {
  changePropertyDifference,
  decideFor,
  getDifferenceResolution,
  getMoveResolution,
  getPropertyResolution,
  isMoveOnly,
  listColumns,
  withLeftOut,
} from '../../compare/visual/decisions.ts';
import { queryKeys } from '../../model/propertyRoles.ts';
import { decideSingleMarks } from '../../compare/merging/singleMarks.ts';
import type { Thunk } from '../store/store.ts';
import type { Id } from '../../model/ids.ts';
import { canMerge, comparedFileChanged, getChoiceId, getShownFile, type ShownFile } from './comparing.ts';
import { isAmong, isUndecided, listAsked, listConflicts, listUndecided } from './conflicts.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import { decideDependents } from './dependents.ts';
import { getLeftOut } from './leftOut.ts';

export type Side = 'left' | 'right';

export const otherSide = { left: 'right', right: 'left' } as const;

/**
 * The side whose version of an object the merged model has, or of these properties. Undefined where that differs from
 * property to property.
 */
export const getTakenSide = (decisions: Decisions, row: ComparedRow, keys?: readonly string[]): Side | undefined => {
  const { left, right, properties } = row;
  if (isMoveOnly(row)) {
    return getMoveResolution(decisions, row) ? 'right' : 'left';
  }
  if (left && right) {
    const ends = keys ?? properties.flatMap(listEnds);
    const columns = keys ? [] : listColumns(row);
    const sides = new Set([
      ...ends.map((key) => getPropertyResolution(decisions, row, key)),
      ...columns.map((column) => getTakenSide(decisions, column)),
    ]);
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

/** What the boxes beside an object say together. */
export type Answer = Side | 'mixed' | 'none';

/** In a conflict, it is the answer that counts, and not what only one side has changed. */
export const getAnswer = (file: Answered, row: ComparedRow): Answer => {
  if (isUndecided(file, row)) return 'none';
  const conflicts = listConflicts(file, row);
  return getTakenSide(file.decisions, row, conflicts.length > 0 ? conflicts : undefined) ?? 'mixed';
};

type Answered = Pick<ShownFile, 'decisions' | 'startingDecisions' | 'proposals'>;

/**
 * The box beside an object. A side that lacks the object has none: it has nothing to give, unless somebody has to say
 * whether the object goes.
 */
export const getSideBox = (answer: Answer, row: ComparedRow, side: Side): SideState | undefined => {
  if (row.types.length === 0 || !(row[side] || row.isConflict)) return undefined;
  return { isTaken: answer === side, isMixed: answer === 'mixed' };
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
    dispatch(takeSide(row, getAnswer(file, row) === side ? otherSide[side] : side));
  };

export const takeSide = (row: ComparedRow, side: Side): Thunk =>
  function takeSideAction(dispatch, getState) {
    const file = getShownFile(getState());
    if (!file?.comparison || !canMerge(getState())) return;
    const { comparison, decisions } = file;
    const decided = decideFor(decisions, [row], side, (each) => listAsked(file, each));
    dispatch(comparedFileChanged({ decisions: decideDependents(comparison, decided, [row]) }));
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
    if (!file?.comparison) return;
    const { comparison, decisions } = file;
    const isOpen = isAmong(listUndecided(file, row), difference);
    const taken = isOpen ? undefined : getPropertySide(decisions, row, difference);
    const isTaken = taken === side || taken === 'both';
    const wanted = isTaken ? otherSide[side] : difference.allowsBoth && !isOpen ? 'both' : side;
    const changed = changePropertyDifference(decisions, row, difference.key, wanted);
    const decided = decideSingleMarks(comparison, changed, [row]);
    const columns = queryKeys.has(difference.key) && !row.isConflict ? listColumns(row) : [];
    dispatch(comparedFileChanged({ decisions: wanted === 'both' ? decided : decideFor(decided, columns, wanted) }));
  };
