import { readLines } from '../../formats/reading/sourceFile.ts';
import { openSourceFile } from '../../workers/openSourceFile.ts';

/** Couchbase's own language has statements for indexes, and for none of these. */
const createsTable = /^\s*(create|alter)\s+((?!index\b)\w+\s+){0,3}?(table|view|schema|type)\b/i;

/** Whether a script that may be N1QL is in the language of another database. */
export const isSqlFile = async (path: string): Promise<boolean> => {
  for await (const lines of readLines(await openSourceFile(path))) {
    if (lines.some((line) => createsTable.test(line))) return true;
  }
  return false;
};
