import type { Id } from '../../model/ids.ts';
import { createSlice } from './slice.ts';

/**
 * Which page the middle of the window shows. Names and kinds of the opened objects are the model's: `openTabs.ts` reads
 * both together, so a tab is gone while its object is, and back after an undo.
 */
export interface CentralPaneState {
  /** The object whose tab is in front. Absent while a page of the model is. */
  readonly id?: Id;
  /** The objects that have tabs. */
  readonly topTabs: readonly Id[];
  readonly bottomTabs: {
    /** The model's page that is in front, or was last. */
    readonly model: string;
    /** The page in front of each opened object. */
    readonly objects: Readonly<Record<Id, string>>;
  };
}

const initial: CentralPaneState = { topTabs: [], bottomTabs: { model: 'diagram', objects: {} } };

declare module './state.ts' {
  interface WindowState {
    readonly centralPane: CentralPaneState;
  }
}

const centralPane = createSlice('centralPane', initial, {
  /** A tab that is open already comes to the front. */
  topTabShown: (
    { topTabs, bottomTabs },
    { id, page }: { readonly id: Id; readonly page: string },
  ): CentralPaneState => ({
    id,
    topTabs: topTabs.includes(id) ? topTabs : [...topTabs, id],
    bottomTabs: { ...bottomTabs, objects: { ...bottomTabs.objects, [id]: page } },
  }),
  modelPageShown: ({ topTabs, bottomTabs }, page: string): CentralPaneState => ({
    topTabs,
    bottomTabs: { ...bottomTabs, model: page },
  }),
  topTabsClosed: ({ id, topTabs, bottomTabs }, closed: readonly Id[]): CentralPaneState => ({
    ...(id !== undefined && !closed.includes(id) && { id }),
    topTabs: topTabs.filter((each) => !closed.includes(each)),
    bottomTabs,
  }),
  /** What a model had open when it was last worked on; the defaults for a new one. */
  tabsRestored: (_, tabs: CentralPaneState | undefined): CentralPaneState => tabs ?? initial,
});

export const { modelPageShown, tabsRestored, topTabsClosed, topTabShown } = centralPane.actions;
