/*
 * Writes shell statements that create users and give them roles, either for whole databases or for
 * one collection. Both exported functions end in `writeUser`, which keeps creating a user apart
 * from granting roles, so that the statements can be run again and can meet a user who already
 * exists.
 */
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { call, print, statement } from '../writing/javaScript.ts';

type User = Readonly<Record<string, unknown>>;

/** The model's users are created in "admin", and get their rights for each of these databases. */
export const writeModelUsers = (model: Model, databases: readonly string[]): readonly string[] =>
  listUsers(getProperty(model, 'users')).map((user) => {
    // With the databases `shop` and `crm`, a user marked `read` gets that role twice, once for
    // each. Roles for the whole server exist in "admin" alone, so they are added once.
    const roles = [
      ...databases.flatMap((db) => databaseRoles.filter((role) => user[role]).map((role) => ({ role, db }))),
      ...Object.entries(serverRoles).flatMap(([keyword, role]) => (user[keyword] ? { role, db: 'admin' } : [])),
    ];
    return writeUser('db.getSiblingDB("admin")', user, roles);
  });

const databaseRoles = ['read', 'readWrite', 'dbAdmin', 'userAdmin'];

/**
 * On the left is the model's keyword, on the right the server's role. They differ in the last
 * entry, so the keyword can't serve as the role's name.
 */
const serverRoles = {
  clusterAdmin: 'clusterAdmin',
  readAnyDatabase: 'readAnyDatabase',
  readWriteAnyDatabase: 'readWriteAnyDatabase',
  userAdminAnyDatabase: 'userAdminAnyDatabase',
  dbAnyDatabase: 'dbAdminAnyDatabase',
};

/** Rights to one collection take a role of their own. */
export const writeCollectionUsers = (entity: Entity): readonly string[] => {
  const collection = getNameInDatabase(entity);
  // Whoever has both rights is grouped under `readWrite`, whose actions include `find`.
  const byAccess = Map.groupBy(listUsers(entity.collectionUsers), (user) =>
    user['readWrite'] ? 'readWrite' : user['read'] ? 'read' : undefined,
  );

  return [...byAccess].flatMap(([access, users]) => {
    // Users without a right to the collection are still created, but need no role.
    if (!access) return users.map((user) => writeUser('db', user, []));

    // All users with the same access share a role, such as `posts_read`. It is created before the
    // users, since granting a role that doesn't exist fails.
    const role = `${collection}_${access}`;
    // The database's name is asked for when the script runs, so the privilege applies to whichever
    // database is then in use.
    const privileges = [{ resource: { db: call('db.getName'), collection }, actions: actions[access] }];
    const creation = statement('db.createRole', { role, privileges, roles: [] });
    return [`if (!db.getRole(${print(role)})) ${creation}`, ...users.map((user) => writeUser('db', user, [role]))];
  });
};

const actions = { read: ['find'], readWrite: ['find', 'insert', 'update', 'remove'] };

const listUsers = (users: unknown): readonly User[] => listRows(users).filter(({ name }) => name);

/** Several collections may name the same user. The shell asks for the password: a model has none. */
const writeUser = (database: string, { name }: User, roles: readonly unknown[]): string => {
  // The user starts without roles, and the grant stands on a line of its own outside the `if`. A
  // user whom another collection has already created thus still gets the roles of this one.
  const creation = statement(`${database}.createUser`, { user: name, pwd: call('passwordPrompt'), roles: [] });
  const grant = roles.length > 0 ? `\n${statement(`${database}.grantRolesToUser`, name, roles)}` : '';

  return `if (!${database}.getUser(${print(name)})) ${creation}${grant}`;
};
