/*
 * Checks which side panes `isPaneShown` leaves in windows of several widths. Each row changes some
 * fields of a state where both panes are visible, then names the expected answer for the browser
 * and for the properties.
 */
import { expect, test } from 'vitest';
import { isPaneShown, type PanesState } from './panes.ts';

const both: PanesState = {
  objectBrowser: { isVisible: true },
  propertiesPane: { isVisible: true },
  isToolbarVisible: true,
};

// With usual widths, at 720 the browser leaves 720 - (44 + 12 + 250) = 414, enough for 350. The
// properties come after it and leave 108.
test.each<[string, Partial<PanesState>, boolean, boolean]>([
  ['both beside a page of a usual width', { windowWidth: 1024 }, true, true],
  ['only the browser, so that a page remains', { windowWidth: 720 }, true, false],
  ['instead, the properties that a person has opened', { windowWidth: 720, latest: 'propertiesPane' }, false, true],
  ['no pane, if there is only room for the page', { windowWidth: 500 }, false, false],
  ['none that a person has hidden', { windowWidth: 720, objectBrowser: { isVisible: false } }, false, true],
  ['both in a command, which has no window', {}, true, true],
])('a window shows %s', (_, panes, browser, properties) => {
  const shown = { ...both, ...panes };
  expect([isPaneShown(shown, 'objectBrowser'), isPaneShown(shown, 'propertiesPane')]).toEqual([browser, properties]);
});
