import { getTargetText } from '../../config/texts/getText.ts';
import type { Reader } from '../reading/reader.ts';
import { createReadFailure } from '../reading/readFailure.ts';
import type { IndexRecord } from '../statements/n1ql/indexRecord.ts';
import { parseIndexesFromN1qlStatements } from '../statements/n1ql/parseIndexes.ts';
import { readBuckets } from './readBuckets.ts';

/**
 * Reads the buckets that a script creates indexes on, with those indexes. A script contains nothing else for a model.
 */
export const readN1ql: Reader = async (request) => {
  const indexes = parse(await request.file.readText());
  if (indexes.length === 0) throw createReadFailure(getTargetText(request.target, 'READING___NO_INDEXES'));

  const byBucket = Map.groupBy(indexes, ({ bucketName }) => bucketName);
  return readBuckets(
    request,
    [...byBucket].map(([name, own]) => ({ name, entities: [], indexes: own })),
  );
};

const parse = (text: string): readonly IndexRecord[] => {
  try {
    return parseIndexesFromN1qlStatements(text);
  } catch (error) {
    throw createReadFailure((error as Error).message);
  }
};
