import { expect, test } from 'vitest';
import { joinScripts } from './joinedScripts.ts';

const join = (texts: Readonly<Record<string, string>>) =>
  joinScripts(Object.entries(texts).map(([path, text]) => ({ path, text })));

test('migrations are one script, in the order of their numbers', () => {
  const joined = join({
    'db/V10__c.sql': 'ALTER TABLE a DROP b;',
    'db/V1__a.sql': 'CREATE TABLE a (\n  a int\n)',
    'db/V2__b.sql': 'ALTER TABLE a ADD b int;',
  });
  expect(joined?.text).toBe('CREATE TABLE a (\n  a int\n)\n;\nALTER TABLE a ADD b int;\nALTER TABLE a DROP b;');
  expect([3, 5, 6].map((line) => joined?.locate({ line }))).toEqual([
    { file: 'db/V1__a.sql', line: 3 },
    { file: 'db/V2__b.sql', line: 1 },
    { file: 'db/V10__c.sql', line: 1 },
  ]);
});

test('the tables of an export come before their keys and indexes', () => {
  const texts = {
    'INDEXES.sql': 'CREATE UNIQUE INDEX "HR"."I"\n  ON "HR"."EMP" ("A");',
    'KEYS.sql': 'ALTER TABLE "HR"."EMP" ADD PRIMARY KEY ("A");',
    'TABLES.sql': 'CREATE TABLE "HR"."EMP" ("A" NUMBER);',
  };
  expect(join(texts)?.text.split('\n')[0]).toBe(texts['TABLES.sql']);
});

test('scripts that stand for themselves are read by themselves', () => {
  const dump = 'DROP TABLE IF EXISTS a; CREATE TABLE a (a int);\nALTER TABLE a ADD b int;';
  expect(
    join({ 'one.sql': dump, 'two.sql': `DROP TABLE IF EXISTS c; ${dump}`, 'c.sql': 'CREATE TABLE c (a int);' }),
  ).toBeUndefined();
});
