/*
 * Connects to DynamoDB and returns the given context together with three AWS clients that share
 * the same settings and the same sender. Before that, one small request has to succeed, because
 * creating the clients contacts nobody. If it fails, the sender is closed and the error is
 * rethrown as a connection failure. Requests to the two side services can get a fallback handler,
 * which logs the refusal and continues with a default value.
 */
import { ApplicationAutoScaling } from '@aws-sdk/client-application-auto-scaling';
import { DynamoDB } from '@aws-sdk/client-dynamodb';
import { ResourceGroups } from '@aws-sdk/client-resource-groups';
import type { DynamoDbConnection } from '../../../config/connections/builtInConnections.ts';
import type { ServiceContext } from '../../../formats/databases/service.ts';
import { escapeV6IpForURL } from '../escapeV6IpForURL.ts';
import { getAwsClientSettings } from '../awsClientSettings.ts';
import { readAuthority } from '../readCertificate.ts';
import { createServerRequests } from '../serverRequests.ts';
import { createConnectionFailure, getMessage } from '../serviceFailures.ts';

export interface DynamoDbServer extends ServiceContext {
  readonly tables: DynamoDB;
  readonly scaling: ApplicationAutoScaling;
  readonly groups: ResourceGroups;
  /** Whether it only has tables. */
  readonly isLocal: boolean;
  close(): Promise<void>;
}

export const connect = async (context: ServiceContext): Promise<DynamoDbServer> => {
  const connection = context.connection as DynamoDbConnection;
  const { send, close } = await createServerRequests(
    context,
    connection.certAuthority ? { ca: await readAuthority(connection.certAuthority) } : {},
  );
  const settings = connection.useLocalDynamodb
    ? { ...getAwsClientSettings(withAnyAccount(connection), send), endpoint: getLocalAddress(connection) }
    : getAwsClientSettings(connection, send);
  const tables = new DynamoDB(settings);
  const scaling = new ApplicationAutoScaling(settings);
  const groups = new ResourceGroups(settings);

  try {
    // There is no login: only a request shows whether the keys are right.
    await tables.listTables({ Limit: 1 });
  } catch (error) {
    // The caller gets no server to close after a failure, so the sender has to be closed here.
    await close();
    // A web page in place of JSON can surface as a parser error or as an error without a known
    // name, and neither text would help a user.
    const isOther = error instanceof SyntaxError || getMessage(error) === 'UnknownError';
    throw createConnectionFailure(
      isOther ? 'The server answers, but not as DynamoDB. Check the address.' : getMessage(error),
      error,
    );
  }
  return { ...context, tables, scaling, groups, isLocal: Boolean(connection.useLocalDynamodb), close };
};

/** A local server accepts any keys, but the client sends nothing without some. */
const withAnyAccount = (connection: DynamoDbConnection): DynamoDbConnection => ({
  ...connection,
  region: connection.region || 'local',
  ...(!connection.accessKeyId && !connection.profile && { accessKeyId: 'local', secretAccessKey: 'local' }),
});

const getLocalAddress = ({ host: typed, port }: DynamoDbConnection): string => {
  const host = escapeV6IpForURL(typed?.trim() || 'localhost');
  const address = new URL(host.includes('://') ? host : `http://${host}`);
  address.port ||= String(port || 8000);
  return address.origin;
};

/**
 * Groups and auto scaling are separate services. A local server lacks them, and few people have the rights for them.
 */
export const unlessLacking =
  <Value>({ log }: ServiceContext, title: string, instead: Value) =>
  (error: unknown): Value => {
    log('error', title, getMessage(error));
    return instead;
  };
