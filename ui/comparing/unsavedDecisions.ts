import { memoize } from '../../common/memoize.ts';
import type { ComparedRow, Comparison, Decision } from '../../compare/visual/comparison.ts';
import { digestValue } from '../../model/sourceDigest.ts';
import { findLeftWork, removeLeftWork } from '../lifecycle/backups/keptWork.ts';
import type { KeptWork } from '../lifecycle/hooks.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { canMerge, type ShownFile } from './comparing.ts';

export const isDecided = ({ decisions, startingDecisions, kept }: ShownFile): boolean =>
  decisions !== startingDecisions || kept !== undefined;

/** The files whose decisions are in no merged model yet. */
const listUnsaved = (state: WindowState): readonly ShownFile[] => {
  if (!canMerge(state)) return [];
  const { files, written } = state.comparing;
  return [...files].flatMap(([index, file]) => {
    const { decisions, kept } = written?.get(index) ?? {};
    return isDecided(file) && (file.decisions !== decisions || file.kept !== kept) ? [file] : [];
  });
};

export const hasUnsavedDecisions = (state: WindowState): boolean => listUnsaved(state).length > 0;

/** What was decided, and about which differences. */
interface KeptDecisions extends Pick<ShownFile, 'kept'> {
  readonly differences: string;
  readonly decisions: readonly (readonly [string, Decision])[];
}

export const keptDecisions: KeptWork = {
  name: 'decisions',
  read: (state) => {
    const files = listUnsaved(state).flatMap(({ comparison, decisions, kept }): readonly KeptDecisions[] =>
      comparison ? [{ differences: describeDifferences(comparison), decisions: [...decisions], kept }] : [],
    );
    return files.length > 0 ? files : undefined;
  },
};

/** The same for the same questions only: an answer must never come back for another one. */
const describeDifferences = memoize(({ differences, whole }: Comparison): string =>
  (whole?.differences ?? differences).map((row) => digestValue(describeRow(row))).join(''),
);

const describeRow = ({ key, types, left, right, properties }: ComparedRow) => [
  key,
  types,
  left && right ? properties.map((each) => [each.key, each.oldValue, each.currentValue]) : [left, right],
];

/** What the person had decided about the same differences when the application was killed. */
export const findLeftDecisions = (
  comparison: Comparison,
): Thunk<Promise<Pick<ShownFile, 'decisions' | 'kept'> | undefined>> =>
  async function findLeftDecisionsAction(dispatch) {
    for (const { work } of await dispatch(findLeftWork(keptDecisions.name))) {
      const found = (work as readonly KeptDecisions[]).find(
        ({ differences }) => differences === describeDifferences(comparison),
      );
      if (found) return { decisions: new Map(found.decisions), kept: found.kept };
    }
    return undefined;
  };

/** For a comparison that ends: what was found again is saved by now, or given up. */
export const removeLeftDecisions: Thunk<Promise<void>> = async function removeLeftDecisionsAction(dispatch, getState) {
  const shown = new Set(
    [...getState().comparing.files.values()].map(({ comparison }) => comparison && describeDifferences(comparison)),
  );
  for (const { file, work } of await dispatch(findLeftWork(keptDecisions.name))) {
    const isFound = (work as readonly KeptDecisions[]).some(({ differences }) => shown.has(differences));
    if (isFound) await dispatch(removeLeftWork(file));
  }
};
