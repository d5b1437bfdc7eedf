import { type IndexRecord, primaryIndexRecord, readDroppedIndex, secondaryIndexRecord } from './indexRecord.ts';
import { readStatements } from './readStatements.ts';

/**
 * Reads the indexes that a N1QL script creates, or that a server returns as definitions joined by semicolons. Each
 * names its bucket, since a server returns those of the whole cluster. Throws if any part of the text can't be read,
 * unless `onUnread` takes the error.
 */
export const parseIndexesFromN1qlStatements = (
  text: string,
  onUnread?: (error: unknown) => void,
): readonly IndexRecord[] => {
  let indexes: readonly IndexRecord[] = [];
  for (const input of readStatements(text, onUnread)) {
    const statement = input.stmt_body()?.stmt()?.ddl_stmt()?.index_stmt();
    const secondary = statement?.create_index();
    const primary = statement?.create_primary_index();
    const drop = statement?.drop_index();
    if (secondary) indexes = [...indexes, secondaryIndexRecord(secondary)];
    if (primary) indexes = [...indexes, primaryIndexRecord(primary)];
    if (drop) {
      const dropped = readDroppedIndex(drop);
      indexes = indexes.filter(
        ({ bucketName, collectionName, indxName }) =>
          bucketName !== dropped.bucketName ||
          collectionName !== dropped.collectionName ||
          indxName !== dropped.indxName,
      );
    }
  }
  return indexes;
};
