import { getText } from '../../../../../config/texts/getText.ts';
import { commentLines, isComment } from '../../../../writing/comments.ts';
import type { WrittenChange } from '../../provider.ts';
import { writeBatches } from './spelling.ts';
import { quoteText } from './texts.ts';

type Written = Pick<WrittenChange, 'statement'>;

/**
 * The statements of several batches, for one: a client continues with the next batch after an error. Many want a batch of
 * their own, so they are texts. So is what reads columns: the server looks for these before it runs anything of a batch.
 */
const joinBatches = (statements: readonly Written[]): readonly string[] => {
  const variables = new Set<string>();
  const lines = statements
    .flatMap(({ statement }) => statement.split(/^GO$/m))
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) => {
      if (isComment(part)) return part.replaceAll(/\n-- GO$/gm, '');
      for (const [, variable = ''] of part.matchAll(declaration)) variables.add(variable);
      const plain = part
        .replace(/;$/, '')
        .replaceAll(declaration, (_, variable: string) => `SET ${variable.split(' ')[0]} =`);
      return isPlain(plain) ? `${plain};` : `EXEC(${quoteLongText(part)});`;
    });
  return variables.size > 0 ? [`DECLARE ${[...variables].join(', ')};`, ...lines] : lines;
};

/** A batch can declare a variable only once. */
const declaration = /^DECLARE (@\w+ \w+(?:\(\w+\))?) =/gm;

const isPlain = (statement: string): boolean => plainStatement.test(statement) && !readsColumns.test(statement);

const plainStatement =
  /^(?:SET @\w+ =|USE |CREATE (?:TABLE|TYPE|SEQUENCE|[A-Z ]*INDEX) |ALTER (?:TABLE|INDEX|SCHEMA|SEQUENCE) |DROP |EXEC sp_|IF (?:NOT )?EXISTS \(SELECT \* FROM (?:sys|INFORMATION_SCHEMA)\.|IF TYPE_ID)/;

const readsColumns = /^(?:ALTER TABLE|CREATE [A-Z ]*INDEX) .*?(?: AS \(| CHECK \(|\)\s+WHERE )/ms;

/** Some servers take no text of more than 4,000 characters, and join shorter ones here. */
const quoteLongText = (text: string): string => (text.match(/[^]{1,1900}/gu) ?? []).map(quoteText).join(' + ');

/**
 * One batch that ends at its first error, and takes back what it has done unless the server can't do that. Each of its
 * two safeguards misses errors that the other one finds: the setting those of procedures, and CATCH missing names.
 */
export const writeWhole = (statements: readonly WrittenChange[], { canUndo = true } = {}): string => {
  const lines = joinBatches(statements.filter(({ followsCommit }) => !followsCommit));
  const late = joinBatches(statements.filter(({ followsCommit }) => followsCommit));
  return writeBatches(
    [
      'SET XACT_ABORT ON;\nBEGIN TRY',
      ...(canUndo ? ['BEGIN TRANSACTION;', ...lines, 'COMMIT;'] : lines),
      ...(late.length > 0 ? [commentLines(getText('SCRIPTS___KEYS_TO_NEW_TABLES'), '-- '), ...late] : []),
      'END TRY\nBEGIN CATCH',
      ...(canUndo ? ['IF @@TRANCOUNT > 0 ROLLBACK;'] : []),
      'THROW;\nEND CATCH',
    ].join('\n'),
  );
};
