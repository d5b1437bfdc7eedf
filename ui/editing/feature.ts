import type { Feature } from '../frame/feature.ts';
import { editingCommands } from './editingCommands.ts';

export const editingFeature: Feature = {
  commands: editingCommands,
};
