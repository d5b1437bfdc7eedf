/*
 * Reads the chosen tables: their descriptions, their settings and a sample of their items, from
 * which a draft of each is made. Each table becomes a source whose generator first describes the
 * table and then scans it, so no request for a table is made before its documents are asked for.
 * The generator leaves what it found in the details of its source, and these are joined with the
 * draft once sampling is over. Tables are then put together by container, with the tags of its
 * group.
 */
import { paginateScan, type TableDescription } from '@aws-sdk/client-dynamodb';
import { createRefusal, sampleEntities, type SampleSource } from '../../../formats/databases/sampleEntities.ts';
import type { Selection } from '../../../formats/databases/service.ts';
import { getSampleDocSize } from '../../../formats/documents/sampling.ts';
import { toSampleDocument } from '../../../formats/dynamoDb/readItems.ts';
import { type FoundTable, readGroups } from '../../../formats/dynamoDb/readTables.ts';
import type { PartsRequest, ReadResult } from '../../../formats/reading/reader.ts';
import { mapAtOnce } from '../../../common/mapAtOnce.ts';
import { type DynamoDbServer, unlessLacking } from './connect.ts';
import { noGroup, readGroupTags } from './groups.ts';
import { getMessage } from '../serviceFailures.ts';
import { readReplicas, readScaling } from './scaling.ts';
import { readTimeToLive } from './timeToLive.ts';

export const readTables = async (
  server: DynamoDbServer,
  selection: Selection,
  request: PartsRequest,
): Promise<ReadResult> => {
  const chosen = selection.containers.flatMap(({ name: container, entities }) =>
    entities.map((name) => ({ container, name })),
  );
  const sources = chosen.map((table) => {
    // Starts empty and is filled in place when the documents are read. The source already holds
    // this object, so a new one assigned here later wouldn't reach the code that builds the
    // groups.
    const details: Details = { description: {}, values: {} };
    const documents = async function* () {
      try {
        Object.assign(details, await describe(server, table));
        yield* sample(server, details.description);
      } catch (error) {
        // Only errors named in the list become a refusal of this one table. Anything else, such as
        // a lost connection, is thrown on as it is.
        if (!ofOneTable.includes((error as Error).name)) throw error;
        throw createRefusal(`"${table.name}" can’t be read: ${getMessage(error)}`, error);
      }
    };
    return { ...table, details, documents };
  });

  const { entities, warnings } = await sampleEntities({ sources, request, report: server.report });
  // A table without sampled items is kept only if the selection wants empty ones.
  const kept = entities.filter(({ count }) => count > 0 || selection.includeEmptyCollection);
  // Grouping first means that tags are requested once for a container, however many tables it has.
  // Tables outside the groups get no group entry and cause no request.
  const groups = await mapAtOnce([...Map.groupBy(kept, ({ source }) => source.container)], async ([name, own]) => ({
    ...(name && name !== noGroup && { group: { name, tags: await readGroupTags(server, name) } }),
    tables: own.map(({ draft, source: { details } }) => ({ draft, ...details })),
  }));
  return readGroups(request, groups, warnings);
};

/** Errors that only concern one table: people may not have rights to it, or it was dropped meanwhile. */
const ofOneTable = ['AccessDeniedException', 'ResourceNotFoundException'];

type Details = Omit<FoundTable, 'draft'> & { readonly description: TableDescription };

const describe = async (
  server: DynamoDbServer,
  { container, name }: Pick<SampleSource, 'container' | 'name'>,
): Promise<Details> => {
  server.report({ container, entity: name, message: 'Describing the table' });
  const { Table: description = {} } = await server.tables.describeTable({ TableName: name });
  // Each of the three settings has its own fallback, so one that can't be had doesn't cost the
  // others or the description.
  const scaling = await readScaling(server, description).catch(unlessLacking(server, 'Scaling metadata error', {}));
  const replicas = await readReplicas(server, description).catch(unlessLacking(server, 'Replica metadata error', {}));
  const timeToLive = await readTimeToLive(server, name).catch(
    unlessLacking(server, 'Time-to-live metadata error', undefined),
  );

  return { description, values: { ...scaling, ...replicas }, timeToLive };
};

async function* sample(
  { tables: client, settings }: DynamoDbServer,
  { TableName, ItemCount }: TableDescription,
): AsyncIterable<unknown> {
  const { recordSamplingSettings: sampling, pagination } = settings;
  // The server's count is some hours old: a new table has items, but a count of 0.
  const size =
    sampling.active === 'relative'
      ? getSampleDocSize(ItemCount ?? 0, sampling) || 1000
      : getSampleDocSize(Number.MAX_SAFE_INTEGER, sampling);
  // The page size is never above the sample size: with 1000 items wanted and a page value of 100
  // it is 100, with 5000 it is 1000. A value that is zero or not a number falls back to the sample
  // size.
  const pageSize = Math.max(1, Math.min(size, (pagination.enabled && Number(pagination.value)) || size));

  let count = 0;
  for await (const { Items = [] } of paginateScan({ client, pageSize }, { TableName })) {
    for (const item of Items) {
      yield toSampleDocument(item);
      // Returning here also ends the paginator, so no page is requested beyond the one that
      // completes the sample.
      if (++count >= size) return;
    }
  }
}
