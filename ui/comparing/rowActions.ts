import { rememberLast } from '../../common/memoize.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { getTreeMove } from '../browser/keyboard.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { comparedFileChanged, getComparedRows, getCurrentRow, getShownFile } from './comparing.ts';
import { pressSideBox, takeSide } from './decide.ts';
import { listDifferences, type DifferenceFilter } from './differenceFilters.ts';
import { canBeOpened, findRowsAbove, isOpen, listRowsBelow, type ShownRow, type Sight } from './shownRows.ts';

export const chooseRow = (currentKey: string): Thunk =>
  function chooseRowAction(dispatch) {
    dispatch(comparedFileChanged({ currentKey }));
  };

/** Opens a closed row, and closes an open one. */
export const foldRow = (row: ComparedRow): Thunk =>
  function foldRowAction(dispatch, getState) {
    const file = getShownFile(getState());
    if (file) dispatch(comparedFileChanged({ folds: new Map(file.folds).set(row.key, !isOpen(row, file)) }));
  };

/** Opens the chosen row, and all that lies below it. */
export const expandBelow: Thunk = function expandBelowAction(dispatch, getState) {
  const file = getShownFile(getState());
  const current = getCurrentRow(getState());
  if (!file || !current) return;
  const folds = new Map(file.folds);
  const open = (row: ComparedRow): void => {
    const rows = listRowsBelow(row, file.filter);
    if (rows.length > 0) folds.set(row.key, true);
    rows.forEach(open);
  };
  open(current.row);
  dispatch(comparedFileChanged({ folds }));
};

/** Whatever the person has opened or closed is as the new filter has it. */
export const changeFilter = (filter: DifferenceFilter): Thunk =>
  function changeFilterAction(dispatch, getState) {
    dispatch(comparedFileChanged({ filter, folds: new Map() }));
    const key = getShownFile(getState())?.currentKey;
    const rows = getComparedRows(getState());
    if (rows.some(({ row }) => row.key === key)) return;
    const first = filter === 'matches' ? undefined : getShownDifferences(getState())[0];
    if (first) dispatch(showDifference(first));
    else if (rows[0]) dispatch(chooseRow(rows[0].row.key));
  };

const none: readonly ComparedRow[] = [];

/**
 * The differences that a person goes through one by one: those that the filter shows, or all of them while it shows
 * matches.
 */
export const getShownDifferences = (state: Pick<WindowState, 'comparing'>): readonly ComparedRow[] => {
  const { comparison, filter } = getShownFile(state) ?? {};
  return comparison && filter ? listDifferences(comparison, filter === 'matches' ? 'all' : filter) : none;
};

export const goToDifference = (index: number): Thunk =>
  function goToDifferenceAction(dispatch, getState) {
    const row = getShownDifferences(getState())[index];
    if (row) dispatch(showDifference(row));
  };

/** Goes to a difference, and opens what it lies in. */
export const showDifference = (row: ComparedRow): Thunk =>
  function showDifferenceAction(dispatch, getState) {
    const file = getShownFile(getState());
    if (!file?.comparison) return;
    const folds = new Map(file.folds);
    for (const above of findRowsAbove(file.comparison.root, row.key)) folds.set(above.key, true);
    dispatch(comparedFileChanged({ currentKey: row.key, folds }));
    // The filter may leave out what was asked for.
    if (!getComparedRows(getState()).some((shown) => shown.row === row))
      dispatch(comparedFileChanged({ filter: 'all' }));
  };

/** Which difference the person is at: the chosen row, or the last one above it that differs. -1 above the first one. */
export const getDifferenceIndex = (state: WindowState): number => {
  const rows = getComparedRows(state);
  const places = indexDifferences(getShownDifferences(state));
  const current = getCurrentRow(state);
  for (let place = current ? rows.indexOf(current) : -1; place >= 0; place -= 1) {
    const index = places.get(rows[place]?.row);
    if (index !== undefined) return index;
  }
  return -1;
};

const indexDifferences = rememberLast(
  (differences: readonly ComparedRow[]): ReadonlyMap<ComparedRow | undefined, number> =>
    new Map(differences.map((row, index) => [row, index])),
);

interface KeyPlace {
  readonly rows: readonly ShownRow[];
  readonly index: number;
  readonly pageSize: number;
  readonly sight: Omit<Sight, 'folds'>;
}

interface PressedKey {
  readonly key: string;
  readonly altKey: boolean;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
}

/** What a key does in the trees; nothing for one that means nothing here. */
export const pressTreeKey = (pressed: PressedKey, { rows, index, pageSize, sight }: KeyPlace): Thunk | undefined => {
  const { key, altKey, ctrlKey, metaKey } = pressed;
  const shown = rows[index];
  if (!shown || ctrlKey || metaKey) return undefined;
  const { row, lines } = shown;
  if (altKey) return pressWithAlt(key, row);
  if (key === ' ') return pressSideBox(row, row.right && row.movedTo === undefined ? 'right' : 'left');

  const isOpen = (rows[index + 1]?.lines.length ?? 0) > lines.length;
  const findParent = () => rows.findLastIndex((above, place) => place < index && above.lines.length < lines.length);
  const move = getTreeMove(key, {
    index,
    pageSize,
    length: rows.length,
    isOpen: isOpen || (canBeOpened(row, sight) ? false : undefined),
    findParent,
  });
  const next = move?.kind === 'go' ? rows[move.index] : undefined;
  return next ? chooseRow(next.row.key) : move && foldRow(row);
};

/** To the left or right takes that side; up and down leads from difference to difference. */
const pressWithAlt = (key: string, row: ComparedRow): Thunk | undefined => {
  switch (key) {
    case 'ArrowLeft':
      return row.types.length > 0 ? takeSide(row, 'left') : undefined;
    case 'ArrowRight':
      return row.types.length > 0 ? takeSide(row, 'right') : undefined;
    case 'ArrowDown':
      return stepToDifference(1);
    case 'ArrowUp':
      return stepToDifference(-1);
    default:
      return undefined;
  }
};

const stepToDifference = (step: 1 | -1): Thunk =>
  function stepToDifferenceAction(dispatch, getState) {
    dispatch(goToDifference(getDifferenceIndex(getState()) + step));
  };
