/**
 * In a text, SQL Server removes a backslash together with the line break behind it, so such a pair is doubled. The same
 * trick breaks up a line with GO: many clients end a batch there, even within quotes.
 */
export const quoteText = (text: string): string =>
  `N'${text
    .replaceAll("'", "''")
    .replace(/\\(\r?\n)/g, '\\\\$1$1')
    .replace(batchEnd, '$&\\\n')}'`;

/**
 * A text that is no SQL and no name. There, `$(HOME)` is no variable for sqlcmd to replace. In names it may be one: scripts
 * that were read call their schemas so.
 */
export const quoteData = (text: string): string => quoteText(text).replaceAll('$(', '$\\\n(');

const batchEnd = /[\r\n][ \t]*g(?=o[ \t\d;]*(?:--|[\r\n]))/gi;

export const hasBatchEnd = (text: string): boolean => text.search(batchEnd) >= 0;

/** For statements that must be the first of their batch. */
export const inOwnBatch = (statement: string): string => `EXEC(${quoteText(statement)})`;

/** The statement in a form that no client takes for several. A line with GO can be broken up in a text, but not in a name. */
export const keepWhole = (statement: string): string => (hasBatchEnd(statement) ? inOwnBatch(statement) : statement);
