import type { Entity } from '../../model/entity.ts';
import { getProperty, isRecord } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { toPlainValues } from '../jsonSchema/texts.ts';
import { toCount } from '../jsonSchema/validValues.ts';
import { getDefaultDynamoDbJsonData } from '../samples/dynamoDb.ts';
import { includesSamples } from '../writing/activeSamples.ts';
import { commentLines } from '../writing/comments.ts';
import { call, indent, joinStatements, print } from '../writing/javaScript.ts';
import { createDocuments } from '../writing/sampleWriters.ts';
import type { ChosenContainer, ScriptJob, ScriptWriter } from '../writing/writer.ts';
import { describeTable, describeView, isOnDemand } from './describeTable.ts';

/** Writes a program for Node.js. The client finds region, credentials and address in its usual places. */
export const dynamoDbWriter: ScriptWriter = {
  entity: (job, entity) => writeProgram(job, [{ entities: [entity], views: [] }]),
  view: (job, view) => writeProgram(job, [{ entities: [], views: [view] }]),
  container: (job, chosen) => writeProgram(job, [chosen]),
  model: (job, containers) => writeProgram(job, containers),
};

const writeProgram = async (job: ScriptJob, containers: readonly ChosenContainer[]): Promise<string> => {
  const tables = containers.flatMap(({ entities }) => entities);
  const views = Map.groupBy(
    containers.flatMap((chosen) => chosen.views),
    ({ viewOn }) => viewOn,
  );
  const steps = [];
  for (const table of tables) {
    await job.progress(getNameInDatabase(table));
    steps.push(await writeTable(job, table, views.get(table.id)));
    views.delete(table.id);
  }
  for (const view of [...views.values()].flat()) steps.push(writeView(job, view));

  return joinStatements([
    'const dynamodb = require("@aws-sdk/client-dynamodb");\nconst client = new dynamodb.DynamoDBClient({});',
    tables.some((table) => listScaledSides(table).length > 0) &&
      'const scaling = require("@aws-sdk/client-application-auto-scaling");\nconst scaler = new scaling.ApplicationAutoScalingClient({});',
    `const main = async () => {\n${indent(joinStatements(steps))}\n};`,
    'main().catch((error) => {\n    console.error(error);\n    process.exitCode = 1;\n});\n',
  ]);
};

const send = (command: string, input: unknown): string =>
  `await client.send(${print(call(`new dynamodb.${command}`, input))});`;

const writeTable = async (job: ScriptJob, table: Entity, views: readonly View[] = []): Promise<string> => {
  const { target, model } = job;
  const TableName = getNameInDatabase(table);
  const { description, timeToLive, faults } = describeTable(model, table, views);
  if (!description) return commentFaults(job, faults);

  const steps = [
    commentFaults(job, faults),
    send('CreateTableCommand', description),
    `await dynamodb.waitUntilTableExists({ client, minDelay: 1, maxWaitTime: 300 }, { TableName: ${print(TableName)} });`,
    ...listScaledSides(table).map((side) => writeScaling(table, side)),
    timeToLive !== undefined &&
      send('UpdateTimeToLiveCommand', {
        TableName,
        TimeToLiveSpecification: { Enabled: true, AttributeName: timeToLive },
      }),
  ];
  if (includesSamples(job)) {
    for await (const document of createDocuments(job, table)) {
      const item = getDefaultDynamoDbJsonData({ target, model, collection: table, data: toPlainValues(document) });
      steps.push(send('PutItemCommand', { TableName, Item: withBytes(item) }));
    }
  }
  return joinStatements(steps);
};

const writeView = (job: ScriptJob, view: View): string => {
  const { description, faults } = describeView(job.model, view);

  return description ? send('UpdateTableCommand', description) : commentFaults(job, faults);
};

/** Says what the script leaves out, there and as warnings. */
const commentFaults = ({ warn }: ScriptJob, faults: readonly string[]): string => {
  for (const fault of faults) warn?.(fault);
  return commentLines(faults.join('\n'));
};

/** The client expects binary data as bytes, and would encode a text a second time. */
const withBytes = (typed: unknown): unknown => {
  if (Array.isArray(typed)) return typed.map(withBytes);
  if (!isRecord(typed)) return typed;

  const toBytes = (text: unknown): unknown => call('Buffer.from', text, 'base64');
  if (typeof typed['B'] === 'string') return { B: toBytes(typed['B']) };
  if (Array.isArray(typed['BS'])) return { BS: typed['BS'].map(toBytes) };
  return Object.fromEntries(Object.entries(typed).map(([name, value]) => [name, withBytes(value)]));
};

const listScaledSides = (table: Entity): readonly string[] =>
  isOnDemand(table)
    ? []
    : ['Read', 'Write'].filter((side) => getProperty(table, `${side.toLowerCase()}AutoscaleEnabled`));

const writeScaling = (table: Entity, side: string): string => {
  const valueOf = (keyword: string): number | undefined =>
    toCount(getProperty(table, side.toLowerCase() + keyword)) || undefined;
  const scaled = {
    ServiceNamespace: 'dynamodb',
    ResourceId: `table/${getNameInDatabase(table)}`,
    ScalableDimension: `dynamodb:table:${side}CapacityUnits`,
  };
  const MinCapacity = valueOf('MinCapacity') ?? 1;
  const limits = {
    ...scaled,
    MinCapacity,
    MaxCapacity: valueOf('MaxCapacity') ?? Math.max(MinCapacity, valueOf('Capacity') ?? 1),
  };
  const policy = {
    ...scaled,
    PolicyName: `${getNameInDatabase(table)}-${side}`,
    PolicyType: 'TargetTrackingScaling',
    TargetTrackingScalingPolicyConfiguration: {
      PredefinedMetricSpecification: { PredefinedMetricType: `DynamoDB${side}CapacityUtilization` },
      TargetValue: valueOf('TargetUtilization') ?? 70,
    },
  };

  return [
    call('new scaling.RegisterScalableTargetCommand', limits),
    call('new scaling.PutScalingPolicyCommand', policy),
  ]
    .map((command) => `await scaler.send(${print(command)});`)
    .join('\n');
};
