/*
 * Carries the collapsed nodes and the active tab of the properties pane over with the model,
 * through the hook for remembered state. Only these two values are read out. On the way back both
 * are checked by type, and one dispatched action puts them into the pane.
 */
import { pick, recordOrEmpty } from '../../model/objects.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { rememberedWithModel } from '../lifecycle/hooks.ts';
import { propertiesPaneRestored } from './propertiesPane.ts';

export const propertiesFeature: Feature = {
  hooks: [
    addToHook(rememberedWithModel, {
      name: 'propertiesPane',
      read: ({ propertiesPane }) => pick(propertiesPane, ['collapsedNodes', 'activeTab']),
      restore:
        ({ collapsedNodes, activeTab }) =>
        (dispatch) => {
          // Each entry is judged alone: of { a: true, b: 'yes' } only a is kept, so one bad value
          // doesn't cost the others.
          const nodes = Object.entries(recordOrEmpty(collapsedNodes)).filter(
            ([, isCollapsed]) => typeof isCollapsed === 'boolean',
          );
          dispatch(
            propertiesPaneRestored({
              collapsedNodes: Object.fromEntries(nodes) as Record<string, boolean>,
              ...(typeof activeTab === 'string' && { activeTab }),
            }),
          );
        },
    }),
  ],
};
