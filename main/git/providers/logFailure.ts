import { createTextHider } from '../../../common/log/hideTexts.ts';
import type { ConnectionData } from '../../../common/git/providers.ts';
import { isResponseError } from '../../http/responses.ts';
import { writeGitLog } from '../gitLog.ts';
import type { ProviderCall } from './explainFailure.ts';

interface FailedCall extends ProviderCall {
  /** Other secrets of the request, since servers may quote what they don't understand. */
  readonly secrets?: readonly string[];
}

/** Logs a failed operation with all details that help to find the cause, but without the connection's secrets. */
export const logFailure = (error: unknown, { connectionData, operation, secrets = [] }: FailedCall): void => {
  const hide = createTextHider([...listSecrets(connectionData), ...secrets]);
  const { provider, connectWith, domain, username, organizationName, tokenExpirationDate } = connectionData;
  writeGitLog({
    message: `apiRequestError, ${hide(describe(error, operation))}`,
    data: hide({
      provider,
      authType: connectWith,
      host: domain,
      username,
      organizationName,
      ...(tokenExpirationDate && { tokenExpirationDate }),
      ...(isResponseError(error) && { details: error.body }),
    }),
  });
};

const describe = (error: unknown, operation: string): string => {
  if (!isResponseError(error)) return `${operation} failed with message: ${(error as Error).message}`;
  return `${operation} failed with status ${error.status} (${error.statusText}) for ${error.url}`;
};

const listSecrets = ({ password, accessToken, refreshToken }: Partial<ConnectionData>): readonly string[] =>
  [password, accessToken, refreshToken].filter((secret) => secret !== undefined);
