/*
 * Tries three edits on a column of a view whose query can't follow them. Each must leave the whole
 * state as it was, apart from a toast that names the property holding the query and leads to it.
 */
import { expect, test } from 'vitest';
import { emptyLayout } from '../../../model/layout.ts';
import { modelOfDdl } from '../../../testing/exampleDdl.ts';
import { exampleTarget } from '../../../testing/examplePlugin.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore } from '../../store/store.ts';
import { removeFields } from '../fields/removeFields.ts';
import { changeItemProperty } from '../items/changeItemProperty.ts';
import { duplicateSelected } from '../items/pasteItems.ts';
import { selectFields } from '../fields/selectFields.ts';

/**
 * The numbers in GROUP BY stand for places in the select list. Without column a the list would
 * have one entry, and the 2 would point at nothing.
 */
const model = await modelOfDdl('CREATE TABLE t (a int, b int); CREATE VIEW v AS SELECT a, b FROM t GROUP BY 1, 2');
const [view] = model.views!;
const path = [view!.id, view!.properties![0]!.id];

test.each([
  ['deleted', removeFields({ paths: [path] })],
  [
    'switched off',
    changeItemProperty({ selected: { category: 'field', path }, fieldKeyword: 'isActivated', value: false }),
  ],
  ['duplicated', duplicateSelected],
])('a column that can’t be %s leaves all as it is, and the person is led to the query', (_, edit) => {
  const targets = new Map([[exampleTarget.target.link, exampleTarget]]);
  const preloadedState = { targets, mainModel: model, layout: emptyLayout };
  const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, isChecked: true, preloadedState });
  // `duplicateSelected` takes no path and works on the selection. The state is captured
  // afterwards, so that selecting doesn't count as a change.
  dispatch(selectFields([path]));
  const before = getState();
  dispatch(edit);

  // Only the toast is exempted, so a change to the model, layout or selection would fail here.
  expect({ ...getState(), toast: before.toast }).toEqual(before);
  expect(getState().toast).toMatchObject({
    text: expect.stringContaining('“As select”'),
    remedy: { item: { category: 'view', path: [view!.id] }, property: 'As select' },
  });
});
