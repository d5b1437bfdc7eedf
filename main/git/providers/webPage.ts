import { createGitError } from '../../../common/git/errorCodes.ts';

/**
 * Whether the answer is a web page. Services answer with data, so a page comes from a proxy or a login in between,
 * often with a successful status.
 */
export const isWebPage = (body: unknown): boolean => typeof body === 'string' && /^\s*</.test(body);

export const createPageError = (address: string): Error => {
  const { origin, host } = new URL(address);
  return createGitError(
    'providerHostIssue',
    `A web page has come from ${host} in place of data: most likely a sign-in of your network, or a proxy that holds the request back. Open ${origin} in your browser to see what it says, then try again.`,
  );
};
