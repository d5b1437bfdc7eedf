/*
 * Declares the options for writing a model as a workbook and passes the run to `exportByCommand`.
 * The module loaded for that also holds the way back, which revengxlsx uses.
 */
import { defineCommand } from '../defineCommand.ts';

/**
 * `path` is of the kind `place`, since it may name a file or a folder. `relationships` is the one
 * flag here that starts switched on, so it takes `--no-relationships` to leave them out.
 */
const options = {
  model: { kind: 'path', isRequired: true, description: 'The file of the model.' },
  path: {
    kind: 'place',
    isRequired: true,
    description: 'The workbook, whose extension may be left out, or the folder for it: "sheets/".',
  },
  selectedObjects: { kind: 'text', description: 'Only these: "sales:[orders, items];crm", or "[orders, items]".' },
  relationships: { kind: 'flag', default: true, description: 'The relationships of the model.' },
  resolvedDefinitions: { kind: 'flag', description: 'References show what their definitions hold.' },
  fullPathTechnicalNames: {
    kind: 'flag',
    description: 'Technical names stand behind those of the fields around them.',
  },
  updateExtDefs: { kind: 'flag', description: 'First follows the files that external definitions come from.' },
} as const;

export type ForwengxlsxOptions = typeof options;

export const command = defineCommand({
  description: 'Writes a model as a workbook, to be edited in a spreadsheet and read back with revengxlsx.',
  options,
  // Loaded only here, so that the help answers at once.
  run: async (run) => (await import('../workbooks.ts')).exportByCommand(run),
});
