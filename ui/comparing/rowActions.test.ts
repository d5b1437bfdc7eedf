/*
 * Presses keys in a shown comparison and checks where they lead and what they decide. Each key
 * goes to pressTreeKey with the current rows and position, and the action that comes back is
 * dispatched before the next key is read.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { shopLayout as layout, shopModel } from '../../testing/exampleShop.ts';
import { showComparison } from '../../testing/shownComparison.ts';
import { comparedFileChanged, getComparedRows, getCurrentRow, getShownFile } from './comparing.ts';
import { getTakenSide } from './decide.ts';
import { pressTreeKey } from './rowActions.ts';

const [customers, orders] = shopModel.collections!;
const collections = [
  { ...customers!, description: 'Old' },
  { ...orders!, description: 'New' },
];
/**
 * Both sides share one layout, so the descriptions of the two tables are what differs.
 */
const sides = { left: { model: shopModel, layout }, right: { model: { ...shopModel, collections }, layout } };

/** The chosen row after some keys, and the side that "customers" is taken from. */
const press = (keys: string) => {
  const comparison = atOnce(compareModelObjects({ target: mongoDbTarget, ...sides }));
  const { dispatch, getState } = showComparison({ comparison, decisions: new Map() });
  // With the filter "all", rows without a difference can be reached too, such as
  // "customers/customerId".
  dispatch(comparedFileChanged({ filter: 'all', currentKey: 'customers' }));
  for (const pressed of keys.split(' ')) {
    const [key = '', modifier] = pressed.split('+').toReversed();
    // Read anew for each key, since the one before may have opened, closed or left a row.
    const rows = getComparedRows(getState());
    const place = {
      rows,
      index: rows.indexOf(getCurrentRow(getState())!),
      pageSize: 10,
      sight: getShownFile(getState())!,
    };
    const modifiers = { altKey: modifier === 'Alt', ctrlKey: modifier === 'Ctrl', metaKey: false };
    // Keys are separated by spaces in the test's string, so the space bar is written as a word.
    const action = pressTreeKey({ key: key === 'Space' ? ' ' : key, ...modifiers }, place);
    if (action) dispatch(action);
  }
  const row = comparison.differences.find((each) => each.key === 'customers')!;
  return [getCurrentRow(getState())!.row.key, getTakenSide(getShownFile(getState())!.decisions, row)];
};

// Without any decision "customers" counts as taken from the right, which is why Space turns it to
// the left. Ctrl+ArrowDown changes neither the row nor the side.
test.each([
  ['Alt+ArrowLeft', 'customers', 'left'],
  ['Alt+ArrowLeft Alt+ArrowRight', 'customers', 'right'],
  ['Space', 'customers', 'left'],
  ['Alt+ArrowDown', 'orders', 'right'],
  ['Alt+ArrowDown Alt+ArrowUp', 'customers', 'right'],
  ['ArrowRight ArrowRight', 'customers/customerId', 'right'],
  ['ArrowRight ArrowLeft ArrowDown', 'orders', 'right'],
  ['ArrowLeft', 'sales/collections', 'right'],
  ['Ctrl+ArrowDown', 'customers', 'right'],
])('%s leads from "customers" to "%s", and takes its %s side', (keys, row, side) => {
  expect(press(keys)).toEqual([row, side]);
});
