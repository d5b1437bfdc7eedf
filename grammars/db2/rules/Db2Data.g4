parser grammar Db2Data;

select_statement
  : select_only_statement
      (for_update_clause | order_by_clause | offset_clause | fetch_clause | limit_clause | access_clause)*
  ;
limit_clause: LIMIT expression;
/** How the rows are read. */
access_clause: FOR (FETCH | READ) ONLY | OPTIMIZE FOR numeric (ROW | ROWS) | WITH (CS | RR | RS | UR);

subquery_basic_elements: query_block | LEFT_PAREN subquery RIGHT_PAREN | VALUES values_row (COMMA values_row)*;
table_ref_aux: table_ref_aux_internal flashback_query_clause* (AS? table_alias paren_column_list?)?;
general_table_ref
  : (dml_table_expression_clause | ONLY LEFT_PAREN dml_table_expression_clause RIGHT_PAREN) (AS? table_alias)?
  ;
partition_extension_clause: (PARTITION | SUBPARTITION) FOR? LEFT_PAREN expressions? RIGHT_PAREN;
/** Also the rows that a statement changes. */
table_collection_expression
  : (TABLE | THE) (LEFT_PAREN subquery RIGHT_PAREN | LEFT_PAREN expression RIGHT_PAREN outer_join_sign?)
  | (FINAL | NEW | OLD) TABLE LEFT_PAREN (delete_statement | insert_statement | update_statement) RIGHT_PAREN
  ;

merge_statement: MERGE INTO rest_of_statement;
savepoint_statement: SAVEPOINT id_expression UNIQUE? (ON ROLLBACK RETAIN (CURSORS | LOCKS))*;
commit_statement
  : COMMIT WORK? (COMMENT quoted_string | FORCE (CORRUPT_XID_ALL | quoted_string (COMMA numeric)?))? write_clause?
  ;

values_clause: VALUES (REGULAR_ID | values_row (COMMA values_row)*);
values_row: LEFT_PAREN expressions RIGHT_PAREN | constant;
