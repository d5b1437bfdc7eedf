/*
 * Opens the main window at the start of a new model, then waits on a promise that never settles.
 */
import { openMainWindow } from '../../startWindow.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Opens the window, and asks what a new model is for.',
  options: {},
  run: async () => {
    await openMainWindow({ startsNewModel: true });
    // Closing the window ends the process.
    await new Promise(() => {});
  },
});
