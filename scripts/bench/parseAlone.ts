import { execFileSync } from 'node:child_process';
import { medianTime } from './measure.ts';

/** Creates a program for `node --eval` that parses the script in this file, or for 0 the standard input. */
export const createParsingProgram = (typeOfDb: string, file: string | 0): string => `
  (await import('node:module')).enableCompileCache();
  const { parseDdl } = await import('${import.meta.resolve('../../formats/sql/parseDdl.ts')}');
  const ddl = (await import('node:fs')).readFileSync(${JSON.stringify(file)}, 'utf8');
  await parseDdl({ ddl, typeOfDb: '${typeOfDb}' });`;

/** Measures a new process each time, since no code is compiled yet when a person imports a single script. */
export const timeParseAlone = (typeOfDb: string, input: string) =>
  medianTime(async () => {
    execFileSync(process.execPath, ['--input-type=module', '--eval', createParsingProgram(typeOfDb, 0)], { input });
  });
