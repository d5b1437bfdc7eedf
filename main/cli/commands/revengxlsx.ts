/*
 * Declares the options for reading a workbook back into a model, and passes the run to
 * `importByCommand` of the workbook module, not to the one that file imports share.
 */
import { defineCommand } from '../defineCommand.ts';

const options = {
  file: { kind: 'path', isRequired: true, description: 'The workbook, as forwengxlsx has written it.' },
  model: { kind: 'path', isRequired: true, description: 'The model. It is created, or changed where it exists.' },
} as const;

export type RevengxlsxOptions = typeof options;

export const command = defineCommand({
  description: 'Reads a workbook back into its model, or makes a new model from it.',
  options,
  // Loaded only here, so that the help answers at once.
  run: async (run) => (await import('../workbooks.ts')).importByCommand(run),
});
