/*
 * Turns an index definition into an `addTableIndex` command, whether it is a statement of its own
 * or stands among the columns of CREATE TABLE. Both forms share the reading of name, uniqueness,
 * columns, included columns, condition, visibility and sharding. The statement adds what is read
 * from it alone, such as method, tablespace and storage parameters. It also names its table
 * itself, while the other form gets the table from its caller.
 */
import type {
  Create_index_stmtContext,
  Index_elemContext,
  Opt_hash_shardedContext,
  Table_indexContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand, InTable } from '../../commands/commands.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readNumber } from '../../../../common/readNumber.ts';
import { getNodeText, getOriginalText } from '../tokens.ts';
import { readNullsDistinct, readParameters, readWords } from './clauses.ts';
import { readColumnNames, readName, readTableName } from './names.ts';

export const readIndex = (node: Create_index_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readTableName(node.relation_expr(), settings);
  const data = {
    ...readCommonParts(node),
    index_method: readName(node.access_method_clause().name()),
    concurrently: node.opt_concurrently().CONCURRENTLY() !== null,
    ifNotExist: node.opt_if_not_exists().IF_P() !== null,
    only: node.relation_expr().ONLY() !== null,
    index_tablespace_name: readName(node.opt_tablespace().name()),
    index_storage_parameter: readParameters(node.opt_reloptions().reloptions()),
    ...readNullsDistinct(node.nulls_distinct()),
  };
  return [{ type: 'addTableIndex', schemaName, tableName: name, data }];
};

/** An index among the columns of CREATE TABLE. */
export const readTableIndex = (node: Table_indexContext, table: InTable): DdlCommand => ({
  type: 'addTableIndex',
  ...table,
  data: readCommonParts(node),
});

const readCommonParts = (node: Create_index_stmtContext | Table_indexContext): DdlProperties => {
  // If one of these two clauses is missing, its key is left out of the result below instead of
  // being set to undefined.
  const visibility = node.opt_index_visible();
  const sharding = node.opt_hash_sharded();
  return {
    indxName: readName(node.opt_index_name()) ?? '',
    unique: node.opt_unique().UNIQUE() !== null,
    columns: node.index_params().index_elem().flatMap(readIndexElement),
    include: readColumnNames(node.opt_c_include().column_list()),
    where: getOriginalText(node.where_clause().a_expr()),
    ...(visibility && { visibility: readWords(visibility) }),
    ...(sharding && { using_hash: readSharding(sharding) }),
  };
};

/**
 * Returns a list because one element may name several columns: `(a, b) HASH` becomes two entries,
 * which flatMap in readCommonParts puts in line with the others.
 */
const readIndexElement = (node: Index_elemContext): readonly DdlProperties[] => {
  const options = node.index_elem_options();
  // YugabyteDB distributes the rows by several columns together: (a, b) HASH
  if (!options) {
    const names = readColumnNames(node.column_list());
    return names.map((name) => ({ name, isExpression: false, sortOrder: 'HASH' }));
  }
  const column = readName(node.colid());
  const expression = node.func_expr_windowless() ?? node.a_expr();
  const operatorClass = options.opt_class().any_name();
  // There is no operator class of this name: it is the order of a single such column.
  const isHash = readWords(operatorClass) === 'HASH';
  const details = {
    collation: readName(options.opt_collate().any_name()),
    opclass: isHash ? undefined : readName(operatorClass),
    sortOrder: isHash ? 'HASH' : readWords(options.opt_asc_desc()),
    nullsOrder: readWords(options.opt_nulls_order()),
  };
  // `email` gives its name without quotes. `lower(email)` has no plain column, so its original
  // text becomes the name and `isExpression` is true.
  return [{ name: column ?? getOriginalText(expression), isExpression: column === undefined, ...details }];
};

/** `USING HASH WITH BUCKET_COUNT = 8`: the whole comparison is one expression, sometimes in parentheses. */
const readSharding = (node: Opt_hash_shardedContext): DdlProperties => {
  // From `(BUCKET_COUNT=8)` the pattern removes all up to the first `=` and the closing
  // parenthesis, which leaves `8`. If nothing is left, `bucketCount` is omitted; a count that
  // readNumber yields no number for stays as text.
  const count = getNodeText(node.opt_hash_sharded_bucket_count()?.a_expr()).replace(/^\(?.*?=|\)$/g, '');
  return { sharded: true, ...(count && { bucketCount: readNumber(count) ?? count }) };
};
