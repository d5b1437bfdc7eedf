/*
 * Gathers the lifecycle's commands, its start and its entries for three hooks in one object, so
 * that code listing a hook's entries needs no import of the modules that supply them.
 */
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { unappliedChanges } from './closeModel.ts';
import { typedTexts } from './backups/keptWork.ts';
import { keptWork, rememberedWithModel, unsavedWork } from './hooks.ts';
import { lifecycleCommands } from './lifecycleCommands.ts';
import { rememberedDecisions } from './linked/decidedFiles.ts';
import { startLifecycle } from './startLifecycle.ts';

export const lifecycleFeature: Feature = {
  commands: lifecycleCommands,
  hooks: [
    addToHook(unsavedWork, unappliedChanges),
    addToHook(keptWork, typedTexts),
    addToHook(rememberedWithModel, rememberedDecisions),
  ],
  start: startLifecycle,
};
