import { getProperty } from '../../model/objects.ts';
import { shortenList } from '../../common/shortenList.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { decisionsAccepted, type ShownFile } from './comparing.ts';
import { showDifference } from './rowActions.ts';
import { goToFile } from './runComparison.ts';

/**
 * Where changes of both sides meet, the merged model has one of them from the start. Before the other is lost, the
 * person has decided, or has seen which these are. Tells whether to go on.
 */
export const confirmUndecided: Thunk<Promise<boolean>> = async function confirmUndecidedAction(dispatch, getState) {
  const { files, skipped, accepted } = getState().comparing;
  const undecided = [...files].flatMap(([index, file]) =>
    skipped.has(index) || accepted?.get(index)?.decisions === file.decisions
      ? []
      : listUndecided(file).map((row) => ({ index, row })),
  );
  if (undecided.length === 0) return true;

  const choice = await dispatch(askAbout('COMPARING___UNDECIDED', undecided));
  if (choice === 'take') dispatch(decisionsAccepted());
  return choice === 'take';
};

export interface FoundRow {
  /** The place of its file. */
  readonly index: number;
  readonly row: ComparedRow;
}

/** Asks before a merged model is saved that has nowhere what both sides have. Tells whether to go on. */
export const confirmLost = (lost: readonly FoundRow[]): Thunk<Promise<boolean>> =>
  async function confirmLostAction(dispatch) {
    return lost.length === 0 || (await dispatch(askAbout('COMPARING___LOST', lost))) === 'take';
  };

/** Names these objects, and shows the first one if the person wants to see it. */
const askAbout = (
  message: TextKey,
  rows: readonly FoundRow[],
): Thunk<Promise<'show' | 'take' | 'cancel' | undefined>> =>
  async function askAboutAction(dispatch, getState) {
    const { files = [] } = getState().comparing.request ?? {};
    // What has moved has a row in each of its places.
    const names = new Map(
      rows.map(({ index, row }) => [
        `${index} ${row.item.id}`,
        [...(files.length > 1 ? [files[index]?.name] : []), nameSides(row)].join(': '),
      ]),
    );
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___SOLVE_CONFLICTS'),
        message: [getText(message), '', ...shortenList([...names.values()])].join('\n'),
        buttons: {
          show: getText('COMPARING___SHOW_UNDECIDED'),
          take: getText('COMPARING___TAKE_UNDECIDED'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    const [first] = rows;
    if (choice === 'show' && first) {
      await dispatch(goToFile(first.index));
      dispatch(showDifference(first.row));
    }
    return choice;
  };

const listUndecided = ({ comparison, decisions, startingDecisions }: ShownFile): readonly ComparedRow[] =>
  comparison?.differences.filter((row) => {
    if (!row.isConflict) return false;
    const decision = decisions.get(row.key);
    if (decision === startingDecisions.get(row.key)) return true;
    if (!decision || decision.resolution !== undefined || !row.left || !row.right) return false;
    // One property may be decided, and another one not.
    const decided = Object.keys(decision.properties ?? {});
    return row.properties
      .filter(({ decidedBy }) => decidedBy === undefined)
      .flatMap(listEnds)
      .some((end) => !decided.some((key) => end === key || end.startsWith(`${key}/`)));
  }) ?? [];

/** "people / clients" */
const nameSides = ({ left, right, category }: ComparedRow): string => {
  const names = [left, right].flatMap((item) =>
    item ? (category === 'model' ? String(getProperty(item, 'modelName') ?? '') : getObjectName(item)) : [],
  );
  return [...new Set(names)].join(' / ');
};
