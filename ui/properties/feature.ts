import { pick } from '../../model/objects.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { keptWithModel, modelShown } from '../lifecycle/hooks.ts';
import { propertiesPaneReset, propertiesTabShown } from './propertiesPane.ts';

export const propertiesFeature: Feature = {
  hooks: [
    addToHook(modelShown, () => (dispatch) => dispatch(propertiesPaneReset())),
    addToHook(keptWithModel, {
      name: 'propertiesPane',
      read: ({ propertiesPane }) => pick(propertiesPane, ['activeTab']),
      restore:
        ({ activeTab }) =>
        (dispatch) => {
          if (typeof activeTab === 'string') dispatch(propertiesTabShown(activeTab));
        },
    }),
  ],
};
