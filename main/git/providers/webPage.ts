import { createGitError } from '../../../common/git/errorCodes.ts';

/** Services answer with data. A page comes from somebody who stands in between, often as if all were well. */
export const isWebPage = (body: unknown): boolean => typeof body === 'string' && /^\s*</.test(body);

export const createPageError = (address: string): Error => {
  const { origin, host } = new URL(address);
  return createGitError(
    'providerHostIssue',
    `A web page has come from ${host} in place of data: most likely a sign-in of your network, or a proxy that holds the request back. Open ${origin} in your browser to see what it says, then try again.`,
  );
};
