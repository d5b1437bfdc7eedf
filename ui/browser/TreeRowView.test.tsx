import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { TreeRowView, type TreeRowProps } from './TreeRowView.tsx';

test('a long name is cut in the middle while it is searched, too, and all that was found is marked', () => {
  const row = { category: 'relationship', lines: [], item: { id: 'a' } };
  const props = { row, index: 0, name: 'fk_room_types_to_rooms', expression: /room_types/g };
  const shown = renderToStaticMarkup(<TreeRowView {...(props as unknown as TreeRowProps)} />);

  expect(shown).toContain('class="long-name"');
  expect(shown.match(/(?<=<mark>)\w+/g)).toEqual(['room_', 'types']);
});

test('the mark of a relationship says what is wrong, since a long name takes the room of the reason', () => {
  const row = { category: 'relationship', lines: [], item: { id: 'a' } };
  const props = { row, index: 0, name: 'fk_rooms', note: 'an end is missing', error: 'has error' };
  const shown = renderToStaticMarkup(<TreeRowView {...(props as unknown as TreeRowProps)} />);

  expect(shown).toMatch(/class="row-error"[^>]* title="an end is missing"/);
});
