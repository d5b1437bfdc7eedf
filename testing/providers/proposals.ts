/*
 * Keeps the pull requests of a test repository in memory and merges them with real git commands.
 * `createProposals` returns functions over one closed-over list, in which opening adds a proposal
 * and the others look it up or change it in place. Reviews, closing and merging each set the state
 * and also leave an entry in the threads, so a proposal and its story stay in step.
 */
import type { TestRepository } from '../gitRepository.ts';

export interface Person {
  readonly id: number;
  readonly username: string;
  readonly name: string;
}

const ann: Person = { id: 11, username: 'ann', name: 'Ann Miller' };
const bob: Person = { id: 12, username: 'bob', name: 'Bob Stone' };
export const people = [ann, bob];

/** A pull request, whatever the provider's name for it. */
export interface Proposal {
  readonly number: number;
  title: string;
  description: string;
  state: 'open' | 'closed' | 'merged';
  readonly source: string;
  readonly target: string;
  readonly author: Person;
  /** The fork that contains the branch, if any. */
  readonly fork?: Fork | undefined;
  reviewers: readonly Person[];
  /** Empty if the provider doesn't support assignees. */
  assignees: readonly Person[];
  /** The last review of each person. */
  readonly verdicts: Map<Person, Verdict>;
  readonly threads: Thread[];
  readonly created: string;
  mergeCommit?: string;
  /** The number of changes so far. */
  version: number;
}

interface Fork {
  readonly owner: Person;
  /** Undefined if the fork was deleted. */
  readonly address?: string;
}

export type Verdict = 'approved' | 'approvedWithSuggestions' | 'waitingForAuthor' | 'changesRequested';

/** A comment with its replies, or an event. */
export interface Thread {
  readonly id: number;
  readonly entries: Entry[];
}

export interface Entry {
  readonly id: number;
  readonly created: string;
  readonly author: Person;
  readonly event: 'opened' | 'said' | 'closed' | 'merged' | 'reset' | Verdict;
  text: string;
  version: number;
}

/**
 * People are compared by identity, so a filter needs the very objects of `people`, as `findPeople`
 * returns them. A field that is left out doesn't filter.
 */
export interface Wanted {
  readonly state?: Proposal['state'] | undefined;
  readonly author?: Person | undefined;
  readonly reviewer?: Person | undefined;
  readonly assignee?: Person | undefined;
  readonly source?: string | undefined;
  readonly target?: string | undefined;
}

export type Proposals = ReturnType<typeof createProposals>;

/** The pull requests of one repository, in a form that all imitated providers share and convert to their own. */
export const createProposals = (repository: TestRepository) => {
  // The number of a proposal is its position plus one, which is how `find` gets it back. Removing
  // or reordering would break that.
  const all: Proposal[] = [];
  // Threads and entries of all proposals draw on this one counter, so `findEntry` and
  // `removeEntry` need no proposal to find an id.
  let lastId = 100;
  let time = Date.parse('2026-03-31T09:00:00Z');
  // Steps one minute per call, so that times are distinct and follow the order of events, the same
  // in each run.
  const now = () => new Date((time += 60_000)).toISOString();

  const find = (number: number | string | undefined): Proposal => {
    const found = all[Number(number) - 1];
    if (!found) throw new Error(`There is no pull request ${number}`);
    return found;
  };
  const write = (author: Person, event: Entry['event'], text = ''): Entry => ({
    id: (lastId += 1),
    created: now(),
    author,
    event,
    text,
    version: 0,
  });
  /** Adds a comment, either as a reply or as a new thread. */
  const addEntry = (
    proposal: Proposal,
    {
      author,
      event,
      text = '',
      threadId,
    }: Pick<Entry, 'author' | 'event'> & { text?: string | undefined; threadId?: number },
  ): Entry => {
    const entry = write(author, event, text);
    // Without a `threadId`, or with an unknown one, nothing is found and the entry starts a thread
    // that takes over its id: entry 101 opens thread 101.
    const thread = proposal.threads.find(({ id }) => id === threadId);
    if (thread) thread.entries.push(entry);
    else proposal.threads.push({ id: entry.id, entries: [entry] });
    return entry;
  };

  return {
    find,
    addEntry,
    open: (
      given: Pick<Proposal, 'title' | 'source' | 'target' | 'author'> &
        Partial<Pick<Proposal, 'description' | 'fork' | 'reviewers' | 'assignees'>>,
    ) => {
      // What is given overrides the defaults above it, but not the number, state and other fields
      // below it.
      const proposal: Proposal = {
        description: '',
        reviewers: [],
        assignees: [],
        ...given,
        number: all.length + 1,
        state: 'open',
        verdicts: new Map(),
        threads: [],
        created: now(),
        version: 0,
      };
      all.push(proposal);
      return proposal;
    },
    /** Lists the matching pull requests, the newest first. */
    list: ({ state, author, reviewer, assignee, source, target }: Wanted): readonly Proposal[] =>
      all
        .filter(
          (each) =>
            (!state || each.state === state) &&
            (!author || each.author === author) &&
            (!reviewer || each.reviewers.includes(reviewer)) &&
            (!assignee || each.assignees.includes(assignee)) &&
            (!source || each.source === source) &&
            (!target || each.target === target),
        )
        .toReversed(),
    // Without a verdict the person's last one is withdrawn, which is recorded as 'reset'. A new
    // verdict replaces the old one in the map, while the threads keep both events.
    judge: (proposal: Proposal, author: Person, verdict: Verdict | undefined): void => {
      if (verdict) proposal.verdicts.set(author, verdict);
      else proposal.verdicts.delete(author);
      addEntry(proposal, { author, event: verdict ?? 'reset' });
    },
    close: (proposal: Proposal, author: Person): void => {
      proposal.state = 'closed';
      addEntry(proposal, { author, event: 'closed' });
    },
    merge: (proposal: Proposal, author: Person): void => {
      const { source, target, title } = proposal;
      // Git prints the id of the merged tree on the first line, possibly followed by messages. The
      // commit is made from that tree without a checkout, with the target as its first parent.
      const [tree = ''] = repository.git('merge-tree', '--write-tree', target, source).split('\n');
      proposal.mergeCommit = repository.git('commit-tree', tree, '-p', target, '-p', source, '-m', `Merge: ${title}`);
      repository.git('update-ref', `refs/heads/${target}`, proposal.mergeCommit);
      // Set only after git has moved the branch, so a command that throws leaves the proposal in
      // its earlier state.
      proposal.state = 'merged';
      addEntry(proposal, { author, event: 'merged' });
    },
    /** Finds a comment in any thread. */
    findEntry: (id: number | string | undefined): Entry => {
      const found = all
        .flatMap(({ threads }) => threads.flatMap(({ entries }) => entries))
        .find((entry) => entry.id === Number(id));
      if (!found) throw new Error(`Nobody has said ${id}`);
      return found;
    },
    removeEntry: (id: number | string | undefined): void => {
      for (const { threads } of all) {
        for (const { entries } of threads) {
          const index = entries.findIndex((entry) => entry.id === Number(id));
          if (index >= 0) entries.splice(index, 1);
        }
        // Looking for one emptied thread is enough: ids are unique, so a call takes away at most
        // one entry. A thread that loses its first entry but has replies remains, with its id
        // unchanged.
        const emptied = threads.findIndex(({ entries }) => entries.length === 0);
        if (emptied >= 0) threads.splice(emptied, 1);
      }
    },
  };
};

/**
 * Accepts ids as numbers or text, and user names: 11, '11' and 'ann' all find Ann. The result has
 * the order of `people` and contains nobody twice, even if an id is repeated; unknown ones are
 * ignored.
 */
export const findPeople = (ids: readonly (number | string | undefined)[] = []): readonly Person[] =>
  people.filter(({ id, username }) => ids.some((given) => given === username || Number(given) === id));
