/*
 * Sums up the decisions on a comparison's differences per kind, and lets one action decide a whole
 * kind at once. The states are gathered in a single pass over the differences, from the current
 * decisions and the starting ones. Deciding a kind goes the other way: it derives new decisions
 * from those of the shown file and dispatches them as a change to that file.
 */
import { rememberLast } from '../../common/memoize.ts';
import type { TextKey } from '../../config/texts/getText.ts';
import type { ComparedRow, Comparison, Decisions, DifferenceType } from '../../compare/visual/comparison.ts';
import { changeAllDifferences, getDifferenceResolution, getMoveResolution } from '../../compare/visual/decisions.ts';
import type { Thunk } from '../store/store.ts';
import { comparedFileChanged, getShownFile } from './comparing.ts';
import { isUndecided } from './conflicts.ts';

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

export const getKindStates = rememberLast(
  (
    { differences }: Comparison,
    decisions: Decisions,
    startingDecisions: Decisions,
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
      // The first row sets the state, an equal one keeps it and a different one makes it mixed.
      // Mixed equals neither of the other two, so it stays: checked, unchecked, checked ends as
      // mixed.
      states[kind] = states[kind] === undefined || states[kind] === state ? state : 'mixed';
    };
    for (const row of differences) {
      // An undecided row counts as unchecked, whatever its decisions hold, so one such row keeps
      // its kinds from being checked.
      const isOpen = isUndecided({ decisions, startingDecisions }, row);
      // A row counts once for each of its types. If its move is checked but its modification
      // isn't, "all" becomes mixed through this row alone.
      for (const type of row.types) {
        const isChecked = !isOpen && isTypeChecked(decisions, row, type);
        addState(type, isChecked);
        addState('all', isChecked);
      }
    }
    return states;
  },
);

const isTypeChecked = (decisions: Decisions, row: ComparedRow, type: DifferenceType): boolean =>
  type === 'moved' ? getMoveResolution(decisions, row) : getDifferenceResolution(decisions, row);

export const decideKind = (kind: DifferenceKind, isChecked: boolean): Thunk =>
  function decideKindAction(dispatch, getState) {
    const { comparison, decisions } = getShownFile(getState()) ?? {};
    if (comparison && decisions) {
      dispatch(comparedFileChanged({ decisions: changeAllDifferences(comparison, decisions, isChecked, kind) }));
    }
  };
