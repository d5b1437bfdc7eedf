/*
 * Checks which styles the lines of subclasses get on the model's own diagram and on a diagram
 * view.
 */
import { expect, test } from 'vitest';
import { getDbLevelOptions } from './subclassStyles.ts';

test('in a diagram view, lines of subclasses have the styles of that view', () => {
  const options = [
    { id: 'orders', autoWidth: false },
    { id: 'line', quorvelanStyles: { color: 'red' } },
  ];
  const view = { id: 'checkout', entities: [], relationships: [{ id: 'line', color: 'blue' }, { id: 'fk' }] };
  const question = { options, subclassIds: new Set(['line']), defaultStyle: { thickness: 2, color: 'grey' } };

  expect(getDbLevelOptions({ ...question, view: undefined })).toBe(options);
  // The view's blue wins over the stored red, the thickness of 2 comes from the default style, and
  // `fk` is dropped because it isn't the line of a subclass.
  expect(getDbLevelOptions({ ...question, view })).toEqual([
    { id: 'orders', autoWidth: false },
    { id: 'line', quorvelanStyles: { id: expect.any(String), thickness: 2, color: 'blue' } },
  ]);
});
