/*
 * Writes the scripts of a choice into a folder while a long run shows the progress. The run
 * gathers rows and warnings, runScripts supplies the request, and the files made from it go to the
 * main process in portions. There they belong to a file tree with an id, which is started, added
 * to, and then either finished or discarded. The naming helpers keep a script from landing on the
 * open model's own file.
 */
import type {} from '../../common/channels/files.ts';
import type { FilePortion } from '../../common/channels/fileTrees.ts';
import { getFileName } from '../../common/fileName.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import { getKind } from '../../formats/scripts/kinds.ts';
import { writeScriptFiles, type FileLayout, type ScriptFile } from '../../formats/scripts/scriptFiles.ts';
import type { ScriptRequest } from '../../formats/scripts/writeScript.ts';
import type { Definition } from '../../model/field.ts';
import { getLinkKind, getPathToFile, toLink } from '../../modelling/external/links.ts';
import { getModelFolders } from '../lifecycle/linked/linkedFiles.ts';
import { joinPath } from '../frame/dialogs/files/paths.ts';
import { runLong, type LongRun } from '../frame/longRun/longRun.ts';
import { getStyle } from '../frame/longRun/messageStyle.ts';
import { forwardEngineeringOptions } from '../store/forwardEngineeringOptions.ts';
import type { Thunk } from '../store/store.ts';
import { findModelLink } from './findModelLink.ts';
import { logColumns, type LogRow } from './scriptLog.ts';
import { getScriptRequest, runScripts, type ScriptChoice, type ScriptRun } from './scriptRun.ts';

export interface Saving {
  readonly choice: ScriptChoice;
  readonly layout: FileLayout;
  readonly folder: string;
  /** The name for the one file of a model's script, in place of the usual one. */
  readonly fileName?: string;
}

export interface Saved {
  /** The paths of the files, within the folder. */
  readonly paths: readonly string[];
  /** What was done, step by step. */
  readonly rows: readonly LogRow[];
  /**
   * Each text appears once, in the order in which it first came up.
   */
  readonly warnings: readonly string[];
}

/** Writes scripts into a folder: all of them, or none. After a cancel it answers with nothing. */
export const saveScripts = ({ choice, layout, folder, fileName }: Saving): Thunk<Promise<Saved | undefined>> =>
  function saveScriptsAction(dispatch, getState, { host }) {
    const { main, start } = host;
    const asked = getScriptRequest(getState(), choice);
    const { target } = asked;
    const { useStructuredPath, skipUndefinedLevel } = forwardEngineeringOptions.get(getState());

    const modelFolders = dispatch(getModelFolders);
    // Remakes the link of a definition for a script that lies at this place below the folder. The
    // link is first resolved with the model's folders, then written anew as seen from the script,
    // with its kind kept. The given definition is copied, not changed.
    const seenFromFolder = (below: string, definition: Definition): Definition => {
      const from = { currentModelPath: '', defaultModelPath: joinPath(folder, below, start.pathSeparator) };
      const { link = '' } = definition;
      const path = getPathToFile(definition, modelFolders);
      return { ...definition, ...toLink(path, getLinkKind(link), from) };
    };

    const save = async (long: LongRun): Promise<Saved> => {
      const { run, rows } = createReportedRun(asked, long);
      await main.request('scripts:startLog', { appTarget: target.target.link, pluginVersion: target.plugin?.version });
      const warnings = new Set<string>();
      const linkTitle = getText('MODAL_WINDOW___EXPORT_ARCHIMATE_TITLE');
      const modelLink = choice.kindKey === 'ArchiMate' ? await dispatch(findModelLink(linkTitle)) : undefined;
      const write = async (given: ScriptRequest) => {
        const request = { ...given, modelLink, warn: (warning: string) => void warnings.add(warning), seenFromFolder };
        const made = await writeScriptFiles(request, { useStructuredPath, skipUndefinedLevel, ...layout });
        const [{ path } = { path: '' }] = made;
        // Only the script of a whole model is renamed. A name from the caller is taken as it is;
        // otherwise the usual name is checked against the open model's path. All files made get
        // this one path, so the level of the model relies on there being a single file.
        const own =
          layout.level === 'model' ? (fileName ?? (await dispatch(nameOutsideModel(folder, path)))) : undefined;
        const files = own ? made.map((file) => ({ ...file, path: own })) : made;
        await writeFiles({ main, folder, chosenFile: fileName, files, signal: long.signal });
        return files.map(({ path }) => path);
      };
      const paths = await dispatch(runScripts(choice, run, write));
      // The rows are read only now, because the run adds to them while the scripts are being
      // written.
      const steps = rows.map(({ message }) => `[info] ${message}`);
      main.push('log:write', { log: 'forwardEngineering', kind: 'info', title: 'FE', data: { steps, folder, paths } });
      return { paths, rows, warnings: [...warnings] };
    };

    const title = getTargetText(target, 'MODAL_WINDOW___FORWARDING');
    const message = getTargetText(target, 'CENTRAL_PANE___FE_SCRIPT_IS_GENERATING');
    return dispatch(runLong({ title, message, ...(layout.level !== 'model' && { columns: logColumns }) }, save));
  };

/**
 * A target's scripts may have the same ending as models. Then the script of the whole model would replace the model's
 * own file.
 */
export const nameBesideModel = (name: string): Thunk<string> =>
  function nameBesideModelAction(_dispatch, getState) {
    const { path = '' } = getState().openFile;
    // Only the file names are compared, without regard to case or folder, as some file systems
    // take 'Shop.sql' and 'shop.sql' for the same file.
    const isTaken = getFileName(path).toLowerCase() === getFileName(name).toLowerCase();
    // The pattern finds the last ending, or the end of the name if there is none: 'shop.json'
    // becomes 'shop script.json', and 'shop' becomes 'shop script'. It excludes the slash so that
    // a dot in a folder's name is not taken for an ending: 'shop.v2/all' becomes 'shop.v2/all
    // script'.
    return isTaken ? name.replace(/(\.[^./]*)?$/, ' script$&') : name;
  };

/** In another folder than the model's, the script keeps its name. */
const nameOutsideModel = (folder: string, name: string): Thunk<Promise<string>> =>
  async function nameOutsideModelAction(dispatch, getState, { host }) {
    const path = joinPath(folder, name, host.start.pathSeparator);
    // The whole path is compared here, since nameBesideModel looks at the file name alone and
    // would rename scripts in other folders too.
    const isOwn = await host.main.request('files:isAmong', { path, others: [getState().openFile.path] });
    return isOwn ? dispatch(nameBesideModel(name)) : name;
  };

/** Each step moves the bar. A thousand samples of one entity are one row. */
const createReportedRun = (request: ScriptRequest, { signal, report }: LongRun) => {
  const total = countSteps(request);
  const rows: LogRow[] = [];
  let done = 0;
  const reportStep = (message: string, fraction: number | undefined): void => {
    // An empty message, or one that repeats the last row, adds no row, but its fraction is still
    // reported.
    const row = message && message !== rows.at(-1)?.message ? { message } : undefined;
    if (row) rows.push(row);
    report({
      ...(row && { row, message: getStyle(message).text }),
      ...(fraction !== undefined && { fraction: Math.min(1, fraction) }),
    });
  };
  const run: ScriptRun = {
    signal,
    // The item is counted before the division, so the first of 4 steps reports 0.25. If no steps
    // were counted, 1 / 0 gives Infinity, which reportStep cuts to 1.
    onItem: (name) => reportStep(getTargetText(request.target, 'SCRIPTS___GENERATING', { name }), (done += 1) / total),
    // Plugins give percentages, so 40 becomes 0.4. Without a number only the message is passed on.
    onPluginProgress: ({ message, progress }) =>
      reportStep(message, progress === undefined ? undefined : progress / 100),
  };
  return { run, rows };
};

const countSteps = (request: ScriptRequest): number => {
  const { ids, model, options } = request;
  const items = listEntitiesAndViews(model).filter(({ id }) => ids?.has(id) ?? true);

  // Three entities with 10 samples each make 30 steps, or 3 where the kind generates its samples
  // in bulk. Without ids, all entities and views count.
  return items.length * (getKind(request).generateSamplesInBulk ? 1 : (options?.numberOfDocuments ?? 1));
};

interface FilesToWrite {
  readonly main: Peer;
  readonly folder: string;
  readonly chosenFile: string | undefined;
  readonly files: readonly ScriptFile[];
  readonly signal: AbortSignal;
}

/** Scripts that are put together would have the next statement behind a GO. */
const endLastLine = (text: string): string => (text === '' || text.endsWith('\n') ? text : `${text}\n`);

/** So much goes to the main process at a time: memory stays flat, and a cancel is heard. */
const batch = { characters: 1_000_000, files: 100 };

/**
 * Gathers portions until they pass the limit of characters, or until another hundred files are
 * through, and sends them in one request. Each request is awaited before more text is read, so the
 * portions arrive in order and don't pile up.
 */
const writeFiles = async ({ main, folder, chosenFile, files, signal }: FilesToWrite): Promise<void> => {
  const id = await main.request('fileTrees:start', { folder, chosenFile });
  let waiting: FilePortion[] = [];
  let characters = 0;
  const send = async () => {
    await main.request('fileTrees:add', { id, portions: waiting });
    [waiting, characters] = [[], 0];
    // This throws inside the try below, so a cancel ends in a discard. The last send checks it
    // too, just before the tree is finished.
    signal.throwIfAborted();
  };

  // The start stays outside the try, because without an id there is nothing to discard.
  try {
    for (const [index, { path, text }] of files.entries()) {
      // A text given as a whole is one portion and gets its closing line break; a streamed one
      // passes through as it comes. An empty text still makes a portion, so its path is sent too.
      for await (const portion of typeof text === 'string' ? [endLastLine(text)] : text) {
        waiting.push({ path, text: portion });
        // The check follows the push, so a request can go over the limit by part of its last
        // portion.
        if ((characters += portion.length) > batch.characters) await send();
      }
      if ((index + 1) % batch.files === 0) await send();
    }
    await send();
    await main.request('fileTrees:finish', { id });
  } catch (error) {
    await main.request('fileTrees:discard', { id });
    throw error;
  }
};
