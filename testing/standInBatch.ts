/** What a batch of SQL Server needs of the database that runs it. */
export interface BatchServer {
  /** Runs one statement, or a text that is a batch of its own. */
  readonly run: (statement: string) => Promise<void>;
  readonly isTrue: (condition: string) => Promise<boolean>;
  /** Fails if the query names a column that its table doesn't have. */
  readonly checkColumns: (query: string) => Promise<void>;
  readonly changeTransaction: (command: 'BEGIN' | 'COMMIT' | 'ROLLBACK') => Promise<void>;
}

/** Whether the batch has several statements, with an order that depends on what happens. */
export const isFramed = (batch: string): boolean => /^BEGIN TRY$|^IF .* THROW /m.test(batch);

/**
 * Runs a batch as SQL Server does: it looks up the columns of all queries first, and goes to the part behind CATCH after
 * an error. Texts in EXEC aren't read before they run.
 */
export const runBatch = async (server: BatchServer, batch: string): Promise<void> => {
  const statements = splitBatch(batch);
  for (const statement of statements.slice(1)) {
    if (firstOfBatch.test(statement)) throw new Error(`This must be the first of its batch: ${statement}`);
    const query =
      isFlow.test(statement) && /SELECT/.test(statement) ? `SELECT 1 WHERE ${statement.slice(3)}` : statement;
    if (/^(?:SELECT|INSERT|UPDATE|DELETE)\b/.test(query)) await server.checkColumns(query);
  }

  let caught: unknown;
  for (let place = 0; place < statements.length; place += 1) {
    const statement = statements[place]!;
    if (statement === 'RETURN') return;
    if (statement === 'END TRY') place = statements.indexOf('END CATCH', place);
    else if (isFlow.test(statement)) {
      if (!(await server.isTrue(statement.slice(3)))) place = findEnd(statements, place + 1);
    } else if (!frame.test(statement)) {
      try {
        if (/^THROW$/.test(statement)) throw caught;
        await runStatement(server, statement);
      } catch (error) {
        const isInTry = statements.lastIndexOf('BEGIN TRY', place) > statements.lastIndexOf('END TRY', place);
        if (!isInTry) throw error;
        caught = error;
        place = statements.indexOf('BEGIN CATCH', place);
      }
    }
  }
};

/** What asks the server's own lists is one statement. */
const isFlow = /^IF\b(?!.*(?:FROM sys\.|TYPE_ID))/;

const firstOfBatch = /^(?:CREATE SCHEMA|(?:CREATE|ALTER|CREATE OR ALTER) (?:VIEW|FUNCTION|PROCEDURE|TRIGGER))\b/;

const frame = /^(?:(?:BEGIN|END)(?: TRY| CATCH)?|SET .*)$/;

const runStatement = async (server: BatchServer, statement: string): Promise<void> => {
  const [, command] = /^(BEGIN|COMMIT|ROLLBACK)(?: TRAN(?:SACTION)?)?$/.exec(statement) ?? [];
  if (command) return server.changeTransaction(command as 'BEGIN');
  if (/^(?:THROW|RAISERROR)\b/.test(statement)) throw new Error(statement);
  const [, texts] = /^EXEC\(([^]*)\)$/.exec(statement) ?? [];
  return server.run(texts ? joinTexts(texts) : statement);
};

const joinTexts = (texts: string): string =>
  [...texts.matchAll(/N'((?:[^']|'')*)'/g)].map(([, text = '']) => text.replaceAll("''", "'")).join('');

/** The last statement of a block, or the only one that an IF is for. */
const findEnd = (statements: readonly string[], start: number): number => {
  if (statements[start] !== 'BEGIN') return start;
  let place = start;
  for (let depth = 1; depth > 0;) {
    place += 1;
    if (statements[place] === 'BEGIN') depth += 1;
    if (statements[place] === 'END') depth -= 1;
  }
  return place;
};

/** What has no semicolon behind it is a statement of its own here: BEGIN, END, and the condition of an IF. */
const splitBatch = (batch: string): readonly string[] =>
  (
    batch
      .replace(/^BEGIN TRY$/m, '$&;')
      .replace(/^DECLARE @[^=\n]*;$/m, '')
      .match(statement) ?? []
  ).flatMap((part) => {
    if (/^IF\b/.test(part.trim()) && !isFlow.test(part.trim())) return part.trim();
    if (/^\s*SET @/.test(part)) return part.trim().replaceAll(/^SET @/gm, 'DECLARE @');
    const statements: string[] = [];
    let rest = part.trim();
    for (;;) {
      const [start = ''] =
        /^(?:(?:BEGIN|END)(?: TRY| CATCH)?(?=\s|$)(?! TRAN)|IF\b[^]*?(?=\s(?:BEGIN|EXEC|THROW|RAISERROR|RETURN|ROLLBACK|SET|ALTER|CREATE|DROP|UPDATE)\b))/.exec(
          rest,
        ) ?? [];
      if (!start) return [...statements, ...(rest ? [rest] : [])];
      statements.push(start.trim());
      rest = rest.slice(start.length).trim();
    }
  });

/** The lines that make a text and run it belong together, and so does what the server's own lists decide. */
const statement =
  /\s*IF (?:NOT )?(?:EXISTS \(SELECT \* FROM sys\.|TYPE_ID)(?:[^;]*\nBEGIN\n[^]*?\nEND|(?:'(?:[^']|'')*'|[^;'])*)(?=;)|\s*SET @\w+ =(?:'(?:[^']|'')*'|[^'])*?\nEXEC\((?:'(?:[^']|'')*'|[^'])*?\)(?=;)|(?:'(?:[^']|'')*'|\[(?:[^\]]|\]\])*\]|[^;'[]+)+/g;
