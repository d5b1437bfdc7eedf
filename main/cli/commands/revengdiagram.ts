import { defineCommand } from '../defineCommand.ts';
import { importByCommand, importOptions } from '../importing.ts';

export const command = defineCommand({
  description: 'Reverse-engineers Mermaid ER diagrams into a model.',
  options: {
    ...importOptions,
    source: { kind: 'word', description: 'What drew the diagram: mermaid.' },
  },
  run: async (run) => {
    if (run.options.source !== 'mermaid') throw new Error('Source is undefined.');

    await importByCommand(run, { kind: 'mermaid', format: 'mermaid', options: {} });
    run.output.report('Reverse engineering of diagram has been successfully finished.');
  },
});
