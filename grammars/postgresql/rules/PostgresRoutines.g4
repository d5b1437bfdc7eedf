parser grammar PostgresRoutines;

// Functions and procedures

create_function_stmt
  : CREATE opt_or_replace FUNCTION func_name func_args_with_defaults
      (RETURNS (func_return | TABLE OPEN_PAREN table_func_column_list CLOSE_PAREN))? func_opt_list
  ;

create_procedure_stmt: CREATE opt_or_replace PROCEDURE func_name func_args_with_defaults func_opt_list;

opt_or_replace: (OR REPLACE)?;

func_args: OPEN_PAREN func_args_list? CLOSE_PAREN;

func_args_list: func_arg (COMMA func_arg)*;

function_with_argtypes_list: function_with_argtypes (COMMA function_with_argtypes)*;

function_with_argtypes
  : func_name func_args
  | type_func_name_keyword
  | colid indirection?
  ;

func_args_with_defaults: OPEN_PAREN func_args_with_defaults_list? CLOSE_PAREN;

func_args_with_defaults_list: func_arg_with_default (COMMA func_arg_with_default)*;

func_arg
  : arg_class param_name? func_type
  | param_name arg_class? func_type
  | func_type
  ;

arg_class
  : IN_P OUT_P?
  | OUT_P
  | INOUT
  | VARIADIC
  ;

param_name: type_function_name | added_keyword;

func_return: func_type;

func_type
  : typename
  | SETOF? func_type_name_complex
  ;

func_type_name_complex: type_function_name attrs PERCENT TYPE_P;

func_arg_with_default: func_arg ((DEFAULT | EQUAL) a_expr)?;

aggr_arg: func_arg;

aggr_args: OPEN_PAREN (STAR | aggr_args_list? ORDER BY aggr_args_list | aggr_args_list) CLOSE_PAREN;

aggr_args_list: aggr_arg (COMMA aggr_arg)*;

aggregate_with_argtypes: func_name aggr_args;

aggregate_with_argtypes_list: aggregate_with_argtypes (COMMA aggregate_with_argtypes)*;

func_opt_list: func_opt_item+;

common_func_opt_item
  : CALLED ON NULL_P INPUT_P
  | RETURNS NULL_P ON NULL_P INPUT_P
  | STRICT_P
  | IMMUTABLE
  | STABLE
  | VOLATILE
  | EXTERNAL SECURITY DEFINER
  | EXTERNAL SECURITY INVOKER
  | SECURITY DEFINER
  | SECURITY INVOKER
  | LEAKPROOF
  | NOT LEAKPROOF
  | COST numeric_only
  | ROWS numeric_only
  | SUPPORT any_name
  | SET (set_rest_more | variable_reset_stmt)
  | PARALLEL (UNSAFE | RESTRICTED | SAFE)
  ;

func_opt_item
  : AS func_as
  | LANGUAGE non_reserved_word_or_string_const
  | TRANSFORM transform_type_list
  | WINDOW
  | common_func_opt_item
  | stmt_return
  | BEGIN_P ATOMIC func_sql_statements? END_P
  ;

func_sql_statements: (sql_expression SEMI | stmt SEMI | proc_stmt)+;

func_as: string_const (COMMA string_const)?;

transform_type_list: FOR TYPE_P typename (COMMA FOR TYPE_P typename)*;

opt_definition: (WITH definition)?;

table_func_column: param_name func_type;

table_func_column_list: table_func_column (COMMA table_func_column)*;

alterfunctionstmt: ALTER (FUNCTION | PROCEDURE | ROUTINE) function_with_argtypes alterfunc_opt_list opt_restrict;

alterfunc_opt_list: common_func_opt_item+;

opt_restrict: RESTRICT?;

// Operators, casts, transforms, DO and REINDEX

removefuncstmt: DROP (FUNCTION | PROCEDURE | ROUTINE) (IF_P EXISTS)? function_with_argtypes_list opt_drop_behavior;

removeaggrstmt: DROP AGGREGATE (IF_P EXISTS)? aggregate_with_argtypes_list opt_drop_behavior;

removeoperstmt: DROP OPERATOR (IF_P EXISTS)? operator_with_argtypes_list opt_drop_behavior;

oper_argtypes: OPEN_PAREN (typename (COMMA (typename | NONE))? | NONE COMMA typename) CLOSE_PAREN;

any_operator
  : all_op
  | colid DOT any_operator
  ;

operator_with_argtypes_list: operator_with_argtypes (COMMA operator_with_argtypes)*;

operator_with_argtypes: any_operator oper_argtypes;

dostmt: DO dostmt_opt_list;

dostmt_opt_list: dostmt_opt_item+;

dostmt_opt_item
  : string_const
  | LANGUAGE non_reserved_word_or_string_const
  ;

createcaststmt
  : CREATE CAST OPEN_PAREN typename AS typename CLOSE_PAREN
      (WITH FUNCTION function_with_argtypes | WITHOUT FUNCTION | WITH INOUT) cast_context
  ;

cast_context
  : AS IMPLICIT_P
  | AS ASSIGNMENT
  | /* nothing */
  ;

dropcaststmt: DROP CAST opt_if_exists OPEN_PAREN typename AS typename CLOSE_PAREN opt_drop_behavior;

opt_if_exists: (IF_P EXISTS)?;

createtransformstmt
  : CREATE opt_or_replace TRANSFORM FOR typename LANGUAGE name OPEN_PAREN transform_element_list CLOSE_PAREN
  ;

transform_element_list
  : FROM SQL_P WITH FUNCTION function_with_argtypes (COMMA TO SQL_P WITH FUNCTION function_with_argtypes)?
  | TO SQL_P WITH FUNCTION function_with_argtypes (COMMA FROM SQL_P WITH FUNCTION function_with_argtypes)?
  ;

droptransformstmt: DROP TRANSFORM opt_if_exists FOR typename LANGUAGE name opt_drop_behavior;

reindexstmt
  : REINDEX (OPEN_PAREN reindex_option_list CLOSE_PAREN)? reindex_target_type opt_concurrently qualified_name
  | REINDEX (OPEN_PAREN reindex_option_list CLOSE_PAREN)? reindex_target_multitable opt_concurrently name
  ;

reindex_target_type: INDEX | TABLE;

reindex_target_multitable: SCHEMA | SYSTEM_P | DATABASE;

reindex_option_list: reindex_option_elem (COMMA reindex_option_elem)*;

reindex_option_elem
  : VERBOSE
  | CONCURRENTLY
  | TABLESPACE name
  ;
