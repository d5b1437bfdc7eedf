/*
 * Turns the parsed definition of a duality view into one `addView` command. The root table gives
 * the view its source, and the key-value clauses below it give its properties. A clause may hold a
 * subquery with clauses of its own, which go back through `readProperty`, so nested documents
 * become nested `properties`. Most helpers return a part of an object that the caller spreads into
 * its own, and optional parts add no key when they are missing.
 */
import type {
  Create_duality_viewContext,
  Sql_duality_view_key_value_clause_for_regular_fieldContext,
  Sql_duality_view_key_value_clauseContext,
  Sql_duality_view_object_gen_clauseContext,
  Sql_duality_view_plain_subqueryContext,
  Sql_duality_view_root_table_clauseContext,
  Sql_duality_view_subquery_with_sql_functionContext,
  Sql_duality_view_table_tags_clauseContext,
  Table_aliasContext,
  Tableview_nameContext,
  Where_clauseContext,
} from '../../../../build/parsers/oracle/OracleParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import {
  readColumnName,
  readColumnPath,
  readKeyword,
  readName,
  readQuoted,
  readObjectName,
} from '../oracleAndDb2/names.ts';
import { readForce } from '../oracleAndDb2/views.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getOriginalText, getTokenTexts } from '../tokens.ts';

/** A view whose rows are documents. Its properties are those of the documents, in their order. */
export const readDualityView = (node: Create_duality_viewContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const body = node.sql_duality_view_body();
  return [
    {
      type: 'addView',
      data: {
        ...readObjectName(node.tableview_name(), settings),
        asSelect: '',
        aliases: [],
        data: {
          or_replace: node.REPLACE() !== null,
          duality: true,
          force: readForce(node),
          editionable: readKeyword(node.EDITIONABLE(), node.NONEDITIONABLE()),
          ...readRootTable(body.sql_duality_view_root_table_clause(), settings),
          properties: readObject(body.sql_duality_view_object_gen_clause()),
          whereClause: readCondition(body.where_clause()),
        },
      },
    },
  ];
};

/**
 * The root keeps its schema beside its name, while `readSource` keeps only the name of a child
 * table. Without an alias the key `rootTableAlias` is absent, not empty.
 */
const readRootTable = (node: Sql_duality_view_root_table_clauseContext, settings: ScriptSettings): DdlProperties => {
  const { schemaName, name } = readObjectName(node.tableview_name(), settings);
  const alias = readName(node.table_alias());
  return {
    rootTableSchema: schemaName,
    rootTableName: name,
    ...(alias && { rootTableAlias: alias }),
    tableTagsClause: readTags(node.sql_duality_view_table_tags_clause()),
  };
};

/**
 * Calls `readProperty`, which comes back here for nested subqueries. Both are constants, so this
 * relies on being called only after the module has loaded.
 */
const readObject = (node: Sql_duality_view_object_gen_clauseContext): readonly DdlProperties[] =>
  node.sql_duality_view_key_value_clause().map(readProperty);

/**
 * A clause has one of six forms. The accessor of a form that wasn't used gives nothing, so the
 * first one that answers decides, and the rest aren't asked.
 */
const readProperty = (node: Sql_duality_view_key_value_clauseContext): DdlProperties => {
  const field = node.sql_duality_view_key_value_clause_for_regular_field();
  if (field) return readField(field);
  const object = node.sql_duality_view_key_value_clause_for_object_subquery();
  if (object) {
    return {
      name: readQuoted(object.quoted_string()),
      ...readObjectSubquery(object.sql_duality_view_plain_subquery()),
    };
  }
  // The clauses inside describe a single item of the array. `joinArray` therefore puts them one
  // level deeper than `joinObject` does for an object.
  const array = node.sql_duality_view_key_value_clause_for_array_subquery();
  if (array) {
    const subquery = array.sql_duality_view_plain_subquery();
    const properties = readObject(subquery.sql_duality_view_object_gen_clause());
    return { name: readQuoted(array.quoted_string()), ...joinArray(properties), ...readSource(subquery) };
  }
  const call = node.sql_duality_view_key_value_clause_for_subquery_with_function();
  if (call) {
    const subquery = call.sql_duality_view_subquery_with_sql_function();
    return { name: readQuoted(call.quoted_string()), ...readFunctionSubquery(subquery) };
  }
  // An unnested subquery has no key in the script, so it gets a fixed name, and two of them in one
  // object share it. Only one of the two kinds of subquery is present; spreading the missing one
  // adds nothing.
  const unnested = node.sql_duality_view_key_value_clause_for_unnested_subquery();
  if (unnested) {
    const plain = unnested.sql_duality_view_plain_subquery();
    const withFunction = unnested.sql_duality_view_subquery_with_sql_function();
    return {
      name: 'unnested',
      unnestSubquery: true,
      ...(plain && readObjectSubquery(plain)),
      ...(withFunction && readFunctionSubquery(withFunction)),
    };
  }
  // A flex column gives neither `name` nor `type`, only this key. A clause of no known form ends
  // as an empty object, which still takes its place in the list.
  const flexColumn = node.sql_duality_view_flex_column_clause()?.column_name();
  return flexColumn ? { flexColumn: readColumnName(flexColumn) } : {};
};

/** Without a key, the property is named after its column. */
const readField = (node: Sql_duality_view_key_value_clause_for_regular_fieldContext): DdlProperties => {
  // For `e.salary` the path is `e` and `salary`: the column is `salary`, and `referencedTable` is
  // `e`. An alias is kept as written and not resolved to its table. A path of one part leaves
  // `referencedTable` out.
  const path = readColumnPath(node.column_name());
  const column = path.at(-1) ?? '';
  return {
    name: readQuoted(node.quoted_string()) || column,
    type: 'reference',
    refType: 'collectionReference',
    referencedColumnName: column,
    ...(path.length > 1 && { referencedTable: path.at(-2) }),
    columnTagsClause: readTags(node.sql_duality_view_column_tags_clause()),
  };
};

const readObjectSubquery = (node: Sql_duality_view_plain_subqueryContext): DdlProperties => ({
  ...joinObject(readObject(node.sql_duality_view_object_gen_clause())),
  ...readSource(node),
});

/**
 * The two functions have different nodes: JSON_ARRAYAGG wraps its clauses in an object clause,
 * JSON_OBJECT holds them directly. That is why only the first can go through `readObject`.
 */
const readFunctionSubquery = (node: Sql_duality_view_subquery_with_sql_functionContext): DdlProperties => {
  const array = node.sql_duality_view_subquery_with_json_arrayagg_function();
  if (array) {
    const properties = readObject(array.sql_duality_view_object_gen_clause());
    return { ...joinArray(properties), ...readSource(array), sqlJsonFunction: 'JSON_ARRAYAGG' };
  }
  const object = node.sql_duality_view_subquery_with_json_object_function();
  if (!object) return {};
  const properties = object.sql_duality_view_key_value_clause().map(readProperty);
  return { ...joinObject(properties), ...readSource(object), sqlJsonFunction: 'JSON_OBJECT' };
};

const joinObject = (properties: readonly DdlProperties[]): DdlProperties => ({
  type: 'joinSubquery',
  subtype: 'object',
  properties,
});

/** All documents of the array have the structure of its single item. */
const joinArray = (properties: readonly DdlProperties[]): DdlProperties => ({
  type: 'joinSubquery',
  subtype: 'array',
  properties: [{ type: 'object', properties }],
});

/**
 * Asks for just the four accessors it calls, so the plain subquery and both kinds with a function
 * fit without a common class.
 */
const readSource = (node: {
  readonly tableview_name: () => Tableview_nameContext;
  readonly table_alias: () => Table_aliasContext | null;
  readonly sql_duality_view_table_tags_clause: () => Sql_duality_view_table_tags_clauseContext | null;
  readonly where_clause: () => Where_clauseContext;
}): DdlProperties => {
  const alias = readName(node.table_alias());
  // Only `name` is taken from the result, so a schema written before the child table doesn't reach
  // the properties.
  return {
    childTableName: readObjectName(node.tableview_name(), {}).name,
    ...(alias && { childTableAlias: alias }),
    tableTagsClause: readTags(node.sql_duality_view_table_tags_clause()),
    whereClause: readCondition(node.where_clause()),
  };
};

/**
 * Removes the key word only at the very start, in upper or lower case: `WHERE a = 1` becomes `a =
 * 1`, while a WHERE of a nested query stays.
 */
const readCondition = (node: Where_clauseContext | null): string =>
  getOriginalText(node)
    .replace(/^where\b/i, '')
    .trim();

/** `WITH INSERT NOUPDATE CHECK ETAG`: what documents may change, and whether a change is noticed. */
const readTags = (node: Parameters<typeof getTokenTexts>[0]): DdlProperties =>
  Object.assign({}, ...getTokenTexts(node).map((word) => tags[word.toUpperCase()]));

/**
 * Opposite tags share a key, so the later one counts: `INSERT NOINSERT` gives `insert:
 * 'noinsert'`. A word without an entry, such as WITH, yields undefined, which `Object.assign`
 * skips.
 */
const tags: Readonly<Record<string, DdlProperties>> = {
  ETAG: { etag: true },
  CHECK: { check: 'check' },
  NOCHECK: { check: 'nocheck' },
  INSERT: { insert: 'insert' },
  NOINSERT: { insert: 'noinsert' },
  UPDATE: { update: 'update' },
  NOUPDATE: { update: 'noupdate' },
  DELETE: { delete: 'delete' },
  NODELETE: { delete: 'nodelete' },
};
