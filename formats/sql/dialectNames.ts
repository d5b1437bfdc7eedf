import type { TargetConfigs } from '../../config/target.ts';

export interface SqlDialect {
  readonly key: string;
  readonly title: string;
  /** Whether its scripts are read by a grammar. All others are read by the dialect table. */
  readonly antlr?: boolean;
  /** The schema of objects that are named without one. */
  readonly defaultSchemaName?: string;
  /** Other names that targets and people use. */
  readonly otherNames?: readonly string[];
}

/** The dialects whose scripts can be read. This list doesn't load any parser. */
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

/** Finds a dialect by its key or title, in any spelling: "SQLServer", "postgresql". */
export const findDialect = (name: string): SqlDialect | undefined =>
  sqlDialects.find(({ key, title, otherNames = [] }) =>
    [key, title, ...otherNames].some((known) => simplify(known) === simplify(name)),
  );

const simplify = (name: string): string => name.toLowerCase().replaceAll(/[^a-z\d]/g, '');

/** The key of the dialect that belongs to the target. */
export const getDefaultDialect = (target: TargetConfigs): string => findDialectOf(target)?.key ?? 'oracle';

/** Nothing for targets that aren't databases of tables. */
export const findDialectOf = ({ target, forwardEngineeringConfig }: TargetConfigs): SqlDialect | undefined => {
  const names = [target.link, target.title, forwardEngineeringConfig?.['ddlType']];
  return names.flatMap((name) => (typeof name === 'string' && findDialect(name)) || [])[0];
};

/** Finds the dialect in a database's full name with its maker and version: "Microsoft SQL Server 2008". */
export const findDialectIn = (fullName: string): SqlDialect | undefined =>
  sqlDialects.find(({ key, title }) => [key, title].some((name) => simplify(fullName).includes(simplify(name))));
