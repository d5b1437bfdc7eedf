/*
 * Turns the index statements of a script into buckets of a model. Statements that fail are
 * collected while the rest go on, then the indexes are grouped by bucket and passed to
 * `readBuckets`.
 */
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
  const text = await request.file.readText();
  const unread: string[] = [];
  const indexes = parse(text, (error) => unread.push((error as Error).message));
  // If nothing was read, the first error explains why; a script without errors gets the general
  // text about missing indexes.
  if (indexes.length === 0) {
    throw createReadFailure(unread[0] ?? getTargetText(request.target, 'READING___NO_INDEXES'));
  }

  const byBucket = Map.groupBy(indexes, ({ bucketName }) => bucketName);
  // A script shows no documents, so `entities` is empty and keys can only be linked to kinds
  // already in the model.
  const result = await readBuckets(
    request,
    [...byBucket].map(([name, own]) => ({ name, entities: [], indexes: own })),
  );
  const warnings = unread.map((message) => ({
    message: `A statement can't be read, and is left out: ${message}`,
    skipped: 'statement',
  }));
  return { ...result, warnings: [...warnings, ...(result.warnings ?? [])] };
};

const parse = (text: string, onUnread: (error: unknown) => void): readonly IndexRecord[] => {
  try {
    // Errors of single statements go to `onUnread`; one thrown here ends the whole reading.
    return parseIndexesFromN1qlStatements(text, onUnread);
  } catch (error) {
    throw createReadFailure((error as Error).message);
  }
};
