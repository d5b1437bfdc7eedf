/*
 * Turns a parsed CREATE INDEX statement of PostgreSQL into one addTableIndex command. The command
 * itself names the table and its schema, while the name of the index and all its options are in
 * the data. Each element of the index is read on its own, as a column or as an expression, and the
 * condition is kept as text.
 */
import type {
  Create_index_stmtContext,
  Index_elemContext,
  Opt_hash_shardedContext,
} from '../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../../common/channels/ddl.ts';
import type { DdlCommand } from '../commands.ts';
import { getNodeText, getOriginalText } from '../tokens.ts';
import { readNullsDistinct, readNumber, readParameters, readWords } from './clauses.ts';
import { readColumnNames, readName, readTableName, type ScriptSettings } from './names.ts';

export const readIndex = (node: Create_index_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readTableName(node.relation_expr(), settings);
  // These two nodes can be null, unlike the other optional clauses whose parts are read directly
  // below. Their keys are therefore added only when the clause is there.
  const visibility = node.opt_index_visible();
  const sharding = node.opt_hash_sharded();
  const data = {
    indxName: getNodeText(node.opt_index_name()),
    index_method: readName(node.access_method_clause().name()),
    unique: node.opt_unique().UNIQUE() !== null,
    concurrently: node.opt_concurrently().CONCURRENTLY() !== null,
    ifNotExist: node.opt_if_not_exists().IF_P() !== null,
    only: node.relation_expr().ONLY() !== null,
    columns: node.index_params().index_elem().map(readIndexElement),
    include: readColumnNames(node.opt_c_include().column_list()),
    where: getOriginalText(node.where_clause().a_expr()),
    index_tablespace_name: readName(node.opt_tablespace().name()),
    index_storage_parameter: readParameters(node.opt_reloptions().reloptions()),
    ...(visibility && { visibility: readWords(visibility) }),
    ...(sharding && { using_hash: readSharding(sharding) }),
    ...readNullsDistinct(node.nulls_distinct()),
  };
  return [{ type: 'addTableIndex', schemaName, tableName: name, data }];
};

const readIndexElement = (node: Index_elemContext): DdlProperties => {
  const options = node.index_elem_options();
  const column = readName(node.colid());
  // An element that is no plain column is either a function call, such as lower(title), or an
  // expression in parentheses.
  const expression = node.func_expr_windowless() ?? node.a_expr();
  const details = {
    collation: readName(options.opt_collate().any_name()),
    opclass: readName(options.opt_class().any_name()),
    sortOrder: readWords(options.opt_asc_desc()),
    nullsOrder: readWords(options.opt_nulls_order()),
  };
  // For lower(title) there is no column, so the text of the call becomes the name and isExpression
  // is true. For title DESC the name is title and isExpression is false.
  return { name: column ?? getOriginalText(expression), isExpression: column === undefined, ...details };
};

/** `USING HASH WITH BUCKET_COUNT = 8`: the whole comparison is one expression, perhaps in parentheses. */
const readSharding = (node: Opt_hash_shardedContext): DdlProperties => {
  // Cuts everything up to the first equals sign and a closing parenthesis at the end:
  // (BUCKET_COUNT=8) becomes 8. A count that is no number is kept as text, and an empty one is
  // left out.
  const count = getNodeText(node.opt_hash_sharded_bucket_count()?.a_expr()).replace(/^\(?.*?=|\)$/g, '');
  return { sharded: true, ...(count && { bucketCount: readNumber(count) ?? count }) };
};
