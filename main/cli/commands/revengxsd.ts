/*
 * Imports XSD files through the shared import, with normalization as the one setting passed on.
 * The source option is accepted but not read, so it has no influence on the result.
 */
import { defineCommand } from '../defineCommand.ts';
import { importByCommand, importOptions, normalizationOption } from '../importing.ts';

export const command = defineCommand({
  description: 'Reverse-engineers XSD files into a model.',
  options: {
    ...importOptions,
    ...normalizationOption,
    source: {
      kind: 'word',
      description: 'The tool that wrote the files. Not needed: the files of all tools are read alike.',
    },
  },
  run: async (run) => {
    const { normalization } = run.options;
    await importByCommand(run, { kind: 'xsd', format: 'xsd', options: { normalization } });
    run.output.report('Reverse engineering of XSD has been successfully finished.');
  },
});
