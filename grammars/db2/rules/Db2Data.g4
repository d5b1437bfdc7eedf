parser grammar Db2Data;

select_statement
  : select_only_statement (for_update_clause | order_by_clause | offset_clause | fetch_clause | isolation_clause)*
  ;
isolation_clause: FOR (FETCH | READ) ONLY | WITH (CS | RR | RS | UR);

data_manipulation_language_statements
  : merge_statement | lock_table_statement | select_statement | update_statement | delete_statement | insert_statement
  | explain_statement | values_statement
  ;
values_statement: VALUES values_row (COMMA values_row)*;
values_clause: VALUES (REGULAR_ID | values_row (COMMA values_row)*);
values_row: LEFT_PAREN expressions RIGHT_PAREN | constant;
