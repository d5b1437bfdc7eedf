import { openMainWindow } from '../../startWindow.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Opens the window with a model.',
  options: {
    model: { kind: 'path', description: 'The model file.', isRequired: true },
  },
  run: async ({ options: { model } }) => {
    await openMainWindow({ modelToOpen: model });
    // Closing the window ends the process.
    await new Promise(() => {});
  },
});
