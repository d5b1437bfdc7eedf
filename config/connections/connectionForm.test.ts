import { expect, test } from 'vitest';
import {
  finishConnection,
  listAddresses,
  listSecrets,
  validateConnectionSettings,
  withDefaults,
} from './connectionForm.ts';
import { couchbaseConnectionTemplate as couchbase } from './forms/couchbase.ts';
import { mongoDbConnectionTemplate as mongoDb } from './forms/mongoDb.ts';
import { parseMongoDbUri } from './mongoDbUri.ts';

const severalHosts = 'Replica set or Sharded cluster';

test.each([
  [couchbase, { host: ' a ', port: '0001' }, []],
  [couchbase, { host: 'a' }, []],
  [couchbase, { host: '  ', port: '65536' }, ['Address', 'Port']],
  [mongoDb, {}, []],
  [mongoDb, { srv: true, port: 'none' }, []],
  [mongoDb, { connectionType: severalHosts, hosts: [], host: 'a', port: '1' }, ['Hosts']],
  [mongoDb, { useSshTunel: true, sshAddress: 'gate' }, ['SSH user name', 'Private key']],
])('only inputs that are shown are judged: case %#', (template, connection, labels) => {
  const faults = validateConnectionSettings(template, withDefaults(template, connection));
  expect(faults.map(({ input }) => input.inputLabel)).toEqual(labels);
});

test('what is stored has no stray blanks but in passwords, and no tick that is out of sight', () => {
  const typed = { connectionType: severalHosts, directConnection: true, replicaSet: ' rs ', mongodb_password: 'a ' };
  const finished = finishConnection(mongoDb, typed);
  expect(finished).toMatchObject({ replicaSet: 'rs', mongodb_password: 'a ' });
  expect(finished).not.toHaveProperty('directConnection');
});

test('an input that was emptied has its default', () => {
  expect(finishConnection(mongoDb, { port: ' ', mongodb_database: '' })).toMatchObject({
    port: '27017',
    mongodb_database: '',
  });
});

test('secrets are found at every depth, and the path of a key is none', () => {
  const connection = {
    useSshTunel: true,
    privateKey: '/keys/id',
    sshPrivateKeyPassphrase: 'one',
    more: { pin: 'two' },
  };
  expect(listSecrets(mongoDb, withDefaults(mongoDb, connection), ['pin'])).toEqual(['one', 'two']);
});

test.each([
  ['ann:p@ss@db', 'db', ['p@ss']],
  ['https://ann:pass@db', 'https://db', ['pass']],
  ['https://ann@db', 'https://db', []],
])('the login in the address %s is not shown', (host, shown, secrets) => {
  expect(listAddresses(couchbase, { host })).toEqual([{ host: shown, port: '' }]);
  expect(listSecrets(couchbase, { host }, [])).toEqual(secrets);
});

test.each([
  ['mongodb://db', { host: 'db', port: '27017', authType: 'None', sslType: 'Off' }],
  [
    'mongodb+srv://ann:p%40ss@c.example/shop',
    { srv: true, mongodb_password: 'p@ss', mongodb_database: 'shop', mongodb_auth_source: '', sslType: 'SYSTEMCA' },
  ],
  ['mongodb://ann:p@db/shop', { mongodb_database: 'shop', mongodb_auth_source: 'shop' }],
  [
    'mongodb://a:1,[::1]:2/?replicaSet=rs&tlsCAFile=/ca.pem',
    {
      hosts: [
        { host: 'a', port: '1' },
        { host: '[::1]', port: '2' },
      ],
      certAuthority: '/ca.pem',
    },
  ],
  ['mongodb://ann:5%@db/?authMechanism=PLAIN', { authType: 'LDAP', ldap_password: '5%' }],
])('%s fills the form', (uri, inputs) => {
  expect(parseMongoDbUri(uri)).toMatchObject(inputs);
});
