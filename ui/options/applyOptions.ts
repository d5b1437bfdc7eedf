/*
 * Carries a draft into the store, the main process and the open model, in an order that later
 * steps rely on: options are saved before the model is adapted to them, and packages are loaded
 * before target options are compared. If an awaited step fails, the rest is skipped and what came
 * before stays done.
 */
import { omit } from '../../model/objects.ts';
import { changeNamingConventionTarget } from '../editing/names/namingConvention.ts';
import { isModelOpen } from '../frame/activity.ts';
import { chooseAppearance } from '../frame/appearance.ts';
import { applyNamingConventions } from '../naming/applyNamingConventions.ts';
import { loadPackages } from '../plugins/loadPackages.ts';
import { saveOptions } from '../store/options.ts';
import type { Thunk } from '../store/store.ts';
import { saveTargetOptions, type OptionsByTarget } from '../store/targetOptions.ts';
import { getOptionGroups, type OptionsDraft } from './draft.ts';
import { applyOptionsToModel } from './applyOptionsToModel.ts';

/** Applies and saves a valid draft. */
export const applyOptions = (draft: OptionsDraft): Thunk<Promise<void>> =>
  async function applyOptionsAction(dispatch, getState, { host }) {
    // Taken before the first dispatch, since the former values decide below whether the folder
    // changed and what differs.
    const { options: before, targetOptions } = getState();
    dispatch(saveOptions({ ...before, ...getOptionGroups(draft) }));
    dispatch(chooseAppearance(draft.appearance === 'system' ? undefined : draft.appearance));
    if (draft.proxy) await host.main.request('proxy:change', draft.proxy);
    if (draft.paths.customPropertiesPath !== before.paths.customPropertiesPath) await dispatch(loadPackages());
    await dispatch(saveChangedTargetOptions(draft.targetOptions, targetOptions));
    if (!isModelOpen(getState())) return;

    await dispatch(changeNamingConventionTarget);
    dispatch(applyOptionsToModel(draft, before));
    if (draft.namingScope) await dispatch(applyNamingConventions(draft.namingScope));
  };

/**
 * If another folder of custom properties was chosen, its own files count. Options that it lacks, and those that the
 * person changed, are written there.
 */
const saveChangedTargetOptions = (drafted: OptionsByTarget, before: OptionsByTarget): Thunk<Promise<void>> =>
  async function saveChangedTargetOptionsAction(dispatch, getState) {
    // Keys of both sides, as a target may have options on only one of them.
    for (const target of Object.keys({ ...before, ...drafted })) {
      // The state is read anew, for it may hold the options of another folder by now. With `{a: 1,
      // b: 2}` before, `{a: 5}` in the folder and `{c: 3}` drafted, `b` is lacking: `{b: 2, c: 3}`
      // is saved, and the folder's `a` isn't overwritten.
      const lacking = omit(before[target] ?? {}, Object.keys(getState().targetOptions[target] ?? {}));
      const changes = { ...lacking, ...drafted[target] };
      if (Object.keys(changes).length > 0) await dispatch(saveTargetOptions(target, changes));
    }
  };
