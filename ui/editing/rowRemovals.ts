import type { Id } from '../../model/ids.ts';
import { defineHook } from '../frame/hook.ts';
import type { Thunk } from '../store/store.ts';

/** Rows of the pane whose removal is a feature's business, by the `removeAction` of their group. */
export const rowRemovals = defineHook<{ readonly name: string; readonly remove: (rowId: Id) => Thunk<unknown> }>();
