/*
 * Registers the browser's commands and keeps its collapsed rows and sort order together with the
 * model.
 */
import { pick } from '../../model/objects.ts';
import type { Feature } from '../frame/feature.ts';
import { addToHook } from '../frame/hook.ts';
import { rememberedWithModel } from '../lifecycle/hooks.ts';
import { browserCommands } from './browserCommands.ts';
import { menuCommands } from './menus/menuCommands.ts';
import { navigationPaneRestored } from './navigationPane.ts';

export const browserFeature: Feature = {
  commands: { ...browserCommands, ...menuCommands },
  hooks: [
    addToHook(rememberedWithModel, {
      name: 'navigationPane',
      read: ({ navigationPane }) => pick(navigationPane, ['collapsedNodes', 'isSorted']),
      restore:
        ({ collapsedNodes, isSorted }) =>
        (dispatch) => {
          // What was remembered may have any shape. Keys that aren't strings are dropped, and
          // anything but an array becomes undefined, which keepOpen takes as untouched.
          const keys = Array.isArray(collapsedNodes)
            ? collapsedNodes.filter((key) => typeof key === 'string')
            : undefined;
          // Anything other than true restores as unsorted.
          dispatch(navigationPaneRestored({ collapsedNodes: keys, isSorted: isSorted === true }));
        },
    }),
  ],
};
