/*
 * Declares the command that writes a model as scripts, schemas or sample documents, or applies its
 * script through a connection. The options are plain data, partly built from tables shared with
 * other code: the output types, the schema drafts and the connection options. `run` passes them on
 * to `forwardEngineering`, adds the model's path to a failure, and reports success only at the
 * end.
 */
import { jsonSchemaDrafts } from '../../../config/descriptors/jsonSchemaDrafts.ts';
import { outputTypeWords } from '../../../formats/scripts/kindTable.ts';
import { connectionOptions } from '../connectionOfCommand.ts';
import { defineCommand } from '../defineCommand.ts';

/**
 * The connection options are spread last, so one of them would replace an option of the same name
 * above. `as const` keeps the exact kinds and choices for the type below.
 */
const options = {
  model: { kind: 'path', isRequired: true, description: 'The file of the model.' },
  path: { kind: 'folder', description: 'The folder into which the files go. Without it, the current one.' },
  outputType: {
    kind: 'text',
    default: 'script',
    choices: outputTypeWords,
    description: "What is written. A script is the target's own.",
  },
  format: { kind: 'word', description: 'Which of the scripts that the target has: mongoose, n1ql, …' },
  level: {
    kind: 'text',
    choices: ['model', 'container', 'entity'],
    description: 'What each file is of. Without it, the widest that this kind of script has.',
  },
  selectedObjects: { kind: 'text', description: 'Only these: "sales:[orders, items];crm", or "[orders, items]".' },
  includeChildren: { kind: 'flag', description: 'Also the entities that are nested in the selected ones.' },
  scriptType: {
    kind: 'text',
    choices: ['create', 'update'],
    description: 'Creates objects, or brings them up to date.',
  },
  minify: { kind: 'flag', description: 'JSON without white space.' },
  objectNotation: { kind: 'flag', description: 'JSON documents without quotes around their keys.' },
  includeSamples: { kind: 'flag', description: 'The script also inserts sample documents.' },
  option: { kind: 'list', description: 'Switches on an option of a plugin by its id; "id=false" switches it off.' },
  numberOfDocuments: { kind: 'number', description: 'How many samples each entity gets.' },
  serialization: {
    kind: 'text',
    choices: ['json', 'bson'],
    description: 'With bson, samples have values like ObjectId("…").',
  },
  fakerLocalization: { kind: 'text', description: 'The locale of made-up values: en, de, fr, …' },
  schemaType: { kind: 'text', choices: ['standard', 'full', 'extended'], description: 'How much a schema tells.' },
  definitionsRender: {
    kind: 'text',
    choices: ['referenced', 'resolved', 'internal'],
    description: 'How definitions appear in a schema.',
  },
  schemaDraftVersion: { kind: 'text', choices: jsonSchemaDrafts, description: "Without it, the model's own." },
  generateDefinitions: { kind: 'flag', description: "Also a schema of the model's definitions." },
  quotingType: { kind: 'text', choices: ['unquoted', 'double', 'single'], description: 'The quotes of YAML.' },
  structuredPath: { kind: 'flag', description: 'Folders for the version of the model and for the kind of script.' },
  skipUndefinedLevel: { kind: 'flag', description: 'No folder for the entities that are in no container.' },
  ...connectionOptions,
} as const;

/**
 * Follows the object above, including the spread connection options, so there is no second list to
 * keep up to date.
 */
export type ForwengOptions = typeof options;

export const command = defineCommand({
  description: 'Writes a model as scripts, schemas or sample documents. With a connection, applies its script there.',
  options,
  run: async (run) => {
    // Loaded only here, so that the help answers at once.
    const { forwardEngineering } = await import('../forwardEngineering.ts');
    // The import stays outside, so a module that fails to load isn't blamed on the model.
    try {
      await forwardEngineering(run);
    } catch (error) {
      // The message is extended in place, so the error keeps its class, stack and cause. "No
      // access" with --model=shop.json becomes "No access" and, on the next line, "Model path:
      // shop.json". A thrown value that isn't an Error passes unchanged.
      if (error instanceof Error) error.message += `\nModel path: ${run.options.model}`;
      throw error;
    }
    // Reached only when nothing was thrown, because the catch above throws again.
    run.output.report('\nForward engineering has been successfully finished.');
  },
});
