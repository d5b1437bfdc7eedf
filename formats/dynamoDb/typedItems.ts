import { isRecord, listRows } from '../../model/objects.ts';
import type { Values } from '../drafts/draft.ts';

/**
 * Finds the items in files of the database's own tools: the response to a scan or to a request for one item, a line of
 * an export, the requests of a batch. Nothing if the document is none of these.
 */
export const findTypedItems = (document: unknown): readonly Values[] | undefined => {
  if (!isRecord(document)) return undefined;
  if (isTypedItem(document)) return [document];

  const { Item, Items, ScannedCount, Keys, NewImage } = document;
  if (isRecord(Item) && isTypedItem(Item)) return [Item];
  // An incremental export has the changes of each item. A deleted one has no new image.
  if (isTypedItem(Keys) && 'Metadata' in document) return isTypedItem(NewImage) ? listRows(NewImage) : [];
  const isAnswer = Array.isArray(Items) && (Items.length > 0 || ScannedCount !== undefined);
  if (isAnswer && Items.every(isTypedItem)) return listRows(Items);

  const requests = Object.values(findBatch(document) ?? {}).flat();
  return requests.length > 0 ? requests.filter(isRecord).flatMap(listPutItems) : undefined;
};

/** A batch of requests for each table that gets items, if the document is a batch. */
export const splitBatch = (document: unknown): readonly (readonly [table: string, batch: Values])[] => {
  const batch = isRecord(document) ? findBatch(document) : undefined;
  return Object.entries(batch ?? {}).flatMap(([table, requests]) =>
    listRows(requests).flatMap(listPutItems).length > 0 ? [[table, { [table]: requests }]] : [],
  );
};

/** The requests for each table. A file with all options of the command has them in one of these. */
const findBatch = (document: Values): Values | undefined => {
  const { RequestItems } = document;
  const batch = isRecord(RequestItems) ? RequestItems : document;
  return Object.values(batch).every(isListOfRequests) ? batch : undefined;
};

const isListOfRequests = (list: unknown): boolean => Array.isArray(list) && list.every(isWriteRequest);

const isWriteRequest = (request: unknown): request is Values =>
  isRecord(request) && hasOneKey(request) && (isRecord(request['DeleteRequest']) || listPutItems(request).length > 0);

const hasOneKey = (record: Values): boolean => Object.keys(record).length === 1;

const listPutItems = ({ PutRequest }: Values): readonly Values[] => {
  const item = isRecord(PutRequest) ? PutRequest['Item'] : undefined;
  return isRecord(item) && isTypedItem(item) ? [item] : [];
};

/** Whether each attribute is under the code of its type. */
const isTypedItem = (item: unknown): boolean => isRecord(item) && Object.keys(item).length > 0 && areTyped(item, 0);

/** The highest number of levels in the database. */
const deepest = 32;

const areTyped = (values: object, depth: number): boolean =>
  depth <= deepest && Object.values(values).every((value) => isTypedValue(value, depth + 1));

const isTypedValue = (typed: unknown, depth: number): boolean => {
  if (!isRecord(typed) || !hasOneKey(typed)) return false;

  const [[code = '', value] = []] = Object.entries(typed);
  if (code === 'M') return isRecord(value) && areTyped(value, depth);
  if (code === 'L') return Array.isArray(value) && areTyped(value, depth);
  if (code === 'BOOL' || code === 'NULL') return typeof value === 'boolean';
  if (['SS', 'NS', 'BS'].includes(code)) return Array.isArray(value) && value.every(isText);
  return ['S', 'N', 'B'].includes(code) && isText(value);
};

const isText = (value: unknown): boolean => typeof value === 'string';
