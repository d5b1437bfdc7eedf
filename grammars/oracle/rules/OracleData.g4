parser grammar OracleData;

data_manipulation_language_statements
  : merge_statement | lock_table_statement | select_statement | update_statement | delete_statement | insert_statement
  | explain_statement
  ;

explain_statement
  : EXPLAIN PLAN (SET STATEMENT_ID EQUALS_OP quoted_string)? (INTO tableview_name)? FOR
      (
        select_statement
        | update_statement
        | delete_statement
        | insert_statement
        | merge_statement
        | CREATE rest_of_statement
      )
  ;

update_statement
  : UPDATE general_table_ref update_set_clause where_clause? static_returning_clause? error_logging_clause?
  ;
update_set_clause
  : SET (
      column_based_update_set_clause (COMMA column_based_update_set_clause)*
      | VALUE LEFT_PAREN identifier RIGHT_PAREN EQUALS_OP expression
    )
  ;
column_based_update_set_clause
  : column_name EQUALS_OP expression
  | paren_column_list EQUALS_OP (LEFT_PAREN subquery RIGHT_PAREN | expression)
  ;

delete_statement: DELETE FROM? general_table_ref where_clause? static_returning_clause? error_logging_clause?;

insert_statement: INSERT (single_table_insert | multi_table_insert);
single_table_insert
  : insert_into_clause (values_clause static_returning_clause? | select_statement) error_logging_clause?
  ;
multi_table_insert: (ALL multi_table_element+ | conditional_insert_clause) select_statement;
multi_table_element: insert_into_clause values_clause? error_logging_clause?;
conditional_insert_clause: (ALL | FIRST)? conditional_insert_when_part+ conditional_insert_else_part?;
conditional_insert_when_part: WHEN condition THEN multi_table_element+;
conditional_insert_else_part: ELSE multi_table_element+;
insert_into_clause: INTO general_table_ref paren_column_list?;
values_clause: VALUES (REGULAR_ID | values_row (COMMA values_row)*);
values_row: LEFT_PAREN expressions RIGHT_PAREN;

merge_statement
  : MERGE INTO tableview_name table_alias? USING general_table_ref ON LEFT_PAREN condition RIGHT_PAREN
      (merge_update_clause merge_insert_clause? | merge_insert_clause merge_update_clause?) error_logging_clause?
  ;
merge_update_clause
  : WHEN MATCHED THEN UPDATE SET merge_element (COMMA merge_element)* where_clause? merge_update_delete_part?
  ;
merge_element: column_name EQUALS_OP expression;
merge_update_delete_part: DELETE where_clause;
merge_insert_clause: WHEN NOT MATCHED THEN INSERT paren_column_list? values_clause where_clause?;

lock_table_statement: LOCK TABLE lock_table_element (COMMA lock_table_element)* IN lock_mode MODE wait_nowait_part?;
lock_table_element: tableview_name partition_extension_clause?;
lock_mode: ROW SHARE | ROW EXCLUSIVE | SHARE UPDATE? | SHARE ROW EXCLUSIVE | EXCLUSIVE;
wait_nowait_part: WAIT expression | NOWAIT;

general_table_ref: (dml_table_expression_clause | ONLY LEFT_PAREN dml_table_expression_clause RIGHT_PAREN) table_alias?;
dml_table_expression_clause
  : table_collection_expression
  | LEFT_PAREN select_statement subquery_restriction_clause? RIGHT_PAREN
  | tableview_name partition_extension_clause? sample_clause?
  | general_element
  ;
table_collection_expression
  : (TABLE | THE) (LEFT_PAREN subquery RIGHT_PAREN | LEFT_PAREN expression RIGHT_PAREN outer_join_sign?)
  ;
partition_extension_clause: (PARTITION | SUBPARTITION) FOR? LEFT_PAREN expressions RIGHT_PAREN;
subquery_restriction_clause: WITH (READ ONLY | CHECK OPTION (CONSTRAINT constraint_name)?);
sample_clause: SAMPLE BLOCK? LEFT_PAREN expression (COMMA expression)? RIGHT_PAREN seed_part?;
seed_part: SEED LEFT_PAREN expression RIGHT_PAREN;

static_returning_clause: (RETURNING | RETURN) expressions into_clause;
error_logging_clause: LOG ERRORS error_logging_into_part? expression? error_logging_reject_part?;
error_logging_into_part: INTO tableview_name;
error_logging_reject_part: REJECT LIMIT (UNLIMITED | expression);

// Transactions

transaction_control_statements
  : set_transaction_command | set_constraint_command | commit_statement | rollback_statement | savepoint_statement
  ;
set_transaction_command
  : SET TRANSACTION
      (READ (ONLY | WRITE) | ISOLATION LEVEL (SERIALIZABLE | READ COMMITTED) | USE ROLLBACK SEGMENT id_expression)?
      (NAME quoted_string)?
  ;
set_constraint_command
  : SET (CONSTRAINT | CONSTRAINTS) (ALL | constraint_name (COMMA constraint_name)*) (IMMEDIATE | DEFERRED)
  ;
commit_statement: COMMIT WORK? (COMMENT quoted_string | FORCE quoted_string (COMMA numeric)?)? write_clause?;
write_clause: WRITE (NOWAIT | WAIT)? (BATCH | IMMEDIATE)?;
rollback_statement: ROLLBACK WORK? (TO SAVEPOINT? id_expression | FORCE quoted_string)?;
savepoint_statement: SAVEPOINT id_expression;
