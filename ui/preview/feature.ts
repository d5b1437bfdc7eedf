import type { Feature } from '../frame/feature.ts';
import { hangOn } from '../frame/hook.ts';
import { modelShown } from '../lifecycle/hooks.ts';
import { previewForgotten } from './jsonPreview.ts';

export const previewFeature: Feature = {
  hooks: [hangOn(modelShown, () => (dispatch) => dispatch(previewForgotten()))],
};
