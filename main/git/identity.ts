import { hostname, userInfo } from 'node:os';
import { refuse } from '../../common/git/errorCodes.ts';
import { runGitProcess } from './gitProcess.ts';

/**
 * People who never told git their name can commit all the same: under that of the computer's account. People who have
 * several names tell git never to guess, and then nobody else guesses either.
 */
export const findIdentitySettings = async (folder: string): Promise<readonly string[]> => {
  const ask = (...args: readonly string[]) =>
    runGitProcess({ args, folder }).then(
      (said) => said.toString().trim(),
      () => '',
    );
  if (await ask('var', 'GIT_COMMITTER_IDENT')) return [];
  if ((await ask('config', '--type=bool', '--get', 'user.useConfigOnly')) === 'true') throw refuse(missingName);
  const { username } = userInfo();
  const account = { 'user.name': username, 'user.email': `${username}@${hostname()}` };
  const known = await Promise.all(Object.keys(account).map((key) => ask('config', '--get', key)));
  return Object.entries(account).flatMap(([key, value], index) => (known[index] ? [] : [`${key}=${value}`]));
};

const missingName = `Git doesn’t know under which name to commit here, and is told never to guess it (user.useConfigOnly). Tell it in the folder of the repository, then try again:

git config user.name "Ann Example"
git config user.email ann@example.com`;
