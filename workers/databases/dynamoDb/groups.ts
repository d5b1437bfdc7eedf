/*
 * Connects DynamoDB tables with resource groups, which serve as the containers that tables are
 * listed in. Listing merges two sources, the names of the tables and the members of each group, so
 * that a table outside the groups still appears. The other direction turns a container's tags into
 * a group query, and reading tags takes such a query apart again. Nothing is kept between calls;
 * they share only the clients of the server.
 */
import { paginateListTables } from '@aws-sdk/client-dynamodb';
import { paginateListGroupResources, paginateListGroups } from '@aws-sdk/client-resource-groups';
import type { ContainerListing } from '../../../formats/databases/service.ts';
import type { Values } from '../../../formats/drafts/draft.ts';
import type { GroupTag } from '../../../formats/dynamoDb/readTables.ts';
import { listRows } from '../../../model/objects.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import { type DynamoDbServer, unlessLacking } from './connect.ts';

/** The name for the tables without a group. */
export const noGroup = 'undefined group';

const tableType = 'AWS::DynamoDB::Table';

/** Lists tables by resource group. If groups can't be read, all tables are in one list without a name. */
export const listTables = async (server: DynamoDbServer): Promise<readonly ContainerListing[]> => {
  const names: string[] = [];
  for await (const { TableNames = [] } of paginateListTables({ client: server.tables }, {})) names.push(...TableNames);

  const groups = await listGroups(server).catch(unlessLacking(server, 'List resource groups error', undefined));
  const grouped = new Set(groups?.flatMap(({ dbCollections }) => dbCollections));
  // Without groups the set is empty, so all names end up here. With tables A, B and C and one
  // group that holds B, this entry has A and C.
  const others = { dbName: groups ? noGroup : '', dbCollections: names.filter((name) => !grouped.has(name)) };
  // Groups without tables are left out, and so is the first entry when each table has a group. A
  // table in two groups is listed in both.
  return [others, ...(groups ?? [])].filter(({ dbCollections }) => dbCollections.length > 0);
};

const listGroups = async ({ groups: client }: DynamoDbServer) => {
  const names: string[] = [];
  for await (const { GroupIdentifiers = [] } of paginateListGroups({ client }, {})) {
    names.push(...GroupIdentifiers.flatMap(({ GroupName }) => GroupName ?? []));
  }

  return mapAtOnce(names, async (dbName) => {
    const dbCollections: string[] = [];
    for await (const { Resources = [] } of paginateListGroupResources({ client }, { Group: dbName })) {
      const tables = Resources.filter(({ Identifier }) => Identifier?.ResourceType === tableType);
      // The name is whatever follows ":table/" in the ARN, so one that ends in ":table/Orders"
      // gives "Orders". An ARN without that part adds nothing.
      dbCollections.push(
        ...tables.flatMap(({ Identifier }) => /:table\/(.*)/s.exec(Identifier?.ResourceArn ?? '')?.[1] ?? []),
      );
    }
    return { dbName, dbCollections };
  });
};

/**
 * Takes the tags out of the JSON text in the group's query. A tag has a single value here, so of a
 * filter with the values "a" and "b" only "a" is kept.
 */
export const readGroupTags = (server: DynamoDbServer, name: string): Promise<readonly GroupTag[]> =>
  server.groups
    .getGroupQuery({ Group: name })
    .then(({ GroupQuery }) => listRows(JSON.parse(GroupQuery?.ResourceQuery?.Query ?? '{}').TagFilters))
    .then((filters) =>
      filters.map(({ Key, Values }) => ({ tagKey: String(Key), tagValue: String([Values].flat()[0] ?? '') })),
    )
    .catch(unlessLacking(server, 'Get group query error', []));

/** Creates a group for a container with tags, which decide which tables belong to it. */
export const applyGroup = async (server: DynamoDbServer, container: Values): Promise<void> => {
  // Rows without a key can't select anything. If none is left, no group is made or changed.
  const tags = listRows(container['groupingCriteriaTags']).filter(({ tagKey }) => tagKey);
  if (tags.length === 0) return;

  const { groups, report, log } = server;
  const name = String(container['code'] || container['name']);
  const TagFilters = tags.map(({ tagKey, tagValue = '' }) => ({ Key: tagKey, Values: [tagValue] }));
  const ResourceQuery = {
    Type: 'TAG_FILTERS_1_0',
    Query: JSON.stringify({ ResourceTypeFilters: [tableType], TagFilters }),
  } as const;
  // The answer only decides between updating and creating, since creating a group under a name in
  // use would fail.
  const existing = await groups
    .getGroup({ Group: name })
    .catch(unlessLacking(server, `Error has been thrown while retrieving group "${name}"`, undefined));

  if (existing) log('info', 'Group with such name already exists, group query will be updated', name);
  report({ message: `${existing ? 'Updating' : 'Creating'} group: ${name}` });
  // An update replaces the whole query, so tags that the container no longer has stop counting.
  await (existing
    ? groups.updateGroupQuery({ Group: name, ResourceQuery })
    : groups.createGroup({ Name: name, ResourceQuery }));
};
