import type { Feature } from '../frame/feature.ts';
import { openOptions } from '../frame/optionsDialog.ts';

export const optionsFeature: Feature = {
  commands: { openOptions: { text: 'MAIN_MENU___OPTIONS', run: openOptions() } },
};
