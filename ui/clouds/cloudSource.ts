/*
 * Turns a choice of cloud files into a source for the import: it downloads copies, has them read
 * and gives the results the names that the files have on the server. Downloads that failed and
 * copies that couldn't be read come back as error outcomes next to the good ones, so one bad file
 * doesn't discard the rest. The session has to stay open until the copies are read, so it is
 * closed in the last step.
 */
import { findRegistry } from '../../config/connections/cloudConnections.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { getText } from '../../config/texts/getText.ts';
import type { DownloadedFile, WantedFile } from '../../formats/databases/service.ts';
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
  progress: { title: getText('MODAL_WINDOW___REVERSE_ENGINEER') },
  hasTemporaryFiles: true,
  showFailure: (error) => showSessionFailure(error, connection),
  read: (_given, run, readFiles) =>
    async function readCloudFilesAction(dispatch, getState) {
      const registry = findRegistry(connection);
      try {
        const fetched = await dispatch(watchSession(run, (main) => main.request('databases:download', { files })));
        // A download has either a path, when its copy exists, or an error. The errors skip the
        // reading and join the outcomes at the end.
        const copies = fetched.filter((file) => 'path' in file);
        // The reader is told to combine when each copy is JSON. With a copy of another format
        // among them it reads them apart, and the results are still combined afterwards if the
        // person asked for it.
        const combine = combineSchemas && copies.every(({ format }) => format === 'json');
        const chosen = copies.map(({ path, format, name }) => ({ path, format, remoteName: name }));
        const outcomes = await dispatch(readFiles(chosen, { combine, isSchema: registry !== undefined }));

        // The real names are put in before the results are combined, so that combining works with
        // the names from the server and not with the paths of the copies.
        const named = withOrigins(outcomes, { connection, files, fetched });
        const read = named.filter((outcome): outcome is ReadFile => 'result' in outcome);
        return [
          ...(combineSchemas ? combineFiles(getTarget(getState()), read) : read),
          ...named.filter((outcome) => 'error' in outcome),
          ...fetched.flatMap((file) =>
            'error' in file ? { path: file.origin, format: 'plugin' as const, error: file.error } : [],
          ),
        ];
      } finally {
        // The outcomes above are awaited before this runs, so no copy is taken away while it is
        // still being read. After an abort this step is left out.
        if (!run.signal.aborted) await dispatch(closeSession);
      }
    },
});

interface Fetching {
  readonly connection: ConnectionInfo;
  readonly files: readonly WantedFile[];
  /** One download for each of the files. */
  readonly fetched: readonly DownloadedFile[];
}

/** Under the names that they have on the server. A registry's group or namespace becomes the container. */
const withOrigins = (outcomes: readonly FileOutcome[], { connection, files, fetched }: Fetching): FileOutcome[] => {
  const registry = findRegistry(connection);
  // The place of a download is also the place of its wanted file, which lets a copy's path lead
  // back to both. Failed downloads share the key false, which no outcome's path equals.
  const places = new Map(fetched.map((file, place) => ['path' in file && file.path, place]));
  // An outcome whose path belongs to no copy takes the origin of the first download.
  const findOrigin = ({ path }: FileOutcome): string => fetched[places.get(path) ?? 0]?.origin ?? path;
  // A file that can't be read gives nothing.
  const failed = new Set(outcomes.flatMap((outcome) => ('error' in outcome ? outcome.path : [])));
  const names = fetched.flatMap((file) => ('path' in file && !failed.has(file.path) ? file.origin : []));
  // All outcomes share this one lineage. For a registry it bears the connection's name; for a
  // storage it joins the files that could be read, such as "a.json, b.json".
  const lineage = {
    kind: registry ?? 'targetFile',
    path: (registry ? connection.name : names.join(', ')) ?? '',
  } as const;

  return outcomes.map((outcome) => {
    const path = findOrigin(outcome);
    if ('error' in outcome) return { ...outcome, path };

    // Cuts the file's name and the slash before it off the origin: "eu/orders" with the name
    // "orders" loses seven characters and leaves "eu". For a bare "orders" nothing is left, so no
    // group is set.
    const group = registry && path.slice(0, -`/${files[places.get(outcome.path) ?? 0]?.name}`.length);
    return { ...outcome, path, lineage, ...(group && { group }) };
  });
};
