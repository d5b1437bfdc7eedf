import { createGitError } from '../../../../common/git/errorCodes.ts';
import { isResponseError } from '../../../http/responses.ts';
import { findProviderMessage } from '../explainFailure.ts';

/** Who may not merge or approve gets the same status as who isn't known, although the token is fine. */
export const explainRefusal = (error: unknown): never => {
  if (!isResponseError(error) || error.status !== 401) throw error;
  throw createGitError('providerNotEnoughPermissions', findProviderMessage(error.body));
};
