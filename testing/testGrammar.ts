/*
 * Checks the SQL parsers against lists of scripts that a dialect accepts or refuses. `testGrammar`
 * registers the same three tests for a dialect: two go through `isRead`, which turns the outcome
 * of a parser into yes or no, and the third sends the refused scripts through `parseDdl` as a
 * whole.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { parseDb2Ddl } from '../formats/sql/grammar/db2/parseDb2Ddl.ts';
import type { GetCommands } from '../formats/sql/loadParser.ts';
import { parseDdl } from '../formats/sql/parseDdl.ts';
import { parseOracleDdl } from '../formats/sql/grammar/oracle/parseOracleDdl.ts';
import { parsePostgresDdl } from '../formats/sql/grammar/postgres/parsePostgresDdl.ts';

interface Grammar {
  readonly typeOfDb: string;
  /** The folder with `accepted.sql` and `refused.sql`, which have one script per line. */
  readonly folder: string;
  /** The text between the statements of a script. */
  readonly separator?: string;
}

const grammars: Readonly<Record<string, GetCommands>> = {
  postgres: parsePostgresDdl,
  oracle: parseOracleDdl,
  db2: parseDb2Ddl,
};

/**
 * A `typeOfDb` without an entry in `grammars` ends in a `TypeError`, which `isRead` passes on.
 */
export const getCommandsFromDdl: GetCommands = (request) => grammars[request.typeOfDb]!(request);

export const isRead = (ddl: string, typeOfDb: string): boolean => {
  try {
    getCommandsFromDdl({ ddl, typeOfDb });
    return true;
  } catch (error) {
    // Only this error means a refusal. Another one is thrown again, or a crash of the parser would
    // pass as a correct refusal.
    if (error instanceof Error && error.name === 'DdlParsingError') return false;
    throw error;
  }
};

/** Defines the tests that every dialect has. */
export const testGrammar = ({ typeOfDb, folder, separator = '\n' }: Grammar): void => {
  const readScripts = (file: string): readonly string[] =>
    readFileSync(join(folder, file), 'utf8')
      .split('\n')
      .filter((line) => line && !line.startsWith('--'));

  test('every statement of the language is read, alone and in one long script', () => {
    const scripts = readScripts('accepted.sql');
    // Comparing the leftovers with an empty list makes a failure show the scripts concerned.
    expect(scripts.filter((script) => !isRead(script, typeOfDb))).toEqual([]);
    expect(isRead(scripts.join(separator), typeOfDb)).toBe(true);
  });

  test('what is no statement of the language is refused', () => {
    expect(readScripts('refused.sql').filter((script) => isRead(script, typeOfDb))).toEqual([]);
  });

  test('what is refused costs no table behind it', async () => {
    // Each refused script is followed by a table with its own number, so the third one has
    // `table_2` behind it. A missing name shows which script took its table along.
    const statements = readScripts('refused.sql').map(
      (script, place) => `${script}\nCREATE TABLE table_${place} (a int);`,
    );
    const { tableList } = await parseDdl({ ddl: statements.join('\n'), typeOfDb });
    const names = new Set(tableList.map(({ tableName }) => tableName));
    expect(statements.filter((_, place) => !names.has(`table_${place}`))).toEqual([]);
  });
};
