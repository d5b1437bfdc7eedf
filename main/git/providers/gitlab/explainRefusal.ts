import { createGitError } from '../../../../common/git/errorCodes.ts';
import { getText } from '../../../../config/texts/getText.ts';
import { wordingOfProvider } from '../../../../config/texts/providerWording.ts';
import { isResponseError } from '../../../http/responses.ts';

/** Who may not merge or approve gets the same status as who isn't known, although the token is fine. */
export const explainRefusal = (error: unknown): never => {
  if (!isResponseError(error) || error.status !== 401) throw error;
  // GitLab only says "401 Unauthorized".
  const message = getText(wordingOfProvider('gitlab'), 'DATA_SOURCE_MANAGER__ERROR_WRONG_PERMISSIONS');
  throw createGitError('providerNotEnoughPermissions', message);
};
