/*
 * Compares a default typed into a field's properties with the same default read from a CREATE
 * TABLE script. Each case makes a table with an empty field and one that the script gave the
 * default, types the text into the first and expects equal stored values.
 */
import { expect, test } from 'vitest';
import { emptyLayout } from '../../../model/layout.ts';
import { modelOfDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { changeItemProperty } from './changeItemProperty.ts';

// Quotes come off plain text, so 'u' is stored bare and '0123' keeps its leading zero as text.
// They stay around an empty text and around 'now()', which would otherwise read as no default or
// as a call.
test.each([
  ['varchar', "'u'", 'u'],
  ['varchar', "''", "''"],
  ['varchar', "'now()'", "'now()'"],
  ['varchar', "'0123'", '0123'],
  ['datetime', 'GETDATE()', 'GETDATE()'],
  ['int', '5', 5],
  ['bit', '1', true],
])('the default of a %s that is typed as %s is stored as a script’s', async (type, typed, stored) => {
  const mainModel = await modelOfDdl(`CREATE TABLE t (typed ${type}, given ${type} DEFAULT ${typed});`);
  const preloadedState = { mainModel, layout: emptyLayout, targets: new Map([[target.target.link, target]]) };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
  const change = (value: string) => {
    const [{ id = '', properties = [] } = {}] = getState().mainModel.collections ?? [];
    const selected = { category: 'field', path: [id, properties[0]?.id ?? ''] } as const;
    dispatch(changeItemProperty({ selected, fieldKeyword: 'default', value }));
    return getState().mainModel.collections?.[0]?.properties?.map((field) => field.default);
  };

  expect(change(typed)).toEqual([stored, stored]);
  // An emptied input removes the default instead of storing an empty text, and the other field
  // keeps its own.
  expect(change('')).toEqual([undefined, stored]);
});
