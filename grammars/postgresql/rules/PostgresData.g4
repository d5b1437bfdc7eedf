parser grammar PostgresData;

// INSERT, UPDATE, DELETE, LOCK and cursors

insertstmt: opt_with_clause INSERT INTO insert_target insert_rest opt_on_conflict returning_clause;

insert_target: qualified_name (AS colid)?;

insert_rest
  : (OPEN_PAREN insert_column_list CLOSE_PAREN)? (OVERRIDING override_kind VALUE_P)? select_stmt
  | DEFAULT VALUES
  ;

override_kind: USER | SYSTEM_P;

insert_column_list: insert_column_item (COMMA insert_column_item)*;

insert_column_item: colid opt_indirection;

opt_on_conflict
  : ON CONFLICT opt_conf_expr DO UPDATE SET set_clause_list where_clause
  | ON CONFLICT opt_conf_expr DO NOTHING
  | /* nothing */
  ;

opt_conf_expr
  : OPEN_PAREN index_params CLOSE_PAREN where_clause
  | ON CONSTRAINT name
  | /* nothing */
  ;

returning_clause: (RETURNING target_list)?;

/** Changes rows, and nothing else. */
mergestmt: MERGE ~SEMI+;

deletestmt
  : opt_with_clause DELETE_P FROM relation_expr_opt_alias using_clause where_or_current_clause returning_clause
  ;

using_clause: (USING from_list)?;

lockstmt: LOCK_P opt_table relation_expr_list opt_lock opt_nowait;

opt_lock: (IN_P lock_type MODE)?;

lock_type
  : ACCESS SHARE
  | ROW SHARE
  | ROW EXCLUSIVE
  | SHARE UPDATE EXCLUSIVE
  | SHARE
  | SHARE ROW EXCLUSIVE
  | EXCLUSIVE
  | ACCESS EXCLUSIVE
  ;

opt_nowait: NOWAIT?;

opt_nowait_or_skip
  : NOWAIT
  | SKIP_P LOCKED
  | /* nothing */
  ;

updatestmt
  : opt_with_clause UPDATE relation_expr_opt_alias SET set_clause_list from_clause where_or_current_clause
      returning_clause
  ;

set_clause_list: set_clause (COMMA set_clause)*;

set_clause
  : set_target EQUAL a_expr
  | OPEN_PAREN set_target_list CLOSE_PAREN EQUAL a_expr
  ;

set_target: colid opt_indirection;

set_target_list: set_target (COMMA set_target)*;

declarecursorstmt: DECLARE cursor_name cursor_options CURSOR opt_hold FOR select_stmt;

cursor_name: name;

cursor_options: (NO? SCROLL | BINARY | INSENSITIVE)*;

opt_hold: ((WITH | WITHOUT) HOLD)?;

// COPY

copystmt
  : COPY opt_binary qualified_name opt_column_list copy_from opt_program copy_file_name copy_delimiter opt_with
      copy_options where_clause
  | COPY OPEN_PAREN preparablestmt CLOSE_PAREN TO opt_program copy_file_name opt_with copy_options
  ;

copy_from: FROM | TO;

opt_program: PROGRAM?;

copy_file_name: string_const | STDIN | STDOUT;

copy_options
  : copy_opt_list
  | OPEN_PAREN copy_generic_opt_list CLOSE_PAREN
  ;

copy_opt_list: copy_opt_item*;

copy_opt_item
  : BINARY
  | FREEZE
  | CSV
  | HEADER_P
  | (DELIMITER | NULL_P | QUOTE | ESCAPE) opt_as string_const
  | ENCODING string_const
  | FORCE QUOTE (column_list | STAR)
  | FORCE NOT? NULL_P column_list
  ;

opt_binary: BINARY?;

copy_delimiter: (opt_using DELIMITERS string_const)?;

opt_using: USING?;

copy_generic_opt_list: copy_generic_opt_elem (COMMA copy_generic_opt_elem)*;

copy_generic_opt_elem: collabel copy_generic_opt_arg;

copy_generic_opt_arg
  : opt_boolean_or_string
  | numeric_only
  | STAR
  | OPEN_PAREN copy_generic_opt_arg_list CLOSE_PAREN
  | /* nothing */
  ;

copy_generic_opt_arg_list: copy_generic_opt_arg_list_item (COMMA copy_generic_opt_arg_list_item)*;

copy_generic_opt_arg_list_item: opt_boolean_or_string;
