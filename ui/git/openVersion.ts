/*
 * Fetches both sides of a comparison, writes the wanted one to a temporary folder and starts a
 * read-only instance on that file. The steps run in order within runOnRepository, as each needs
 * the result of the one before.
 */
import type { Comparison } from '../../common/git/records.ts';
import { getFileName } from '../../common/fileName.ts';
import { joinPath } from '../frame/dialogs/files/paths.ts';
import type { Thunk } from '../store/store.ts';
import { getRepositoryRequest, runOnRepository } from './runOnRepository.ts';

export interface VersionToOpen {
  readonly comparison: Comparison;
  readonly filePath: string;
  readonly side: 'current' | 'incoming';
  readonly repositoryFolderPath?: string | undefined;
}

/** Shows a model as a version of the repository has it, in a window of its own where nobody can change it. */
export const openRepositoryModelVersion = ({
  comparison,
  filePath,
  side,
  repositoryFolderPath,
}: VersionToOpen): Thunk<Promise<void>> =>
  async function openRepositoryModelVersionAction(dispatch, getState, { host: { main, start } }) {
    const request = { ...getRepositoryRequest(getState(), repositoryFolderPath), ...comparison, filePath };
    await dispatch(
      runOnRepository(async () => {
        const versions = await main.request('git:getRepositoryFileVersions', request);
        // The hash may be missing; the mark is then undefined and nameVersion leaves it out of the
        // name.
        const hash = side === 'current' ? versions.currentCommitHash : versions.incomingCommitHash;
        const folder = await main.request('files:createTemporaryFolder');
        const name = nameVersion(filePath, [getFileName(request.repositoryFolderPath), hash?.slice(0, 7)]);
        const modelPath = joinPath(folder, name, start.pathSeparator);
        await main.request('files:writeText', { path: modelPath, text: versions[side], chosen: 'file' });
        // Comes last, because the new instance reads the file by its path.
        await main.request('instances:start', { modelPath, isReadOnly: true });
      }),
    );
  };

/** "models/orders.json" becomes "orders - shop - 1a2b3c4.json". */
const nameVersion = (filePath: string, marks: readonly (string | undefined)[]): string => {
  // Only the last dot starts the extension: "a.b.json" gives "a.b" and ".json". The name needs at
  // least one character, so ".json" alone is all name and has no extension.
  const [, name = filePath, extension = ''] = /^(.+?)(\.[^.]*)?$/s.exec(getFileName(filePath)) ?? [];
  return `${[name, ...marks.filter(Boolean)].join(' - ')}${extension}`;
};
