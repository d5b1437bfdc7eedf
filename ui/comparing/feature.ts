import type { Feature } from '../frame/feature.ts';

export const comparingFeature: Feature = {
  commands: {
    compareModels: {
      text: 'MAIN_MENU___COMPARE_MODELS',
      run: async function loadLineComparisonAction(dispatch) {
        await dispatch((await import('./chooseModels.ts')).chooseAndCompare('lines'));
      },
    },
    advancedCompareModels: {
      text: 'MAIN_MENU___ADVANCED_COMPARE_MODELS',
      run: async function loadModelComparisonAction(dispatch) {
        await dispatch((await import('./chooseModels.ts')).chooseAndCompare('models'));
      },
    },
  },
  menus: { '+compare': ['compareModels', 'advancedCompareModels'] },
};
