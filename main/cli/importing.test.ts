/*
 * Drives the import commands, and forweng in a few places, from command line to result. A test
 * writes small source files into one temporary folder, hands a command to runHere, and checks the
 * exit status, the two output streams and the model file that is left. The folder, shop.sql and
 * wrong.sql are shared by the tests, so each test keeps to model names of its own. Within a test
 * the runs build on each other: a later command meets the model that an earlier one saved, and
 * reordering them changes what is expected.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { runHere } from '../../testing/runHere.ts';

const home = mkdtempSync(join(tmpdir(), 'reveng-'));
afterAll(() => rmSync(home, { recursive: true }));

writeFileSync(join(home, 'shop.sql'), Buffer.from('\ufeffCREATE TABLE größen (id int);\nCREATE ROLE a;', 'utf16le'));
writeFileSync(join(home, 'wrong.sql'), 'Dear reader,');

/**
 * Splits at every single space, so no argument in these tests can contain one, and a doubled or
 * trailing space would add an empty argument.
 */
const run = (line: string) => runHere(home, line.split(' '));
const read = (name: string) => readFileSync(join(home, name), 'utf8');
const getEntityNames = (name: string) =>
  (JSON.parse(read(name)) as Model).collections?.map((each) => each.collectionName);
const revengddl = 'revengddl --target mongodb --database postgres';

test(
  'a command creates its model, or merges into it, and never waits for an answer',
  { timeout: 120_000 },
  async () => {
    // The trim matters when nothing is added: without it, the line would end in a space and run
    // would pass an empty last argument.
    const again = (more = '') => run(`${revengddl} --file shop.sql --model shop.json ${more}`.trim());

    // A statement that is left out is reported with its line, but doesn't make the command fail.
    expect(await again()).toMatchObject({
      status: 0,
      stdout: expect.stringContaining('Collections: 1\nLeft out: 1 statement\n\nModel saved.'),
      stderr: expect.stringContaining('shop.sql, line 2: '),
    });
    await again('--conflictresolution merge');
    expect(getEntityNames('shop.json')).toEqual(['größen']);
    await again('--update');
    expect(getEntityNames('shop.json')).toEqual(['größen']);
    // Without any option both entities are kept, so the table that is read again gets the name
    // größen_1 beside the größen of the model.
    expect((await again()).stderr).toContain('has both now: größen. With --update');
    expect(getEntityNames('shop.json')).toEqual(['größen', 'größen_1']);

    const before = read('shop.json');
    expect((await again('--conflictresolution cancel')).status).toBe(1);
    expect(read('shop.json')).toBe(before);

    // The script has only größen, so replacing drops the größen_1 that the run without options
    // added, and the message has to name it.
    expect((await again('--conflictresolution replace')).stderr).toContain('are gone: größen_1.');
    expect(getEntityNames('shop.json')).toEqual(['größen']);
  },
);

// Simulates a person who deletes a relationship and the indexes from the model by hand. Reading
// the same dump again brings no news, so the deleted parts must not come back.
test('a dump without news leaves the file alone also where people have removed what it tells', async () => {
  writeFileSync(
    join(home, 'keys.sql'),
    `CREATE TABLE p (id int PRIMARY KEY); CREATE TABLE a (p int, CONSTRAINT fk FOREIGN KEY (p) REFERENCES p (id));
     CREATE INDEX by_p ON a (p); COMMENT ON CONSTRAINT fk ON a IS 'Parent';`,
  );
  const update = () => run('revengddl --target plainsql --file keys.sql --model keys.json --update');
  await update();
  const { relationships, ...model } = JSON.parse(read('keys.json')) as Model;
  expect(relationships).toHaveLength(1);
  // Empties the indexes of every table. Together with the empty relationships, this takes out what
  // the foreign key, its comment and CREATE INDEX had put into the model.
  const collections = model.collections?.map((table) => ({ ...table, Indxs: [] }));
  writeFileSync(join(home, 'keys.json'), JSON.stringify({ ...model, relationships: [], collections }));
  // Read after the manual change, since this edited state is what the second update has to leave
  // as it is.
  const before = read('keys.json');

  expect((await update()).stdout).not.toContain('Model saved.');
  expect(read('keys.json')).toBe(before);
});

// With lineage switched on, fields note where they came from, and here the name of the source
// changes with each date. A new name alone must not count as a change.
test('a dump without news leaves the file of its model alone, whatever date it has in its name', async () => {
  const update = (date: string, column = '') => {
    writeFileSync(join(home, `night-${date}.sql`), `CREATE TABLE a (id int PRIMARY KEY, n int DEFAULT 1${column});`);
    return run(`revengddl --target plainsql --file night-${date}.sql --model night.json --islineageenabled --update`);
  };
  await update('2026-12-29');
  const before = read('night.json');
  const { mtimeMs } = statSync(join(home, 'night.json'));

  expect((await update('2026-12-30')).stdout).not.toContain('Model saved.');
  // The time of modification is compared too, because a file that is written again with the same
  // content would pass a comparison of text alone.
  expect([read('night.json'), statSync(join(home, 'night.json')).mtimeMs]).toEqual([before, mtimeMs]);
  // The counterpart: a new column m is news, so the same command does save. This shows that the
  // silence before was not an update that never writes.
  expect((await update('2026-12-31', ', m int')).stdout).toContain('Model saved.');
});

test('an export that breaks off replaces nothing, and an update takes nothing for gone', async () => {
  const whole = 'CREATE TABLE a (id int CHECK (id > 0), n int DEFAULT 1);\nCREATE VIEW v AS SELECT id FROM a;\n';
  // Table b is dropped before it is created, as dumps do. A cut inside its CREATE TABLE therefore
  // leaves a script that removes b and never mentions c.
  const tables = `${whole}DROP TABLE IF EXISTS b;\nCREATE TABLE b (\n  id int,\n  n int\n);\nCREATE TABLE c (id int);`;
  const importAs = (text: string, how: string) => {
    writeFileSync(join(home, 'export.sql'), text);
    return run(`revengddl --target plainsql --file export.sql --model export.json ${how}`);
  };
  await importAs(tables, '--conflictresolution replace');
  const before = read('export.json');
  const half = tables.slice(0, tables.indexOf('n int\n'));

  // Replacing with half an export would lose b and c, so the command fails as a whole.
  expect(await importAs(half, '--conflictresolution replace')).toMatchObject({
    status: 1,
    stderr: expect.stringContaining(
      'export.sql, line 4: The file breaks off in this statement. So nothing of it was imported',
    ),
  });
  // An update only adds and merges, so it may go on with what was read. It succeeds, but still
  // warns, and it must not report b or c as gone.
  expect(await importAs(half, '--update')).toMatchObject({
    status: 0,
    stdout: expect.stringMatching(/^Nothing has changed: the model has all of this already\.[^\n]*\nReverse/),
    stderr: expect.stringContaining('export.sql, line 4: The file breaks off in this statement.'),
  });
  expect(read('export.json')).toBe(before);
});

// Covers cuts that leave valid SQL behind, where the statements themselves don't show that
// anything is missing.
test('a dump that breaks off takes nothing from the query of a view, and makes no model', async () => {
  const view = 'CREATE VIEW v AS\n SELECT id\n   FROM a\n  WHERE (id > 0);\n';
  const importAs = (text: string, model: string) => {
    writeFileSync(join(home, 'views.sql'), text);
    return run(`revengddl --target plainsql --file views.sql --model ${model}.json --update`);
  };
  for (const [place, dump] of [
    [
      '\n  WHERE',
      `-- PostgreSQL database dump\nCREATE TABLE a (id int);\n${view}-- PostgreSQL database dump complete\n`,
    ],
    [
      'DROP VIEW',
      `-- MySQL dump 10.13\nCREATE TABLE a (id int);\nCREATE VIEW v AS SELECT 1 AS id;\nDROP VIEW IF EXISTS v;\n${view}-- Dump completed`,
    ],
  ] as const) {
    await importAs(dump, 'views');
    const before = read('views.json');
    const half = dump.slice(0, dump.indexOf(place));

    expect(await importAs(half, 'views')).toMatchObject({ status: 0, stderr: expect.stringContaining('breaks off') });
    expect(read('views.json')).toBe(before);
    // The same half without an existing model: there is nothing to merge into, so the command
    // fails and must not leave a partial model.
    expect(await importAs(half, 'half')).toMatchObject({ status: 1, stderr: expect.stringContaining('breaks off') });
    expect(existsSync(join(home, 'half.json'))).toBe(false);
  }
});

test('a quiet job learns what is gone, and whether its script is for another database', async () => {
  const tables = 'CREATE TABLE a (id int, d VARIANT);\nCREATE TABLE b (id int);\n';
  const importAs = (text: string) => {
    writeFileSync(join(home, 'quiet.sql'), text);
    // At this log level a run without anything to tell prints nothing at all, so every line that
    // does appear below is deliberate.
    return run('revengddl --target plainsql --file quiet.sql --model quiet.json --update --loglevel 2');
  };
  const nothing = { status: 0, stdout: '', stderr: '' };
  expect(await importAs(tables)).toEqual(nothing);
  // This cut falls between two statements, so the script is complete and b counts as really gone,
  // unlike in the dumps that break off.
  const half = tables.slice(0, tables.indexOf('CREATE TABLE b'));
  expect((await importAs(half)).stdout).toBe('Gone from the source since it was last read, and kept in the model: b\n');
  // What is gone is told once. The same script read a second time is no change since the last
  // reading, although b is still in the model.
  expect(await importAs(half)).toEqual(nothing);

  // The added text has to bring its own leading space, as it is joined directly to the log level.
  const write = (more = '') => run(`forweng --model quiet.json --path quiet --loglevel 2${more}`);
  expect((await write()).stderr).toContain('for SQL Server, but the model was read from Snowflake. --format=snowflake');
  expect((await write(' --outputtype dbt')).stderr).toContain('for SQL Server');
  expect(await write(' --format snowflake')).toEqual(nothing);
});

test('files of every kind become models', async () => {
  const schema =
    '<schema xmlns="http://www.w3.org/2001/XMLSchema"><element name="orders"><complexType/></element></schema>';
  // Commands with their options, each with a file name and its content. JSON and YAML have no name
  // for the entity in their text, so there orders comes from the name of the file.
  const sources = {
    'revengdiagram --source mermaid': ['orders.mmd', 'erDiagram\n  orders {\n    int id PK\n  }'],
    revengjson: ['orders.json', '{"id": 1}'],
    revengyaml: ['orders.yaml', 'id: 1'],
    revengxsd: ['orders.xsd', schema],
  };
  for (const [command, [file = '', text = '']] of Object.entries(sources)) {
    writeFileSync(join(home, file), text);
    expect(await run(`${command} --target json --file ${file} --model of-${file}.json`)).toMatchObject({ status: 0 });
    expect(getEntityNames(`of-${file}.json`)).toEqual(['orders']);
  }
});

test('documents don’t change the version of a JSON model, and a command that does names what is gone', async () => {
  // Draft-04 knows none of contains, const and readOnly. The message expected at the end lists
  // contains and readOnly as gone, but not const.
  const properties = { tags: { type: 'array', contains: { type: 'string' } }, id: { const: 1, readOnly: true } };
  const $schema = 'https://json-schema.org/draft/2020-12/schema';
  writeFileSync(join(home, 'tags.json'), JSON.stringify({ $schema, type: 'object', properties }));
  const readAs = (version: string, command = 'revengjson') =>
    run(`${command} --target json --file tags.json --model tags-model.json --update --targetversion ${version}`);
  await readAs('2020-12');
  const before = read('tags-model.json');

  // The version typed differs from that of the model, and the model wins: the command says so and
  // the file stays the same.
  expect((await readAs('draft-04')).stderr).toContain('The model keeps its version 2020-12.');
  expect(read('tags-model.json')).toBe(before);
  // Reads the same file, as JSON is also valid YAML. This command does change the version, so it
  // names each lost keyword by entity, field and keyword: tags.tags.contains is in the field tags
  // of the entity tags.
  expect((await readAs('draft-04', 'revengyaml')).stderr).toContain(
    'Version draft-04 has no place for these, which are gone: tags.tags.contains, tags.id.readOnly.',
  );
});

test('a script of Couchbase becomes its buckets and their indexes', async () => {
  // The bucket is known only from its index, and INCLUDE MISSING must not end up in the name of
  // the key, which is x.
  writeFileSync(join(home, 'indexes.n1ql'), 'CREATE INDEX i IF NOT EXISTS ON travel(x INCLUDE MISSING);');

  expect(await run('revengddl --target couchbase --file indexes.n1ql --model indexes.json')).toMatchObject({
    status: 0,
  });
  expect((JSON.parse(read('indexes.json')) as Model).buckets).toMatchObject([
    { name: 'travel', indexes: [{ indxName: 'i', indxKey: [{ name: 'x' }] }] },
  ]);

  // A bucket without documents has a script, and no schemas.
  expect(await run('forweng --model indexes.json --path scripts')).toMatchObject({ status: 0 });
  expect(read('scripts/indexes.n1ql')).toContain('CREATE INDEX `i`');
  expect(await run('forweng --model indexes.json --outputtype jsonschema --path schemas')).toMatchObject({
    status: 1,
    stderr: expect.stringContaining('There are not any collections'),
  });
});

test('a dump of another database is read for Couchbase, too', async () => {
  // The SET line doesn't match the pattern in isSqlFile.ts, while CREATE TABLE on the second line
  // does: a script can't be judged by its first statement.
  writeFileSync(join(home, 'dump.sql'), 'SET names utf8;\nCREATE TABLE IF NOT EXISTS films (title varchar(20));');

  expect(await run('revengddl --target couchbase --file dump.sql --model films.json')).toMatchObject({ status: 0 });
  expect((JSON.parse(read('films.json')) as Model).collections).toMatchObject([{ collectionName: 'films' }]);
});

test('one bad file keeps no other out, and the command fails all the same', { timeout: 60_000 }, async () => {
  // The good file is saved although the other fails, and status 1 tells a calling script that the
  // import is incomplete.
  expect(await run(`${revengddl} --file shop.sql --files wrong.sql --model partly.json`)).toMatchObject({
    status: 1,
    stdout: expect.stringContaining('Model saved.'),
    stderr: expect.stringMatching(/Error reading DDL file: .*\n1\) wrong\.sql, line 1/),
  });
  const partly = read('partly.json');
  expect((JSON.parse(partly) as Model).collections).not.toEqual([]);

  // What only the bad file has would go with the schema that is replaced.
  const replace = `${revengddl} --file shop.sql --files wrong.sql --model partly.json --conflictresolution replace`;
  expect((await run(replace)).status).toBe(1);
  expect(read('partly.json')).toBe(partly);
});

// The cases share never.json, so one that wrongly wrote it would also make the later ones fail.
test.each([
  [`${revengddl} --file wrong.sql`, /Error reading DDL file: .*wrong\.sql, line 1/],
  [`${revengddl} --file missing.sql`, /missing\.sql" doesn't exist/],
  ['revengddl --target json --file shop.sql --database abacus', /Database abacus is not valid/],
  ['revengjson --target json --file shop.sql --entityhandling definitions --normalization', /only for ERD/],
  ['revengyaml --target json', /--file or --files/],
])('%s fails and writes nothing', { timeout: 60_000 }, async (line, message) => {
  expect(await run(`${line} --model never.json`)).toMatchObject({ status: 1, stderr: expect.stringMatching(message) });
  expect(existsSync(join(home, 'never.json'))).toBe(false);
});

test.each([`${revengddl} --file shop.sql`, 'forweng --path out'])(
  '%s takes no folder for a model',
  { timeout: 60_000 },
  async (line) => {
    // The recursive flag also keeps mkdirSync from throwing in the second case, where the folder
    // is already there.
    mkdirSync(join(home, 'folder.json'), { recursive: true });

    expect(await run(`${line} --model folder.json`)).toMatchObject({
      status: 1,
      stderr: expect.stringContaining('This is a folder'),
    });
  },
);

test('a file is refused whose model could not be opened again', { timeout: 60_000 }, async () => {
  const open = '<element name="a"><complexType><sequence>';
  const close = '</sequence></complexType></element>';
  // 250 elements inside each other, each adding three levels of XML: element, complexType and
  // sequence.
  const content = open.repeat(250) + close.repeat(250);
  writeFileSync(join(home, 'deep.xsd'), `<schema xmlns="http://www.w3.org/2001/XMLSchema">${content}</schema>`);

  expect((await run('revengxsd --target json --file deep.xsd --model deep.json')).stderr).toContain(
    'nested too deeply',
  );
});

test('what a table loses by being replaced is named also to a quiet job, and not what is called otherwise', async () => {
  // Hides the outer read within this test: it imports a script and returns what went to stderr.
  const read = async (script: string) => {
    writeFileSync(join(home, 'lost.sql'), script);
    const line =
      'revengddl --target plainsql --file lost.sql --model lost.json --conflictResolution replace --logLevel 2';
    return (await run(line)).stderr;
  };
  const key = (name: string) => `CONSTRAINT ${name} UNIQUE (a, b)`;
  await read(
    `CREATE TABLE x.t (id int PRIMARY KEY, a int UNIQUE, b int, ${key('uq')}, CONSTRAINT ck CHECK (a > 0), UNIQUE (b, id));
     CREATE INDEX by_a ON x.t (a); CREATE INDEX by_b ON x.t (b);`,
  );
  // Table t loses its primary key, the unique a, the key on b and id, ck and by_a. Not lost are
  // uq, which lives on as uq_t with the same columns, and by_b, which keeps its name with other
  // columns.
  const left = `CREATE TABLE x.t (id int, a int, b int, ${key('uq_t')}); CREATE INDEX by_b ON x.t (b, a);`;
  expect(await read(left)).toMatch(
    /are gone: t\.id \(Primary key\), t\.a \(Unique\), t \(Unique key: b, id\), t\.ck, t\.by_a\.\n$/,
  );
  // Replacing the table with an equal one loses nothing, so the quiet job stays silent.
  expect(await read(left)).toBe('');
});

test('a text in a key keeps its length where an export breaks off before the key', async () => {
  const table = 'CREATE TABLE a (mail varchar(max));\n';
  // The order counts: the first script gives mail its key and the length 900, the second breaks
  // off in another table and has no key for mail. The update must not turn the column back into
  // varchar(max) without a key.
  for (const end of ['ALTER TABLE a ADD CONSTRAINT uq UNIQUE (mail);', 'CREATE TABLE b (id']) {
    writeFileSync(join(home, 'texts.sql'), table + end);
    await run('revengddl --target plainsql --database mssql --file texts.sql --model texts.json --update');
    const { collections } = JSON.parse(read('texts.json')) as Model;
    expect(collections?.[0]?.properties).toMatchObject([{ length: 900, unique: true }]);
  }
});
