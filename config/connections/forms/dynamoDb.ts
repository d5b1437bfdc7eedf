/*
 * Declares the form for a DynamoDB connection, either to a local instance or to the service in a
 * region. The check box `useLocalDynamodb` swaps the address and port for the certificate
 * authority, while the region and the login are asked for in both cases.
 */
import { equals, isOff } from '../../descriptors/conditions.ts';
import type { ConnectionTemplate } from '../connection.ts';
import { certificate, checkbox, filled, nameInput, password, portNumber, text } from './inputs.ts';

const isLocal = equals('useLocalDynamodb', true);

/**
 * The rule for the region needs at least one character and takes lower-case letters, digits and
 * hyphens: `us-east-1` passes, `US East` and an empty text don't.
 */
export const dynamoDbConnectionTemplate: ConnectionTemplate = [
  {
    tab: 'Connection',
    structure: [
      nameInput,
      checkbox('useLocalDynamodb', 'Use a local instance'),
      text('host', 'Address', { defaultValue: 'localhost', validation: filled, dependency: isLocal }),
      text('port', 'Port', { defaultValue: '8000', validation: portNumber, dependency: isLocal }),
      text('region', 'Region', { defaultValue: 'us-east-1', validation: { regex: '^[a-z0-9-]+$' } }),
      certificate('certAuthority', 'Certificate authority', {
        description: 'Only where the network presents certificates of its own',
        dependency: isOff('useLocalDynamodb'),
      }),
    ],
  },
  {
    tab: 'Authentication',
    structure: [
      text('accessKeyId', 'Access key ID'),
      password('secretAccessKey', 'Secret access key'),
      password('sessionToken', 'Session token', { description: 'For temporary credentials' }),
      text('profile', 'Profile', {
        inputPlaceholder: 'default',
        description: 'Without keys, those of this profile in your AWS configuration are used',
      }),
    ],
  },
];
