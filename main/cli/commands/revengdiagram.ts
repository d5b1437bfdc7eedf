/*
 * Imports diagrams that other tools have drawn, with the source option deciding how they are read.
 */
import { defineCommand } from '../defineCommand.ts';
import { importByCommand, importOptions } from '../importing.ts';

const sources = ['mermaid', 'powerDesigner'] as const;

export const command = defineCommand({
  description: 'Reverse-engineers diagrams of other tools into a model.',
  options: {
    ...importOptions,
    source: { kind: 'word', description: 'What drew the diagrams: mermaid (ER diagrams) or powerdesigner. Required.' },
  },
  run: async (run) => {
    // Names are compared in lower case, but the spelling of the list is passed on: `powerdesigner`
    // finds `powerDesigner`. A missing source ends in the error below.
    const source = sources.find((name) => name.toLowerCase() === run.options.source);
    if (!source) throw new Error(`Source is undefined. Possible values: ${sources.join(', ')}`);

    await importByCommand(run, { kind: source, format: source, options: {} });
    run.output.report('Reverse engineering of diagram has been successfully finished.');
  },
});
