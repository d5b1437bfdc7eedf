/*
 * Checks that rewriting the text of a focused editor keeps the marked word marked, whichever line
 * breaks the old and the new text use.
 */
import type { Ace } from 'ace-builds';
import { expect, test } from 'vitest';
import { ace } from './ace.tsx';
import { rewriteText } from './rewriteText.tsx';

test.each([
  ['a\nwide street', 'one\na\nnarrow street'],
  ['a\rwide street', 'one\ra\rnarrow street'],
  ['a\n\rwide street', 'one\n\r\na\n\n\rnarrow street'],
])('a person stays at their word while %j becomes %j', (from, to) => {
  const session = new ace.EditSession(from);
  const row = session.getLength() - 1;
  session.selection.setRange(new ace.Range(row, 'wide '.length, row, 'wide street'.length));
  // `rewriteText` reads only these two members here, and the focus makes it apply differences
  // instead of replacing the whole text.
  rewriteText({ session, isFocused: () => true } as Ace.Editor, to);
  expect(session.getDocument().getAllLines()).toEqual(to.split(/\r\n|\r|\n/));
  expect(session.getTextRange(session.selection.getRange())).toBe('street');
});
