import { isModelOpen } from '../frame/activity.ts';
import type { Feature } from '../frame/feature.ts';

export const obfuscationFeature: Feature = {
  commands: {
    saveObfuscatedAs: {
      text: 'MAIN_MENU___OBFUSCATE',
      isVisible: isModelOpen,
      run: async function loadObfuscationAction(dispatch) {
        await dispatch((await import('./saveObfuscated.ts')).saveObfuscatedAs);
      },
    },
  },
  menus: { '+save': ['saveObfuscatedAs'] },
};
