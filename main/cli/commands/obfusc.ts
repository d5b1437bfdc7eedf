import { dirname } from 'node:path';
import { defineCommand } from '../defineCommand.ts';

export const command = defineCommand({
  description: 'Writes a copy of a model in which all names, texts and values are made up.',
  options: {
    model: { kind: 'path', isRequired: true, description: 'The file of the model. It stays as it is.' },
    outputFile: { kind: 'path', description: 'The file of the copy. Without it, "<model>-obfuscated.json" beside it.' },
  },
  run: async ({ options: { model, outputFile }, output, openWindow }) => {
    const [window, { saveObfuscated }] = await Promise.all([
      openWindow(),
      import('../../../ui/obfuscation/saveObfuscated.ts'),
    ]);
    await window.openModel(model);
    const beside = model.replace(/((\.qzv)?\.json)?$/i, '-obfuscated$&');
    const saving = outputFile ? saveObfuscated(outputFile) : saveObfuscated(beside, { folder: dirname(beside) });
    const path = await window.perform(saving);
    output.report(`The obfuscated model is saved to ${path}`);
  },
});
