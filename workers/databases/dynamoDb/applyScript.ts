import {
  type CreateTableInput,
  DynamoDBServiceException,
  type PutItemInput,
  type UpdateTableInput,
} from '@aws-sdk/client-dynamodb';
import type { ApplyRequest, ApplyResult } from '../../../formats/databases/service.ts';
import { type Command, readProgram } from '../../../formats/dynamoDb/readProgram.ts';
import { ownValue } from '../../../model/objects.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import { describeDuplicates, getMessage } from '../serviceFailures.ts';
import type { DynamoDbServer } from './connect.ts';
import { applyGroup } from './groups.ts';
import { changeTable, updateTable, waitForTable } from './updateTable.ts';

/** Tables first, then their items, then the groups. A table that exists is brought up to date. */
export const applyScript = async (server: DynamoDbServer, request: ApplyRequest): Promise<ApplyResult> => {
  const { commands, remarks } = readProgram(request.script, (text) => Buffer.from(text, 'base64'));
  if (commands.length === 0)
    throw new Error(['The script has no statement that can be applied.', ...remarks].join(' '));

  const warnings = [...remarks];
  const { changes = [], items = [] } = Object.groupBy(commands, ({ name }) =>
    name === 'PutItem' ? 'items' : 'changes',
  );
  for (const [index, command] of changes.entries()) {
    const subject = String(command.input['TableName'] ?? command.input['ResourceId']);
    server.report({ message: `${doing[command.name]}: ${subject}`, fraction: index / changes.length });
    const keptIndexes = ownValue(request.indexNames ?? {}, subject) ?? [];
    await run(server, command, { keptIndexes, warn: (warning) => warnings.push(warning) }).catch(
      failWith(`${doing[command.name]} "${subject}"`),
    );
  }
  for (const [table, own] of Map.groupBy(items, ({ input }) => input['TableName'])) {
    const duplicates = await putItems(server, String(table), own).catch(
      failWith(`Publishing sample documents to "${table}"`),
    );
    if (duplicates > 0) warnings.push(`${table}: ${describeDuplicates(duplicates)}`);
  }
  for (const container of request.containers ?? []) {
    await applyGroup(server, container).catch(failWith(`Creating the group "${container['name']}"`));
  }
  return { warnings };
};

const doing: Readonly<Record<Command['name'], string>> = {
  CreateTable: 'Creating table',
  UpdateTable: 'Updating table',
  RegisterScalableTarget: 'Setting the limits of auto scaling',
  PutScalingPolicy: 'Setting the policy of auto scaling',
  PutItem: 'Publishing sample documents',
};

const failWith = (step: string) => (cause: unknown) => {
  throw new Error(`${step} failed: ${getMessage(cause)}`, { cause });
};

const run = async (
  server: DynamoDbServer,
  { name, input }: Command,
  updating: Parameters<typeof updateTable>[2],
): Promise<unknown> => {
  const { tables, scaling, report } = server;
  // What the input lacks, the server names.
  if (name === 'RegisterScalableTarget') return scaling.registerScalableTarget(input as never);
  if (name === 'PutScalingPolicy') return scaling.putScalingPolicy(input as never);
  if (name === 'UpdateTable') return changeTable(server, input as object as UpdateTableInput);

  const table = input as object as CreateTableInput;
  try {
    await tables.createTable(table);
  } catch (error) {
    if (!(error instanceof DynamoDBServiceException) || error.name !== 'ResourceInUseException') throw error;
    report({ message: `Table ${table.TableName} already exists` });
    report({ message: `Updating table: ${table.TableName}` });
    return updateTable(server, table, updating);
  }
  return waitForTable(server, table.TableName);
};

/** Tells how many were left out. A sample never takes the place of an item that the table has. */
const putItems = async (
  { tables, report }: DynamoDbServer,
  table: string,
  commands: readonly Command[],
): Promise<number> => {
  report({ message: `Publishing sample documents to ${table} collection` });
  const { Table } = await tables.describeTable({ TableName: table });
  const ifNew = {
    ConditionExpression: 'attribute_not_exists(#key)',
    ExpressionAttributeNames: { '#key': Table?.KeySchema?.[0]?.AttributeName ?? '' },
  };
  let [count, duplicates] = [0, 0];

  await mapAtOnce(commands, async ({ input }) => {
    await tables.putItem({ ...(input as object as PutItemInput), ...ifNew }).catch((error: Error) => {
      if (error.name !== 'ConditionalCheckFailedException') throw error;
      duplicates += 1;
    });
    if (++count % 100 === 0)
      report({ message: `Published ${count} of ${commands.length}`, fraction: count / commands.length });
  });
  return duplicates;
};
