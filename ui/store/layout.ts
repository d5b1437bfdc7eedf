import { emptyLayout, type ErdLayout } from '../../model/layout.ts';
import { createSlice } from './slice.ts';
import type { Thunk } from './store.ts';

declare module './state.ts' {
  interface WindowState {
    readonly layout: ErdLayout;
  }
}

/** Where the objects of the open model are drawn. */
const layout = createSlice('layout', emptyLayout, {
  layoutChanged: (_, { layout: changed }: { readonly layout: ErdLayout }) => changed,
});

export const { layoutChanged } = layout.actions;

/**
 * Lets an operation from `diagrams/layout/` work on the layout: `changeLayout((layout) => moveCollection(layout,
 * box))`.
 */
export const changeLayout = (change: (layout: ErdLayout) => ErdLayout): Thunk =>
  function changeLayoutAction(dispatch, getState) {
    dispatch(layoutChanged({ layout: change(getState().layout) }));
  };
