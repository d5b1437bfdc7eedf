/*
 * Hooks the JSON preview into the window: a model being shown clears what was typed before, and
 * unapplied schemas count as unsaved work.
 */
import type {} from '../../common/channels/samples.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { modelShown, unsavedWork } from '../lifecycle/hooks.ts';
import type { Thunk } from '../store/store.ts';
import { previewForgotten } from './jsonPreview.ts';
import { unappliedSchemas } from './unappliedSchemas.ts';

/**
 * A bare forgetModel would throw on load, its const being initialised only below.
 */
export const previewFeature: Feature = {
  hooks: [addToHook(modelShown, () => forgetModel), addToHook(unsavedWork, unappliedSchemas)],
};

const forgetModel: Thunk = function forgetModelAction(dispatch, _getState, { host }) {
  dispatch(previewForgotten());
  // Fails only when the main process is gone, and its workers with it.
  void host.main.request('samples:forgetModel', undefined).catch(() => {});
};
