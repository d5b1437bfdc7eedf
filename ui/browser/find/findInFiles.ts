/*
 * Searches model files for what the navigation pane is looking for. The files come from the state,
 * as a typed path or as a list from the dialog, and are read through the host a few at a time
 * during a long run. Each file ends up with either found rows or the name of a problem. The rows
 * go into the state together, and the problems are gathered into one message.
 */
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { chooseFilesToOpen } from '../../frame/dialogs/files/chooseFiles.ts';
import { getParentFolder, resolveTyped, shortenHome } from '../../frame/dialogs/files/paths.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { runLong } from '../../frame/longRun/longRun.ts';
import type { Host } from '../../host/host.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { filesChosen, filesSearched } from '../navigationPane.ts';
import { getRowReader } from '../shownRows.ts';
import { createSearchExpression } from './searchExpression.ts';
import { searchFile, type FileProblem, type FileSearch } from './searchFile.ts';

const title = getText('OBJECT___BROWSER_TAB_FIND_IN_FILES');

export const chooseFilesToSearch: Thunk<Promise<void>> = async function chooseFilesToSearchAction(
  dispatch,
  getState,
  { host },
) {
  const { navigationPane, openFile } = getState();
  // A string is a typed path, and then the dialog starts beside the open model. With a list it
  // starts beside the first file chosen before.
  const near = typeof navigationPane.chosenFiles === 'string' ? openFile.path : navigationPane.chosenFiles[0];
  const startFolder = near ? getParentFolder(near, host.start.pathSeparator) : undefined;
  const filters = [{ name: 'json', extensions: ['json'] }];
  const paths = await dispatch(chooseFilesToOpen({ title, category: 'models', startFolder, filters }));
  // Leaving the dialog without a choice keeps the earlier files.
  if (paths?.length) dispatch(filesChosen(paths));
};

/** Searches the chosen files, or asks for some. What could be searched is shown, and one box names the others. */
export const findInFiles: Thunk<Promise<void>> = async function findInFilesAction(dispatch, getState, { host }) {
  const { search } = getState().navigationPane;
  if (!createSearchExpression(search)) return;

  if (listFiles(getState(), host.start).length === 0) await dispatch(chooseFilesToSearch);
  // Listed again from a fresh state, since the dialog may just have changed the chosen files.
  const files = listFiles(getState(), host.start);
  if (files.length === 0) return;
  const reader = getRowReader(getState());
  // The catch is attached at once, because a read may fail while it still waits in the queue. It
  // then counts as `undefined`, which becomes 'access' below.
  const read = ({ filePath: path }: ChosenFile) => host.main.request('files:readText', { path }).catch(() => undefined);
  const outcomes = await dispatch(
    runLong({ title }, async ({ signal, report }) => {
      const all: Outcome[] = [];
      // Of 8 files, 0 to 5 are requested here. Once file 0 has arrived, file 6 is requested, then
      // file 7 after file 1, and from place 2 on there is nothing to add. Texts are taken in the
      // order of the files, whichever arrives first.
      const coming = files.slice(0, filesOnTheirWay).map(read);
      for (const [place, file] of files.entries()) {
        const text = await coming.shift();
        // Checked after each wait, so a stopped run requests no further file.
        signal.throwIfAborted();
        const next = files[place + filesOnTheirWay];
        if (next) coming.push(read(next));
        report({ message: file.shownPath, fraction: place / files.length });
        // Compared with `undefined`, so that an empty file is still searched and not reported as
        // unreadable.
        all.push({ ...file, outcome: text === undefined ? 'access' : searchFile({ ...file, reader, search, text }) });
      }
      return all;
    }),
  );
  // Without outcomes, the results of the search before stay as they are.
  if (!outcomes) return;

  const found = outcomes.flatMap(({ outcome }) => (typeof outcome === 'string' ? [] : outcome));
  const matches = found.reduce((sum, each) => sum + each.matches, 0);
  dispatch(filesSearched({ search, rows: found.flatMap(({ rows }) => rows), matches }));

  const message = describeProblems(outcomes);
  if (message) await dispatch(showMessageBox({ type: 'warning', title, message }));
};

/** Reading and sending a file take longer than searching it. */
const filesOnTheirWay = 6;

type ChosenFile = Pick<FileSearch, 'filePath' | 'shownPath'>;

interface Outcome extends ChosenFile {
  readonly outcome: ReturnType<typeof searchFile>;
}

/** Paths are typed and shown as seen from the open model. */
const listFiles = (
  { navigationPane: { chosenFiles }, openFile }: WindowState,
  { homeFolder, pathSeparator: separator }: Host['start'],
): readonly ChosenFile[] => {
  const folder = (openFile.path && getParentFolder(openFile.path, separator)) || homeFolder;
  // Blank text gives no file at all, which makes `findInFiles` open the dialog.
  const resolve = (text: string) => (text ? [resolveTyped({ text, folder, homeFolder, separator })] : []);

  // The separator is part of the test: seen from `/a/shop`, `/a/shop/x.json` becomes `x.json`, but
  // `/a/shop2/x.json` is not cut.
  return (typeof chosenFiles === 'string' ? resolve(chosenFiles.trim()) : chosenFiles).map((filePath) => ({
    filePath,
    shownPath: filePath.startsWith(folder + separator)
      ? filePath.slice(folder.length + 1)
      : shortenHome(filePath, homeFolder),
  }));
};

/**
 * Groups the files by problem. A problem that no file has adds nothing, so the result is empty,
 * and no box appears, when all went well.
 */
const describeProblems = (outcomes: readonly Outcome[]): string =>
  Object.entries(problemTexts)
    .flatMap(([problem, key]) => {
      const files = outcomes.flatMap(({ filePath, outcome }) => (outcome === problem ? `\n${filePath}` : []));
      return files.length > 0 ? getText(key, { error: files.join('') }) : [];
    })
    .join('\n');

/**
 * The order of the keys is the order in the message. `satisfies` makes a problem without a text a
 * type error.
 */
const problemTexts = {
  access: 'FIND_AND_REPLACE___FIND_IN_FILES_ACCESS_ERROR',
  target: 'FIND_AND_REPLACE___FIND_IN_FILES_TARGET_ERROR',
  notModel: 'FIND_AND_REPLACE___FIND_IN_FILES_NOT_MODEL_ERROR',
  parse: 'FIND_AND_REPLACE___FIND_IN_FILES_PARSE_ERROR',
} as const satisfies Record<FileProblem, TextKey>;
