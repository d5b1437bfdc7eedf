import { openMainWindow } from '../../startWindow.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Opens the window with a model, or with two of them side by side.',
  options: {
    model: { kind: 'path', description: 'The model file. Required without an action.' },
    compareWith: { kind: 'path', description: 'The model file that is shown beside it, with the differences.' },
    ignoreGUIDs: { kind: 'flag', description: 'Objects of both models are matched by their names, not by their ids.' },
    readOnly: { kind: 'flag', description: 'The model is only shown.' },
    action: { kind: 'text', choices: ['createNewProject'], description: 'What the window begins with instead.' },
    updateReferences: {
      kind: 'flag',
      description: 'Reads external and polyglot definitions again without asking; --no-updateReferences leaves them.',
    },
  },
  run: async ({ options: { model, compareWith, ignoreGUIDs, readOnly, action, updateReferences } }) => {
    if (!model && (!action || compareWith)) throw new Error('Name the model that is to be opened with --model');

    await openMainWindow(
      model && compareWith
        ? { modelsToCompare: { left: model, right: compareWith, ignoreGUIDs } }
        : { modelToOpen: model, updateReferences, isReadOnly: readOnly, startsNewModel: !model },
    );
    // Closing the window ends the process.
    await new Promise(() => {});
  },
});
