/*
 * Declares the options for publishing a model to a data dictionary and passes the run to
 * `publishByCommand`. The options for the connection come from a table that the command for
 * reading a dictionary spreads too.
 */
import { connectionOptions } from '../connectionOfCommand.ts';
import { defineCommand } from '../defineCommand.ts';

/**
 * Later entries win in a spread, so an entry below `connectionOptions` would replace one of the
 * same name in it.
 */
const options = {
  model: { kind: 'path', isRequired: true, description: 'The file of the model.' },
  ...connectionOptions,
  targetResource: {
    kind: 'text',
    isRequired: true,
    description: 'The domain: its name, or "Community / Domain" where several have that.',
  },
  selectedObjects: { kind: 'text', description: 'Only these: "sales:[orders, items];crm", or "[orders, items]".' },
  forceConfig: {
    kind: 'flag',
    description: 'Creates the types that the dictionary lacks for a model. They are there for all its users.',
  },
} as const;

export type ForwengDictionaryOptions = typeof options;

export const command = defineCommand({
  description: 'Publishes a model to a data dictionary.',
  options,
  // Loaded only here, so that the help answers at once.
  run: async (run) => (await import('../dataDictionary.ts')).publishByCommand(run),
});
