import { createGitError, type GitErrorCode } from '../../common/git/errorCodes.ts';
import { getDefaultRemote, maskAddress, parseRemoteAddress } from '../../common/git/remoteAddress.ts';
import type { GitProviderId } from '../../common/git/providers.ts';
import type { GitFailure } from '../../common/git/records.ts';
import { isCancellation } from '../../common/cancellation.ts';
import { shortenList } from '../../common/shortenList.ts';
import { findText, getText, type TextKey, type TextValues } from '../../config/texts/getText.ts';
import { wordingOfProvider } from '../../config/texts/providerWording.ts';
import { closeButton, showMessageBox } from '../frame/dialogs/messageBox.ts';
import { reportError } from '../frame/errors/reportError.ts';
import { guessProvider } from '../providers/connectionForm.ts';
import { showProviderError } from '../providers/providerFailures.ts';
import type { Thunk } from '../store/store.ts';
import type { GitScreen } from './gitContext.ts';
import { showGitScreen } from './gitMenu.ts';
import { getWebAddress } from './remotes.ts';
import { findRepositoryAccount, findRepositoryAddress } from './repositoryAccount.ts';

const texts: Readonly<Partial<Record<GitErrorCode, TextKey>>> = {
  isNotGitRepositoryFolder: 'GIT_ERROR_NOT_A_GIT_REPOSITORY',
  isGitRepositorySubFolder: 'GIT_ERROR_SELECTED_FOLDER_A_GIT_REPOSITORY_SUBFOLDER',
  mergeConflictsPresent: 'GIT_ERROR_HAVE_CONFLICTS_TO_RESOLVE',
  notEmptyRepoCloneDestinationFolder: 'GIT_ERROR_NOT_EMPTY_CLONE_DESTINATION_FOLDER',
  timeout: 'GIT_ERROR_GIT_COMMAND_TIMEOUT',
  remoteUnreachable: 'GIT_ERROR_REMOTE_UNREACHABLE',
  solveConflictCommitProblem: 'GIT_ERROR_SOLVE_CONFLICT_COMMIT_PROBLEM',
  autoResolveConflictCommitProblem: 'GIT_ERROR_AUTO_RESOLVE_CONFLICT_COMMIT_PROBLEM',
  folderDoesNotExist: 'GIT_ERROR_SELECTED_FOLDER_DOES_NOT_EXIST',
  remoteBrachNotExist: 'GIT_ERROR_REMOTE_BRANCH_DOES_NOT_EXIST',
  writeAccessToRepositoryNotGranted: 'GIT_ERROR_READ_ONLY_ACCESS',
  repositoryNotFound: 'GIT_ERROR_REPOSITORY_NOT_FOUND',
  couldNotReadFromRemoteRepository: 'GIT_ERROR_MODAL_SSH_AUTH_ISSUE',
  sslCertificateValidationFailed: 'GIT_ERROR_MODAL_SSL_CERTIFICATE_ISSUE_MESSAGE',
  providerBadCredentials: 'GIT_ERROR_PROVIDER_BAD_CREDENTIALS',
  providerHostIssue: 'GIT_ERROR_REPOSITORY_NOT_FOUND',
  requestConflictError: 'GIT_ERROR_REQUEST_CONFLICT',
  gitProviderDoesNotSupport: 'GIT_FETCH_REPO_FORKS_DATA_UNSUPPORTED_ERROR_MESSAGE',
  providerRateLimitError: 'GIT_PROVIDER_RATE_LIMIT_ERROR_MESSAGE',
};

interface WayOn {
  /** Recognizes the failure by git's own message. What it captures is a file or a folder that the text names. */
  readonly sign: RegExp;
  readonly text: TextKey;
  /** The screen on which the person can do what has to come first. */
  readonly screen?: GitScreen;
  readonly button?: TextKey;
}

/** Failures that are common, each with what the person can do about it. */
const waysOn: readonly WayOn[] = [
  {
    sign: /would be overwritten by (?:merge|checkout)/,
    text: 'GIT_ERROR_UNCOMMITTED_CHANGES',
    screen: 'commit',
    button: 'GIT_CONTEXT_MENU___COMMIT_LOCAL_CHANGES',
  },
  {
    sign: /\[rejected\].*\((?:fetch first|non-fast-forward)\)/,
    text: 'GIT_ERROR_NEW_REMOTE_COMMITS',
    screen: 'pull',
    button: 'GIT_CONTEXT_MENU___PULL_REMOTE_COMMITS',
  },
  {
    sign: /do not have the initial commit yet|Failed to resolve 'HEAD'/,
    text: 'GIT_ERROR_NO_COMMIT_YET',
    screen: 'commit',
    button: 'GIT_CONTEXT_MENU___COMMIT_LOCAL_CHANGES',
  },
  { sign: /Unable to create '(.*\.lock)': File exists/, text: 'GIT_ERROR_LOCKED' },
  { sign: /(?:cannot open|Unable to create) '(.*)': Permission denied/, text: 'GIT_ERROR_NO_RIGHTS' },
  {
    sign: /HOST IDENTIFICATION HAS CHANGED[^]*Add correct host key in (.*) to get rid/,
    text: 'GIT_ERROR_HOST_KEY_CHANGED',
  },
  { sign: /gpg failed to sign the data/, text: 'GIT_ERROR_NOT_SIGNED' },
  { sign: /No space left on device|Out of diskspace|^error: unable to write file/m, text: 'GIT_ERROR_DISK_FULL' },
  {
    sign: /is already checked out at '(.*)'|Cannot delete branch .* checked out at '(.*)'/,
    text: 'GIT_ERROR_BRANCH_IN_OTHER_FOLDER',
  },
];

interface KnownGitError {
  readonly errorCode: string | number | undefined;
  /** The values that its text names. */
  readonly errorData?: TextValues;
  /** The provider whose words the text takes, if the failure came from one. */
  readonly providerId?: GitProviderId | undefined;
  readonly errorMessage?: string;
}

/** What a failure means to a person; nothing where only git's own words tell. */
const getErrorMessageByCode = ({
  errorCode,
  errorData,
  providerId,
  errorMessage,
}: KnownGitError): string | undefined => {
  if ((errorCode === 'requestConflictError' || errorCode === 'refused') && errorMessage) return errorMessage;
  const key = texts[errorCode as GitErrorCode];
  return key && findText(providerId && wordingOfProvider(providerId), key, errorData);
};

const box = {
  type: 'error',
  buttons: closeButton,
} as const;

/** Shows what didn't work, unless the person has cancelled it at a question for a password. */
export const showGitError = (error: unknown, title = getText('GIT_ERROR_MODAL_GENERAL_TITLE')): Thunk<Promise<void>> =>
  async function showGitErrorAction(dispatch, getState) {
    // Git fails with plain errors. Any other kind is a fault of this window.
    if (error instanceof Error && error.name !== 'Error') return dispatch(reportError(error));

    const { code, message, repositoryUrl } = error as GitFailure;
    if (isCancellation(error) || code === 'authCanceledByUser') return;
    if (code === 'pushToProtectedBranchAzureDevOps') {
      const html = getText('GIT_ERROR_MODAL_PUSH_TO_PROTECTED_BRANCH_AZURE_DEV_OPS_MESSAGE');
      await dispatch(showMessageBox({ ...box, title, html }));
      return;
    }

    const { remotes, mergeConflicts } = getState().gitContext;
    const remote = getDefaultRemote(remotes);
    const ofOpen = remote && (getWebAddress(remote) ?? maskAddress(remote.ref));
    const url = repositoryUrl ?? ofOpen ?? getText('GIT_CONTEXT_TOP_BAR___REPOSITORY');
    const errorData = { n: mergeConflicts.length, repositoryUrl: url, url };
    const known = getErrorMessageByCode({ errorCode: code, errorData, errorMessage: message });
    if (known !== undefined && code === 'sslCertificateValidationFailed') {
      // The authority that it lacks is part of the connection, and a clone may come from another server.
      const address = repositoryUrl ? parseRemoteAddress(repositoryUrl) : findRepositoryAddress(getState());
      const server = address?.host;
      const failure = createGitError(code, known, { cause: new Error(shortenOutput(message)) });
      const connection = {
        selectedConnectionId: findRepositoryAccount(getState(), address)?.id,
        providerToSelect: server ? guessProvider(server) : undefined,
        domain: server,
      };
      return dispatch(showProviderError(failure, connection));
    }
    const way = known === undefined ? waysOn.find(({ sign }) => sign.test(message)) : undefined;
    if (way) return dispatch(showWayOn(way, message));
    const own = shortenOutput(message);
    await dispatch(
      showMessageBox({
        ...box,
        title,
        ...(known === undefined || saidByHooks.includes(code)
          ? { message: `${known ?? getText('GIT_ERROR_MODAL_GENERAL_MESSAGE')}\n\n${own}` }
          : { message: known, ...(known !== message && { details: message }) }),
      }),
    );
  };

/** A commit that ends conflicts is mostly refused by a hook of the repository, which says itself what it wants. */
const saidByHooks: readonly GitFailure['code'][] = ['solveConflictCommitProblem', 'autoResolveConflictCommitProblem'];

const showWayOn = ({ sign, text, button, screen }: WayOn, output: string): Thunk<Promise<void>> =>
  async function showWayOnAction(dispatch) {
    // "\tshop.json"
    const files = [...output.matchAll(/^\t(.+)$/gm)].flatMap(([, file]) => file ?? []);
    const named = sign.exec(output)?.slice(1).filter(Boolean) ?? [];
    const buttons: Readonly<Record<string, string>> = button ? { go: getText(button), ...box.buttons } : box.buttons;
    const choice = await dispatch(
      showMessageBox({
        type: 'error',
        title: getText('GIT_ERROR_MODAL_GENERAL_TITLE'),
        message: findText(undefined, text, { files: shortenList([...named, ...files]).join('\n') }),
        buttons,
        details: output,
      }),
    );
    if (choice === 'go' && screen) dispatch(showGitScreen(screen));
  };

/** Git may name thousands of files, and says last what is the matter with them. */
const shortenOutput = (output: string): string => {
  const lines = output.trimEnd().split('\n');
  return [...shortenList(lines.slice(0, -1)), ...lines.slice(-1)].join('\n');
};
