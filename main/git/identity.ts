import { hostname, userInfo } from 'node:os';
import { runGitProcess } from './gitProcess.ts';

/** Whoever never told git a name can commit all the same: under that of the computer's account. */
export const findIdentitySettings = async (folder: string): Promise<readonly string[]> => {
  const ask = (...args: readonly string[]) =>
    runGitProcess({ args, folder }).then(
      (said) => said.toString().trim(),
      () => '',
    );
  if (await ask('var', 'GIT_COMMITTER_IDENT')) return [];
  const { username } = userInfo();
  const account = { 'user.name': username, 'user.email': `${username}@${hostname()}` };
  const known = await Promise.all(Object.keys(account).map((key) => ask('config', '--get', key)));
  return Object.entries(account).flatMap(([key, value], index) => (known[index] ? [] : [`${key}=${value}`]));
};
