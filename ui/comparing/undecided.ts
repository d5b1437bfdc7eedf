import { getProperty } from '../../model/objects.ts';
import { shortenList } from '../../common/shortenList.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { hasOtherPlace } from '../../compare/visual/decisions.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { getObjectName, type NameKind } from '../../modelling/labels/objectName.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { decisionsAccepted, type ShownFile } from './comparing.ts';
import { isUndecided, listUndecided } from './conflicts.ts';
import { getPropertyTabs } from './propertyLines.ts';
import { showDifference } from './rowActions.ts';
import { goToFile } from './runComparison.ts';
import { findRowsAbove } from './shownRows.ts';

/**
 * Where changes of both sides meet, the merged model has one of them from the start. Before the other is lost, the
 * person has decided, or has seen which these are. Tells whether to go on.
 */
export const confirmUndecided: Thunk<Promise<boolean>> = async function confirmUndecidedAction(dispatch, getState) {
  const { files, skipped, accepted } = getState().comparing;
  const undecided = [...files].flatMap(([index, file]) =>
    skipped.has(index) || accepted?.get(index)?.decisions === file.decisions
      ? []
      : (file.comparison?.differences ?? []).flatMap((row) => (isUndecided(file, row) ? { index, row } : [])),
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
    const { displayName } = getState().options.namingConvention;
    // What has moved has a row in each of its places.
    const names = new Set(
      rows.flatMap(({ index, row }) => {
        const file = getState().comparing.files.get(index);
        const place = files.length > 1 ? `${files[index]?.name}: ` : '';
        return nameInFull({ file, row, displayName }).map((name) => place + name);
      }),
    );
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___SOLVE_CONFLICTS'),
        message: [getText(message), '', ...shortenList([...names])].join('\n'),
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

interface Naming {
  readonly file: ShownFile | undefined;
  readonly row: ComparedRow;
  readonly displayName: NameKind;
}

/** "customer.name: Length", for each property that waits for an answer; "orders.city / payments.city", for a place. */
const nameInFull = ({ file, row, displayName }: Naming): readonly string[] => {
  if (!file?.comparison) return [nameSides(row)];
  const { comparison } = file;
  const nameInPlace = (each: ComparedRow): string => {
    const above = findRowsAbove(comparison.root, each.key).filter(({ category }) => holdFields.has(category));
    return [...above, each].map(nameSides).join('.');
  };
  // By their names alone, the two places of a moved column could be two columns.
  const others = hasOtherPlace(row) ? comparison.differences.filter(({ key }) => key === row.elsewhere) : [];
  const name = [row, ...others].map(nameInPlace).toSorted().join(' / ');
  const keys = listUndecided(file, row);
  if (keys.length === 0) return [name];

  const lines = getPropertyTabs({ comparison, row, displayName }).flatMap((tab) => tab.lines);
  return keys.map((key) => {
    const way = lines.filter((line) => key === line.key || key.startsWith(`${line.key}/`));
    return [name, ...way.map((line) => line.name)].join(': ');
  });
};

const holdFields: ReadonlySet<ComparedRow['category']> = new Set(['collection', 'view', 'field', 'patternField']);

/** "people / clients" */
const nameSides = ({ left, right, category }: ComparedRow): string => {
  const names = [left, right].flatMap((item) =>
    item ? (category === 'model' ? String(getProperty(item, 'modelName') ?? '') : getObjectName(item)) : [],
  );
  return [...new Set(names)].join(' / ');
};
