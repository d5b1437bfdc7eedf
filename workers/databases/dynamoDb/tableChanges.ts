/*
 * Compares a table on the server with the wanted one and plans the updates between them, without
 * sending any. Indexes are sorted out first, because the capacity step may only touch those that
 * stay and the creations only add names that are then free. What can't be changed ends in an error
 * for the keys of the table and in a warning for local indexes and indexes that aren't understood.
 * The caller runs the changes in the given order, waiting after each.
 */
import type {
  CreateTableInput,
  GlobalSecondaryIndex,
  GlobalSecondaryIndexUpdate,
  ProvisionedThroughput,
  TableDescription,
  UpdateTableInput,
} from '@aws-sdk/client-dynamodb';
import { isEqual } from '../../../common/records.ts';

export interface Comparing {
  readonly existing: TableDescription;
  readonly wanted: CreateTableInput;
  /** Indexes that stay in addition to those of the description. */
  readonly keptIndexes: readonly string[];
  /** Whether indexes are dropped that the model lacks or has changed. */
  readonly mayDropIndexes: boolean;
}

interface Change {
  readonly message: string;
  /**
   * The caller adds the name of the table when it sends the change.
   */
  readonly input: Omit<UpdateTableInput, 'TableName'>;
}

/**
 * Lists the changes from the existing table to the wanted one, in an order that works. The service refuses a change
 * without any effect.
 */
export const listChanges = (comparing: Comparing) => {
  const { existing, wanted, keptIndexes, mayDropIndexes } = comparing;
  // The order of the arguments matters: the types of key attributes are looked up in the existing
  // table for the first and in the wanted one for the second.
  const isSame = (one: Index, other: Index) => isEqual(getEssence(one, existing), getEssence(other, wanted));
  // The table itself is compared like an index. It has no index name or projection, so only its
  // key attributes, their roles and their types count.
  if (!isSame(existing, wanted))
    throw new Error('It exists with other keys, and the keys of a table can’t be changed.');

  const present = existing.GlobalSecondaryIndexes ?? [];
  const asked = wanted.GlobalSecondaryIndexes ?? [];
  // A kept index is spared only while the model has none of that name. Otherwise it is compared
  // like the rest.
  const isSpared = ({ IndexName = '' }: Index) =>
    keptIndexes.includes(IndexName) && !asked.some((each) => each.IndexName === IndexName);
  // Changed indexes count as well as missing ones: an index of the same name with another
  // projection isn't the same.
  const unwanted = present.filter((index) => !isSpared(index) && !asked.some((each) => isSame(index, each)));
  const unknown = unwanted.filter((index) => !isUnderstood(index));
  const dropped = unwanted.filter((index) => !unknown.includes(index));
  // If B is present and the model has a different B, it is deleted and created anew when dropping
  // is allowed. When it isn't, B stays, and its name keeps the new version from being created.
  const staying = present.filter((index) => !mayDropIndexes || !dropped.includes(index));
  // Each index gets a change of its own, since the service creates or deletes only one per update.
  const deletions = (mayDropIndexes ? dropped : []).map(({ IndexName }): Change => ({
    message: `Deleting index: ${IndexName}`,
    input: { GlobalSecondaryIndexUpdates: [{ Delete: { IndexName } }] },
  }));
  const creations = asked
    .filter(({ IndexName }) => !staying.some((each) => each.IndexName === IndexName))
    .map((index): Change => ({
      message: `Creating index: ${index.IndexName}`,
      input: { AttributeDefinitions: wanted.AttributeDefinitions, GlobalSecondaryIndexUpdates: [{ Create: index }] },
    }));

  const unknownIndexes = unknown.map(
    ({ IndexName }) =>
      `The index "${IndexName}" of "${wanted.TableName}" stays as it is: it has something that is unknown here.`,
  );
  const localIndexes = (wanted.LocalSecondaryIndexes ?? [])
    .filter((index) => !existing.LocalSecondaryIndexes?.some((each) => isSame(each, index)))
    .map(
      ({ IndexName }) =>
        `The local index "${IndexName}" of "${wanted.TableName}" wasn’t applied: only a new table can be given one.`,
    );
  // Deletions come before creations so that a replaced index can reuse its name. The capacity
  // comes before them too, so that new indexes meet the billing mode they were written for. The
  // dropped names are returned even if dropping wasn't allowed, so that the caller can tell of
  // them.
  return {
    changes: [...deletions, ...changeCapacity(comparing, staying), ...changeSettings(comparing), ...creations],
    warnings: [...unknownIndexes, ...localIndexes],
    dropped: dropped.map(({ IndexName }) => `${wanted.TableName}.${IndexName}`),
  };
};

/** An index that a model can't fully describe must not be replaced by the model's version. */
const isUnderstood = ({ KeySchema = [], Projection }: Index): boolean =>
  KeySchema.every(({ KeyType = '' }) => ['HASH', 'RANGE'].includes(KeyType)) &&
  ['ALL', 'KEYS_ONLY', 'INCLUDE'].includes(Projection?.ProjectionType ?? '');

type Index = Partial<Pick<GlobalSecondaryIndex, 'IndexName' | 'KeySchema' | 'Projection'>>;

/** The parts of a table or an index that can't be changed. */
const getEssence = (
  { IndexName, KeySchema = [], Projection }: Index,
  { AttributeDefinitions = [] }: TableDescription | CreateTableInput,
) => [
  IndexName,
  KeySchema.map(({ AttributeName, KeyType }) => [
    AttributeName,
    KeyType,
    AttributeDefinitions.find((each) => each.AttributeName === AttributeName)?.AttributeType,
  ]),
  Projection?.ProjectionType,
  Projection?.NonKeyAttributes?.toSorted() ?? [],
];

const changeCapacity = (
  { existing, wanted }: Comparing,
  staying: NonNullable<TableDescription['GlobalSecondaryIndexes']>,
): readonly Change[] => {
  const { BillingMode, ProvisionedThroughput: units, GlobalSecondaryIndexes: asked = [] } = wanted;
  const message = 'Changing the capacity';
  // A table on demand reports 0 units or none at all.
  const wasOnDemand = !existing.ProvisionedThroughput?.ReadCapacityUnits;
  if (!units) return wasOnDemand ? [] : [{ message, input: { BillingMode } }];

  const differs = (before: Partial<ProvisionedThroughput> | undefined, after: ProvisionedThroughput) =>
    before?.ReadCapacityUnits !== after.ReadCapacityUnits || before?.WriteCapacityUnits !== after.WriteCapacityUnits;
  const updates = staying.flatMap(({ IndexName, ProvisionedThroughput: before }): GlobalSecondaryIndexUpdate[] => {
    // When a table leaves on-demand mode, its indexes need units too, so one that the model lacks
    // gets those of the table. In a table that was provisioned before, such an index is left
    // alone.
    const after =
      asked.find((each) => each.IndexName === IndexName)?.ProvisionedThroughput ?? (wasOnDemand ? units : undefined);
    // Equal units are left out, as the service refuses an update that changes nothing.
    return after && differs(before, after) ? [{ Update: { IndexName, ProvisionedThroughput: after } }] : [];
  });
  // Billing mode, table and indexes go into one update, because a switch to provisioned capacity
  // needs the units of all of them at once. Going from 5 reads and 5 writes to 10 and 5 sends just
  // the table's units.
  const input = {
    ...(wasOnDemand && { BillingMode }),
    ...(differs(existing.ProvisionedThroughput, units) && { ProvisionedThroughput: units }),
    ...(updates.length > 0 && { GlobalSecondaryIndexUpdates: updates }),
  };
  return Object.keys(input).length > 0 ? [{ message, input }] : [];
};

const changeSettings = ({ existing, wanted }: Comparing): readonly Change[] => {
  // A model that says nothing of encryption is compared as one that has it switched off.
  const { StreamSpecification, SSESpecification = { Enabled: false }, TableClass } = wanted;
  const stream = existing.StreamSpecification?.StreamEnabled ? existing.StreamSpecification.StreamViewType : undefined;
  const isOtherStream = stream !== StreamSpecification?.StreamViewType;
  const { Status, KMSMasterKeyArn = '' } = existing.SSEDescription ?? {};
  // The server reports the full ARN of the key, while the wanted one may be only the id at its
  // end.
  const isOtherKey =
    SSESpecification.Enabled !== (Status === 'ENABLED') ||
    !KMSMasterKeyArn.endsWith(SSESpecification.KMSMasterKeyId ?? '');
  // Without a wanted class nothing changes. The server may leave out the class of a table that has
  // the standard one.
  const isOtherClass = TableClass && TableClass !== (existing.TableClassSummary?.TableClass ?? 'STANDARD');

  // Another view type takes two steps, since a running stream can't be altered: from KEYS_ONLY to
  // NEW_IMAGE it is switched off and then on again.
  const changes: readonly (Change | false | undefined)[] = [
    isOtherStream &&
      stream && { message: 'Switching the stream off', input: { StreamSpecification: { StreamEnabled: false } } },
    isOtherStream && StreamSpecification && { message: 'Switching the stream on', input: { StreamSpecification } },
    isOtherKey && { message: 'Changing the encryption', input: { SSESpecification } },
    isOtherClass && { message: 'Changing the table class', input: { TableClass } },
  ];
  return changes.flatMap((change) => change || []);
};
