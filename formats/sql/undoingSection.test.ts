/*
 * Puts different marks for the way down into the same script and expects `withoutUndoingSection`
 * to blank only their section.
 */
import { expect, test } from 'vitest';
import { withoutUndoingSection } from './undoingSection.ts';

test.each([
  '-- +goose Down',
  '-- migrate:down transaction:false',
  '-- Down Migration\r',
  '-- !Downs',
  '# --- !Downs',
  '-- //@UNDO',
])('what stands behind %s goes, up to the next way up', (down) => {
  // `-- Down payments` stands behind a statement, so it must not begin a section.
  const up = '-- Up\nCREATE TABLE a (a int); -- Down payments\n';
  const rest = withoutUndoingSection(`${up}${down}\nDROP TABLE a;\n${up}`);
  expect(rest.replaceAll(/ +$/gm, '')).toBe(`${up}\n\n${up}`);
});
