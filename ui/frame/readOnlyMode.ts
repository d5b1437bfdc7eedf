import { createSlice } from '../store/slice.ts';
import type { WindowState } from '../store/state.ts';

/** A model that is shown for comparison, or as the history of a repository has it, is there to be looked at only. */
export const readOnlyModes = ['compMode', 'historyMode'] as const;

export type ReadOnlyMode = (typeof readOnlyModes)[number];

declare module '../store/state.ts' {
  interface WindowState {
    readonly readOnlyMode: ReadOnlyMode | undefined;
  }
}

const readOnlyMode = createSlice('readOnlyMode', undefined, {
  readOnlyModeChanged: (_, mode: ReadOnlyMode | undefined) => mode,
});

export const { readOnlyModeChanged } = readOnlyMode.actions;

/** Whatever is typed or dragged in such a window would be lost with it. */
export const isOnlyShown = ({ readOnlyMode: mode }: Pick<WindowState, 'readOnlyMode'>): boolean => mode !== undefined;

export const isLockedFor = ({ readOnlyMode: mode }: WindowState, modes: readonly ReadOnlyMode[] = []): boolean =>
  mode !== undefined && modes.includes(mode);
