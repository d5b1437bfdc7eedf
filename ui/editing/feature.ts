import type { Feature } from '../frame/feature.ts';
import { editingCommands } from './editingCommands.ts';
import { shareClipboard } from './items/sharedClipboard.ts';

export const editingFeature: Feature = {
  commands: editingCommands,
  start: shareClipboard,
};
