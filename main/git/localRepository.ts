import type { LocalRepository } from '../../common/git/records.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { readSnapshot } from './files.ts';
import { checkIsRepository } from './places.ts';
import { getRemotes, logRepositoryRemotes } from './remotes.ts';
import { getStashes } from './stashes.ts';
import { getRepositoryTags } from './tags.ts';
import { watchRepository } from './watchRepository.ts';
import type { WindowGit } from './windowGit.ts';

/** Opens the repository for the window, in place of the one before, or reads the open one anew. */
export const getLocalRepositoryData = async (
  request: RequestOf<'git:getLocalRepositoryData'>,
  { window, git }: { readonly window: Peer; readonly git: WindowGit },
): Promise<LocalRepository> => {
  await checkIsRepository(request.repositoryFolderPath);
  const repository = git.open(request);
  git.detection = request.quorvelanModelDetectionType;
  const isOpen = request.isRefresh && git.watch?.folder === repository.folder;
  if (!isOpen) await git.close();

  if (!isOpen) {
    logRepositoryRemotes(repository.folder, await getRemotes(repository));
    const watch = await watchRepository({ repository, window, getDetection: () => git.detection });
    git.watch?.stop();
    git.watch = watch;
  }
  const [snapshot, stashes, tags] = await Promise.all([
    readSnapshot(repository, git.detection),
    getStashes(repository),
    getRepositoryTags(repository),
  ]);
  const { workTreeFiles: _, ...status } = snapshot.status;
  return { ...status, files: snapshot.files, stashes, tags };
};
