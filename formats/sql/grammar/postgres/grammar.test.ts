/*
 * Runs the shared grammar checks on this folder, and expects a script of long, similar INSERTs to
 * be readable unless the last one lacks its closing parenthesis.
 */
import { expect, test } from 'vitest';
import { isRead, testGrammar } from '../../../../testing/testGrammar.ts';

testGrammar({ typeOfDb: 'postgres', folder: import.meta.dirname });

test('statements that only begin alike are told apart', () => {
  const insert = (rowCount: number) => `INSERT INTO s.t VALUES ${Array(rowCount).fill('(1)').join()};`;
  const lengths = Array.from({ length: 6 }, (_, index) => 247 + index);
  expect(isRead([...lengths, ...lengths, ...lengths].map(insert).join('\n'), 'postgres')).toBe(true);
  expect(isRead(`${insert(300)} ${insert(300)} ${insert(300).replace(/\);$/, ';')}`, 'postgres')).toBe(false);
});
