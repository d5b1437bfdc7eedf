/*
 * Draws single rows to static markup, without a browser, and reads from it how a long name is cut
 * and what the error sign says. The props hold just a part of what the type asks for, hence the
 * casts.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { TreeRowView, type TreeRowProps } from './TreeRowView.tsx';

test.each([
  ['around a match in the middle', /room_types/g, 'fk_', '<mark>room_types</mark>', '_to_rooms'],
  ['as usual if its beginning was found', /fk_/g, '<mark>fk_</mark>', 'room_', 'types_to_rooms'],
  ['as usual if its end was found', /rooms/g, 'fk_room_', 'types_to_', '<mark>rooms</mark>'],
])('a long name is cut %s', (_, expression, ...parts) => {
  const row = { category: 'relationship', lines: [], item: { id: 'a' } };
  const props = { row, index: 0, name: 'fk_room_types_to_rooms', expression };
  const shown = renderToStaticMarkup(<TreeRowView {...(props as unknown as TreeRowProps)} />);
  const [, name = ''] = /class="long-name[^>]*>(.*)/.exec(shown) ?? [];
  // Each run of span tags becomes one cut, while `mark` tags stay within their piece. What stands
  // before the first cut is skipped below, and only as many pieces are compared as the case names.
  const pieces = name.replace(/<\/?span[^>]*>/g, '|').split(/\|+/);

  expect(pieces.slice(1, parts.length + 1)).toEqual(parts);
});

test('the mark of a relationship says what is wrong, since a long name takes the room of the reason', () => {
  const row = { category: 'relationship', lines: [], item: { id: 'a' } };
  const props = { row, index: 0, name: 'fk_rooms', note: 'an end is missing', error: 'has error' };
  const shown = renderToStaticMarkup(<TreeRowView {...(props as unknown as TreeRowProps)} />);

  expect(shown).toMatch(/class="row-error"[^>]* title="an end is missing"/);
});
