/*
 * Describes the command-line options for reading models from cloud storage or a schema registry.
 * It takes the options of an ordinary import, leaves out those that point at local files, and adds
 * the connection options and its own. The result is plain data: nothing here reads a value or
 * connects.
 */
import { connectionOptions } from './connectionOfCommand.ts';
import type { OptionDescriptions } from './defineCommand.ts';
import { importOptions } from './importing.ts';

/**
 * Rest destructuring is what removes the three options: whatever else `importOptions` holds, also
 * an option added later, passes into `modelOptions`.
 */
const { file: _file, files: _files, entityHandling: _entityHandling, ...modelOptions } = importOptions;

/**
 * Later entries win, so an option below replaces one of the same name from either spread.
 */
export const cloudOptions = {
  ...modelOptions,
  ...connectionOptions,
  connectionType: {
    kind: 'text',
    choices: ['s3', 'azure', 'adls', 'google', 'confluent', 'azschr', 'pulsarschr'],
    description: 'Where the files are, unless a saved connection tells. Without it, s3.',
  },
  path: {
    kind: 'text',
    description: '"bucket/folder", or the address of a registry. Takes precedence over that of a saved connection.',
  },
  accessKeyId: { kind: 'text', description: 'For S3. For a registry, the API key, the user or the client ID.' },
  secretAccessKey: {
    kind: 'text',
    description: 'The secret, key or token. Others on this computer can see it here: a saved connection is safer.',
  },
  privateKey: { kind: 'path', description: 'The key file of a Google service account.' },
  storageAccount: { kind: 'text', description: 'For an Azure storage.' },
  tenant: { kind: 'text', description: 'For an Azure or a Pulsar registry.' },
  sslCa: { kind: 'path', description: 'The certificate authority of the server.' },
  combineSchemas: { kind: 'flag', description: 'All files give one entity.' },
  selectedObjects: {
    kind: 'text',
    description:
      'The files or subjects: "[orders.json, crm/leads.avsc]". Without it, all files right in the folder, or the whole registry.',
  },
} as const satisfies OptionDescriptions;
