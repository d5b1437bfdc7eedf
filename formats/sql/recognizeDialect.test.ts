/*
 * Checks `recognizeDialect` on short scripts in two tables. The first assumes no dialect, so the
 * script's own signs must decide. The second assumes one, and the script must not outweigh it.
 * Both leave `lead` at its default of 1.
 */
import { expect, test } from 'vitest';
import { recognizeDialect } from './recognizeDialect.ts';

test.each([
  ['mysql', 'CREATE TABLE `t` (`a` int(10) unsigned NOT NULL AUTO_INCREMENT) ENGINE=InnoDB;'],
  ['mariadb', '/*M!999999\\- enable the sandbox mode */\n-- MariaDB dump 10.19\nCREATE TABLE `t` (`a` int);'],
  [
    'postgres',
    'CREATE TABLE public.t (a character varying(9));\nALTER TABLE public.t OWNER TO postgres;\nSELECT 1::int;',
  ],
  ['postgres', 'CREATE TABLE t (a bigserial, b bytea);'],
  ['postgres', "CREATE SCHEMA s; CREATE TABLE s.t (a timestamp);\nCOMMENT ON TABLE s.t IS 'why';"],
  ['postgres', 'CREATE TABLE s.t (a int); CREATE TABLE s.u () INHERITS (s.t);'],
  ['redshift', 'create table t (a int8) distkey(a) sortkey(a);'],
  ['mssql', 'CREATE TABLE [dbo].[t] ([a] INT IDENTITY(1,1))\nGO'],
  ['mssql', 'CREATE TABLE t (a int)\ngo\nCREATE TABLE u (a int)\ngo\n'],
  ['oracle', 'CREATE TABLE t (a NUMBER(9), b VARCHAR2(9));'],
  ['snowflake', 'CREATE OR REPLACE TABLE t (a NUMBER(9), b VARIANT);'],
  ['hive', 'CREATE TABLE `t` (a int) STORED AS ORC;'],
  ['teradata', 'CREATE MULTISET TABLE t, NO FALLBACK (a int) PRIMARY INDEX (a);'],
  ['db2', 'CREATE TABLE t (a CHAR(9) FOR BIT DATA)@'],
  ['mssql', 'CREATE TABLE t (\n  timestamp DATETIME,\n  a VARCHAR(MAX)\n);'],
  ['postgres', 'create table t (a int, b timestamp(6));\nalter table if exists t add foreign key (a) references u;'],
  ['postgres', 'create table t (a uuid default gen_random_uuid());\nalter table t enable row level security;'],
])('%s: %s', (dialect, script) => {
  // With '' assumed, the count to beat is 0, so a single sign is enough to win. Among equal counts
  // the dialect listed first in `dialectRecords` wins, so reordering the records can change these
  // results.
  expect(recognizeDialect(script, '')).toBe(dialect);
});

test.each([
  ['what several dialects say', 'CREATE TABLE t (a bigserial); SELECT a::text FROM t;'],
  ['texts and comments', "-- Made from `t` of MySQL\nCREATE TABLE t (a int DEFAULT 'VARCHAR2');"],
])('%s: the assumed dialect holds', (_name, script) => {
  // This holds while no other dialect counts even one sign more than the assumed one; a tie keeps
  // the assumption.
  expect(recognizeDialect(script, 'yugabytedb-ysql')).toBe('yugabytedb-ysql');
});
