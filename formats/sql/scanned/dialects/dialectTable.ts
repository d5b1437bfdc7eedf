import type { DdlDialectConfig } from '../dialect.ts';
import { hive } from './hive.ts';
import { mssql } from './mssql.ts';
import { mysql } from './mysql.ts';
import { redshift } from './redshift.ts';
import { snowflake } from './snowflake.ts';
import { teradata } from './teradata.ts';

/**
 * The dialects by the keys of `sqlDialects`. MariaDB's additions to MySQL have no other meaning there, so the two share
 * an entry.
 */
export const dialectTable: ReadonlyMap<string, DdlDialectConfig> = new Map(
  Object.entries({ hive, mariadb: mysql, mssql, mysql, redshift, snowflake, teradata }),
);
