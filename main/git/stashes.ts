import { refuse } from '../../common/git/errorCodes.ts';
import type { Stash } from '../../common/git/records.ts';
import type { Repository } from './repository.ts';

export const getStashes = async ({ git }: Repository): Promise<readonly Stash[]> =>
  (await git(['stash', 'list', '--format=%H%x00%aI%x00%gs']))
    .split('\n')
    .filter(Boolean)
    .map((line, index) => {
      const [hash = '', date = '', message = ''] = line.split('\0');
      return { hash, ref: `stash@{${index}}`, date, message };
    });

/**
 * Each new stash moves the others down, so their place is looked up when it is needed. A branch or a tag may be called
 * "stash" too.
 */
export const findStashReference = async (repository: Repository, hash: string): Promise<string> => {
  const found = (await getStashes(repository)).find((stash) => stash.hash === hash);
  if (!found) throw refuse('The stash does not exist anymore.');
  return `refs/${found.ref}`;
};
