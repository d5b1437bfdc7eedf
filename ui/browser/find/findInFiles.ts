import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { chooseFilesToOpen } from '../../frame/dialogs/files/chooseFiles.ts';
import { getParentFolder, resolveTyped, shortenHome } from '../../frame/dialogs/files/paths.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { runLong } from '../../frame/longRun/longRun.ts';
import type { Thunk } from '../../store/store.ts';
import { filesChosen, filesSearched } from '../navigationPane.ts';
import { getRowReader } from '../shownRows.ts';
import { createSearchExpression } from './searchExpression.ts';
import { searchFile, type FileProblem } from './searchFile.ts';

export const chooseFilesToSearch: Thunk<Promise<void>> = async function chooseFilesToSearchAction(dispatch) {
  const title = getText(undefined, 'OBJECT___BROWSER_TAB_FIND_IN_FILES');
  const paths = await dispatch(
    chooseFilesToOpen({ title, category: 'models', filters: [{ name: 'json', extensions: ['json'] }] }),
  );
  if (paths?.length) dispatch(filesChosen(paths));
};

/** Searches the chosen files. What could be searched is shown, and one box names the others. */
export const findInFiles: Thunk<Promise<void>> = async function findInFilesAction(dispatch, getState, { host }) {
  const { navigationPane, openFile } = getState();
  const { search, chosenFiles } = navigationPane;
  if (!createSearchExpression(search)) return;

  const { homeFolder, pathSeparator: separator } = host.start;
  const folder = (openFile.path && getParentFolder(openFile.path, separator)) || homeFolder;
  const typed = typeof chosenFiles === 'string' && chosenFiles.trim();
  const paths =
    typeof chosenFiles !== 'string'
      ? chosenFiles
      : typed
        ? [resolveTyped({ text: typed, folder, homeFolder, separator })]
        : [];
  const shorten = (path: string) =>
    path.startsWith(folder + separator) ? path.slice(folder.length + 1) : shortenHome(path, homeFolder);
  const read = (path: string | undefined) =>
    path === undefined ? undefined : host.main.request('files:readText', { path }).catch(() => undefined);

  const reader = getRowReader(getState());
  const title = getText(undefined, 'OBJECT___BROWSER_TAB_FIND_IN_FILES');
  const outcomes = await dispatch(
    runLong({ title }, async ({ signal, report }) => {
      const all = [];
      let next = read(paths[0]);
      for (const [place, filePath] of paths.entries()) {
        const [text, shownPath] = [await next, shorten(filePath)];
        signal.throwIfAborted();
        // The next file is on its way while this one is searched.
        next = read(paths[place + 1]);
        report({ message: shownPath, fraction: place / paths.length });
        all.push({
          filePath,
          outcome: text === undefined ? 'access' : searchFile({ reader, search, text, filePath, shownPath }),
        } as const);
      }
      return all;
    }),
  );
  if (!outcomes) return;

  const found = outcomes.flatMap(({ outcome }) => (typeof outcome === 'string' ? [] : outcome));
  const matches = found.reduce((sum, each) => sum + each.matches, 0);
  dispatch(filesSearched({ search, rows: found.flatMap(({ rows }) => rows), matches }));

  const lines = Object.entries(problemTexts).flatMap(([problem, key]) => {
    const files = outcomes.flatMap(({ filePath, outcome }) => (outcome === problem ? `\n${filePath}` : []));
    return files.length > 0 ? getText(undefined, key, { error: files.join('') }) : [];
  });
  const buttons = { ok: getText(undefined, 'MODAL_WINDOW___OK') };
  if (lines.length > 0) await dispatch(showMessageBox({ type: 'warning', title, message: lines.join('\n'), buttons }));
};

const problemTexts = {
  access: 'FIND_AND_REPLACE___FIND_IN_FILES_ACCESS_ERROR',
  target: 'FIND_AND_REPLACE___FIND_IN_FILES_TARGET_ERROR',
  notModel: 'FIND_AND_REPLACE___FIND_IN_FILES_NOT_MODEL_ERROR',
  parse: 'FIND_AND_REPLACE___FIND_IN_FILES_PARSE_ERROR',
} as const satisfies Record<FileProblem, TextKey>;
