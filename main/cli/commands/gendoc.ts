/*
 * Declares what can be chosen for the documentation of a model, and passes the run to
 * `generateDocFromTerminal`. Most of the defaults stand in the table itself, where the help reads
 * them too, so a default changed here changes both the command and its description.
 */
import { defineCommand } from '../defineCommand.ts';

/**
 * `format` has no default here, because the fallback depends on another option: the ending of
 * `doc` is tried before html. `md` and `markdown`, like `notEmpty` and `not_empty`, are listed as
 * separate choices, and this table doesn't map one to the other. `attribTree` has no `choices`, so
 * its three values are named in its description alone, and a new one has to be added there by
 * hand.
 */
const options = {
  model: { kind: 'path', isRequired: true, description: 'The file of the model.' },
  doc: { kind: 'path', isRequired: true, description: 'The file of the document. Its extension may be left out.' },
  format: {
    kind: 'text',
    choices: ['html', 'pdf', 'md', 'markdown'],
    description: 'Without it, as the name of the document ends, or else html.',
  },
  logo: { kind: 'path', description: 'An image for the first page.' },
  entities: { kind: 'text', description: 'Only these: "sales:[orders, items];crm", or "[orders, items]".' },
  views: {
    kind: 'text',
    description:
      'Only these views: "[open orders, totals]". "[]" for none. Without it, those of the containers in entities.',
  },
  diagramViews: { kind: 'text', description: 'Only these diagram views: "[billing, stock]". "[]" for none.' },
  diagram: { kind: 'flag', default: true, description: "The model's diagram." },
  sepContDiag: { kind: 'flag', default: false, description: 'An ER diagram for each container.' },
  entityDiagrams: { kind: 'flag', default: true, description: 'A tree diagram for each entity.' },
  attribTree: {
    kind: 'word',
    default: 'complex',
    description: 'Which fields get a tree diagram: all, complex or none.',
  },
  relationships: { kind: 'flag', default: true, description: 'The relationships of the chosen entities.' },
  properties: {
    kind: 'text',
    default: 'notEmpty',
    choices: ['all', 'notEmpty', 'not_empty', 'none'],
    description: 'Which properties are listed.',
  },
  jsonSchema: { kind: 'flag', default: false, description: 'The JSON Schema of each entity.' },
  jsonData: { kind: 'flag', default: false, description: 'A sample document of each entity.' },
  displayName: {
    kind: 'text',
    default: 'business',
    choices: ['business', 'technical'],
    description: 'Which names are shown.',
  },
  openDoc: { kind: 'flag', default: false, description: 'Opens the document when it is written.' },
} as const;

export type GendocOptions = typeof options;

export const command = defineCommand({
  description: 'Writes the documentation of a model as HTML, PDF or Markdown.',
  options,
  // Loaded only here, so that the help answers at once.
  run: async (run) => (await import('../documentation.ts')).generateDocFromTerminal(run),
});
