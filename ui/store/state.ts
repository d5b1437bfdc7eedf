import { appearance } from '../shell/appearance.ts';
import { history } from './history.ts';
import { layout } from './layout.ts';
import { mainModel } from './mainModel.ts';
import type { PlainAction } from './slice.ts';

/** Every part of the window's state, each in the file that owns it. */
const slices = {
  mainModel,
  layout,
  history,
  appearance,
};

type Slices = typeof slices;

export type WindowState = { readonly [Name in keyof Slices]: ReturnType<Slices[Name]['reducer']> };

/** An action that changes nothing gives back the same state. */
export const reduceWindow = (state: Partial<WindowState>, action: PlainAction): WindowState => {
  const changes: Record<string, unknown> = {};
  for (const [name, { reducer }] of Object.entries(slices)) {
    const before = state[name as keyof WindowState];
    const after = (reducer as (state: unknown, action: PlainAction) => unknown)(before, action);
    if (after !== before) changes[name] = after;
  }
  return Object.keys(changes).length > 0 ? ({ ...state, ...changes } as WindowState) : (state as WindowState);
};
