import type { UpdateTimeToLiveInput } from '@aws-sdk/client-dynamodb';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import type { Command } from '../../../formats/dynamoDb/readProgram.ts';
import type { DynamoDbServer } from './connect.ts';

/** The name of the attribute that tells when an item expires. */
export const readTimeToLive = async ({ tables }: DynamoDbServer, TableName: string): Promise<string | undefined> => {
  const { TimeToLiveDescription: { TimeToLiveStatus = '', AttributeName } = {} } = await tables.describeTimeToLive({
    TableName,
  });
  return ['ENABLED', 'ENABLING'].includes(TimeToLiveStatus) ? AttributeName : undefined;
};

/**
 * Lets items expire by the wanted attribute. The service refuses a change without any effect, another attribute while
 * there is one, and a second change within the hour.
 */
export const updateTimeToLive = async (
  server: DynamoDbServer,
  input: UpdateTimeToLiveInput,
  warn: (warning: string) => void,
): Promise<void> => {
  const { TableName = '', TimeToLiveSpecification: wanted } = input;
  const present = await readTimeToLive(server, TableName);
  if (present === wanted?.AttributeName) return;
  if (present === undefined) {
    await server.tables.updateTimeToLive(input);
    return;
  }
  await server.tables.updateTimeToLive({
    TableName,
    TimeToLiveSpecification: { Enabled: false, AttributeName: present },
  });
  warn(
    `${TableName}: Items no longer expire by "${present}". The server changes that once an hour: apply the script again then, so that they expire by "${wanted?.AttributeName}".`,
  );
};

/** Where a script says nothing of it, items go on expiring: the model may be older than what the server has. */
export const listKeptExpiries = async (
  server: DynamoDbServer,
  commands: readonly Command[],
): Promise<readonly string[]> => {
  const { CreateTable = [], UpdateTimeToLive = [] } = Object.groupBy(commands, ({ name }) => name);
  const told = new Set(UpdateTimeToLive.map(({ input }) => input['TableName']));
  const others = CreateTable.map(({ input }) => String(input['TableName'])).filter((name) => !told.has(name));

  const warnings = await mapAtOnce(others, async (name) => {
    const attribute = await readTimeToLive(server, name).catch(() => undefined);
    return attribute === undefined
      ? []
      : `${name}: Items still expire by "${attribute}", which the model doesn’t say. If they shouldn’t, switch that off on the server.`;
  });
  return warnings.flat();
};
