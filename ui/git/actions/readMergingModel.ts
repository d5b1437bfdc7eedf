import { createBreather } from '../../../common/breathe.ts';
import { readVersionAhead, type VersionAhead } from '../../comparing/gitComparison.ts';
import type { Thunk } from '../../store/store.ts';

export interface ModelReadAhead {
  /** What was read of a file. Resolves when all of it is. */
  readonly find: (filePath: string) => Promise<VersionAhead | undefined>;
  readonly stop: () => void;
}

/** Reads a large model while git merges it, since both take seconds. */
export const readMergingModel = (repositoryFolderPath: string): Thunk<ModelReadAhead> =>
  function readMergingModelAction(_dispatch, getState, { host: { main } }) {
    const stopping = new AbortController();
    const readings = new Map<string, Promise<VersionAhead | undefined>>();
    const stopListening = main.listen('git:mergingModel', ({ filePath, text, ...sent }) => {
      if (sent.repositoryFolderPath !== repositoryFolderPath) return;
      const reading = readVersionAhead(text, getState().targets, createBreather(stopping.signal));
      readings.set(
        filePath,
        reading.catch(() => undefined),
      );
    });
    return {
      find: async (filePath) => readings.get(filePath),
      stop: () => {
        stopListening();
        stopping.abort();
      },
    };
  };
