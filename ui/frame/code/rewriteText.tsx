import type { Ace } from 'ace-builds';
import { diffWordsWithSpace } from 'diff';
import { ace } from './ace.tsx';

/** In milliseconds. A person is waiting. */
const longestSearch = 100;

/** Replaces the text of an editor. Whoever is in it stays at their word, with what they have marked. */
export const rewriteText = (editor: Ace.Editor, text: string): void => {
  const { session } = editor;
  const changes = editor.isFocused()
    ? diffWordsWithSpace(joinLines(session.getValue()), joinLines(text), { timeout: longestSearch })
    : undefined;
  if (!changes) {
    session.setValue(text);
    return;
  }

  let place: Ace.Point = { row: 0, column: 0 };
  for (const { value, added, removed } of changes) {
    const end = moveBehind(place, value);
    if (removed) session.remove(ace.Range.fromPoints(place, end));
    else {
      if (added) session.insert(place, value);
      place = end;
    }
  }
  session.getUndoManager().reset();
};

/** The editor begins a new line at each line break, also at those of other systems. */
const joinLines = (text: string): string => text.replaceAll(/\r\n?/g, '\n');

const moveBehind = ({ row, column }: Ace.Point, text: string): Ace.Point => {
  const lineBreaks = text.split('\n').length - 1;
  const lastLine = text.length - text.lastIndexOf('\n') - 1;
  return { row: row + lineBreaks, column: lineBreaks > 0 ? lastLine : column + text.length };
};
