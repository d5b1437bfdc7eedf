import type { CreateTableInput, ProvisionedThroughput, TableDescription } from '@aws-sdk/client-dynamodb';

// The script says no units where the model doesn't. Whatever exists keeps its own then.

interface Provisioned {
  readonly ProvisionedThroughput?: ProvisionedThroughput | undefined;
}

type Units = Partial<ProvisionedThroughput> | undefined;

/** A table or an index with the units of these, the first of which comes first, where it says none itself. */
export const withUnits = <Owner extends Provisioned>(owner: Owner, ...others: readonly Units[]): Owner => {
  const { ProvisionedThroughput: asked } = owner;
  if (!asked) return owner;
  const find = (side: keyof ProvisionedThroughput): number =>
    [asked, ...others].map((units) => units?.[side]).find(Boolean) ?? 1;
  const units = { ReadCapacityUnits: find('ReadCapacityUnits'), WriteCapacityUnits: find('WriteCapacityUnits') };
  return { ...owner, ProvisionedThroughput: units };
};

/** A new table. Its indexes get as much as the table itself. */
export const completeUnits = (table: CreateTableInput): CreateTableInput => {
  const own = withUnits(table);
  const { GlobalSecondaryIndexes: indexes } = own;
  return {
    ...own,
    ...(indexes && { GlobalSecondaryIndexes: indexes.map((each) => withUnits(each, own.ProvisionedThroughput)) }),
  };
};

/** The wanted state of an existing table. Nobody knows how much one needs that was on demand until now. */
export const keepUnits = (
  { ProvisionedThroughput: present, GlobalSecondaryIndexes: known = [] }: TableDescription,
  wanted: CreateTableInput,
  warn: (warning: string) => void,
): CreateTableInput => {
  const { TableName, ProvisionedThroughput: asked, GlobalSecondaryIndexes: indexes } = wanted;
  const isSaid = asked?.ReadCapacityUnits && asked.WriteCapacityUnits;
  if (asked && !isSaid && !present?.ReadCapacityUnits) {
    warn(`${TableName}: It stays on demand, since the model doesn’t say its read and write capacity.`);
    return {
      ...wanted,
      BillingMode: 'PAY_PER_REQUEST',
      ProvisionedThroughput: undefined,
      GlobalSecondaryIndexes: indexes?.map((index) => ({ ...index, ProvisionedThroughput: undefined })),
    };
  }
  const own = withUnits(wanted, present);
  const findPresent = (name: string | undefined): Units =>
    known.find(({ IndexName }) => IndexName === name)?.ProvisionedThroughput;
  return {
    ...own,
    GlobalSecondaryIndexes: indexes?.map((index) =>
      withUnits(index, findPresent(index.IndexName), own.ProvisionedThroughput),
    ),
  };
};
