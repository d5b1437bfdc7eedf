/*
 * Offers the editing commands to the frame and, when a window starts, shares its clipboard and
 * sets off loading the bucket password without waiting for it.
 */
import type { Feature } from '../frame/feature.ts';
import { loadBucketPassword } from './containers/bucketPassword.ts';
import { editingCommands } from './editingCommands.ts';
import { shareClipboard } from './items/sharedClipboard.ts';

export const editingFeature: Feature = {
  commands: editingCommands,
  start: (window) => {
    shareClipboard(window);
    void window.store.dispatch(loadBucketPassword);
  },
};
