import { expect, test } from 'vitest';
import { emptyLayout } from '../../../model/layout.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { exampleTarget as target } from '../../../testing/examplePlugin.ts';
import { readTable } from '../../../testing/typedTables.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore, type Thunk } from '../../store/store.ts';
import { changeItemProperty } from '../items/changeItemProperty.ts';
import { connectFields } from '../relationships/connectFields.ts';

const path = ['staff', 'staff.no'];
const column = { category: 'field', path } as const;
const table = { category: 'collection', path: ['staff'] } as const;

const tick = (value: boolean): Thunk => changeItemProperty({ selected: column, fieldKeyword: 'primaryKey', value });
const list = (...keyIds: string[]): Thunk => {
  const value = [{ id: 'key', compositePrimaryKey: keyIds.map((keyId) => ({ keyId })) }];
  return changeItemProperty({ selected: table, fieldKeyword: 'primaryKey', value });
};

test.each<[string, { readonly into: Thunk; readonly out: Thunk }]>([
  ['the tick', { into: tick(true), out: tick(false) }],
  ['the list of the table', { into: list('staff.no', 'staff.at'), out: list('staff.at') }],
  [
    'a line from it',
    { into: connectFields({ fromPath: path, toPath: ['shift', 'shift.who'], isAlternative: false }), out: tick(false) },
  ],
])('by %s, a column becomes a key that is not null, and later what it was', (_, { into, out }) => {
  for (const required of [false, true]) {
    const collections = ['staff: | no int, at int', 'shift: | who int'].map(readTable);
    const mainModel: Model = { id: 'm', appTarget: target.target.link, modelName: 'Model', collections };
    const preloadedState = { mainModel, layout: emptyLayout, targets: new Map([[target.target.link, target]]) };
    const { dispatch, getState } = createWindowStore({ services: {} as WindowServices, preloadedState });
    const getColumn = () => getItemByPath(getState().mainModel, path) as Field | undefined;
    dispatch(changeItemProperty({ selected: column, fieldKeyword: 'required', value: required }));

    dispatch(into);
    expect(getColumn()).toMatchObject({ primaryKey: true, required: true });
    dispatch(out);
    expect([getColumn()?.primaryKey, getColumn()?.required].map(Boolean)).toEqual([false, required]);
    expect(getColumn()).not.toHaveProperty('quorvelanMeta');
  }
});
