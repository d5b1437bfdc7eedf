import { type IndexRecord, primaryIndexRecord, secondaryIndexRecord } from './indexRecord.ts';
import { readStatements } from './readStatements.ts';

/**
 * Reads the indexes that a N1QL script creates, or that a server returns as definitions joined by semicolons. Each
 * names its bucket, since a server returns those of the whole cluster. Throws if any part of the text can't be read,
 * unless `onUnread` takes the error.
 */
export const parseIndexesFromN1qlStatements = (
  text: string,
  onUnread?: (error: unknown) => void,
): readonly IndexRecord[] =>
  readStatements(text, onUnread).flatMap((input) => {
    const statement = input.stmt_body()?.stmt()?.ddl_stmt()?.index_stmt();
    const secondary = statement?.create_index();
    const primary = statement?.create_primary_index();
    if (secondary) return [secondaryIndexRecord(secondary)];
    return primary ? [primaryIndexRecord(primary)] : [];
  });
