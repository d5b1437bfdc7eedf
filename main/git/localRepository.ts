/*
 * Loads a repository for a window and keeps the window's watch in step with it. The folder is
 * checked, then trust is asked for, and an open watch is reused or a new one made, whose update
 * supplies the answer. The state shared with later requests lies in `git`: a new watch takes the
 * place of the old one there after its first update has succeeded.
 */
import type { LocalRepository } from '../../common/git/records.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { checkIsRepository } from './places.ts';
import { forgetRemotes, logRepositoryRemotes } from './remotes.ts';
import { watchRepository } from './watchRepository.ts';
import type { WindowGit } from './windowGit.ts';

/** Opens a repository in the window instead of the previous one, or reads the open one again. */
export const getLocalRepositoryData = async (
  request: RequestOf<'git:getLocalRepositoryData'>,
  { window, git }: { readonly window: Peer; readonly git: WindowGit },
): Promise<LocalRepository> => {
  const { repositoryFolderPath: folder, quorvelanModelDetectionType, isRefresh } = request;
  await checkIsRepository(folder);
  await git.askForTrust(folder);
  forgetRemotes(folder);
  git.detection = quorvelanModelDetectionType;
  const isOpen = isRefresh && git.watch?.folder === folder;
  const watch =
    isOpen && git.watch
      ? git.watch
      : await watchRepository({
          repository: git.open(request),
          window,
          // The watch outlives this request, so it asks for the detection type each time instead
          // of keeping today's.
          getDetection: () => git.detection,
          whenIdle: git.whenIdle,
        });
  try {
    const { status, files, stashes, tags } = await watch.update();
    if (watch !== git.watch) {
      logRepositoryRemotes(folder, status.remotes);
      // The old watch begins to close before the field changes, and is awaited after it, so
      // `git.watch` is already the new one in the meantime.
      const closing = git.close();
      git.watch = watch;
      await closing;
    }
    const { workTreeFiles: _, ...known } = status;
    return { ...known, files, stashes, tags };
  } catch (error) {
    // A new watch that failed never reached `git.watch`, so nothing else could stop it. One that
    // was open before goes on.
    if (watch !== git.watch) watch.stop();
    throw error;
  }
};
