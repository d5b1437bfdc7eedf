import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { TreeRowView, type TreeRowProps } from './TreeRowView.tsx';

test('a long name that was found is cut around the match, which is marked', () => {
  const row = { category: 'relationship', lines: [], item: { id: 'a' } };
  const props = { row, index: 0, name: 'fk_room_types_to_rooms', expression: /room_types/g };
  const shown = renderToStaticMarkup(<TreeRowView {...(props as unknown as TreeRowProps)} />);

  expect(shown.replace(/<span>(\w*)<\/span>/g, '$1')).toContain(
    '<span class="name">fk_</span><span><mark>room_types</mark></span><span class="name">_to_rooms</span>',
  );
});

test('the mark of a relationship says what is wrong, since a long name takes the room of the reason', () => {
  const row = { category: 'relationship', lines: [], item: { id: 'a' } };
  const props = { row, index: 0, name: 'fk_rooms', note: 'an end is missing', error: 'has error' };
  const shown = renderToStaticMarkup(<TreeRowView {...(props as unknown as TreeRowProps)} />);

  expect(shown).toMatch(/class="row-error"[^>]* title="an end is missing"/);
});
