import { createGitError } from '../../../../common/git/errorCodes.ts';
import { getTargetText } from '../../../../config/texts/getText.ts';
import { wordingOfProvider } from '../../../../config/texts/providerWording.ts';
import { isResponseError } from '../../../http/responses.ts';
import type { GitlabApi } from './api.ts';

/**
 * People who may not merge or approve get the same "401 Unauthorized" as those who aren't known. Only another question
 * tells whether the token is still good.
 */
export const explainRefusal =
  (ask: GitlabApi['ask']) =>
  async (error: unknown): Promise<never> => {
    if (!isUnauthorized(error)) throw error;
    const isTokenRefused = await ask('GET /user').then(() => false, isUnauthorized);
    if (isTokenRefused) throw error;
    const message = getTargetText(wordingOfProvider('gitlab'), 'DATA_SOURCE_MANAGER__ERROR_WRONG_PERMISSIONS');
    throw createGitError('providerNotEnoughPermissions', message);
  };

const isUnauthorized = (error: unknown): boolean => isResponseError(error) && error.status === 401;
