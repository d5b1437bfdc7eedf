import { pick } from '../../model/objects.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { rememberedWithModel, modelShown } from '../lifecycle/hooks.ts';
import { propertiesPaneReset, propertiesTabShown } from './propertiesPane.ts';

export const propertiesFeature: Feature = {
  hooks: [
    addToHook(modelShown, () => (dispatch) => dispatch(propertiesPaneReset())),
    addToHook(rememberedWithModel, {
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
