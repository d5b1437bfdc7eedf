/*
 * Deals with capacity that the server manages by itself and with copies of tables in other
 * regions. For reading, it turns scalable targets, policies and replica settings into the
 * properties of a model, and both ways build a side, read or write, through the same helper. For
 * applying, it keeps the model from overriding capacity that auto scaling has set, warns of
 * scaling that the script doesn't mention, and removes remarks about copies that exist already.
 * Targets are matched by resource id and dimension throughout.
 */
import type {
  AutoScalingSettingsDescription,
  CreateTableInput,
  ProvisionedThroughput,
  TableDescription,
} from '@aws-sdk/client-dynamodb';
import type { Values } from '../../../formats/drafts/draft.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import type { Command } from '../../../formats/dynamoDb/readProgram.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { pick } from '../../../model/objects.ts';
import { getMessage } from '../serviceFailures.ts';
import type { DynamoDbServer } from './connect.ts';

/**
 * The keys become the prefixes of property names, such as "readMinCapacity", and also appear in
 * warnings. These dimensions are those of tables; indexes have their own.
 */
const dimensions = { read: 'dynamodb:table:ReadCapacityUnits', write: 'dynamodb:table:WriteCapacityUnits' };

/** The properties for auto scaling of a table. */
export const readScaling = async ({ scaling }: DynamoDbServer, { TableName }: TableDescription): Promise<Values> => {
  const ResourceId = `table/${TableName}`;
  const { ScalableTargets = [] } = await scaling.describeScalableTargets({
    ServiceNamespace: 'dynamodb',
    ResourceIds: [ResourceId],
  });
  // Without targets there is nothing that a policy could belong to, which saves the second
  // request.
  if (ScalableTargets.length === 0) return {};

  const { ScalingPolicies = [] } = await scaling.describeScalingPolicies({ ServiceNamespace: 'dynamodb', ResourceId });
  const sides = Object.entries(dimensions).map(([side, dimension]) => {
    const isOwn = ({ ScalableDimension }: { readonly ScalableDimension?: string | undefined }) =>
      ScalableDimension === dimension;
    const limits = ScalableTargets.find(isOwn);
    const utilization = ScalingPolicies.find(isOwn)?.TargetTrackingScalingPolicyConfiguration?.TargetValue;
    // A side without a target gives undefined, which Object.assign skips, so a table that scales
    // only its reads gets no properties for writes.
    return limits && describeSide(side, { least: limits.MinCapacity, most: limits.MaxCapacity, utilization });
  });
  return Object.assign({}, ...sides);
};

/**
 * The wanted table with the present capacity where auto scaling manages it: there, the model's is only for new tables.
 * Where it can't be asked what it manages, nothing is lowered.
 */
export const keepScaledCapacity = async (
  { scaling, isLocal }: DynamoDbServer,
  { TableName, ProvisionedThroughput: units, GlobalSecondaryIndexes: indexes = [] }: TableDescription,
  { wanted, warn }: { readonly wanted: CreateTableInput; readonly warn: (warning: string) => void },
): Promise<CreateTableInput> => {
  // Nothing has to be kept if the table is to be on demand, or is so now and thus has no units
  // that scaling could have set.
  if (!wanted.ProvisionedThroughput || !units?.ReadCapacityUnits) return wanted;

  // Gives "table/Orders" for the table and "table/Orders/index/byDate" for an index, the form in
  // which scaling names its resources.
  const idOf = (index?: string): string => `table/${TableName}${index === undefined ? '' : `/index/${index}`}`;
  const ResourceIds = [idOf(), ...indexes.map(({ IndexName }) => idOf(IndexName))];
  // Stays undefined as long as the list of targets can be relied on. Once set, it switches the
  // rule below from "what is scaled" to "what would be lowered".
  let failure: string | undefined;
  const { ScalableTargets = [] } = await scaling
    .describeScalableTargets({ ServiceNamespace: 'dynamodb', ResourceIds })
    .catch((error: unknown) => {
      // A local server has no auto scaling, so its capacities are as people have set them.
      if (!isLocal) failure = getMessage(error);
      return { ScalableTargets: [] };
    });
  // The third part of a dimension is the name of the unit for tables and indexes alike:
  // "dynamodb:table:ReadCapacityUnits" on "table/Orders" becomes "table/Orders ReadCapacityUnits",
  // which the lookup below builds in the same way.
  const scaled = new Set(ScalableTargets.map((each) => `${each.ResourceId} ${each.ScalableDimension?.split(':')[2]}`));
  const keep = (
    asked: ProvisionedThroughput | undefined,
    present: Partial<ProvisionedThroughput> = {},
    index?: string,
  ): ProvisionedThroughput | undefined => {
    if (!asked) return undefined;
    // Read and write are decided separately. After a failure, with 50 reads and 5 writes present
    // and 10 of each asked, the 50 stay and the writes rise to 10. A missing present value
    // compares as NaN, so the asked one stands.
    const kept = (['ReadCapacityUnits', 'WriteCapacityUnits'] as const).filter((side) =>
      failure === undefined ? scaled.has(`${idOf(index)} ${side}`) : Number(present[side]) > Number(asked[side]),
    );
    if (failure !== undefined && kept.length > 0) {
      const name = [TableName, index].filter(Boolean).join('.');
      warn(`${name}: The capacity isn’t lowered, since auto scaling may have raised it and can’t be asked: ${failure}`);
    }
    return { ...asked, ...pick(present, kept) };
  };

  return {
    ...wanted,
    ProvisionedThroughput: keep(wanted.ProvisionedThroughput, units),
    GlobalSecondaryIndexes: wanted.GlobalSecondaryIndexes?.map((index) => {
      // An index that is yet to be created has no present capacity.
      const present = indexes.find(({ IndexName }) => IndexName === index.IndexName)?.ProvisionedThroughput;
      return { ...index, ProvisionedThroughput: keep(index.ProvisionedThroughput, present, index.IndexName) };
    }),
  };
};

/** Where a script says nothing of it, auto scaling goes on: the model may be older than what the server has. */
export const listKeptScaling = async (
  { scaling }: DynamoDbServer,
  commands: readonly Command[],
): Promise<readonly string[]> => {
  const { CreateTable = [], RegisterScalableTarget = [] } = Object.groupBy(commands, ({ name }) => name);
  // Resource and dimension together form the key, so a script that registers only the reads of a
  // table still gets a warning about its writes.
  const told = new Set(
    RegisterScalableTarget.map(({ input }) => `${input['ResourceId']} ${input['ScalableDimension']}`),
  );
  const provisioned = CreateTable.filter(({ input }) => input['ProvisionedThroughput']);

  const warnings = await mapAtOnce(provisioned, async ({ input: { TableName } }) => {
    const ResourceId = `table/${String(TableName)}`;
    const asked = { ServiceNamespace: 'dynamodb' as const, ResourceIds: [ResourceId] };
    // A failure here only costs the warning, not the run.
    const { ScalableTargets = [] } = await scaling
      .describeScalableTargets(asked)
      .catch(() => ({ ScalableTargets: [] }));
    return Object.entries(dimensions).flatMap(([side, dimension]) =>
      !told.has(`${ResourceId} ${dimension}`) && ScalableTargets.some((each) => each.ScalableDimension === dimension)
        ? `${String(TableName)}: Auto scaling still manages the ${side} capacity, which the model doesn’t say. If it shouldn’t, switch that off on the server.`
        : [],
    );
  });
  return warnings.flat();
};

/** The copies of a table in other regions. */
export const readReplicas = async (
  { tables }: DynamoDbServer,
  { TableName, Replicas = [] }: TableDescription,
): Promise<Values> => {
  if (Replicas.length === 0) return {};

  const { TableAutoScalingDescription } = await tables.describeTableReplicaAutoScaling({ TableName });
  const replicas = TableAutoScalingDescription?.Replicas?.map((replica) => {
    const read = readSettings('read', replica.ReplicaProvisionedReadCapacityAutoScalingSettings);
    const write = readSettings('write', replica.ReplicaProvisionedWriteCapacityAutoScalingSettings);
    // The order matters: a side with active scaling brings its own capacity mode, which overrides
    // the default before it.
    return { id: getNewGuid(), replicaRegion: replica.RegionName, capacityMode: 'On-demand', ...read, ...write };
  });
  return { replicas };
};

/** Leaves out what a script says of copies that are there. */
export const withoutKnownReplicas = async (
  { tables }: DynamoDbServer,
  remarks: readonly string[],
): Promise<readonly string[]> => {
  const kept = await mapAtOnce(remarks, async (remark) => {
    // Remarks are recognised by their wording, so this pattern has to change along with the text
    // that it matches. Other remarks pass through unchanged.
    const [, TableName, regions] = /^The table "(.+)" needs copies in (.+?), which /.exec(remark) ?? [];
    if (!TableName || !regions) return remark;
    const { Table } = await tables.describeTable({ TableName });
    const known = new Set(Table?.Replicas?.map(({ RegionName }) => RegionName));
    // For "eu-west-1 and eu-north-1" both copies must exist. If one is missing, the whole remark
    // stays, with both regions in it.
    return regions.split(' and ').every((region) => known.has(region)) ? [] : remark;
  });
  return kept.flat();
};

const readSettings = (side: string, settings: AutoScalingSettingsDescription | undefined): Values => {
  // No settings leave the replica's defaults alone, whereas disabled scaling is stated as false,
  // without limits.
  if (!settings) return {};
  if (settings.AutoScalingDisabled) return { [`${side}AutoscaleEnabled`]: false };

  const utilization = settings.ScalingPolicies?.[0]?.TargetTrackingScalingPolicyConfiguration?.TargetValue;
  return {
    capacityMode: 'Provisioned',
    ...describeSide(side, { least: settings.MinimumUnits, most: settings.MaximumUnits, utilization }),
  };
};

const describeSide = (
  side: string,
  { least, most, utilization = 0 }: Record<'least' | 'most' | 'utilization', number | undefined>,
): Values => ({
  [`${side}AutoscaleEnabled`]: true,
  [`${side}MinCapacity`]: least,
  [`${side}MaxCapacity`]: most,
  [`${side}TargetUtilization`]: utilization,
});
