import { findRegistry } from '../../config/connections/cloudConnections.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { getText } from '../../config/texts/getText.ts';
import type { WantedFile } from '../../formats/databases/service.ts';
import type { FileOutcome, ReadFile } from '../../formats/importing/channels.ts';
import { combineFiles } from '../../formats/importing/combineFiles.ts';
import { showSessionFailure } from '../connections/describeFailure.ts';
import { closeSession, watchSession } from '../connections/session.ts';
import type { ImportSource } from '../importing/runImport.ts';
import { getTarget } from '../store/targets.ts';

export interface CloudChoice {
  readonly files: readonly WantedFile[];
  readonly combineSchemas: boolean;
}

/** Files of the open session, for the import's runner. The session ends when they are read, and their copies with it. */
export const createCloudSource = (
  connection: ConnectionInfo,
  { files, combineSchemas }: CloudChoice,
): ImportSource => ({
  progress: { title: getText(undefined, 'MODAL_WINDOW___REVERSE_ENGINEER') },
  hasTemporaryFiles: true,
  showFailure: (error) => showSessionFailure(error, connection),
  read: (_given, run, readFiles) =>
    async function readCloudFilesAction(dispatch, getState) {
      const registry = findRegistry(connection);
      try {
        const fetched = await dispatch(watchSession(run, (main) => main.request('databases:download', { files })));
        const copies = fetched.filter((file) => 'path' in file);
        const combine = combineSchemas && copies.every(({ format }) => format === 'json');
        const chosen = copies.map(({ path, format, name }) => ({ path, format, remoteName: name }));
        const outcomes = await dispatch(readFiles(chosen, { combine, isSchema: registry !== undefined }));

        const origins = new Map(copies.map(({ path, origin }) => [path, origin]));
        const names = files.length > 1 ? files.map(({ name }) => name).join(', ') : fetched[0]?.origin;
        const lineage = { kind: registry ?? 'targetFile', path: (registry ? connection.name : names) ?? '' } as const;
        const named = outcomes.map((outcome): FileOutcome => ({
          ...outcome,
          path: origins.get(outcome.path) ?? outcome.path,
          lineage,
        }));
        const read = named.filter((outcome): outcome is ReadFile => 'result' in outcome);
        return [
          ...(combineSchemas ? combineFiles(getTarget(getState()), read) : read),
          ...named.filter((outcome) => 'error' in outcome),
          ...fetched.flatMap((file) =>
            'error' in file ? { path: file.origin, format: 'plugin' as const, error: file.error } : [],
          ),
        ];
      } finally {
        if (!run.signal.aborted) await dispatch(closeSession);
      }
    },
});
