import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect, type WrittenDialect } from '../../config/writtenDialect.ts';
import type { TypeTable } from './columnTypes.ts';
import { mssqlTypes, redshiftTypes, snowflakeTypes } from './typeTables.ts';

/** What a model has to fit in a database that scripts are written for. */
export interface DialectRules {
  readonly types: TypeTable;
  /** Whether a foreign key only joins columns of the same type and size. */
  readonly joinsSameSizes: boolean;
  /** Whether a foreign key can refer to the columns of a unique index. */
  readonly refersToIndexes: boolean;
  /** Whether a foreign key can change rows when those change that they refer to. */
  readonly hasActions: boolean;
  /** Whether the names of keys and checks are unique in their schema, and not only in their table. */
  readonly hasKeyNamesInSchema: boolean;
  /** Whether a unique key takes only one row without a value. */
  readonly takesOneEmptyRow: boolean;
  /** Whether a text in a key or an index needs a length. */
  readonly limitsKeys: boolean;
  /** Whether only one column of a table can number itself. */
  readonly hasOneCounter: boolean;
  /** Whether columns without a counter take their numbers by `NEXT VALUE FOR`. */
  readonly hasNextValues: boolean;
  readonly hasNegativeTinyint: boolean;
  /** Whether some changes need a new table, and with it everything that hangs on the old one. */
  readonly remakesTables: boolean;
}

const warehouse = {
  joinsSameSizes: false,
  refersToIndexes: false,
  hasActions: false,
  hasKeyNamesInSchema: false,
  takesOneEmptyRow: false,
  limitsKeys: false,
  hasOneCounter: false,
  hasNextValues: false,
  hasNegativeTinyint: true,
  remakesTables: false,
} as const;

const dialectRules: Readonly<Record<WrittenDialect, DialectRules>> = {
  mssql: {
    types: mssqlTypes,
    joinsSameSizes: true,
    refersToIndexes: true,
    hasActions: true,
    hasKeyNamesInSchema: true,
    takesOneEmptyRow: true,
    limitsKeys: true,
    hasOneCounter: true,
    hasNextValues: true,
    hasNegativeTinyint: false,
    remakesTables: false,
  },
  synapse: { ...warehouse, types: mssqlTypes, joinsSameSizes: true, hasNegativeTinyint: false },
  snowflake: { ...warehouse, types: snowflakeTypes },
  redshift: { ...warehouse, types: redshiftTypes, remakesTables: true },
};

export const getDialectRules = (dialect: WrittenDialect): DialectRules => dialectRules[dialect];

/** Nothing if the application doesn't write the target's scripts. */
export const findRulesOf = (target: Pick<TargetConfigs, 'forwardEngineeringConfig'>): DialectRules | undefined => {
  const dialect = getWrittenDialect(target);
  return dialect && getDialectRules(dialect);
};
