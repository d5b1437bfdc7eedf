import { getProperty } from '../../model/objects.ts';
import { shortenList } from '../../common/shortenList.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { listEnds } from '../../compare/visual/propertyEnds.ts';
import { getText } from '../../config/texts/getText.ts';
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
  const { files, skipped, accepted, request } = getState().comparing;
  const undecided = [...files].flatMap(([index, file]) =>
    skipped.has(index) || accepted?.get(index)?.decisions === file.decisions
      ? []
      : listUndecided(file).map((row) => ({ index, row })),
  );
  const [first] = undecided;
  if (!first) return true;

  const hasSeveralFiles = (request?.files.length ?? 0) > 1;
  const names = undecided.map(({ index, row }) =>
    [...(hasSeveralFiles ? [request?.files[index]?.name] : []), nameSides(row)].join(': '),
  );
  const choice = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText('MODAL_WINDOW___SOLVE_CONFLICTS'),
      message: [getText('COMPARING___UNDECIDED'), '', ...shortenList(names)].join('\n'),
      buttons: {
        show: getText('COMPARING___SHOW_UNDECIDED'),
        take: getText('COMPARING___TAKE_UNDECIDED'),
        cancel: getText('MODAL_WINDOW___CANCEL'),
      },
    }),
  );
  if (choice === 'show') {
    await dispatch(goToFile(first.index));
    dispatch(showDifference(first.row));
  }
  if (choice === 'take') dispatch(decisionsAccepted());
  return choice === 'take';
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
