/*
 * Applies a script to DynamoDB: it reads the commands, changes the tables one by one in the order
 * of the script, then puts the items and finally creates the groups. Unless the caller has decided
 * about dropping indexes, `refuseToDrop` first compares the tables and throws before any change.
 * Warnings are gathered along the way, and `createLacks` collects what a local server can't do.
 * Other failures are thrown with the name of their step, and what was applied before them stays.
 */
import {
  type CreateTableInput,
  DynamoDBServiceException,
  type PutItemInput,
  type UpdateTableInput,
} from '@aws-sdk/client-dynamodb';
import { shortenList } from '../../../common/shortenList.ts';
import type { ApplyRequest, ApplyResult } from '../../../formats/databases/service.ts';
import { type Command, readProgram } from '../../../formats/dynamoDb/readProgram.ts';
import { ownValue } from '../../../model/objects.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import { describeDuplicates, getMessage } from '../serviceFailures.ts';
import type { DynamoDbServer } from './connect.ts';
import { applyGroup } from './groups.ts';
import { listKeptScaling, withoutKnownReplicas } from './scaling.ts';
import { listChanges } from './tableChanges.ts';
import { listKeptExpiries, updateTimeToLive } from './timeToLive.ts';
import { completeUnits } from './units.ts';
import { addIndexes, updateTable, waitForTable } from './updateTable.ts';

/** Creates the tables first, then their items, then the groups. Existing tables are updated. */
export const applyScript = async (server: DynamoDbServer, request: ApplyRequest): Promise<ApplyResult> => {
  const { commands, remarks } = readProgram(request.script, (text) => Buffer.from(text, 'base64'));
  // The remarks of the parser are added to the message, as they may tell why nothing is left.
  if (commands.length === 0)
    throw new Error(['The script has no statement that can be applied.', ...remarks].join(' '));

  const { mayDropIndexes, indexNames = {} } = request;
  // Names of indexes to keep, by table. A table that isn't listed has none.
  const findKept = (table: unknown) => ownValue(indexNames, String(table)) ?? [];
  // Undefined means that nobody has decided yet. If nothing would be dropped, the script goes on,
  // with `mayDropIndexes` passed on as false.
  if (mayDropIndexes === undefined) await refuseToDrop(server, commands, findKept);

  const warnings: string[] = [];
  const keptIndexes: string[] = [];
  const { mayLack, listLacks } = createLacks(server);
  // `Object.groupBy` leaves out groups without members, hence the defaults.
  const { changes = [], items = [] } = Object.groupBy(commands, ({ name }) =>
    name === 'PutItem' ? 'items' : 'changes',
  );
  // Each change is awaited before the next, since a later command can need the table that an
  // earlier one creates.
  for (const [index, command] of changes.entries()) {
    // Scaling commands name their table as a resource: `table/Orders` becomes `Orders`, so that
    // messages and kept indexes use the same name.
    const subject = String(command.input['TableName'] ?? command.input['ResourceId']).replace(/^table\//, '');
    server.report({ message: `${doing[command.name]}: ${subject}`, fraction: index / changes.length });
    const updating = {
      keptIndexes: findKept(subject),
      mayDropIndexes: mayDropIndexes === true,
      warn: (warning: string) => void warnings.push(warning),
      mayLack: (what: Lack) => mayLack(what, subject),
    };
    const dropped = await run(server, command, updating).catch(failWith(`${doing[command.name]} "${subject}"`));
    // `run` also returns names if dropping isn't allowed. In that case the indexes are still there
    // and are told as kept.
    if (!mayDropIndexes) keptIndexes.push(...dropped);
  }
  // Puts what is left of the remarks before the warnings of the run. This waits until the changes
  // are done, as do the two lists after it.
  warnings.unshift(...(await withoutKnownReplicas(server, remarks)));
  warnings.push(...(await listKeptScaling(server, changes)), ...(await listKeptExpiries(server, changes)));
  // Items wait until all tables are changed, and each table gets its own in one go, so its
  // duplicates make one warning.
  for (const [table, own] of Map.groupBy(items, ({ input }) => input['TableName'])) {
    const duplicates = await putItems(server, String(table), own).catch(
      failWith(`Publishing sample documents to "${table}"`),
    );
    if (duplicates > 0) warnings.push(`${table}: ${describeDuplicates(duplicates)}`);
  }
  for (const container of request.containers ?? []) {
    const name = String(container['name']);
    // The order of the handlers matters: `mayLack` settles the error on a local server and
    // rethrows it elsewhere, and only then does `failWith` add the name of the group.
    await applyGroup(server, container)
      .catch(mayLack('groups', name))
      .catch(failWith(`Creating the group "${name}"`));
  }
  // Comes last, since the groups can add to what is lacking.
  warnings.push(...listLacks());
  return { warnings, ...(keptIndexes.length > 0 && { keptIndexes }) };
};

/** Asks before anything is sent: an index takes hours to build, and everything that uses it fails meanwhile. */
const refuseToDrop = async (
  { tables }: DynamoDbServer,
  commands: readonly Command[],
  findKept: (table: unknown) => readonly string[],
): Promise<void> => {
  // Only CreateTable can lead to dropped indexes, when its table exists already.
  const creations = commands.filter(({ name }) => name === 'CreateTable');
  const dropped = await mapAtOnce(creations, async ({ input }) => {
    const wanted = input as object as CreateTableInput;
    const step = `${doing.CreateTable} "${wanted.TableName}"`;
    // A table that doesn't exist yet has no index to lose. Any other error ends the script here,
    // before it has changed anything.
    const { Table: existing } = await tables.describeTable({ TableName: wanted.TableName }).catch((error: Error) => {
      if (error.name === 'ResourceNotFoundException') return { Table: undefined };
      return failWith(step)(error);
    });
    if (!existing) return [];
    try {
      const keptIndexes = findKept(wanted.TableName);
      // Dropping is allowed here only to learn the names. The changes themselves are discarded.
      return listChanges({ existing, wanted, keptIndexes, mayDropIndexes: true }).dropped;
    } catch (error) {
      return failWith(step)(error);
    }
  });
  const names = dropped.flat();
  // The message holds just the names, shortened if there are many, and the code lets the caller
  // tell this question from a failure.
  if (names.length > 0) throw Object.assign(new Error(shortenList(names).join(', ')), { code: 'dropsIndexes' });
};

/**
 * The type demands a text for each command name, so a new command can't be forgotten here.
 */
const doing: Readonly<Record<Command['name'], string>> = {
  CreateTable: 'Creating table',
  UpdateTable: 'Updating table',
  UpdateTimeToLive: 'Setting the time-to-live',
  RegisterScalableTarget: 'Setting the limits of auto scaling',
  PutScalingPolicy: 'Setting the policy of auto scaling',
  PutItem: 'Publishing sample documents',
};

type Lack = keyof typeof lacks;

/** Collects what fails since a local server only has tables. Anywhere else, it is a failure. */
const createLacks = ({ isLocal }: DynamoDbServer) => {
  // Sets, as a table can fail at several commands but should be named once.
  const found = new Map<Lack, Set<string>>();
  return {
    mayLack:
      (what: Lack, name: string) =>
      (error: unknown): void => {
        // On a local server the error itself isn't examined: whatever fails at such a step counts
        // as lacking.
        if (!isLocal) throw error;
        found.set(what, (found.get(what) ?? new Set()).add(name));
      },
    listLacks: () => [...found].map(([what, names]) => `${lacks[what]}: ${shortenList([...names]).join(', ')}`),
  };
};

const lacks = {
  scaling: 'The server has no auto scaling, so these tables have a fixed capacity',
  timeToLive: 'The server has no time-to-live, so items of these tables don’t expire',
  tags: 'The server has no tags, so these tables didn’t get theirs',
  groups: 'The server has no resource groups, so these weren’t created',
};

/**
 * Returns a handler for `catch` that throws in any case. Its type `never` leaves the type of the
 * awaited result as it was, and the original error is kept as the cause.
 */
const failWith =
  (step: string) =>
  (cause: unknown): never => {
    throw new Error(`${step} failed: ${getMessage(cause)}`, { cause });
  };

/** Returns the names of indexes that the model lacks or has changed. */
const run = async (
  server: DynamoDbServer,
  { name, input }: Command,
  updating: Parameters<typeof updateTable>[2] & { readonly mayLack: (what: Lack) => (error: unknown) => void },
): Promise<readonly string[]> => {
  const { tables, scaling, report } = server;
  // The server names everything that is missing in the input.
  if (name === 'RegisterScalableTarget')
    await scaling.registerScalableTarget(input as never).catch(updating.mayLack('scaling'));
  if (name === 'PutScalingPolicy') await scaling.putScalingPolicy(input as never).catch(updating.mayLack('scaling'));
  if (name === 'UpdateTimeToLive')
    await updateTimeToLive(server, input as never, updating.warn).catch(updating.mayLack('timeToLive'));
  if (name === 'UpdateTable') await addIndexes(server, input as object as UpdateTableInput);
  // The other commands are done at this point and have dropped nothing.
  if (name !== 'CreateTable') return [];

  const table = input as object as CreateTableInput;
  try {
    // Creates without looking first: the refusal `ResourceInUseException` tells that the table
    // exists, and it is updated instead.
    await tables.createTable(completeUnits(table));
  } catch (error) {
    if (!(error instanceof DynamoDBServiceException) || error.name !== 'ResourceInUseException') throw error;
    report({ message: `Table ${table.TableName} already exists` });
    report({ message: `Updating table: ${table.TableName}` });
    return updateTable(server, table, updating);
  }
  // A new table can't be used until it is active, and the commands and items that follow may need
  // it.
  await waitForTable(server, table.TableName);
  return [];
};

/** Returns how many items were left out. A sample never replaces an item of the table. */
const putItems = async (
  { tables, report }: DynamoDbServer,
  table: string,
  commands: readonly Command[],
): Promise<number> => {
  report({ message: `Publishing sample documents to ${table} collection` });
  const { Table } = await tables.describeTable({ TableName: table });
  // DynamoDB checks the condition against the stored item with the same key. Each stored item has
  // the first key attribute, so its absence means that there is no such item.
  const ifNew = {
    ConditionExpression: 'attribute_not_exists(#key)',
    ExpressionAttributeNames: { '#key': Table?.KeySchema?.[0]?.AttributeName ?? '' },
  };
  let count = 0;
  let duplicates = 0;

  await mapAtOnce(commands, async ({ input }) => {
    // `ifNew` is spread last, so a condition in the script can't replace this one.
    await tables.putItem({ ...(input as object as PutItemInput), ...ifNew }).catch((error: Error) => {
      if (error.name !== 'ConditionalCheckFailedException') throw error;
      duplicates += 1;
    });
    // Duplicates are counted as well, so the fraction reaches the end: after 100 of 250 items it
    // is 0.4.
    if (++count % 100 === 0)
      report({ message: `Published ${count} of ${commands.length}`, fraction: count / commands.length });
  });
  return duplicates;
};
