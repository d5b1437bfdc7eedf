/*
 * Generates the source text of a Node.js program that creates DynamoDB tables, their indexes, auto
 * scaling, expiry and samples. All entry points lead to writeProgram, which writes the tables
 * first and then the views whose tables aren't among them. The inputs of the commands come from
 * describeTable and describeView, and their faults end up as comments and warnings. The commands
 * are awaited one by one in the generated program, so their order in the text is the order in
 * which they run.
 */
import type { Entity } from '../../model/entity.ts';
import { getProperty, isRecord, listRows, textOf } from '../../model/objects.ts';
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
import { describeTable, describeView, isOnDemand, usualUnits } from './describeTable.ts';

/** Writes a program for Node.js. The client finds region, credentials and address in its usual places. */
export const dynamoDbWriter: ScriptWriter = {
  // A single table or view is wrapped as a container of its own, so that the same path serves
  // every scope.
  entity: (job, entity) => writeProgram(job, [{ entities: [entity], views: [] }]),
  view: (job, view) => writeProgram(job, [{ entities: [], views: [view] }]),
  container: (job, chosen) => writeProgram(job, [chosen]),
  model: (job, containers) => writeProgram(job, containers),
};

const writeProgram = async (job: ScriptJob, containers: readonly ChosenContainer[]): Promise<string> => {
  const tables = containers.flatMap(({ entities }) => entities);
  // Grouped by table across all containers, so a view finds its table even if that was chosen in
  // another one.
  const views = Map.groupBy(
    containers.flatMap((chosen) => chosen.views),
    ({ viewOn }) => viewOn,
  );
  const steps = [];
  for (const table of tables) {
    await job.progress(getNameInDatabase(table));
    // The views of a table are created along with it, as indexes in the same CreateTable command.
    steps.push(await writeTable(job, table, views.get(table.id)));
    // What remains in the map afterwards are views of tables that this program doesn't create.
    // Without the deletion, their indexes would be added a second time.
    views.delete(table.id);
  }
  for (const view of [...views.values()].flat()) steps.push(writeView(job, view));

  // Built before the head of the program, which depends on it: the constant for usual units is
  // declared only if the body uses it. That search relies on how print writes a property, as in
  // "ReadCapacityUnits": usualUnits.
  const body = joinStatements(steps);
  // The scaling client is loaded only if some side of a table has complete limits, so other
  // programs don't need that package.
  return joinStatements([
    'const dynamodb = require("@aws-sdk/client-dynamodb");\nconst client = new dynamodb.DynamoDBClient({});',
    tables.some((table) => listScaledSides(table).length > 0) &&
      'const scaling = require("@aws-sdk/client-application-auto-scaling");\nconst scaler = new scaling.ApplicationAutoScalingClient({});',
    // Applying the program to a table that exists leaves it the capacity that it has.
    body.includes(`Units": ${usualUnits}`) && `const ${usualUnits} = 1;`,
    `const main = async () => {\n${indent(body)}\n};`,
    'main().catch((error) => {\n    console.error(error);\n    process.exitCode = 1;\n});\n',
  ]);
};

/**
 * The input is printed as JavaScript rather than JSON, so it may contain calls and names of
 * constants.
 */
const send = (command: string, input: unknown): string =>
  `await client.send(${print(call(`new dynamodb.${command}`, input))});`;

const writeTable = async (job: ScriptJob, table: Entity, views: readonly View[] = []): Promise<string> => {
  const { target, model } = job;
  const TableName = getNameInDatabase(table);
  const { description, timeToLive, faults } = describeTable(model, table, views);
  // Without a description there is no table to wait for, to scale or to fill, so only the reasons
  // are written.
  if (!description) return commentFaults(job, faults);

  // The order matters: CreateTable returns before the table is ready, and scaling, expiry and
  // samples need it to exist. Hence the wait, of at most 300 seconds, directly after the creation.
  const steps = [
    commentFaults(job, [...faults, ...listScalingFaults(table), ...listReplicas(table)]),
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
    // Samples are taken one at a time as they are created, and each becomes a PutItem command of
    // its own.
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
  // A job without a warn function still gets the faults as comments.
  for (const fault of faults) warn?.(fault);
  return commentLines(faults.join('\n'));
};

/** The client expects binary data as bytes, and would encode a text a second time. */
const withBytes = (typed: unknown): unknown => {
  // Lists are walked through as well, so binary data nested in lists and maps is reached.
  if (Array.isArray(typed)) return typed.map(withBytes);
  if (!isRecord(typed)) return typed;

  // Produces a call for the generated program, not the bytes themselves: "aGk=" is written as
  // Buffer.from("aGk=", "base64").
  const toBytes = (text: unknown): unknown => call('Buffer.from', text, 'base64');
  // An attribute may itself be called "B". Its value is then a typed object such as { "S": "x" }
  // and not a string, so it falls through to the last line. The array test for "BS" tells the two
  // apart in the same way.
  if (typeof typed['B'] === 'string') return { B: toBytes(typed['B']) };
  if (Array.isArray(typed['BS'])) return { BS: typed['BS'].map(toBytes) };
  return Object.fromEntries(Object.entries(typed).map(([name, value]) => [name, withBytes(value)]));
};

/**
 * The sides that writeScaling may be called for: auto scaling is enabled and both limits are
 * known. Enabled sides without limits go to listScalingFaults instead.
 */
const listScaledSides = (table: Entity): readonly Side[] => listSides(table).filter((side) => hasLimits(table, side));

type Side = 'Read' | 'Write';

/**
 * A table on demand has no provisioned units that could be scaled, so its auto scaling settings
 * are ignored.
 */
const listSides = (table: Entity): readonly Side[] =>
  isOnDemand(table)
    ? []
    : (['Read', 'Write'] as const).filter((side) => getProperty(table, `${side.toLowerCase()}AutoscaleEnabled`));

/**
 * A limit of 0 counts as missing, because readUnits turns it into undefined.
 */
const hasLimits = (table: Entity, side: Side): boolean =>
  ['MinCapacity', 'MaxCapacity'].every((keyword) => readUnits(table, side, keyword));

/** Limits that nobody has said would hold up a table that is in use. */
const listScalingFaults = (table: Entity): readonly string[] =>
  listSides(table)
    .filter((side) => !hasLimits(table, side))
    .map(
      (side) =>
        `The ${side.toLowerCase()} auto scaling of "${getNameInDatabase(table)}" needs a minimum and a maximum capacity.`,
    );

/** Copies in other regions depend on the account, and cost as much as the table. */
const listReplicas = (table: Entity): readonly string[] => {
  // Rows that name no region are skipped.
  const regions = listRows(getProperty(table, 'replicas')).flatMap(({ replicaRegion }) => textOf(replicaRegion) || []);
  const name = getNameInDatabase(table);
  return regions.length > 0
    ? [`The table "${name}" needs copies in ${regions.join(' and ')}, which have to be created on the server.`]
    : [];
};

/**
 * The property is named after the side and the keyword: "Read" and "MinCapacity" give
 * "readMinCapacity". Zero becomes undefined, so callers can use ?? for a default.
 */
const readUnits = (table: Entity, side: Side, keyword: string): number | undefined =>
  toCount(getProperty(table, side.toLowerCase() + keyword)) || undefined;

const writeScaling = (table: Entity, side: Side): string => {
  // Both commands must name the same target, so these three properties are shared. For the read
  // side of a table "orders" they point to "table/orders" and "dynamodb:table:ReadCapacityUnits".
  const scaled = {
    ServiceNamespace: 'dynamodb',
    ResourceId: `table/${getNameInDatabase(table)}`,
    ScalableDimension: `dynamodb:table:${side}CapacityUnits`,
  };
  // Both limits are defined here, since listScaledSides lets only such sides through.
  const limits = {
    ...scaled,
    MinCapacity: readUnits(table, side, 'MinCapacity'),
    MaxCapacity: readUnits(table, side, 'MaxCapacity'),
  };
  // The side is part of the policy's name, so the two policies of a table differ, as in
  // "orders-Read" and "orders-Write". Without a target in the model, scaling aims at a utilization
  // of 70 percent.
  const policy = {
    ...scaled,
    PolicyName: `${getNameInDatabase(table)}-${side}`,
    PolicyType: 'TargetTrackingScaling',
    TargetTrackingScalingPolicyConfiguration: {
      PredefinedMetricSpecification: { PredefinedMetricType: `DynamoDB${side}CapacityUtilization` },
      TargetValue: readUnits(table, side, 'TargetUtilization') ?? 70,
    },
  };

  // The target has to be registered before a policy can be attached to it, so the order of the two
  // commands must stay.
  return [
    call('new scaling.RegisterScalableTargetCommand', limits),
    call('new scaling.PutScalingPolicyCommand', policy),
  ]
    .map((command) => `await scaler.send(${print(command)});`)
    .join('\n');
};
