import type { TargetConfigs } from '../../config/target.ts';
import { textOf } from '../../model/objects.ts';

export interface SqlDialect {
  readonly key: string;
  readonly title: string;
  /** Whether a grammar reads its scripts. The others go by the dialect table. */
  readonly antlr?: boolean;
  /** Where the database puts what is named without a schema. */
  readonly defaultSchemaName?: string;
  /** What targets and people call it besides. */
  readonly otherNames?: readonly string[];
}

/** The dialects whose scripts can be read. No parser is loaded for this list. */
export const sqlDialects: readonly SqlDialect[] = [
  { key: 'db2', title: 'Db2', antlr: true },
  { key: 'hive', title: 'Hive' },
  { key: 'mariadb', title: 'MariaDB' },
  { key: 'mysql', title: 'MySQL' },
  { key: 'oracle', title: 'Oracle', antlr: true },
  { key: 'postgres', title: 'PostgreSQL', antlr: true, defaultSchemaName: 'public' },
  { key: 'redshift', title: 'Redshift', defaultSchemaName: 'public' },
  { key: 'snowflake', title: 'Snowflake', defaultSchemaName: 'PUBLIC' },
  { key: 'mssql', title: 'SQL Server', defaultSchemaName: 'dbo', otherNames: ['mssqlserver', 'synapse'] },
  { key: 'teradata', title: 'Teradata' },
  { key: 'yugabytedb-ysql', title: 'YugabyteDB', antlr: true, defaultSchemaName: 'public' },
];

/** By key or title, however it is spelt: "SQLServer", "postgresql". */
export const findDialect = (name: string): SqlDialect | undefined =>
  sqlDialects.find(({ key, title, otherNames = [] }) =>
    [key, title, ...otherNames].some((known) => simplify(known) === simplify(name)),
  );

const simplify = (name: string): string => name.toLowerCase().replaceAll(/[^a-z\d]/g, '');

/** The key of the dialect that the target is for, or writes. */
export const getDefaultDialect = (target: TargetConfigs): string => findDialectOf(target)?.key ?? 'oracle';

/** Nothing for targets that are no databases of tables. */
export const findDialectOf = ({ target, forwardEngineeringConfig }: TargetConfigs): SqlDialect | undefined => {
  const names = [target.link, target.title, forwardEngineeringConfig?.['ddlType']];
  return names.flatMap((name) => (typeof name === 'string' && findDialect(name)) || [])[0];
};

/** In which the application itself writes the target's scripts. Nothing where a plugin does, or where there are none. */
export const getWrittenDialect = ({ forwardEngineeringConfig }: TargetConfigs): string | undefined =>
  textOf(forwardEngineeringConfig?.['ddlType'])?.toLowerCase() || undefined;

/** Of a database that other tools call by its maker and version, too: "Microsoft SQL Server 2008". */
export const findDialectIn = (fullName: string): SqlDialect | undefined =>
  sqlDialects.find(({ key, title }) => [key, title].some((name) => simplify(fullName).includes(simplify(name))));
