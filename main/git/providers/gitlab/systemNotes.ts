/*
 * Turns the text of a system note into events by trying one form after another: fixed sentences, a
 * new title, added commits, and finally sentences about people. The first form that fits ends the
 * search, while a text without any yields an empty list. One note can produce several events about
 * people, as it may name many of them.
 */
import type { ReviewAuthor, ReviewEvent, ReviewEventState } from '../../../../common/git/providers.ts';
import type { GitlabNote, GitlabUser } from './api.ts';

interface SystemNote extends Pick<GitlabNote, 'id' | 'body' | 'created_at'> {
  readonly author: Pick<GitlabUser, 'username' | 'name'>;
}

/** Parses the sentences in which GitLab reports events. Those about labels, tasks and mentions are ignored. */
export const readSystemNote = (note: SystemNote): readonly ReviewEvent[] => {
  const base = { id: String(note.id), created: note.created_at, author: toAuthor(note.author) };
  const text = note.body.trim();

  // The whole text must match, so a sentence that merely contains such words is no verdict.
  const state = verdicts[text];
  if (state) return [{ ...base, event: 'reviewed', state }];
  if (text === 'closed' || text === 'reopened' || text === 'merged') return [{ ...base, event: text }];

  // Both groups are greedy and tied to the ends of the text, so titles may contain asterisks and
  // line breaks themselves.
  const titles = /^changed title from \*\*([^]*)\*\* to \*\*([^]*)\*\*$/.exec(text);
  if (titles) {
    // Removes the marks around changed words but keeps the words: "Add {-all -}orders" becomes
    // "Add all orders", and "{+ **now**+}" becomes " **now**". The closing sign must equal the
    // opening one.
    const [from = '', to = ''] = titles.slice(1).map((title) => title.replace(/\{([-+])([^]*?)\1\}/g, '$2'));
    return [{ ...base, event: 'renamed', rename: { from, to } }];
  }
  if (/^added \d+ commits?\b/.test(text)) return [{ ...base, event: 'rescoped', commits: readCommits(text) }];

  // "requested review from @ann and @bob, and removed review request for @eve"
  return [
    ...text.matchAll(
      /(requested review from|removed review request for|unassigned|assigned to) ((?:@[\w.-]+(?:, | and )?)+)/g,
    ),
  ].flatMap(([, what = '', names = '']) =>
    [...names.matchAll(/@([\w.-]*\w)/g)].map(([, username = '']): ReviewEvent => {
      // The text has just the username, so that is also the name to display.
      const person = { username, displayName: username };
      // Events of the same note would otherwise share its id. Note 5 gives "5 requested review
      // from ann" and "5 requested review from bob.b".
      const id = `${base.id} ${what} ${username}`;
      switch (what) {
        case 'assigned to':
          return { ...base, id, event: 'assigned', assignee: person };
        case 'unassigned':
          return { ...base, id, event: 'unassigned', assignee: person };
        case 'requested review from':
          return { ...base, id, event: 'reviewRequested', reviewer: person };
        default:
          return { ...base, id, event: 'reviewRequestRemoved', reviewer: person };
      }
    }),
  );
};

const verdicts: Readonly<Record<string, ReviewEventState>> = {
  'approved this merge request': 'approved',
  'unapproved this merge request': 'reset',
  'requested changes': 'changesRequested',
};

/** "<li>c0ffee12 - Add orders</li>" */
const readCommits = (text: string) =>
  [...text.matchAll(/<li>([\da-f]{7,40}) - ([^]*?)<\/li>/g)].map(([, sha = '', message = '']) => ({
    id: sha,
    sha,
    message,
  }));

export const toAuthor = ({ username, name }: Pick<GitlabUser, 'username' | 'name'>): ReviewAuthor => ({
  username,
  displayName: name,
});
