import type { Credentials } from '../../common/git/channels.ts';
import { runGitProcess } from './gitProcess.ts';

/** Reads the credentials that git has stored for an address, without asking the person. */
export const extractGitCredentials = async (
  url: string,
): Promise<{ readonly username: string; readonly token: string } | undefined> => {
  const said = (await runCredentialCommand('fill', { url }).catch(() => '')).toString();
  const { username, password } = Object.fromEntries(said.split('\n').map((line) => line.split(/=(.*)/s, 2)));
  return username && password ? { username, token: password } : undefined;
};

export const storeGitCredentials = async (login: Credentials & { readonly url: string }): Promise<void> => {
  await runCredentialCommand('approve', login);
};

/** Each line is one value. Line breaks in a value are removed, since they could name another server. */
const runCredentialCommand = (
  command: 'fill' | 'approve',
  members: Partial<Credentials> & { readonly url: string },
) => {
  const lines = Object.entries(members).map(([key, value]) => `${key}=${value.replaceAll(/[\r\n\0]/g, '')}`);
  const environment = { GCM_INTERACTIVE: '0' };
  return runGitProcess({ args: ['credential', command], input: `${lines.join('\n')}\n\n`, environment });
};
