import type { ErdLayout } from '../diagrams/layout/record.ts';
import { createSlice } from './slice.ts';

export const emptyLayout: ErdLayout = { erd: [], buckets: [], decorativeSymbols: [] };

/** Where the objects of the open model are drawn. The operations on it are functions from layout to layout. */
export const layout = createSlice(emptyLayout, {
  layoutChanged: (_, { layout: changed }: { readonly layout: ErdLayout }) => changed,
});

export const { layoutChanged } = layout.actions;
