/*
 * Puts together the options of commands that read from a server instead of from files. It takes
 * the shared import options without those that only make sense for files, adds the ones for the
 * connection, and then its own for selecting, sampling and arranging. Nothing runs here beyond
 * building the table.
 */
import { connectionOptions } from './connectionOfCommand.ts';
import type { OptionDescriptions } from './defineCommand.ts';
import { importOptions } from './importing.ts';

/**
 * The three names are taken out only to leave them behind; the rest goes into modelOptions. An
 * option newly added to importOptions therefore appears for servers too, unless it is also listed
 * here.
 */
const { file: _file, files: _files, entityHandling: _entityHandling, ...modelOptions } = importOptions;

/**
 * Later entries win where names coincide: connectionOptions over modelOptions, and those written
 * out here over both. A name reused by accident would silently replace the shared option.
 */
export const instanceOptions = {
  ...modelOptions,
  ...connectionOptions,
  selectedDb: { kind: 'text', description: 'The database. Without it all, or the first where only one can be read.' },
  documentKinds: {
    kind: 'text',
    description: 'By container, the field that tells kinds of documents apart: "shop:type;crm:kind".',
  },
  selectedObjects: {
    kind: 'text',
    description: 'What is read: "sales:[orders, items][a view];crm". Without it, everything.',
  },
  samplingValue: {
    kind: 'number',
    description: 'How many documents of each entity are looked at. Without it, as the options say.',
  },
  samplingMode: {
    kind: 'text',
    choices: ['absolute', 'relative'],
    description: 'Whether samplingValue is a number of documents, as without this option, or per cent.',
  },
  query: { kind: 'text', description: 'Only documents that match this JSON are sampled.' },
  sort: { kind: 'text', description: 'The sample is the first documents in this order, as JSON.' },
  includeEmpty: { kind: 'flag', description: 'Also entities without documents. Without it, as the options say.' },
  includeSystem: { kind: 'flag', description: 'Also the entities of the system. Without it, as the options say.' },
  includeViews: { kind: 'flag', description: 'Also views, as without this option. With false they are left out.' },
  inferRelationships: { kind: 'flag', description: 'Looks for relationships among ObjectIds.' },
  detectPattern: { kind: 'flag', description: 'Keys that are data become pattern fields.' },
  fieldOrder: { kind: 'word', description: 'With alpha, fields stand by name; otherwise as documents have them.' },
  distribution: {
    kind: 'flag',
    description:
      'Boxes are arranged by their relationships, as without this option. With false they stand in plain rows.',
  },
  timeout: { kind: 'number', description: 'In milliseconds: how long the server may take for one request.' },
} as const satisfies OptionDescriptions;
