import { createCancellation, isCancellation } from '../../../common/cancellation.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

export interface LongRunRequest {
  readonly title: string;
  /** What takes so long: "Model shop is opening ..." */
  readonly message?: string;
  /** For a run that lists what it has done: the titles of the columns, by the keys of its rows. */
  readonly columns?: Row;
}

export interface Progress {
  /** Takes the place of the one before. */
  readonly message?: string;
  /** From 0 to 1. */
  readonly fraction?: number;
  /** Is added to the list. */
  readonly row?: Row;
}

type Row = Readonly<Record<string, string>>;

/** What the work of a long run gets. */
export interface LongRun {
  /** Aborted when the person cancels: whatever the work has started listens here, and stops. */
  readonly signal: AbortSignal;
  /** Can be called as often as the work likes: the window is drawn a few times a second. */
  readonly report: (progress: Progress) => void;
}

export interface RunningWork extends LongRunRequest {
  readonly id: string;
  readonly fraction?: number;
  readonly rows: readonly Row[];
  readonly cancel: () => void;
}

declare module '../../store/state.ts' {
  interface WindowState {
    readonly longRuns: readonly RunningWork[];
  }
}

const longRuns = createSlice('longRuns', [], {
  longRunStarted: (runs, run: RunningWork) => [...runs, run],
  longRunWentOn: (runs, run: RunningWork) => runs.map((each) => (each.id === run.id ? run : each)),
  longRunEnded: (runs, id: string) => runs.filter((run) => run.id !== id),
});

const { longRunEnded, longRunStarted, longRunWentOn } = longRuns.actions;

/** In milliseconds. */
const drawingInterval = 100;

/**
 * Does work that may take long, while the window is disabled and shows how far it is. It ends once: with the work's
 * result, with its failure, or with nothing as soon as the person cancels. So the work changes no model itself: its
 * caller does, with the result, and a run that failed or was cancelled leaves all as it was.
 */
export const runLong = <Result>(
  request: LongRunRequest,
  work: (run: LongRun) => Promise<Result>,
): Thunk<Promise<Result | undefined>> =>
  async function runLongAction(dispatch, _getState, services) {
    const controller = new AbortController();
    const cancelled = Promise.withResolvers<undefined>();
    const cancel = () => {
      cancelled.resolve(undefined);
      controller.abort(createCancellation());
    };

    const rows: Row[] = [];
    let running: RunningWork = { ...request, id: getNewGuid(), rows: [], cancel };
    let timer: ReturnType<typeof setTimeout> | undefined;
    const draw = () => {
      timer = undefined;
      dispatch(longRunWentOn({ ...running, rows: [...rows] }));
    };
    const report = ({ row, ...progress }: Progress) => {
      const line = row ? Object.values(row).filter(Boolean).join(' ') : progress.message;
      if (line && line !== running.message) services.host?.unattended?.progress(line);
      if (row) rows.push(row);
      running = { ...running, ...progress };
      timer ??= setTimeout(draw, drawingInterval);
    };

    dispatch(longRunStarted(running));
    try {
      return await Promise.race([cancelled.promise, work({ signal: controller.signal, report })]);
    } catch (error) {
      if (isCancellation(error)) return undefined;
      throw error;
    } finally {
      clearTimeout(timer);
      dispatch(longRunEnded(running.id));
    }
  };
