import type {} from '../../../common/channels/files.ts';
import { omit, recordOrEmpty } from '../../../model/objects.ts';
import { findHost } from '../../../modelling/external/links.ts';
import { isModelChanged } from '../../store/openFile.ts';
import { createSlice } from '../../store/slice.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import type { KeptWithModel } from '../hooks.ts';

/** By path: when each file had changed last. */
type FileTimes = Readonly<Record<string, number>>;

declare module '../../store/state.ts' {
  interface WindowState {
    /** The followed files as they were when the person last decided whether the open model takes what they say. */
    readonly decidedFiles: FileTimes;
  }
}

const slice = createSlice(
  'decidedFiles',
  {},
  {
    decidedFilesRestored: (_, known: FileTimes) => known,
    /** Whoever gives an update up halfway may want it another time. */
    decisionPostponed: () => ({}),
    filesDecided: (known, times: FileTimes): FileTimes => ({ ...known, ...times }),
  },
);
export const { decisionPostponed, filesDecided } = slice.actions;

/** Who doesn't save may have thrown an update away: then all is asked again. */
export const keptDecisions: KeptWithModel = {
  name: 'decidedFiles',
  read: (state) => (isModelChanged(state) ? {} : state.decidedFiles),
  restore: (known) => (dispatch) => dispatch(slice.actions.decidedFilesRestored(known as FileTimes)),
};

/**
 * With how the model's own file is now. One that comes from elsewhere, as from another branch or a backup, may lack what
 * the person has taken: then all is asked again, too.
 */
export const withOwnFile = (state: WindowState): Thunk<Promise<WindowState>> =>
  async function withOwnFileAction(_dispatch, _getState, { host }) {
    const { path, changedAt } = state.openFile;
    const file = path === undefined ? undefined : await host.main.request('files:describe', { path });
    const isKnown = file && (file.isOwn || file.changedAt === changedAt);
    return { ...state, decidedFiles: isKnown ? { ...state.decidedFiles, [file.path]: file.changedAt } : {} };
  };

/** Of what was kept of a model, decisions only if its file is the one that they were made for. */
export const withoutOldDecisions = (uiSettings: unknown, path: string, changedAt: number | undefined): unknown => {
  const settings = recordOrEmpty(uiSettings);
  const known = recordOrEmpty(settings[keptDecisions.name]);
  return known[path] === changedAt ? settings : omit(settings, [keptDecisions.name]);
};

/** Nothing of another computer: that isn't called before the person has agreed. */
export const readFileTimes = (paths: readonly string[]): Thunk<Promise<FileTimes>> =>
  async function readFileTimesAction(_dispatch, _getState, { host }) {
    const own = paths.filter((path) => findHost(path) === undefined);
    const files = await Promise.all(own.map((path) => host.main.request('files:describe', { path })));
    return Object.fromEntries(own.flatMap((path, index) => (files[index] ? [[path, files[index].changedAt]] : [])));
  };

export const isDecided = (uiSettings: unknown, paths: readonly string[], times: FileTimes): boolean => {
  const known = recordOrEmpty(recordOrEmpty(uiSettings)[keptDecisions.name]);
  return paths.every((path) => times[path] !== undefined && times[path] === known[path]);
};
