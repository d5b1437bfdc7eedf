parser grammar OracleQueries;

select_statement: select_only_statement (for_update_clause | order_by_clause | offset_clause | fetch_clause)*;
select_only_statement: subquery_factoring_clause? subquery;

/** The query of a view or of a table: kept as it is written. */
select_only_statement_end: rest_of_statement;

subquery_factoring_clause: WITH factoring_element (COMMA factoring_element)*;
factoring_element
  : id_expression paren_column_list? AS LEFT_PAREN subquery order_by_clause? RIGHT_PAREN search_clause? cycle_clause?
  ;
search_clause: SEARCH (DEPTH | BREADTH) FIRST BY order_by_elements (COMMA order_by_elements)* SET column_name;
cycle_clause: CYCLE column_list SET column_name TO expression default_clause;

subquery: subquery_basic_elements subquery_operation_part*;
subquery_basic_elements: query_block | LEFT_PAREN subquery RIGHT_PAREN;
subquery_operation_part: (UNION ALL? | INTERSECT | MINUS) subquery_basic_elements;

query_block
  : SELECT (DISTINCT | UNIQUE | ALL)? selected_list into_clause? from_clause? where_clause? hierarchical_query_clause?
      group_by_clause? model_clause?
  ;

selected_list: ASTERISK | select_list_elements (COMMA select_list_elements)*;
select_list_elements: tableview_name PERIOD ASTERISK | expression column_alias?;
column_alias: AS? (identifier | quoted_string) | AS;
table_alias: identifier | quoted_string;
into_clause: (BULK COLLECT)? INTO (general_element | bind_variable) (COMMA (general_element | bind_variable))*;

from_clause: FROM table_ref (COMMA table_ref)*;
table_ref: table_ref_aux join_clause* (pivot_clause | unpivot_clause)?;
table_ref_aux: table_ref_aux_internal flashback_query_clause* table_alias?;
table_ref_aux_internal
  : LEFT_PAREN table_ref RIGHT_PAREN
  | (LATERAL | ONLY)? dml_table_expression_clause
  | json_table_clause
  | xmltable outer_join_sign?
  ;

join_clause
  : query_partition_clause? (CROSS | NATURAL)? (INNER | outer_join_type)? JOIN table_ref_aux query_partition_clause?
      (join_on_part | join_using_part)*
  | (CROSS | OUTER) APPLY table_ref_aux
  ;

join_on_part: ON condition;
join_using_part: USING paren_column_list;
outer_join_type: (FULL | LEFT | RIGHT) OUTER?;
query_partition_clause: PARTITION BY (LEFT_PAREN (subquery | expressions) RIGHT_PAREN | expressions);
flashback_query_clause: VERSIONS BETWEEN (SCN | TIMESTAMP) expression | AS OF (SCN | SNAPSHOT | TIMESTAMP) expression;

pivot_clause: PIVOT XML? LEFT_PAREN pivot_element (COMMA pivot_element)* pivot_for_clause pivot_in_clause RIGHT_PAREN;
pivot_element: general_element column_alias?;
pivot_for_clause: FOR (column_name | paren_column_list);
pivot_in_clause
  : IN LEFT_PAREN (subquery | ANY (COMMA ANY)* | pivot_in_clause_element (COMMA pivot_in_clause_element)*) RIGHT_PAREN
  ;
pivot_in_clause_element: expression column_alias?;
unpivot_clause
  : UNPIVOT ((INCLUDE | EXCLUDE) NULLS)? LEFT_PAREN (column_name | paren_column_list) pivot_for_clause unpivot_in_clause
      RIGHT_PAREN
  ;
unpivot_in_clause: IN LEFT_PAREN unpivot_in_elements (COMMA unpivot_in_elements)* RIGHT_PAREN;
unpivot_in_elements
  : (column_name | paren_column_list) (AS (constant | LEFT_PAREN constant (COMMA constant)* RIGHT_PAREN))?
  ;

where_clause: WHERE (CURRENT OF id_expression | expression);
hierarchical_query_clause: CONNECT BY NOCYCLE? condition start_part? | start_part CONNECT BY NOCYCLE? condition;
start_part: START WITH condition;
group_by_clause: GROUP BY group_by_elements (COMMA group_by_elements)* having_clause? | having_clause;
group_by_elements: grouping_sets_clause | rollup_cube_clause | expression;
rollup_cube_clause: (CUBE | ROLLUP) LEFT_PAREN grouping_sets_elements (COMMA grouping_sets_elements)* RIGHT_PAREN;
grouping_sets_clause: GROUPING SETS LEFT_PAREN grouping_sets_elements (COMMA grouping_sets_elements)* RIGHT_PAREN;
grouping_sets_elements: rollup_cube_clause | LEFT_PAREN expressions? RIGHT_PAREN | expression;
having_clause: HAVING condition;

order_by_clause: ORDER SIBLINGS? BY order_by_elements (COMMA order_by_elements)*;
order_by_elements: expression (ASC | DESC)? (NULLS (FIRST | LAST))?;
offset_clause: OFFSET expression (ROW | ROWS);
fetch_clause: FETCH (FIRST | NEXT) (expression PERCENT_KEYWORD?)? (ROW | ROWS) (ONLY | WITH TIES);
for_update_clause: FOR UPDATE for_update_of_part? for_update_options?;
for_update_of_part: OF column_list;
for_update_options: SKIP_ LOCKED | NOWAIT | WAIT expression;
