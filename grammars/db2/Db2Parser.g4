/**
 * Db2's statements, as scripts and dumps hold them, and the commands of its clients that stand between them.
 *
 * Db2 also takes Oracle's language, so all that both have in common is imported from there. A rule that is written here
 * replaces the one of the same name.
 */
parser grammar Db2Parser;

import
  Db2Tokens, Db2Names, Db2Types, Db2Tables, Db2TableOptions, Db2Columns, Db2Constraints, Db2AlterTable, Db2Indexes,
  Db2Views, Db2SchemaObjects, Db2Routines, Db2ObjectTypes, Db2Expressions, Db2Data, Db2Tablespaces, Db2Administration,
  OracleTokens, OracleNames, OracleTypes, OracleExpressions, OracleFunctions, OracleQueries, OracleModelClause,
  OracleData, OraclePlsql, OracleRoutines, OracleTriggers, OracleObjectTypes, OracleTables, OracleTableOptions,
  OraclePartitions, OracleColumns, OracleConstraints, OracleAlterTable, OracleIndexes, OracleViews, OracleDualityViews,
  OracleSchemaObjects, OracleTablespaces, OracleDatabase, OracleUsers;

/** The entry: a whole script. Many statements end with a semicolon of their own, and may have more. */
sql_script: (unit_statement | line_command | SEMICOLON)* EOF;

/** A command of the client that is one token, and a slash that ends a statement. */
line_command: SOLIDUS | LONE_SOLIDUS | PROMPT_MESSAGE | SPOOL | START_CMD;

client_command
  : EXIT
  | SHOW (ERR | ERRORS)
  | SET CURRENT? SCHEMA EQUALS_OP? (schema_name | CHAR_STRING | DEFAULT)
  | SET regular_id (CHAR_STRING | ON | OFF | numeric | regular_id)
  | SET id_expression (PERIOD id_expression)? EQUALS_OP rest_of_statement
  | SET (CURRENT ~(LONE_SOLIDUS | SCHEMA | SEMICOLON) | ENCRYPTION | INTEGRITY | SESSION) rest_of_statement
  | CONNECT (RESET | TO rest_of_statement)
  | ((ATTACH | EXPORT) TO | FLUSH | (IMPORT | LOAD) FROM | REFRESH TABLE | REORG | RUNSTATS ON | UPDATE COMMAND OPTIONS)
      rest_of_statement
  ;

unit_statement
  : client_command | create_table | alter_table | drop_table | truncate_table
  | comment_on_column | comment_on_table_or_view | comment_on_columns | comment_on_schema | comment_on_object
  | create_schema | create_alias
  | create_view | create_duality_view | alter_view | drop_view
  | create_materialized_view | create_materialized_view_log | alter_materialized_view
  | create_index | alter_index | drop_index
  | create_sequence | alter_sequence | drop_sequence | create_synonym | create_public_synonym | rename_object
  | create_type | create_distinct_type | alter_type | drop_type
  | create_function_body | alter_function | drop_function
  | create_procedure_body | alter_procedure | drop_procedure
  | create_package | create_package_body | alter_package | drop_package
  | create_trigger | alter_trigger | drop_trigger | compound_statement
  | data_manipulation_language_statements | transaction_control_statements | call_statement | procedure_call
  | create_user | alter_user | grant_statement | revoke_statement | audit_statement | alter_session
  | create_tablespace | alter_tablespace | alter_database
  | create_directory | create_context | alter_library | associate_statistics | analyze_statement | create_cluster
  | unread_statement
  ;
