import type {} from '../../../common/channels/files.ts';
import { omit, recordOrEmpty } from '../../../model/objects.ts';
import { findHost } from '../../../modelling/external/links.ts';
import { isModelChanged } from '../../store/openFile.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import type { RememberedWithModel } from '../hooks.ts';

/** By path: when each file had changed last. */
type FileTimes = Readonly<Record<string, number>>;

declare module '../../store/state.ts' {
  interface WindowState {
    /** The linked files as they were when the person last decided whether to update the open model from them. */
    readonly decidedFiles: FileTimes;
  }
}

const slice = createSlice(
  'decidedFiles',
  {},
  {
    decidedFilesRestored: (_, known: FileTimes) => known,
    filesDecided: (known, times: FileTimes): FileTimes => ({ ...known, ...times }),
  },
);
export const { filesDecided } = slice.actions;

export const rememberedDecisions: RememberedWithModel = {
  name: 'decidedFiles',
  read: (state) => state.decidedFiles,
  restore: (known) => (dispatch) => dispatch(slice.actions.decidedFilesRestored(known as FileTimes)),
};

/**
 * The decisions about the model as its file has it, and the time of that file. If the person doesn't save, an update
 * may be lost: then the earlier decisions still hold. A file that comes from elsewhere, as from another branch or a
 * backup, may lack an update that the person has taken: then all is asked again.
 */
export const withDecisionsOfFile = (
  state: WindowState,
  readKept: Thunk<Promise<unknown>>,
): Thunk<Promise<WindowState>> =>
  async function withDecisionsOfFileAction(dispatch, _getState, { host }) {
    if (isModelChanged(state)) return { ...state, decidedFiles: getDecisions(await dispatch(readKept)) };

    const { path, changedAt } = state.openFile;
    const file = path === undefined ? undefined : await host.main.request('files:describe', { path });
    const isKnown = file && (file.writer === 'thisWindow' || file.changedAt === changedAt);
    return { ...state, decidedFiles: isKnown ? { ...state.decidedFiles, [file.path]: file.changedAt } : {} };
  };

/** Removes the decisions from stored settings, unless the model's file is the one that they were made for. */
export const withoutOldDecisions = (uiSettings: unknown, path: string, changedAt: number | undefined): unknown => {
  const isKnown = getDecisions(uiSettings)[path] === changedAt;
  return isKnown ? uiSettings : omit(recordOrEmpty(uiSettings), [rememberedDecisions.name]);
};

/** Runs an update from these files. If the person cancels it, or closes the window meanwhile, they are asked again. */
export const decideByUpdate = (paths: readonly string[], update: Thunk<Promise<boolean>>): Thunk<Promise<void>> =>
  async function decideByUpdateAction(dispatch) {
    const times = await dispatch(readFileTimes(paths));
    if (await dispatch(update)) dispatch(filesDecided(times));
  };

/**
 * Marks linked files as known that have just been read for the model for the first time: there is nothing new in them.
 */
export const markFilesAsKnown = (paths: readonly string[]): Thunk<Promise<void>> =>
  async function markFilesAsKnownAction(dispatch, getState) {
    const times = await dispatch(readFileTimes(paths));
    dispatch(filesDecided({ ...times, ...getState().decidedFiles }));
  };

/** Zero for a file that isn't there. Nothing of another computer: that isn't called before the person has agreed. */
export const readFileTimes = (paths: readonly string[]): Thunk<Promise<FileTimes>> =>
  async function readFileTimesAction(_dispatch, _getState, { host }) {
    const own = paths.filter((path) => findHost(path) === undefined);
    const files = await Promise.all(own.map((path) => host.main.request('files:describe', { path })));
    return Object.fromEntries(own.map((path, index) => [path, files[index]?.changedAt ?? 0]));
  };

export const isDecided = (uiSettings: unknown, paths: readonly string[], times: FileTimes): boolean => {
  const known = getDecisions(uiSettings);
  return paths.every((path) => times[path] !== undefined && times[path] === known[path]);
};

export const getDecisions = (uiSettings: unknown): FileTimes =>
  recordOrEmpty(recordOrEmpty(uiSettings)[rememberedDecisions.name]) as FileTimes;
