/*
 * Reads a model's external definitions again in a command window and saves the model.
 */
import { getText } from '../../../config/texts/getText.ts';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Reads the external definitions of a model again, and saves it.',
  options: {
    model: { kind: 'path', isRequired: true, description: 'The file of the model.' },
  },
  run: async ({ options: { model }, output, openWindow }) => {
    // Loaded only here, so that the help answers at once.
    const { updateModelFile } = await import('../../../ui/external/updateModelFile.ts');
    // The report waits for this. If the update fails, `perform` throws, and no success is printed.
    await (await openWindow()).perform(updateModelFile(model));
    output.report(getText('EXTERNAL_DEFINITIONS___MODEL_UPDATED'));
  },
});
