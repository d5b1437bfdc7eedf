/*
 * Times the parsing of PostgreSQL scripts, with a single statement as the base to hold the dumps
 * against. The dumps are created on loading, because the names state their size.
 */
import { createDumpOfTables, createDumpOfViews } from './largeDdl.ts';
import type { Measure } from './measure.ts';
import { timeParseAlone } from './parseAlone.ts';

const measureDump = (name: string, ddl: string): Measure => ({
  name: `${name}, ${(ddl.length / 1e6).toFixed(1)} MB`,
  run: () => timeParseAlone('postgres', ddl),
});

export const measures: readonly Measure[] = [
  { name: 'start of a process, one statement', run: () => timeParseAlone('postgres', 'SELECT 1;') },
  measureDump('PostgreSQL dump of 800 tables', createDumpOfTables()),
  measureDump('PostgreSQL dump of 2,000 views', createDumpOfViews()),
];
