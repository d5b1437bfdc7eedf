import type {} from '../../../common/channels/files.ts';
import { recordOrEmpty } from '../../../model/objects.ts';
import { findHost } from '../../../modelling/external/links.ts';
import { isModelChanged } from '../../store/openFile.ts';
import { createSlice } from '../../store/slice.ts';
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
    filesDecided: (known, times: FileTimes): FileTimes => ({ ...known, ...times }),
  },
);
export const { filesDecided } = slice.actions;

/** Who doesn't save may have thrown an update away: then all is asked again. */
export const keptDecisions: KeptWithModel = {
  name: 'decidedFiles',
  read: (state) => (isModelChanged(state) ? {} : state.decidedFiles),
  restore: (known) => (dispatch) => dispatch(slice.actions.decidedFilesRestored(known as FileTimes)),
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
