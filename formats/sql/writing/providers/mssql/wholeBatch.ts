import { isComment } from '../../../../writing/comments.ts';
import type { WrittenChange } from '../../provider.ts';
import { quoteText, writeBatches } from './spelling.ts';

type Written = Pick<WrittenChange, 'statement'>;

/**
 * The statements of several batches, for one: a client continues with the next batch after an error. Most want a batch
 * of their own, so they are texts.
 */
export const joinBatches = (statements: readonly Written[], isPlain: (part: string) => boolean): readonly string[] =>
  statements
    .flatMap(({ statement }) => statement.split(/^GO$/m))
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) =>
      isComment(part) || part.startsWith('USE ') || isPlain(part) ? part : `EXEC(${quoteLongText(part)});`,
    );

/** Some servers take no text of more than 4,000 characters, and join shorter ones here. */
const quoteLongText = (text: string): string => (text.match(/[^]{1,1900}/gu) ?? []).map(quoteText).join(' + ');

/**
 * One batch that ends at its first error, and takes back what it has done unless the server can't do that. Each of its
 * two safeguards misses errors that the other one finds: the setting those of procedures, and CATCH missing names.
 */
export const writeWhole = (statements: readonly Written[], { canUndo = true } = {}): string => {
  const lines = joinBatches(statements, (part) => plainStatement.test(part)).map((line) =>
    plainStatement.test(line) ? `${line};` : line,
  );
  return writeBatches(
    [
      'SET XACT_ABORT ON;\nBEGIN TRY',
      ...(canUndo ? ['BEGIN TRANSACTION;', ...lines, 'COMMIT;'] : lines),
      'END TRY\nBEGIN CATCH',
      ...(canUndo ? ['IF @@TRANCOUNT > 0 ROLLBACK;'] : []),
      'THROW;\nEND CATCH',
    ].join('\n'),
  );
};

/** These may stand behind others, and the server doesn't look for their columns before they run. */
const plainStatement = /^(?:(?:ALTER|DROP) (?:TABLE|INDEX|SCHEMA|TYPE) |DROP VIEW |EXEC sp_)/;
