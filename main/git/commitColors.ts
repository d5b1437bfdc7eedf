import { commitGraphColorCount, type HistoryCommit, type HistoryRef } from '../../common/git/records.ts';
import { toShortName } from '../../common/git/references.ts';

/** A commit in the format of git's log. */
export interface LoggedCommit {
  readonly date: string;
  readonly author: string;
  readonly message: string;
  /** "HEAD -> refs/heads/main, tag: refs/tags/v1" */
  readonly refNames: string;
  readonly commitHash: string;
  /** The hashes of the parents, with blanks between them. */
  readonly parents: string;
}

/** A line of the graph that leads to a commit further down. */
interface Lane {
  readonly parent: string;
  readonly color: number;
}

/** Adds the colours of the graph. Each line keeps its colour from one commit to the next. */
export const addColorsToCommits = (commits: readonly LoggedCommit[]): readonly HistoryCommit[] => {
  let lanes: readonly Lane[] = [];
  let lastColor = 0;
  const openLane = (parent: string): number => {
    lastColor = (lastColor + 1) % commitGraphColorCount;
    lanes = [...lanes, { parent, color: lastColor }];
    return lastColor;
  };

  const findColor = (hash: string, [firstParent, ...merged]: readonly string[]): number => {
    const arriving = lanes.find(({ parent }) => parent === hash);
    lanes = lanes.flatMap((lane) => {
      if (lane.parent !== hash) return [lane];
      return lane === arriving && firstParent ? [{ ...lane, parent: firstParent }] : [];
    });
    const color = arriving?.color ?? (firstParent ? openLane(firstParent) : lastColor);
    merged.forEach(openLane);
    return color;
  };

  return commits.map(({ refNames, parents: parentNames, ...commit }) => {
    const parents = parentNames.split(' ').filter(Boolean);
    const color = findColor(commit.commitHash, parents);
    return {
      ...commit,
      parents,
      color,
      refs: refNames
        .split(', ')
        .flatMap((name) => (isShown.test(name) ? [{ ...parseExtendedRefName(name), color }] : [])),
    };
  });
};

/** All other references are git's own: "grafted" where a clone begins, or a pull request that was fetched. */
const isShown = /^HEAD|^(tag: )?refs\/(heads|remotes|tags)\//;

const parseExtendedRefName = (refName: string): Pick<HistoryRef, 'name' | 'type'> => {
  const [, head, tag, fullName = ''] = /^(HEAD(?: -> |$))?(tag: )?(.*)$/s.exec(refName) ?? [];
  const name = toShortName(fullName);
  if (head) return { name: name || 'HEAD', type: 'head' };
  if (tag) return { name, type: 'tag' };
  return { name, type: fullName.startsWith('refs/remotes/') ? 'remoteBranch' : 'branch' };
};
