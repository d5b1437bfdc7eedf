import { isCancellation } from '../../common/cancellation.ts';
import type { GitFailure } from '../../common/git/records.ts';
import { maskAddress, parseRemoteAddress } from '../../common/git/remoteAddress.ts';
import { getText } from '../../config/texts/getText.ts';
import { showActivity } from '../frame/activity.ts';
import { chooseFolder } from '../frame/dialogs/files/chooseFiles.ts';
import { folderUsed } from '../frame/dialogs/files/lastFolders.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import { addRecentRepositoryPath, removeRecentRepository } from '../lifecycle/recent/recentFiles.ts';
import { getModelDetectionType } from '../store/gitOptions.ts';
import { saveSetting } from '../store/savedSettings.ts';
import type { Thunk } from '../store/store.ts';
import { fetchRemotes } from './fetchRemotes.ts';
import { gitContextChanged, isRepositoryOpen, repositoryClosed } from './gitContext.ts';
import { gitHistoryCleared } from './history/historyPage.ts';
import { pullRequestsCleared } from './pullRequests/pullRequests.ts';
import { mapRecentRepo } from './remotes.ts';
import { getConnectionOptions } from './repositoryAccount.ts';
import { applyWorkTreeFiles } from './repositoryFiles.ts';
import { getRepositoryRequest, runOnRepository } from './runOnRepository.ts';

/** The setting that names the repository to open at the next start. */
const openedRepositoryKey = 'openedRepository';

/** Opens a repository in the place of the one that is open. Until it is read, that one stays. */
export const openLocalRepository = (repositoryPath?: string): Thunk<Promise<boolean>> =>
  async function openLocalRepositoryAction(dispatch, _getState, { host }) {
    const chosen = repositoryPath ?? (await dispatch(chooseRepositoryFolder));
    if (chosen === undefined) return false;
    // The path as the disk spells it, like the paths of models that are opened from there.
    const path = (await host.main.request('files:describe', { path: chosen }))?.path ?? chosen;
    const answer = await dispatch(runOnRepository(readOrFindRoot(path), openingTitle));
    if (typeof answer === 'string') return (await dispatch(offerRoot(answer))) && dispatch(openLocalRepository(answer));
    if (!answer) return false;

    dispatch(showActivity('gitContext'));
    void dispatch(saveSetting(openedRepositoryKey, path));
    void dispatch(fetchRemotes());
    return true;
  };

/** The root comes back where the folder lies inside of a repository. */
const readOrFindRoot = (path: string): Thunk<Promise<boolean | string>> =>
  async function readOrFindRootAction(dispatch) {
    try {
      return await dispatch(readRepository({ path }));
    } catch (error) {
      const { code, rootFolderPath } = error as GitFailure;
      if (code === 'folderDoesNotExist') dispatch(removeRecentRepository(path));
      if (!rootFolderPath) throw error;
      return rootFolderPath;
    }
  };

const offerRoot = (rootFolderPath: string): Thunk<Promise<boolean>> =>
  async function offerRootAction(dispatch) {
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: openingTitle,
        message: [
          getText('GIT_ERROR_SELECTED_FOLDER_A_GIT_REPOSITORY_SUBFOLDER'),
          getText('GIT_CONTEXT_OPEN_ROOT_FOLDER', { rootFolderPath }),
        ].join('\n\n'),
        buttons: {
          open: getText('MODAL_WINDOW___OPEN'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    return choice === 'open';
  };

/** At the start, no password is asked for, and a folder that is gone isn't reported. */
export const reopenRepository: Thunk<Promise<void>> = async function reopenRepositoryAction(
  dispatch,
  _getState,
  { host },
) {
  const { [openedRepositoryKey]: path } = host.start.settings;
  if (typeof path !== 'string') return;
  const read = readRepository({ path });
  const isOpen = await dispatch(
    runOnRepository((run) =>
      run(read).catch((error: unknown) => {
        // A repository that the person doesn't trust isn't opened at the next start, so nobody is asked again.
        if (isCancellation(error)) void run(saveSetting(openedRepositoryKey, null));
        return false;
      }),
    ),
  );
  if (isOpen) await dispatch(fetchRemotes({ silent: true }));
};

const openingTitle = getText('GIT_ERROR_OPENING_LOCAL_REPOSITORY_TITLE');

const chooseRepositoryFolder = chooseFolder({
  title: getText('GIT_CONTEXT_OPEN_LOCAL_REPOSITORY_FILE_DIALOG_TITLE'),
});

interface RepositoryToRead {
  readonly path: string;
  /**
   * The repository is open already and is read again. The remotes are asked first, since the person waits for what is
   * new.
   */
  readonly isRefresh?: boolean;
}

const readRepository = ({ path, isRefresh = false }: RepositoryToRead): Thunk<Promise<boolean>> =>
  async function readRepositoryAction(dispatch, getState, { host }) {
    if (isRefresh) await dispatch(fetchRemotes());
    const repository = await host.main.request('git:getLocalRepositoryData', {
      ...getRepositoryRequest(getState()),
      repositoryFolderPath: path,
      quorvelanModelDetectionType: getModelDetectionType(getState()),
      isRefresh,
    });
    // Closed while it was read again.
    if (isRefresh && getState().gitContext.repositoryFolderPath !== path) return false;

    if (!isRefresh) {
      dispatch(repositoryClosed());
      dispatch(gitHistoryCleared());
      dispatch(pullRequestsCleared());
    }
    dispatch(
      gitContextChanged({
        ...repository,
        repositoryFolderPath: path,
        ...(!isRefresh && { actions: getState().gitContext.leftActions[path] ?? {} }),
      }),
    );
    // New models belong there, and those to open lie there.
    if (!isRefresh) dispatch(folderUsed({ category: 'models', folder: path }));
    dispatch(addRecentRepositoryPath(mapRecentRepo(path, repository.remotes)));
    return true;
  };

/** Reads all of the open repository anew. */
export const refreshLocalRepositoryData: Thunk<Promise<void>> = async function refreshLocalRepositoryDataAction(
  dispatch,
  getState,
) {
  const { repositoryFolderPath: path } = getState().gitContext;
  if (path) await dispatch(runOnRepository(readRepository({ path, isRefresh: true }), openingTitle));
};

/** Asks the remotes, and what has changed here. */
export const refreshLocalRepositoryStatus: Thunk<Promise<void>> = async function refreshLocalRepositoryStatusAction(
  dispatch,
  getState,
) {
  if (isRepositoryOpen(getState())) await dispatch(runOnRepository(fetchAndReadStatus));
};

const fetchAndReadStatus: Thunk<Promise<void>> = async function fetchAndReadStatusAction(
  dispatch,
  getState,
  { host: { main } },
) {
  const request = getRepositoryRequest(getState());
  await dispatch(fetchRemotes());
  const { files: changed, ...status } = await main.request('git:status', request);
  const { repositoryFolderPath, files } = getState().gitContext;
  if (repositoryFolderPath !== request.repositoryFolderPath) return;
  dispatch(gitContextChanged({ ...status, files: applyWorkTreeFiles(files, changed) }));
};

/** Reads the files again after the person has changed how models are told from other files. */
export const refreshRepositoryFiles: Thunk<Promise<void>> = async function refreshRepositoryFilesAction(
  dispatch,
  getState,
) {
  if (isRepositoryOpen(getState())) await dispatch(runOnRepository(readFiles));
};

const readFiles: Thunk<Promise<void>> = async function readFilesAction(dispatch, getState, { host }) {
  const request = getRepositoryRequest(getState());
  const files = await host.main.request('git:getRepositoryFiles', {
    ...request,
    quorvelanModelDetectionType: getModelDetectionType(getState()),
  });
  if (getState().gitContext.repositoryFolderPath === request.repositoryFolderPath) {
    dispatch(gitContextChanged({ files }));
  }
};

export const closeRepository: Thunk = function closeRepositoryAction(dispatch, getState, { host }) {
  if (!isRepositoryOpen(getState())) return;
  void host.main.request('git:clearSubscriptionsBeforeClosingRepository');
  dispatch(repositoryClosed());
  dispatch(gitHistoryCleared());
  dispatch(pullRequestsCleared());
  void dispatch(saveSetting(openedRepositoryKey, null));
};

export interface RepositoryToClone {
  readonly repositoryUrl: string;
  readonly destinationFolderPath: string;
}

/** Copies a repository from a server, and opens the copy. */
export const cloneRepository = (clone: RepositoryToClone): Thunk<Promise<boolean>> =>
  async function cloneRepositoryAction(dispatch, getState, { host }) {
    const address = parseRemoteAddress(clone.repositoryUrl);
    const connectionOptions = address && getConnectionOptions(getState(), address);
    const isCloned = await dispatch(
      runOnRepository(
        runLong(
          {
            title: getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_BUTTON'),
            message: maskAddress(clone.repositoryUrl),
          },
          async ({ signal }) => {
            signal.addEventListener('abort', () => void host.main.request('git:cancelCloning'));
            await host.main.request('git:cloneRepository', { ...clone, connectionOptions });
            return true;
          },
        ),
      ),
    );
    return isCloned === true && dispatch(openLocalRepository(clone.destinationFolderPath));
  };
