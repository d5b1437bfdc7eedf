/*
 * Checks how a login in a pasted host becomes driver options, and that the host itself comes out
 * without it.
 */
import { expect, test } from 'vitest';
import type { MongoDbConnection } from '../../../config/connections/builtInConnections.ts';
import { getClientOptions, listServers } from './clientSettings.ts';

const ann = { username: 'ann', password: 'p@ss' };

// The last value is the expected authSource. The path of a plain address gives "shop", but the
// same path after "mongodb+srv" gives "admin", and a source from the form counts more than both.
test.each<[MongoDbConnection, object | undefined, string?]>([
  [{ host: 'mongodb://ann:p%40ss@db:1/shop' }, ann, 'shop'],
  [{ host: 'ann:p%40ss@db', authType: 'None', mongodb_auth_source: 'users' }, ann, 'users'],
  [{ host: 'mongodb+srv://ann:p%40ss@db/shop' }, ann, 'admin'],
  [{ connectionType: 'Replica set or Sharded cluster', hosts: [{ host: 'ann:p%40ss@db', port: '1' }] }, ann, 'admin'],
  // What a person has typed into the form counts more.
  [
    { host: 'bob:b@db', authType: 'Username / Password', mongodb_username: 'ann', mongodb_password: 'p@ss' },
    ann,
    'admin',
  ],
  [{ host: 'mongodb://db/shop' }, undefined],
])('the login of %j', async (connection, auth, authSource) => {
  const options = await getClientOptions(connection);
  expect([options.auth, options.authSource, listServers(connection)[0]?.host]).toEqual([auth, authSource, 'db']);
});
