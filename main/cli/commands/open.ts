/*
 * Opens the main window in one of four ways: with a shared link, with two models to compare, with
 * one model, or with a new one. The options are checked first, so a wrong combination fails before
 * a window appears. After that, the command waits without end.
 */
import { openMainWindow } from '../../startWindow.ts';
import { validateModelFile } from '../checks.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Opens the window with a model, or with two of them side by side.',
  options: {
    model: { kind: 'path', description: 'The model file. Required without a link and an action.' },
    compareWith: { kind: 'path', description: 'The model file that is shown beside it, with the differences.' },
    ignoreGUIDs: { kind: 'flag', description: 'Objects of both models are matched by their names, not by their ids.' },
    readOnly: { kind: 'flag', description: 'The model is only shown.' },
    customProtocolModelUrl: {
      kind: 'text',
      description: 'A link to a shared model, in place of a file: quorvelan://open?…',
    },
    action: { kind: 'text', choices: ['createNewProject'], description: 'What the window begins with instead.' },
    updateReferences: {
      kind: 'flag',
      description: 'Reads external and polyglot definitions again without asking; --no-updateReferences leaves them.',
    },
  },
  run: async ({ options }) => {
    const { ignoreGUIDs, readOnly, action, updateReferences } = options;
    const { customProtocolModelUrl: linkToOpen } = options;
    // An option that was left out stays undefined and isn't validated.
    const [model, compareWith] = [options.model, options.compareWith].map((path) => path && validateModelFile(path));
    // Compared with `undefined`, so that an empty link still counts as a link and doesn't fall
    // through to the other cases.
    if (linkToOpen !== undefined) {
      // Any web page can contain such a link, so the rest of its text must not be read as options of the command.
      if (model ?? compareWith ?? action) throw new Error('Name either a link or a model, not both');
      await openMainWindow({ linkToOpen });
      return new Promise(() => {});
    }
    // `compareWith` needs a model even when there is an action, as it has nothing to stand beside
    // otherwise.
    if (!model && (!action || compareWith)) throw new Error('Name the model that is to be opened with --model');

    // Without a model, the check above has made sure that an action was given, so `!model` is
    // enough to start a new one.
    await openMainWindow(
      model && compareWith
        ? { modelsToCompare: { left: model, right: compareWith, ignoreGUIDs } }
        : { modelToOpen: model, updateReferences, isReadOnly: readOnly, startsNewModel: !model },
    );
    // Closing the window ends the process.
    await new Promise(() => {});
  },
});
