/*
 * Checks how the words of a command become a kind of script with a format, and a set of ids with
 * the names that weren't found.
 */
import { expect, test } from 'vitest';
import { jsonTarget } from '../../config/builtInTargets.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { getForwardScriptType, selectByNames } from './commandChoices.ts';

test('a kind that the target lacks is a sentence', () => {
  // No kind goes by `queries`, so the word comes back as a format still to be found.
  expect(getForwardScriptType(exampleTarget, 'script', 'queries')).toEqual({
    kindKey: 'TargetScript',
    format: 'queries',
  });
  expect(() => getForwardScriptType(jsonTarget, 'ddl')).toThrow('JSON does not support forward to DDL');
  expect(() => getForwardScriptType(jsonTarget, 'script')).toThrow(
    /engineering. Possible: --format=confluent, --outputType=json/,
  );
  // The key of a kind works like its format word, and no format is left over.
  expect(getForwardScriptType(jsonTarget, 'script', 'confluentSchemaRegistry')).toEqual({
    kindKey: 'confluentSchemaRegistry',
  });
});

// Inside a container, case counts: `Customers` is missing, while `CUSTOMERS` alone finds the
// entity.
test.each([
  [{ sales: [] }, ['sales', 'customers', 'orders', 'openOrders'], []],
  [{ sales: ['orders', 'Customers', 'openOrders (v)'] }, ['orders', 'openOrders'], ['sales:Customers']],
  [{ CUSTOMERS: [], crm: [] }, ['customers'], ['crm']],
  [{ archive: ['orders'] }, [], ['archive:orders']],
])('%o selects %o', (selected, ids, missing) => {
  expect(selectByNames(shopModel, selected)).toEqual({ ids: new Set(ids), missing });
});
