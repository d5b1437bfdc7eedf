parser grammar OracleModelClause;

model_clause: MODEL cell_reference_options* return_rows_clause? reference_model* main_model;
cell_reference_options: (IGNORE | KEEP) NAV | UNIQUE (DIMENSION | SINGLE REFERENCE);
return_rows_clause: RETURN (ALL | UPDATED) ROWS;
reference_model
  : REFERENCE id_expression ON LEFT_PAREN subquery RIGHT_PAREN model_column_clauses cell_reference_options*
  ;
main_model: (MAIN id_expression)? model_column_clauses cell_reference_options* model_rules_clause;
model_column_clauses: model_column_partition_part? DIMENSION BY model_column_list MEASURES model_column_list;
model_column_partition_part: PARTITION BY model_column_list;
model_column_list: LEFT_PAREN model_column (COMMA model_column)* RIGHT_PAREN;
model_column: expression column_alias?;
model_rules_clause: model_rules_part? LEFT_PAREN (model_rules_element (COMMA model_rules_element)*)? RIGHT_PAREN;
model_rules_part: RULES (UPDATE | UPSERT ALL?)? ((AUTOMATIC | SEQUENTIAL) ORDER)? model_iterate_clause?;
model_rules_element: (UPDATE | UPSERT ALL?)? model_expression order_by_clause? EQUALS_OP expression;
model_iterate_clause: ITERATE LEFT_PAREN expression RIGHT_PAREN until_part?;
until_part: UNTIL LEFT_PAREN condition RIGHT_PAREN;
