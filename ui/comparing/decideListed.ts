import { rememberLast } from '../../common/memoize.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { ComparedRow, Comparison, Decisions, DifferenceType } from '../../compare/visual/comparison.ts';
import {
  changeAllDifferences,
  decideFor,
  getDifferenceResolution,
  getMoveResolution,
  takeSide,
} from '../../compare/visual/decisions.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { comparedFileChanged, getShownFile, type ShownFile } from './comparing.ts';
import { isUndecided, listAsked } from './conflicts.ts';
import { getAnswer, type Answer, type Side } from './decide.ts';
import { decideDependents } from './dependents.ts';
import { listDifferences } from './differenceFilters.ts';

/**
 * What a button decides at once: no more than the filter lists. Of conflicts, these are first the open ones, and there
 * only what both sides have changed.
 */
interface Listed {
  readonly rows: readonly ComparedRow[];
  readonly listAsked?: (row: ComparedRow) => readonly string[];
  /** Nothing that differs is out of sight. */
  readonly isAll: boolean;
}

export type ComparedFile = ShownFile & { readonly comparison: Comparison };

const getListed = (file: ComparedFile): Listed => {
  const { comparison, filter } = file;
  const rows = listDifferences(comparison, filter);
  if (filter !== 'conflicts') return { rows, isAll: rows.length === comparison.differences.length };

  const open = rows.filter((row) => isUndecided(file, row));
  return { rows: open.length > 0 ? open : rows, listAsked: (row) => listAsked(file, row), isAll: false };
};

/** Whether the buttons have anything to decide. */
export const isAnythingListed = (state: Pick<WindowState, 'comparing'>): boolean => {
  const { comparison, filter } = getShownFile(state) ?? {};
  return comparison !== undefined && filter !== undefined && listDifferences(comparison, filter).length > 0;
};

const decideListed = (decide: (file: ComparedFile, listed: Listed) => Decisions): Thunk =>
  function decideListedAction(dispatch, getState) {
    const { comparison, ...file } = getShownFile(getState()) ?? {};
    if (!comparison) return;
    const compared = { ...file, comparison } as ComparedFile;
    const listed = getListed(compared);
    const decisions = decide(compared, listed);
    // Where all is decided, nothing is left that could follow.
    dispatch(
      comparedFileChanged({
        decisions: listed.isAll ? decisions : decideDependents(comparison, decisions, listed.rows),
      }),
    );
  };

/** Takes one side in all that is listed. Where that is everything, the merged model equals that side. */
export const mergeAll = (side: Side): Thunk =>
  decideListed(({ comparison, decisions }, { rows, isAll, listAsked }) => {
    if (isAll) return takeSide(comparison, side, decisions);
    // What is listed of a moved object is also its former place, with a box of its own.
    const places = listAsked ? [] : rows.filter(({ types }) => types.includes('moved'));
    return decideFor(decisions, [...rows, ...places.map((row) => ({ ...row, movedTo: row.key }))], side, listAsked);
  });

export type DifferenceKind = DifferenceType | 'all';

export const differenceKinds: readonly (readonly [DifferenceKind, TextKey])[] = [
  ['all', 'TOOLTIPS___CHECK_ALL_RESOLUTIONS'],
  ['added', 'TOOLTIPS___CHECK_ALL_ADDITIONS'],
  ['modified', 'TOOLTIPS___CHECK_ALL_MODIFICATIONS'],
  ['moved', 'TOOLTIPS___CHECK_ALL_MOVES'],
  ['deleted', 'TOOLTIPS___CHECK_ALL_DELETIONS'],
];

/** How all differences of a kind are decided; nothing where there are none. */
export type KindState = 'checked' | 'unchecked' | 'mixed' | undefined;

export const getKindStates = (file: ComparedFile): Readonly<Record<DifferenceKind, KindState>> => {
  const { comparison, filter, decisions, startingDecisions, proposals } = file;
  return listKindStates(listDifferences(comparison, filter), decisions, startingDecisions, proposals);
};

const listKindStates = rememberLast(
  (
    rows: readonly ComparedRow[],
    decisions: Decisions,
    startingDecisions: Decisions,
    proposals: Decisions,
  ): Readonly<Record<DifferenceKind, KindState>> => {
    const states: Record<DifferenceKind, KindState> = {
      all: undefined,
      added: undefined,
      modified: undefined,
      moved: undefined,
      deleted: undefined,
    };
    const addState = (kind: DifferenceKind, isChecked: boolean) => {
      const state = isChecked ? 'checked' : 'unchecked';
      states[kind] = states[kind] === undefined || states[kind] === state ? state : 'mixed';
    };
    const file = { decisions, startingDecisions, proposals };
    for (const row of rows) {
      const answer = getAnswer(file, row);
      for (const type of row.types) {
        const isChecked = answer !== 'none' && isTypeChecked(decisions, { row, type, answer });
        addState(type, isChecked);
        addState('all', isChecked);
      }
    }
    return states;
  },
);

interface DecidedType {
  readonly row: ComparedRow;
  readonly type: DifferenceType;
  readonly answer: Answer;
}

const isTypeChecked = (decisions: Decisions, { row, type, answer }: DecidedType): boolean => {
  if (type === 'moved') return getMoveResolution(decisions, row);
  const isDecidedInParts = row.left && row.right && decisions.get(row.key)?.properties;
  return isDecidedInParts ? answer !== 'left' : getDifferenceResolution(decisions, row);
};

/** Ticks all that is listed of a kind, or takes the ticks away. */
export const decideKind = (kind: DifferenceKind, isChecked: boolean): Thunk =>
  decideListed(({ decisions }, { rows, listAsked }) =>
    changeAllDifferences({ differences: rows }, decisions, isChecked, kind, listAsked),
  );
