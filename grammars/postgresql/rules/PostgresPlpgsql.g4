/**
 * PL/pgSQL stands between BEGIN ATOMIC and END of a routine. A body in quotes is text, and no part of the grammar.
 *
 * Each statement ends with a semicolon of its own. One that could go on without it would make the parser look ahead to
 * the end of the script wherever a query begins.
 */
parser grammar PostgresPlpgsql;

// Blocks and declarations

/** A whole body by itself. */
pl_function: comp_options pl_block opt_semi;

comp_options: comp_option*;

comp_option
  : sharp (OPTION DUMP | PRINT_STRICT_PARAMS option_value | VARIABLE_CONFLICT (ERROR | USE_VARIABLE | USE_COLUMN))
  ;

sharp: Operator;

option_value: string_const | reserved_keyword | plsql_unreserved_keyword | unreserved_keyword;

opt_semi: SEMI?;

pl_block: decl_sect BEGIN_P proc_sect exception_sect END_P opt_label;

decl_sect: opt_block_label (decl_start decl_stmts?)?;

decl_start: DECLARE;

decl_stmts: decl_stmt+;

label_decl: LESS_LESS any_identifier GREATER_GREATER;

decl_stmt: decl_statement | DECLARE | label_decl;

decl_statement
  : decl_varname ALIAS FOR decl_aliasitem SEMI
  | decl_varname decl_const decl_datatype decl_collate decl_notnull decl_defval SEMI
  | decl_varname opt_scrollable CURSOR decl_cursor_args decl_is_for decl_cursor_query SEMI
  ;

opt_scrollable
  : NO SCROLL
  | SCROLL
  | /* nothing */
  ;

decl_cursor_query: select_stmt;

decl_cursor_args: (OPEN_PAREN decl_cursor_arglist CLOSE_PAREN)?;

decl_cursor_arglist: decl_cursor_arg (COMMA decl_cursor_arg)*;

decl_cursor_arg: decl_varname decl_datatype;

decl_is_for: IS | FOR;

decl_aliasitem: PARAM | colid;

decl_varname: any_identifier;

decl_const: CONSTANT?;

decl_datatype: typename;

decl_collate: (COLLATE any_name)?;

decl_notnull: (NOT NULL_P)?;

decl_defval: (decl_defkey sql_expression)?;

decl_defkey: assign_operator | DEFAULT;

assign_operator: EQUAL | COLON_EQUALS;

// Control statements

proc_sect: proc_stmt*;

proc_stmt
  : pl_block SEMI
  | stmt_return SEMI
  | stmt_raise
  | stmt_assign
  | stmt_if
  | stmt_case
  | stmt_loop
  | stmt_while
  | stmt_for
  | stmt_foreach_a
  | stmt_exit
  | stmt_assert
  | stmt_execsql
  | stmt_dynexecute
  | stmt_perform
  | stmt_call
  | stmt_getdiag
  | stmt_open
  | stmt_fetch
  | stmt_move
  | stmt_close
  | stmt_null
  | stmt_commit
  | stmt_rollback
  | stmt_set
  ;

stmt_perform: PERFORM expr_until_semi SEMI;

stmt_call: (CALL | DO) any_identifier OPEN_PAREN opt_expr_list CLOSE_PAREN SEMI;

opt_expr_list: expr_list?;

stmt_assign: assign_var assign_operator sql_expression SEMI;

stmt_getdiag: GET getdiag_area_opt DIAGNOSTICS getdiag_list SEMI;

getdiag_area_opt
  : CURRENT_P
  | STACKED
  | /* nothing */
  ;

getdiag_list: getdiag_list_item (COMMA getdiag_list_item)*;

getdiag_list_item: getdiag_target assign_operator getdiag_item;

getdiag_item: colid;

getdiag_target: assign_var;

assign_var: (any_name | PARAM) (OPEN_BRACKET expr_until_rightbracket CLOSE_BRACKET)*;

stmt_if: IF_P expr_until_then THEN proc_sect stmt_elsifs stmt_else END_P IF_P SEMI;

stmt_elsifs: (ELSIF a_expr THEN proc_sect)*;

stmt_else: (ELSE proc_sect)?;

stmt_case: CASE opt_expr_until_when case_when_list opt_case_else END_P CASE SEMI;

opt_expr_until_when: sql_expression;

case_when_list: case_when+;

case_when: WHEN expr_list THEN proc_sect;

opt_case_else: (ELSE proc_sect)?;

stmt_loop: opt_loop_label loop_body;

stmt_while: opt_loop_label WHILE expr_until_loop loop_body;

stmt_for: opt_loop_label FOR for_control loop_body;

for_control
  : for_variable IN_P opt_reverse a_expr DOT_DOT a_expr opt_by_expression
  | for_variable IN_P cursor_name opt_cursor_parameters
  | for_variable IN_P select_stmt
  | for_variable IN_P EXECUTE a_expr opt_for_using_expression
  | for_variable IN_P explainstmt
  ;

opt_for_using_expression: (USING expr_list)?;

opt_cursor_parameters: (OPEN_PAREN a_expr (COMMA a_expr)* CLOSE_PAREN)?;

opt_reverse: REVERSE?;

opt_by_expression: (BY a_expr)?;

for_variable: any_name_list;

stmt_foreach_a: opt_loop_label FOREACH for_variable foreach_slice IN_P ARRAY a_expr loop_body;

foreach_slice: (SLICE integer_const)?;

stmt_exit: exit_type opt_label opt_exitcond;

exit_type: CONTINUE_P | EXIT;

stmt_return
  : RETURN (NEXT sql_expression | QUERY (EXECUTE a_expr opt_for_using_expression | select_stmt) | opt_return_result)
  ;

opt_return_result: sql_expression;

stmt_raise
  : RAISE opt_stmt_raise_level (string_const opt_raise_list | identifier | SQLSTATE string_const)? opt_raise_using
      SEMI
  ;

opt_stmt_raise_level
  : DEBUG
  | LOG
  | INFO
  | NOTICE
  | WARNING
  | EXCEPTION
  | /* nothing */
  ;

opt_raise_list: (COMMA a_expr)*;

opt_raise_using: (USING opt_raise_using_elem_list)?;

opt_raise_using_elem: identifier EQUAL a_expr;

opt_raise_using_elem_list: opt_raise_using_elem (COMMA opt_raise_using_elem)*;

stmt_assert: ASSERT a_expr opt_stmt_assert_message SEMI;

opt_stmt_assert_message: (COMMA a_expr)?;

loop_body: LOOP proc_sect END_P LOOP opt_label SEMI;

// Embedded SQL, cursors and exceptions

stmt_execsql: make_execsql_stmt SEMI;

stmt_dynexecute: EXECUTE a_expr (opt_execute_into opt_execute_using | opt_execute_using opt_execute_into) SEMI;

opt_execute_using: (USING opt_execute_using_list)?;

opt_execute_using_list: a_expr (COMMA a_expr)*;

opt_execute_into: (INTO STRICT_P? into_target)?;

stmt_open
  : OPEN colid (OPEN_PAREN opt_open_bound_list CLOSE_PAREN)? SEMI
  | OPEN cursor_variable opt_scroll_option FOR (select_stmt | EXECUTE sql_expression opt_open_using) SEMI
  ;

opt_open_bound_list_item
  : colid COLON_EQUALS a_expr
  | a_expr
  ;

opt_open_bound_list: opt_open_bound_list_item (COMMA opt_open_bound_list_item)*;

opt_open_using: (USING expr_list)?;

opt_scroll_option: (opt_scroll_option_no SCROLL)?;

opt_scroll_option_no: NO?;

stmt_fetch: FETCH opt_fetch_direction opt_cursor_from cursor_variable INTO into_target SEMI;

into_target: assign_var (COMMA assign_var)*;

opt_cursor_from
  : FROM
  | IN_P
  | /* nothing */
  ;

opt_fetch_direction
  : NEXT
  | PRIOR
  | FIRST_P
  | LAST_P
  | (ABSOLUTE_P | RELATIVE_P)? a_expr
  | ALL
  | (FORWARD | BACKWARD) (a_expr | ALL)?
  | /* nothing */
  ;

stmt_move: MOVE opt_fetch_direction cursor_variable SEMI;

stmt_close: CLOSE cursor_variable SEMI;

stmt_null: NULL_P SEMI;

stmt_commit: COMMIT plsql_opt_transaction_chain SEMI;

stmt_rollback: ROLLBACK plsql_opt_transaction_chain SEMI;

plsql_opt_transaction_chain: (AND NO? CHAIN)?;

stmt_set
  : SET any_name TO DEFAULT SEMI
  | RESET (any_name | ALL) SEMI
  ;

cursor_variable: colid | PARAM;

exception_sect: (EXCEPTION proc_exceptions)?;

proc_exceptions: proc_exception+;

proc_exception: WHEN proc_conditions THEN proc_sect;

proc_conditions: proc_condition (OR proc_condition)*;

proc_condition
  : any_identifier
  | SQLSTATE string_const
  ;

opt_block_label: label_decl?;

opt_loop_label: label_decl?;

opt_label: any_identifier?;

opt_exitcond: (WHEN expr_until_semi)? SEMI;

any_identifier: colid;

sql_expression: opt_target_list into_clause from_clause where_clause group_clause having_clause window_clause;

expr_until_then: sql_expression;

expr_until_semi: sql_expression;

expr_until_rightbracket: a_expr;

expr_until_loop: a_expr;

make_execsql_stmt: stmt opt_returning_clause_into;

opt_returning_clause_into: (INTO opt_strict into_target)?;
