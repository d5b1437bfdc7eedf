/*
 * Turns the threads of an Azure DevOps pull request into review events. The type of the first
 * comment decides the path: text makes a discussion, while a system thread goes on to a second
 * switch over its named properties. What fits neither switch yields an empty list instead of an
 * error. Commits are looked up through the function that the caller passes in.
 */
import type {
  ReviewAuthor,
  ReviewComment,
  ReviewCommit,
  ReviewEvent,
  ReviewEventState,
} from '../../../../common/git/providers.ts';
import { threadProperties } from './constants.ts';
import type { AzureComment, AzureThread, AzureUser } from './routes.ts';

type FindCommits = (ids: readonly string[]) => Promise<readonly ReviewCommit[]>;

/** Converts a thread, which is a discussion or an event. Returns an empty list if it belongs to no review. */
export const readThread = async (thread: AzureThread, findCommits: FindCommits): Promise<readonly ReviewEvent[]> => {
  const { id, publishedDate: created, isDeleted, comments = [] } = thread;
  switch (comments[0]?.commentType) {
    case 'text':
      // One comment that is left keeps the whole discussion, including its deleted comments, which
      // `toComment` marks.
      if (comments.every((comment) => comment.isDeleted)) return [];
      return [{ id: String(id), created, event: 'thread', comments: comments.map(toComment) }];
    case 'system':
      return isDeleted ? [] : readSystemThread(thread, findCommits);
    default:
      return [];
  }
};

const readSystemThread = async (thread: AzureThread, findCommits: FindCommits): Promise<readonly ReviewEvent[]> => {
  const { id, publishedDate: created, properties = {}, identities = {} } = thread;
  const base = { id: String(id), created };
  // Values become text, so a vote of 10 matches the key '10', and a missing property becomes an
  // empty text.
  const textOf = (name: string) => String(properties[name]?.$value ?? '');
  // The property holds a key into `identities`, not the person.
  const personOf = (name: string) => identities[textOf(name)];

  switch (textOf('CodeReviewThreadType')) {
    case 'RefUpdate': {
      // The filter drops empty parts: 'a;b;' gives a and b, and a missing property gives no ids.
      const ids = textOf('CodeReviewRefNewCommits').split(';').filter(Boolean);
      return [{ ...base, event: 'rescoped', commits: await findCommits(ids) }];
    }
    case 'VoteUpdate': {
      const author = toAuthor(personOf('CodeReviewVotedByIdentity'));
      return [{ ...base, author, event: 'reviewed', state: votes[textOf(threadProperties.vote)] ?? 'commented' }];
    }
    case 'StatusUpdate': {
      const author = toAuthor(personOf('CodeReviewStatusUpdatedByIdentity'));
      // An unknown status makes no event, whereas an unknown vote above still counts as
      // 'commented'.
      const event = states[textOf(threadProperties.status).toLowerCase()];
      return event ? [{ ...base, author, event }] : [];
    }
    case 'ReviewersUpdate': {
      const author = toAuthor(personOf('CodeReviewReviewersUpdatedByIdentity'));
      const read = (change: 'Added' | 'Removed', event: 'reviewRequested' | 'reviewRequestRemoved') => {
        const person = personOf(`CodeReviewReviewersUpdated${change}Identity`);
        // A missing count is read as 0, so nothing is reported for it.
        if (!person || !Number(textOf(`CodeReviewReviewersUpdatedNum${change}`))) return [];
        // Thread 12 and person p give the id '12 p', which differs from that of the surrounding
        // event.
        return [{ id: `${base.id} ${person.id}`, created, author, event, reviewer: toAuthor(person) }];
      };
      return [
        {
          ...base,
          event: 'updated',
          addedReviewerEvents: read('Added', 'reviewRequested'),
          removedReviewerEvents: read('Removed', 'reviewRequestRemoved'),
        },
      ];
    }
    default:
      return [];
  }
};

const votes: Readonly<Record<string, ReviewEventState>> = {
  '10': 'approved',
  '5': 'approvedWithSuggestions',
  '0': 'reset',
  '-5': 'waitingForAuthor',
  '-10': 'rejected',
};

const states: Readonly<Record<string, 'merged' | 'closed' | 'reopened'>> = {
  completed: 'merged',
  abandoned: 'closed',
  active: 'reopened',
};

export const toComment = ({ id, publishedDate, author, content = '', isDeleted }: AzureComment): ReviewComment => ({
  id: String(id),
  created: publishedDate,
  author: toAuthor(author),
  message: content,
  ...(isDeleted && { isDeleted }),
});

/**
 * The display name falls back to the unique name, so `uniqueName` must be destructured first.
 */
const toAuthor = ({ uniqueName = '', displayName = uniqueName }: AzureUser = {}): ReviewAuthor => ({
  username: uniqueName,
  displayName,
});
