/*
 * Declares the form for a Couchbase connection as two tabs of inputs, one for the server and its
 * bucket and one for the login. No input depends on another, so none is hidden by an earlier
 * choice. The address is the one input declared here that refuses an empty value.
 */
import type { ConnectionTemplate } from '../connection.ts';
import { filled, nameInput, password, portNumber, text } from './inputs.ts';

/**
 * The rule for the port can put `^$|` in front of the shared pattern because that pattern brings
 * its own anchors: an empty port and 8091 pass, 65536 fails.
 */
export const couchbaseConnectionTemplate: ConnectionTemplate = [
  {
    tab: 'Connection',
    structure: [
      nameInput,
      text('host', 'Address', {
        inputPlaceholder: 'Address',
        description: 'Specify host IP address or DNS name of Couchbase server',
        validation: filled,
      }),
      text('port', 'Port', {
        inputPlaceholder: '8091',
        description: 'Specify port number of Couchbase server',
        // When empty, the default port is used, which depends on the address.
        validation: { regex: `^$|${portNumber.regex}` },
      }),
      text('kv_port', 'Key Value Port', {
        inputPlaceholder: '11210',
        description: 'Specify port number of Couchbase Key Value service',
      }),
      { inputType: 'label', inputLabel: 'Specific bucket' },
      text('couchbase_bucket', 'Name', {
        inputPlaceholder: 'Bucket',
        description: 'Specify bucket name if it has a password',
      }),
    ],
  },
  {
    tab: 'Auth',
    structure: [
      text('couchbase_username', 'User Name', {
        inputPlaceholder: 'User Name',
        inputTooltip:
          'Provide username/password of either Full Couchbase administrator or Read-Only user (pre-5.x), or of user with proper role (5.0 and up)',
      }),
      password('couchbase_password', 'Password', { inputPlaceholder: 'Password' }),
    ],
  },
];
