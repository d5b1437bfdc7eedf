/*
 * Checks that damaged or unusual scripts still yield their tables, and that hostile-looking
 * repetition comes to an end. Both tests send text through the whole reader, readDdl, instead of
 * calling the repair alone. The first compares tables and the first warning in several dialects,
 * the second only waits for a result.
 */
import { expect, test } from 'vitest';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from './readDdl.ts';

const one = 'CREATE TABLE one (id int);\n';
/**
 * Both tables contain quotes. A quote left open before them would swap text and code from there
 * on, so they are lost unless it is ended in time.
 */
const others = "CREATE TABLE two (a varchar(9) DEFAULT 'b');\nCREATE  TABLE three (a varchar(9) DEFAULT ' ');\n";

// Each case has a title, the script, the names of the expected tables joined by blanks, and part
// of the first warning with its line. Without the fourth value, no warning may appear.
test.each<[string, string, string, string?]>([
  ['a text that the end of the file cuts', `${one}INSERT INTO one VALUES ('some`, 'one', '2: The file breaks off'],
  ['a table that it cuts', `${one}\nCREATE TABLE two (id int,\n a decimal(9, 2),`, 'one', '3: The file breaks off'],
  ['a comment that it cuts', `${one}/* CREATE TABLE two (id int); `, 'one', '2: The file breaks off'],
  [
    'a dump that ends between its statements',
    `-- PostgreSQL database dump\n${one}-- Na`,
    'one',
    '3: The file breaks off',
  ],
  [
    'a statement of a dump that the end cuts where a shorter one could end',
    `-- MySQL dump 10.13\n${one}CREATE TABLE two (id int)\n-- Dump compl`,
    'one',
    '3: The file breaks off in this statement',
  ],
  ['a whole dump', `-- MariaDB dump 10.19\n${one}-- Dump completed on 2027-01-03`, 'one'],
  ['a last statement without its semicolon', `${one}CREATE TABLE two (a varchar(9) DEFAULT ')')`, 'one two'],
  ['a bracket that an earlier statement lacks', `${one}DROP INDEX (a;\n${others}`, 'one two three', '2: '],
  [
    'a quote inside of a text',
    `${one}INSERT INTO one VALUES ('O'Brien');\n${others}`,
    'one two three',
    '2: What follows a quote',
  ],
  [
    'a quote that an empty text further down seems to close',
    `${one}INSERT INTO one VALUES ('tw\nCREATE TABLE two (a varchar(9) DEFAULT '{}');\nCREATE TABLE three (a char DEFAULT 'x');`,
    'one two three',
    '2: What follows a quote',
  ],
  ['an open comment', `${one}/* first\n${others}`, 'one two three', '2: What follows a comment'],
  ['a real text with statements', `${one}INSERT INTO one VALUES ('\n${one}', 'a\nb');\n${others}`, 'one two three'],
  ['a comment with an apostrophe', `${one}-- it's\n${others}`, 'one two three'],
  ['invisible blanks', `\ufeff${one}\u200bCREATE\u00a0TABLE two (\n\u3000\u00a0a int);`, 'one two'],
  ['a fence', `\`\`\`sql\n${one}\`\`\`\n`, 'one', '1: The line "```" is left out, 2 times.'],
  ['a schema of a template', `CREATE TABLE {schema}.one (id int);\nCREATE TABLE &owner..two (id int);`, 'one two'],
  ['a template with blanks', `CREATE TABLE {{ schema }}.one (id int);\nCREATE TABLE $(owner).two (id int);`, 'one two'],
  [
    'a merge that nobody has finished',
    'CREATE TABLE one (id int,\n<<<<<<< HEAD\n a int\n=======\n a text\n>>>>>>> x\n);',
    'one',
    '2: The line "<<<<<<<"',
  ],
])('no dialect loses tables by %s', async (_, text, tables, warning) => {
  // Quotes and comments are read by the rules of a dialect, so every case has to hold in each of
  // these.
  for (const dialect of ['mysql', 'mssql', 'snowflake', 'postgres', 'oracle', 'db2']) {
    const { parts, warnings = [] } = await readText(readDdl, { text, target: exampleTarget, options: { dialect } });
    // Only the first warning is compared, in the form `2: The file breaks off`. Further ones don't
    // fail a case.
    const [first] = warnings.map(({ place, message }) => `${place?.line}: ${message}`);

    expect(parts.collections?.map(({ collectionName }) => collectionName).join(' '), dialect).toBe(tables);
    expect(first, dialect).toEqual(warning && expect.stringContaining(warning));
    // Catches a merge conflict whose two versions are both read: `id`, `a int` and `a text` would
    // make three columns, while dropping the second version leaves two.
    expect(parts.collections?.[0]?.properties?.length, dialect).toBeLessThan(3);
  }
});

// Each sign opens something or marks a conflict without finishing it. A search to the end of the
// script for every single one would take quadratic time.
test.each(['=======\n', '<<<<<<<\n=======\n', '/*\n', '['])(
  '%j a hundred thousand times halts nobody',
  async (line) => {
    const reading = readText(readDdl, { text: line.repeat(100_000), target: exampleTarget });
    // A reading that is rejected counts as no tables, so either outcome passes as long as it
    // arrives.
    const countTables = reading.then(
      ({ parts }) => parts.collections?.length,
      () => 0,
    );
    expect(await countTables).toBe(0);
  },
);
