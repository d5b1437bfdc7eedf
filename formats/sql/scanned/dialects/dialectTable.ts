import type { DdlDialectConfig } from '../dialect.ts';
import { hive } from './hive.ts';
import { mssql } from './mssql.ts';
import { mysql } from './mysql.ts';
import { redshift } from './redshift.ts';
import { snowflake } from './snowflake.ts';
import { teradata } from './teradata.ts';

/** By the keys of `sqlDialects`. What MariaDB adds to MySQL means nothing else there, so they share an entry. */
export const dialectTable: ReadonlyMap<string, DdlDialectConfig> = new Map(
  Object.entries({ hive, mariadb: mysql, mssql, mysql, redshift, snowflake, teradata }),
);
