import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';

export interface SavingOptions {
  /** Changes go into the model's file by themselves, not only into a backup. */
  readonly isAutoSaveOn: boolean;
  /** New files end in ".qzv.json", so that people tell models from other data. */
  readonly hasOwnSuffix: boolean;
}

const settingsKey = 'savingOptions';

export const savingOptions = createSlice({ isAutoSaveOn: false, hasOwnSuffix: false } as SavingOptions, {
  savingOptionsChanged: (state, changes: Partial<SavingOptions>): SavingOptions => ({ ...state, ...changes }),
});

const { savingOptionsChanged } = savingOptions.actions;

export const restoreSavingOptions: Thunk = function restoreSavingOptionsAction(dispatch, _getState, { host }) {
  dispatch(savingOptionsChanged(host.start.settings[settingsKey] as Partial<SavingOptions>));
};

export const toggleAutoSave: Thunk = function toggleAutoSaveAction(dispatch, getState, { host }) {
  dispatch(savingOptionsChanged({ isAutoSaveOn: !getState().savingOptions.isAutoSaveOn }));
  void host.main.request('settings:set', { key: settingsKey, value: getState().savingOptions });
};
