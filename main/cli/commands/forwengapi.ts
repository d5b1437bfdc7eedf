/*
 * Declares the options of a command that turns the entities of a model into an API model, and
 * passes the whole run to `forwardEngineeringApiSchema`. No option is checked or changed on the
 * way. The table is a constant of its own so that its type can be exported beside the command.
 */
import { defineCommand } from '../defineCommand.ts';

/**
 * With `as const`, kinds and choices keep their literal types. Without it, `'path'` would widen to
 * `string`, and the exported type could no longer tell one kind from another.
 */
const options = {
  sourceModel: { kind: 'path', isRequired: true, description: 'The model whose entities become schemas.' },
  targetModelFormat: { kind: 'text', isRequired: true, description: 'The title of the API target.' },
  targetModel: { kind: 'path', isRequired: true, description: 'The file into which the API model goes.' },
  apiDocFile: { kind: 'path', description: 'The file into which its API document goes.' },
  apiTemplate: {
    kind: 'path',
    description: 'A model or a document of the API target that says what each entity gets.',
  },
  apiTargetVersion: { kind: 'text', description: 'The version of the API target, where there is no template.' },
  keepExternal: { kind: 'flag', description: 'The schemas refer to the source model, and can follow it.' },
  referencePath: {
    kind: 'text',
    choices: ['relative', 'absolute'],
    default: 'relative',
    description: 'How they name it.',
  },
  selectedObjects: { kind: 'text', description: 'Only these: "sales:[orders, items];crm", or "[orders, items]".' },
  target: { kind: 'text', description: 'The target of the source model. Not needed: the model names it.' },
} as const;

export type ForwengApiOptions = typeof options;

export const command = defineCommand({
  description: 'Makes an API model and its document from the entities of a model.',
  options,
  // Loaded only here, so that the help answers at once.
  run: async (run) => (await import('../apiModel.ts')).forwardEngineeringApiSchema(run),
});
