/*
 * Offers the ways into a repository while none is open: a folder of this computer, a copy from
 * GitHub or from a typed address, and the list of recent ones. Both ways of copying meet in
 * cloneIntoFolder, which asks for a folder before it clones, and both ways of opening end in
 * openLocalRepository. The boxes hold little state of their own: loading, a problem with the git
 * client and the recent list come from the store, and only the typed address with its fault lives
 * in a component.
 */
import { useState, type ReactNode } from 'react';
import folderGit from 'lucide-static/icons/folder-git-2.svg?raw';
import { gitAddressHelp, helpPage } from '../../config/texts/addresses.ts';
import { getText } from '../../config/texts/getText.ts';
import { chooseFolder } from '../frame/dialogs/files/chooseFiles.ts';
import { ActionButton } from '../frame/ActionButton.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { openOptions } from '../frame/optionsDialog.ts';
import { removeRecentRepository } from '../lifecycle/recent/recentFiles.ts';
import { Icon } from '../look/Icon.tsx';
import { useBusy } from '../look/useBusy.tsx';
import { isRepositoryLoading } from './gitContext.ts';
import type { Thunk } from '../store/store.ts';
import { GithubBox } from './GithubBox.tsx';
import { findRemoteFaults } from './newRemote/addRemote.ts';
import { cloneRepository, openLocalRepository } from './repository.ts';
import { ErrorLine } from '../look/ErrorLine.tsx';

/** The ways to open a repository: one of this computer, a copy from a server, one that was open before. */
export const GitWelcome = () => {
  const dispatch = useWindowDispatch();
  const isLoading = useWindowState(isRepositoryLoading);
  // Any problem that the git client reports shows the notice with the way to the options. The
  // boxes stay in place below it.
  const hasNoGit = useWindowState(({ gitContext }) => gitContext.gitClient.problem !== undefined);
  return (
    <main className="pane git-welcome">
      <div className="canvas">
        <div className="git-welcome-boxes" {...useBusy<HTMLDivElement>(isLoading)}>
          <h1>
            {getText('GIT_CONTEXT_TOP_BAR___REPOSITORY')}
            {help && <a href={help}>{getText('GIT_CONTEXT_WELCOME_SCREEN___HELP_LINK')}</a>}
          </h1>
          {isLoading && <progress className="thin" aria-label={getText('GIT_CONTEXT_TOP_BAR___REPOSITORY')} />}
          {hasNoGit && <MissingGit />}
          <div>
            <OpenBox />
            <Box title={getText('GIT_CONTEXT_TOP_BAR_SOURCE_SELECTOR___GITHUB_OPTION')}>
              <GithubBox onClone={(repositoryUrl) => void dispatch(cloneIntoFolder(repositoryUrl))} />
            </Box>
            <CloneBox />
          </div>
          <RecentBox />
        </div>
      </div>
    </main>
  );
};

/**
 * Worked out once, when the module loads. GitWelcome stands above it but reads it only while
 * rendering, which is later. Where it is empty or undefined, the heading has no link.
 */
const help = helpPage('repository');

const MissingGit = () => {
  const dispatch = useWindowDispatch();
  return (
    <p className="notice error" role="alert">
      <Icon name="circleX" className="icon error" />
      {getText('GIT_ERROR_PROBLEM_WITH_GIT_CLIENT')}
      <button type="button" className="button push" onClick={() => void dispatch(openOptions('git'))}>
        {getText('GIT_CONTEXT_TOP_BAR_OPEN_SETTINGS___BUTTON')}
      </button>
    </p>
  );
};

/**
 * Calls the same openLocalRepository as the rows of RecentBox, but without a path, since no folder
 * is known here yet.
 */
const OpenBox = () => {
  const dispatch = useWindowDispatch();
  return (
    <Box title={getText('GIT_CONTEXT_TOP_BAR_SOURCE_SELECTOR___THIS_COMPUTER_OPTION')}>
      <button type="button" className="welcome-row" onClick={() => void dispatch(openLocalRepository())}>
        <Icon name="folderOpen" />
        <span className="name">{getText('GIT_CONTEXT_WELCOME_SCREEN___BUTTON_TEXT')}</span>
      </button>
    </Box>
  );
};

/**
 * The patterns are joined by line breaks and put behind the last part of the hint in CloneBox. As
 * the texts are fetched at load, they don't change while the module lives.
 */
const addressForms = [
  getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_INFO_MESSAGE_URL_PATTERN_HTTPS'),
  getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_INFO_MESSAGE_URL_PATTERN_SSH'),
  getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_INFO_MESSAGE_URL_PATTERN_GIT'),
].join('\n');

/** Asks where the copy goes first. */
const cloneIntoFolder = (repositoryUrl: string): Thunk<Promise<void>> =>
  async function cloneIntoFolderAction(dispatch) {
    const title = getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_FILE_DIALOG_TITLE');
    // Waits for the person's choice. Without a folder, as when the dialog is left, nothing is
    // cloned and no message is shown from here.
    const destinationFolderPath = await dispatch(chooseFolder({ title, takesNew: true }));
    if (destinationFolderPath) await dispatch(cloneRepository({ repositoryUrl, destinationFolderPath }));
  };

const CloneBox = () => {
  const dispatch = useWindowDispatch();
  const [address, setAddress] = useState('');
  // Set only on submitting, so a fault stays in view while the address is corrected and goes with
  // the next attempt that has none.
  const [fault, setFault] = useState<string>();
  // The trimmed address is what gets checked and cloned, while the field keeps what was typed. An
  // address of spaces alone counts as empty and leaves the button disabled.
  const repositoryUrl = address.trim();
  return (
    <Box title={getText('GIT_CONTEXT_TOP_BAR_SOURCE_SELECTOR___URL_OPTION')}>
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and load a page in place of the
          // window's content.
          event.preventDefault();
          // Borrows the check that adding a remote uses. There is no name to judge here, so only
          // the fault of the address is taken from the result and one about the name is ignored.
          const { url } = findRemoteFaults({ remoteName: '', remoteUrl: repositoryUrl }, []);
          setFault(url);
          // Starts only with an address that has no fault. It tests the fresh url and not fault,
          // because the state set one line above is not visible until the next render.
          if (repositoryUrl && !url) void dispatch(cloneIntoFolder(repositoryUrl));
        }}
      >
        <input
          className="input"
          spellCheck={false}
          aria-label={getText('GIT_CONTEXT_TOP_BAR_SOURCE_SELECTOR___URL_OPTION')}
          placeholder={getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_URL_PLACEHOLDER')}
          aria-invalid={fault !== undefined}
          value={address}
          onChange={({ target }) => setAddress(target.value)}
        />
        <button type="submit" className="button" disabled={repositoryUrl === ''}>
          {getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_BUTTON')}
        </button>
        {fault && <ErrorLine>{fault}</ErrorLine>}
        <p className="secondary">
          {getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_INFO_MESSAGE_1')}
          <a href={gitAddressHelp}>{getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_INFO_MESSAGE_2')}</a>
          {`${getText('GIT_CONTEXT_TOP_BAR_CLONE_REPO_INFO_MESSAGE_3')}\n${addressForms}`}
        </p>
      </form>
    </Box>
  );
};

const RecentBox = () => {
  const dispatch = useWindowDispatch();
  // The path is the key of a row, so each may stand in the list only once. The first row takes the
  // focus when it appears, so that Enter opens it without the pointer. Removing a row is a
  // separate button beside it, as buttons can't be nested.
  const repositories = useWindowState(({ recent }) => recent.recentRepositories);
  return (
    <Box title={getText('GIT_CONTEXT_WELCOME_SCREEN___RECENT_REPOSITORIES')}>
      {repositories.length === 0 && (
        <p className="welcome-empty">{getText('GIT_CONTEXT_WELCOME_SCREEN___NO_RECENT_REPOSITORY_FOUND')}</p>
      )}
      <ul>
        {repositories.map(({ path, pathToFolder, folderName, remoteLabel }, index) => (
          <li key={path} className="git-recent">
            <button
              type="button"
              className="welcome-row"
              autoFocus={index === 0}
              title={path}
              onClick={() => void dispatch(openLocalRepository(path))}
            >
              <Icon name={{ drawing: folderGit }} />
              <span className="name">
                {folderName}
                <small>{pathToFolder}</small>
              </span>
              <span className="when">{remoteLabel}</span>
            </button>
            <ActionButton
              icon="x"
              text={getText('TOOLTIPS___REMOVE_REPOSITORY_FROM_RESENT_LIST')}
              run={removeRecentRepository(path)}
            />
          </li>
        ))}
      </ul>
    </Box>
  );
};

/**
 * The common frame of the boxes above: a heading with whatever content is handed in below it.
 */
const Box = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => (
  <section className="box">
    <h2 className="box-header">{title}</h2>
    {children}
  </section>
);
