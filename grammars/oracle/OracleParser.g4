/**
 * Oracle's statements, as scripts and dumps hold them, and the commands of SQL*Plus that stand between them.
 *
 * Rules are named as in the database's own documentation of its syntax. What no reader looks into is written as one run
 * of tokens where that accepts the same statements. Db2's grammar takes over most of what stands in rules/.
 */
parser grammar OracleParser;

import
  OracleTokens, OracleNames, OracleTypes, OracleExpressions, OracleFunctions, OracleQueries, OracleModelClause,
  OracleData, OraclePlsql, OracleRoutines, OracleTriggers, OracleObjectTypes, OracleTables, OracleTableOptions,
  OraclePartitions, OracleColumns, OracleConstraints, OracleAlterTable, OracleIndexes, OracleViews, OracleDualityViews,
  OracleSchemaObjects, OracleTablespaces, OracleDatabase, OracleUsers;

/** The entry: a whole script. Most statements end with a semicolon of their own, and may have more. */
sql_script: (unit_statement | line_command | SEMICOLON)* EOF;

/** A command of SQL*Plus, which is one token, and a slash that runs a statement. */
line_command: SOLIDUS | LONE_SOLIDUS | PROMPT_MESSAGE | SPOOL | START_CMD | SQL_PLUS_LINE;

unit_statement
  : create_table | alter_table | drop_table | truncate_table | comment_on_column | comment_on_table_or_view
  | create_view | create_duality_view | alter_view | drop_view
  | create_materialized_view | create_materialized_view_log | alter_materialized_view | alter_materialized_view_log
  | create_index | create_lob_index | alter_index | drop_index
  | create_sequence | alter_sequence | drop_sequence | create_synonym | create_public_synonym | rename_object
  | create_type | alter_type | drop_type
  | create_function_body | unhandled_create_function | alter_function | drop_function
  | create_procedure_body | unhandled_create_procedure | alter_procedure | drop_procedure
  | create_package | create_package_body | wrapped_unit | alter_package | drop_package
  | create_trigger | alter_trigger | drop_trigger | anonymous_block
  | data_manipulation_language_statements | transaction_control_statements | call_statement
  | create_user | alter_user | grant_statement | audit_statement | alter_session | set_role_command
  | create_tablespace | alter_tablespace | alter_database
  | create_directory | create_context | alter_library | associate_statistics | analyze_statement
  | unread_statement
  ;
