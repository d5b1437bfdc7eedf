import { setTimeout as sleep } from 'node:timers/promises';
import type { CreateTableInput, TableDescription, UpdateTableInput } from '@aws-sdk/client-dynamodb';
import type { DynamoDbServer } from './connect.ts';
import { keepScaledCapacity } from './scaling.ts';
import { keepUnits, withUnits } from './units.ts';
import { type Comparing, listChanges } from './tableChanges.ts';

interface Updating extends Pick<Comparing, 'keptIndexes' | 'mayDropIndexes'> {
  readonly warn: (warning: string) => void;
  /** Takes the failure to do what a local server can't. */
  readonly mayLack: (what: 'tags') => (error: unknown) => void;
}

/**
 * Updates a table. The service accepts one change at a time, and the next only when the last one is complete.
 * @returns the indexes that the model lacks or has changed
 */
export const updateTable = async (
  server: DynamoDbServer,
  table: CreateTableInput,
  { warn, mayLack, ...updating }: Updating,
): Promise<readonly string[]> => {
  const existing = await waitForTable(server, table.TableName);
  const wanted = await keepScaledCapacity(server, existing, { wanted: keepUnits(existing, table, warn), warn });
  const { changes, warnings, dropped } = listChanges({ existing, wanted, ...updating });

  warnings.forEach(warn);
  for (const { message, input } of changes) {
    server.report({ message });
    await changeTable(server, { TableName: wanted.TableName, ...input });
  }
  // Tags decide which group a table belongs to.
  if (wanted.Tags?.length) {
    await server.tables.tagResource({ ResourceArn: existing.TableArn, Tags: wanted.Tags }).catch(mayLack('tags'));
  }
  return dropped;
};

/** Gives a table the indexes of views. */
export const addIndexes = async (
  server: DynamoDbServer,
  { GlobalSecondaryIndexUpdates, ...input }: UpdateTableInput,
): Promise<void> => {
  const { ProvisionedThroughput } = await waitForTable(server, input.TableName);
  const updates = GlobalSecondaryIndexUpdates?.map(({ Create }) => ({
    Create: Create && withUnits(Create, ProvisionedThroughput),
  }));
  await changeTable(server, { ...input, GlobalSecondaryIndexUpdates: updates });
};

const changeTable = async (server: DynamoDbServer, input: UpdateTableInput): Promise<void> => {
  await server.tables.updateTable(input);
  await waitForTable(server, input.TableName);
};

/** In milliseconds. */
const delays = { first: 2000, growth: 5000 };

/**
 * Waits until the table and its indexes are ready or the time is up, with longer and longer pauses between requests.
 */
export const waitForTable = async (
  { tables, settings, report }: DynamoDbServer,
  TableName: string | undefined,
): Promise<TableDescription> => {
  for (let [delay, waited] = [delays.first, 0]; ; [delay, waited] = [delay + delays.growth, waited + delay]) {
    // A new table may not be known everywhere yet.
    const { Table } = await tables.describeTable({ TableName }).catch((error: Error) => {
      if (error.name === 'ResourceNotFoundException') return { Table: undefined };
      throw error;
    });
    const isReady =
      Table?.TableStatus === 'ACTIVE' &&
      !Table.GlobalSecondaryIndexes?.some(({ IndexStatus }) => IndexStatus !== 'ACTIVE');
    if (isReady) return Table;
    if (waited >= settings.queryRequestTimeout) {
      throw new Error(
        `The table is still being changed after ${waited / 1000} seconds. Apply the script again when it is ready.`,
      );
    }
    report({ message: `Waiting for table: ${TableName}` });
    await sleep(Math.min(delay, settings.queryRequestTimeout));
  }
};
