import { createGitError, type GitErrorCode } from '../../common/git/errorCodes.ts';
import { describeModelSource, type ModelSourceMeta } from '../../common/git/modelSource.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';
import { isReadFailure } from '../../formats/reading/readFailure.ts';
import { runLong } from '../frame/longRun/longRun.ts';
import type { FetchedModel } from '../lifecycle/hooks.ts';
import { showProviderError } from '../providers/providerFailures.ts';
import type { Thunk } from '../store/store.ts';
import { ensureAccount } from './ensureAccount.ts';
import { findAccount, isMissing, readRemoteFile } from './remoteFiles.ts';

const title = getText('MODEL_SHARE_MANAGER__MODAL_OPEN_MODEL_FROM_URL');

/**
 * The text of a model that lives elsewhere. Nothing comes back when the person was told why not, or cancelled. `isLinked`
 * when they have followed a link, and may not know what is behind it.
 */
export const fetchModel = (source: ModelSourceMeta, isLinked = false): Thunk<Promise<FetchedModel | undefined>> =>
  async function fetchModelAction(dispatch) {
    const { name } = describeModelSource(source);
    const message = getText('DATA_SOURCE_MANAGER__MODAL_DOWNLOADING_FILE_SPINNER_TITLE', { fileName: name });
    try {
      const file = await dispatch(runLong({ title, message }, () => dispatch(readRemoteFile(source))));
      return file && { name, ...file };
    } catch (error) {
      return (await dispatch(showErrorOrConnect(explain(error, source, isLinked), source)))
        ? dispatch(fetchModel(source, isLinked))
        : undefined;
    }
  };

/**
 * Shows why a model couldn't be read, or offers to connect to its server. Returns whether the person has connected,
 * since a second attempt may work then.
 */
const showErrorOrConnect = (error: unknown, source: ModelSourceMeta): Thunk<Promise<boolean>> =>
  async function showErrorOrConnectAction(dispatch) {
    const account = source.type === 'gitProviderApi' ? await dispatch(findAccount(source)) : undefined;
    if (source.type === 'gitProviderApi' && !account) {
      const message = getText('MODEL_SHARE_MANAGER__MODAL_ERROR_AUTHORIZATION_REQUIRED');
      return dispatch(ensureAccount(source, title, message));
    }
    await dispatch(showProviderError(error, { selectedConnectionId: account?.id }));
    return false;
  };

const explain = (error: unknown, source: ModelSourceMeta, isLinked: boolean): unknown => {
  if (isReadFailure(error)) {
    if (source.type !== 'shareableModelLink') return error;
    const cause = new Error(`${error.message}\n${source.shareableModelParams.downloadUrl}`);
    return error.status === undefined ? cause : explainAnswer(error.status, cause);
  }
  // A file that a provider hides from the person looks like one that isn't there.
  if (isMissing(error)) return createGitError('providerHostIssue', isLinked ? goneBehindLink : gone);
  const { code, status } = error as { readonly code?: GitErrorCode; readonly status?: number };
  const refused = code && refusals[code]?.[isLinked ? 'link' : 'file'];
  if (refused) {
    const message = getText(refused);
    // What it means for the model comes first, and then what the provider says, which may begin with the same words.
    return (error as Error).message.startsWith(message) ? error : createGitError(code, message, { cause: error });
  }
  return isLinked && code === undefined && status !== undefined ? explainAnswer(status, error) : error;
};

const gone = getText('DATA_SOURCE_MANAGER__ERROR_NOT_FOUND');
const goneBehindLink = getText('MODEL_SHARE_MANAGER__MODAL_ERROR_NOT_EXIST_OR_NOT_AUTHORIZED').replaceAll('<br>', '\n');

const refusals: Partial<Record<GitErrorCode, { readonly link: TextKey; readonly file: TextKey }>> = {
  providerBadCredentials: {
    link: 'MODEL_SHARE_MANAGER__MODAL_ERROR_NOT_AUTHORIZED',
    file: 'DATA_SOURCE_MANAGER__ERROR_BAD_CREDENTIALS',
  },
  providerPermissionsError: {
    link: 'MODEL_SHARE_MANAGER__MODAL_ERROR_NOT_AUTHORIZED',
    file: 'DATA_SOURCE_MANAGER__ERROR_WRONG_PERMISSIONS',
  },
};

/** The server behind a link has answered, but not with a model. */
const explainAnswer = (statusCode: number, cause: unknown): Error => {
  if (statusCode === 404) return createGitError('providerHostIssue', goneBehindLink, { cause });
  if (statusCode === 401 || statusCode === 403) {
    return createGitError('providerBadCredentials', getText('MODEL_SHARE_MANAGER__MODAL_ERROR_NOT_AUTHORIZED'), {
      cause,
    });
  }
  const message = getText('MODEL_SHARE_MANAGER__MODAL_ERROR_SOMETHING_WRONG_WITH_CODE', { statusCode });
  return createGitError('providerHostIssue', message, { cause });
};
