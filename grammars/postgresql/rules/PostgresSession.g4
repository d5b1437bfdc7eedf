parser grammar PostgresSession;

// Settings

set_variable_stmt
  : SET set_rest
  | SET LOCAL set_rest
  | SET SESSION set_rest
  ;

set_rest
  : TRANSACTION transaction_mode_list
  | SESSION CHARACTERISTICS AS TRANSACTION transaction_mode_list
  | set_rest_more
  ;

generic_set
  : var_name TO var_list
  | var_name EQUAL var_list
  | var_name TO DEFAULT
  | var_name EQUAL DEFAULT
  ;

set_rest_more
  : generic_set
  | var_name FROM CURRENT_P
  | TIME ZONE zone_value
  | CATALOG_P string_const
  | SCHEMA string_const
  | NAMES opt_encoding
  | ROLE non_reserved_word_or_string_const
  | SESSION AUTHORIZATION non_reserved_word_or_string_const
  | SESSION AUTHORIZATION DEFAULT
  | XML_P OPTION document_or_content
  | TRANSACTION SNAPSHOT string_const
  ;

var_name: colid (DOT colid)*;

var_list: var_value (COMMA var_value)*;

var_value: opt_boolean_or_string | numeric_only;

iso_level
  : READ UNCOMMITTED
  | READ COMMITTED
  | REPEATABLE READ
  | SERIALIZABLE
  ;

opt_boolean_or_string: TRUE_P | FALSE_P | ON | non_reserved_word_or_string_const;

zone_value
  : string_const
  | identifier
  | const_interval string_const opt_interval
  | const_interval OPEN_PAREN integer_const CLOSE_PAREN string_const
  | numeric_only
  | DEFAULT
  | LOCAL
  ;

opt_encoding
  : string_const
  | DEFAULT
  | /* nothing */
  ;

non_reserved_word_or_string_const: nonreservedword | string_const;

variable_reset_stmt: RESET reset_rest;

reset_rest
  : generic_reset
  | TIME ZONE
  | TRANSACTION ISOLATION LEVEL
  | SESSION AUTHORIZATION
  ;

generic_reset: var_name | ALL;

setresetclause
  : SET set_rest
  | variable_reset_stmt
  ;

variableshowstmt
  : SHOW var_name
  | SHOW TIME ZONE
  | SHOW TRANSACTION ISOLATION LEVEL
  | SHOW SESSION AUTHORIZATION
  | SHOW ALL
  ;

constraintssetstmt: SET CONSTRAINTS constraints_set_list constraints_set_mode;

constraints_set_list: ALL | qualified_name_list;

constraints_set_mode: DEFERRED | IMMEDIATE;

discardstmt
  : DISCARD ALL
  | DISCARD TEMP
  | DISCARD TEMPORARY
  | DISCARD PLANS
  | DISCARD SEQUENCES
  ;

// Transactions and notifications

notifystmt: NOTIFY colid notify_payload;

notify_payload: (COMMA string_const)?;

listenstmt: LISTEN colid;

unlistenstmt
  : UNLISTEN colid
  | UNLISTEN STAR
  ;

transactionstmt
  : (ABORT_P | COMMIT | ROLLBACK) opt_transaction opt_transaction_chain
  | (BEGIN_P opt_transaction | START TRANSACTION) transaction_mode_list_or_empty
  | SAVEPOINT colid
  | RELEASE SAVEPOINT? colid
  | ROLLBACK opt_transaction TO SAVEPOINT? colid
  | PREPARE TRANSACTION string_const
  | (COMMIT | ROLLBACK) PREPARED string_const
  ;

opt_transaction
  : WORK
  | TRANSACTION
  | /* nothing */
  ;

transaction_mode_item
  : ISOLATION LEVEL iso_level
  | READ ONLY
  | READ WRITE
  | DEFERRABLE
  | NOT DEFERRABLE
  ;

transaction_mode_list: transaction_mode_item (COMMA? transaction_mode_item)*;

transaction_mode_list_or_empty: transaction_mode_list?;

opt_transaction_chain: (AND NO? CHAIN)?;

checkpointstmt: CHECKPOINT;

// Maintenance, EXPLAIN and prepared statements

clusterstmt
  : CLUSTER opt_verbose (qualified_name cluster_index_specification)?
  | CLUSTER opt_verbose name ON qualified_name
  ;

cluster_index_specification: (USING name)?;

vacuumstmt
  : VACUUM opt_full opt_freeze opt_verbose opt_analyze opt_vacuum_relation_list
  | VACUUM OPEN_PAREN vac_analyze_option_list CLOSE_PAREN opt_vacuum_relation_list
  ;

analyzestmt
  : analyze_keyword opt_verbose opt_vacuum_relation_list
  | analyze_keyword OPEN_PAREN vac_analyze_option_list CLOSE_PAREN opt_vacuum_relation_list
  ;

vac_analyze_option_list: vac_analyze_option_elem (COMMA vac_analyze_option_elem)*;

analyze_keyword: ANALYZE | ANALYSE;

vac_analyze_option_elem: vac_analyze_option_name vac_analyze_option_arg;

vac_analyze_option_name: nonreservedword | analyze_keyword;

vac_analyze_option_arg
  : opt_boolean_or_string
  | numeric_only
  | /* nothing */
  ;

opt_analyze: analyze_keyword?;

opt_verbose: VERBOSE?;

opt_full: FULL?;

opt_freeze: FREEZE?;

opt_name_list: (OPEN_PAREN name_list CLOSE_PAREN)?;

vacuum_relation: qualified_name opt_name_list;

vacuum_relation_list: vacuum_relation (COMMA vacuum_relation)*;

opt_vacuum_relation_list: vacuum_relation_list?;

explainstmt
  : EXPLAIN (analyze_keyword opt_verbose | VERBOSE | OPEN_PAREN explain_option_list CLOSE_PAREN)? explainablestmt
  ;

explainablestmt
  : select_stmt | insertstmt | updatestmt | deletestmt | declarecursorstmt | create_table_as_stmt
  | creatematviewstmt | refreshmatviewstmt | executestmt
  ;

explain_option_list: explain_option_elem (COMMA explain_option_elem)*;

explain_option_elem: explain_option_name explain_option_arg;

explain_option_name: nonreservedword | analyze_keyword;

explain_option_arg
  : opt_boolean_or_string
  | numeric_only
  | /* nothing */
  ;

preparestmt: PREPARE name prep_type_clause AS preparablestmt;

prep_type_clause: (OPEN_PAREN type_list CLOSE_PAREN)?;

preparablestmt: select_stmt | insertstmt | updatestmt | deletestmt;

executestmt
  : EXECUTE name execute_param_clause
  | CREATE opt_temp TABLE (IF_P NOT EXISTS)? create_as_target AS EXECUTE name execute_param_clause opt_with_data
  ;

execute_param_clause: (OPEN_PAREN expr_list CLOSE_PAREN)?;

deallocatestmt: DEALLOCATE PREPARE? (name | ALL);
