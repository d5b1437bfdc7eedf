import { openMainWindow } from '../../startWindow.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Opens the window with a model.',
  options: {
    model: { kind: 'path', description: 'The model file. Required without an action.' },
    action: { kind: 'text', choices: ['createNewProject'], description: 'What the window begins with instead.' },
    updateReferences: {
      kind: 'flag',
      description: 'Reads external and polyglot definitions again without asking; --no-updateReferences leaves them.',
    },
  },
  run: async ({ options: { model, action, updateReferences } }) => {
    if (!model && !action) throw new Error('Name the model that is to be opened with --model');

    await openMainWindow({ modelToOpen: model, updateReferences, startsNewModel: !model });
    // Closing the window ends the process.
    await new Promise(() => {});
  },
});
