import { openMainWindow } from '../../startWindow.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Opens the window with a model.',
  options: {
    model: { kind: 'path', description: 'The model file.', isRequired: true },
    updateReferences: {
      kind: 'flag',
      description: 'Reads external and polyglot definitions again without asking; --no-updateReferences leaves them.',
    },
  },
  run: async ({ options: { model, updateReferences } }) => {
    await openMainWindow({ modelToOpen: model, updateReferences });
    // Closing the window ends the process.
    await new Promise(() => {});
  },
});
