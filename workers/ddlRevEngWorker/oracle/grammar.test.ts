/*
 * Checks the Oracle grammar against a list of scripts that must be read and one of scripts that
 * must be refused, with one script on each line of the files.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { parseOracleDdl } from './parseOracleDdl.ts';

const readScripts = (file: string): readonly string[] =>
  readFileSync(join(import.meta.dirname, file), 'utf8')
    .split('\n')
    .filter((line) => line && !line.startsWith('--'));

const isRead = (ddl: string): boolean => {
  try {
    parseOracleDdl({ ddl, typeOfDb: 'oracle' });
    return true;
  } catch (error) {
    // Errors of another kind are thrown on, so that a crash never counts as a refusal.
    if (error instanceof Error && error.name === 'DdlParsingError') return false;
    throw error;
  }
};

test('every statement of the language is read, alone and in one long script', () => {
  const scripts = readScripts('accepted.sql');
  expect(scripts.filter((script) => !isRead(script))).toEqual([]);
  // Here a line break is all that is put between the scripts, so each must bring its own end.
  expect(isRead(scripts.join('\n'))).toBe(true);
});

test('what is no statement of the language is refused', () => {
  expect(readScripts('refused.sql').filter(isRead)).toEqual([]);
});
