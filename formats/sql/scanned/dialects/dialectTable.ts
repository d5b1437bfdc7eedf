import type { dialectRecords } from '../../dialects.ts';
import type { DdlDialectConfig } from '../dialect.ts';
import { hive } from './hive.ts';
import { mssql } from './mssql.ts';
import { mysql } from './mysql.ts';
import { redshift } from './redshift.ts';
import { snowflake } from './snowflake.ts';
import { teradata } from './teradata.ts';

type Records = typeof dialectRecords;
type ReadByClauses = { [Key in keyof Records]: Records[Key]['reader'] extends 'clauses' ? Key : never }[keyof Records];

/** MariaDB's additions to MySQL have no other meaning there, so the two share an entry. */
const clauses: Readonly<Record<ReadByClauses, DdlDialectConfig>> = {
  hive,
  mariadb: mysql,
  mssql,
  mysql,
  redshift,
  snowflake,
  teradata,
};

/** By the keys of the dialects. */
export const dialectTable: ReadonlyMap<string, DdlDialectConfig> = new Map(Object.entries(clauses));
