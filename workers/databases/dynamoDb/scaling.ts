import type {
  AutoScalingSettingsDescription,
  CreateTableInput,
  ProvisionedThroughput,
  TableDescription,
} from '@aws-sdk/client-dynamodb';
import type { Values } from '../../../formats/drafts/draft.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { type DynamoDbServer, unlessLacking } from './connect.ts';

const dimensions = { read: 'dynamodb:table:ReadCapacityUnits', write: 'dynamodb:table:WriteCapacityUnits' };

/** The properties for auto scaling of a table. */
export const readScaling = async ({ scaling }: DynamoDbServer, { TableName }: TableDescription): Promise<Values> => {
  const ResourceId = `table/${TableName}`;
  const { ScalableTargets = [] } = await scaling.describeScalableTargets({
    ServiceNamespace: 'dynamodb',
    ResourceIds: [ResourceId],
  });
  if (ScalableTargets.length === 0) return {};

  const { ScalingPolicies = [] } = await scaling.describeScalingPolicies({ ServiceNamespace: 'dynamodb', ResourceId });
  const sides = Object.entries(dimensions).map(([side, dimension]) => {
    const isOwn = ({ ScalableDimension }: { readonly ScalableDimension?: string | undefined }) =>
      ScalableDimension === dimension;
    const limits = ScalableTargets.find(isOwn);
    const utilization = ScalingPolicies.find(isOwn)?.TargetTrackingScalingPolicyConfiguration?.TargetValue;
    return limits && describeSide(side, { least: limits.MinCapacity, most: limits.MaxCapacity, utilization });
  });
  return Object.assign({}, ...sides);
};

/** The wanted table with the present capacity where auto scaling manages it: there, the model's is only for new tables. */
export const keepScaledCapacity = async (
  server: DynamoDbServer,
  { TableName, ProvisionedThroughput: units, GlobalSecondaryIndexes: indexes = [] }: TableDescription,
  wanted: CreateTableInput,
): Promise<CreateTableInput> => {
  if (!wanted.ProvisionedThroughput || !units?.ReadCapacityUnits) return wanted;

  const idOf = (index?: string): string => `table/${TableName}${index === undefined ? '' : `/index/${index}`}`;
  const { ScalableTargets = [] } = await server.scaling
    .describeScalableTargets({
      ServiceNamespace: 'dynamodb',
      ResourceIds: [idOf(), ...indexes.map(({ IndexName }) => idOf(IndexName))],
    })
    .catch(unlessLacking(server, 'Scaling metadata error', { ScalableTargets: [] }));
  const scaled = new Set(ScalableTargets.map((each) => `${each.ResourceId} ${each.ScalableDimension?.split(':')[2]}`));
  const keep = (
    id: string,
    present: Partial<ProvisionedThroughput> | undefined,
    asked: ProvisionedThroughput | undefined,
  ): ProvisionedThroughput | undefined =>
    asked && {
      ...asked,
      ...Object.fromEntries(
        Object.entries({ ...present }).filter(([key, value]) => value && scaled.has(`${id} ${key}`)),
      ),
    };

  return {
    ...wanted,
    ProvisionedThroughput: keep(idOf(), units, wanted.ProvisionedThroughput),
    GlobalSecondaryIndexes: wanted.GlobalSecondaryIndexes?.map((index) => {
      const present = indexes.find(({ IndexName }) => IndexName === index.IndexName)?.ProvisionedThroughput;
      return { ...index, ProvisionedThroughput: keep(idOf(index.IndexName), present, index.ProvisionedThroughput) };
    }),
  };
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
    return { id: getNewGuid(), replicaRegion: replica.RegionName, capacityMode: 'On-demand', ...read, ...write };
  });
  return { replicas };
};

const readSettings = (side: string, settings: AutoScalingSettingsDescription | undefined): Values => {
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
