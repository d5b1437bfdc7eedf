/*
 * Runs the shared grammar test on this folder, and checks where a syntax error is reported.
 */
import { expect, test } from 'vitest';
import { testGrammar } from '../../../../testing/testGrammar.ts';
import { parseDb2Ddl } from './parseDb2Ddl.ts';

testGrammar({ typeOfDb: 'db2', folder: import.meta.dirname, separator: '\n/\n' });

test('a typo behind a routine is reported where it stands', () => {
  const ddl = `CREATE PROCEDURE p () LANGUAGE SQL BEGIN SET a = 1; END;
CREATE TABEL b (a INTEGER);
CREATE TRIGGER t AFTER INSERT ON a BEGIN SET a = 1; END;`;
  // Lines count from one and columns from zero: TABEL stands behind the seven characters of
  // "CREATE ".
  expect(() => parseDb2Ddl({ ddl, typeOfDb: 'db2' })).toThrow(
    expect.objectContaining({ name: 'DdlParsingError', line: 2, column: 7 }),
  );
});
