parser grammar PostgresQueries;

// Queries

select_stmt
  : with_clause? select_clause opt_sort_clause
      (for_locking_clause opt_select_limit | select_limit opt_for_locking_clause)?
  ;

select_with_parens: OPEN_PAREN select_stmt CLOSE_PAREN;

select_clause: simple_select (set_operator_with_all_or_distinct simple_select)*;

simple_select
  : SELECT (opt_all_clause into_clause opt_target_list | distinct_clause target_list)
      into_clause from_clause where_clause group_clause having_clause window_clause
  | values_clause
  | TABLE relation_expr
  | select_with_parens
  ;

set_operator: UNION | INTERSECT | EXCEPT;

set_operator_with_all_or_distinct: set_operator all_or_distinct;

with_clause: WITH RECURSIVE? cte_list;

cte_list: common_table_expr (COMMA common_table_expr)*;

common_table_expr
  : name opt_name_list AS opt_materialized OPEN_PAREN preparablestmt CLOSE_PAREN search_clause? cycle_clause?
  ;

search_clause: SEARCH (DEPTH | BREADTH) FIRST_P BY column_list SET colid;

cycle_clause: CYCLE column_list SET colid (TO aexprconst DEFAULT aexprconst)? USING colid;

opt_materialized
  : MATERIALIZED
  | NOT MATERIALIZED
  | /* nothing */
  ;

opt_with_clause: with_clause?;

into_clause
  : INTO opt_strict opttempTableName
  | INTO into_target
  | /* nothing */
  ;

opt_strict: STRICT_P?;

opttempTableName
  : ((LOCAL | GLOBAL)? (TEMPORARY | TEMP) | UNLOGGED) opt_table qualified_name
  | TABLE? qualified_name
  ;

opt_table: TABLE?;

all_or_distinct
  : ALL
  | DISTINCT
  | /* nothing */
  ;

distinct_clause: DISTINCT (ON OPEN_PAREN expr_list CLOSE_PAREN)?;

opt_all_clause: ALL?;

opt_sort_clause: sort_clause?;

sort_clause: ORDER BY sortby_list;

sortby_list: sortby (COMMA sortby)*;

sortby: a_expr (USING qual_all_op | opt_asc_desc) opt_nulls_order;

select_limit
  : limit_clause offset_clause?
  | offset_clause limit_clause?
  ;

opt_select_limit: select_limit?;

limit_clause
  : LIMIT select_limit_value (COMMA select_offset_value)?
  | FETCH first_or_next select_fetch_first_value? row_or_rows (ONLY | WITH TIES)
  ;

offset_clause: OFFSET select_offset_value row_or_rows?;

select_limit_value: a_expr | ALL;

select_offset_value: a_expr;

select_fetch_first_value
  : c_expr
  | PLUS i_or_f_const
  | MINUS i_or_f_const
  ;

i_or_f_const: integer_const | float_const;

row_or_rows: ROW | ROWS;

first_or_next: FIRST_P | NEXT;

group_clause: (GROUP_P BY (ALL | DISTINCT)? group_by_list)?;

group_by_list: group_by_item (COMMA group_by_item)*;

group_by_item: empty_grouping_set | cube_clause | rollup_clause | grouping_sets_clause | a_expr;

empty_grouping_set: OPEN_PAREN CLOSE_PAREN;

rollup_clause: ROLLUP OPEN_PAREN expr_list CLOSE_PAREN;

cube_clause: CUBE OPEN_PAREN expr_list CLOSE_PAREN;

grouping_sets_clause: GROUPING SETS OPEN_PAREN group_by_list CLOSE_PAREN;

having_clause: (HAVING a_expr)?;

for_locking_clause
  : for_locking_items
  | FOR READ ONLY
  ;

opt_for_locking_clause: for_locking_clause?;

for_locking_items: for_locking_item+;

for_locking_item: for_locking_strength locked_rels_list opt_nowait_or_skip;

for_locking_strength
  : FOR (NO KEY)? UPDATE
  | FOR KEY? SHARE
  ;

locked_rels_list: (OF qualified_name_list)?;

values_clause: VALUES OPEN_PAREN expr_list CLOSE_PAREN (COMMA OPEN_PAREN expr_list CLOSE_PAREN)*;

// What a query reads

from_clause: (FROM from_list)?;

from_list: table_ref (COMMA table_ref)*;

// Joins that bind tighter come first. One with a condition takes every join up to it: a JOIN b JOIN c ON … ON …
table_ref
  : relation_expr opt_alias_clause tablesample_clause?
  | LATERAL_P? func_table func_alias_clause
  | LATERAL_P? (xmltable | select_with_parens) opt_alias_clause
  | OPEN_PAREN table_ref CLOSE_PAREN opt_alias_clause
  | table_ref CROSS JOIN table_ref
  | table_ref join_type? JOIN table_ref join_qual
  | table_ref NATURAL join_type? JOIN table_ref
  ;

alias_clause
  : AS colid (OPEN_PAREN name_list CLOSE_PAREN)?
  | colid (OPEN_PAREN name_list CLOSE_PAREN)?
  ;

opt_alias_clause: alias_clause?;

func_alias_clause
  : alias_clause
  | AS colid? OPEN_PAREN table_func_element_list CLOSE_PAREN
  | colid OPEN_PAREN table_func_element_list CLOSE_PAREN
  | /* nothing */
  ;

join_type
  : FULL join_outer
  | LEFT join_outer
  | RIGHT join_outer
  | INNER_P
  ;

join_outer: OUTER_P?;

join_qual
  : USING OPEN_PAREN name_list CLOSE_PAREN (AS colid)?
  | ON a_expr
  ;

relation_expr
  : qualified_name STAR?
  | ONLY qualified_name
  | ONLY OPEN_PAREN qualified_name CLOSE_PAREN
  ;

relation_expr_list: relation_expr (COMMA relation_expr)*;

relation_expr_opt_alias
  : relation_expr colid?
  | relation_expr AS colid
  ;

tablesample_clause: TABLESAMPLE func_name OPEN_PAREN expr_list CLOSE_PAREN opt_repeatable_clause;

opt_repeatable_clause: (REPEATABLE OPEN_PAREN a_expr CLOSE_PAREN)?;

func_table
  : func_expr_windowless opt_ordinality
  | ROWS FROM OPEN_PAREN rowsfrom_list CLOSE_PAREN opt_ordinality
  ;

rowsfrom_item: func_expr_windowless opt_col_def_list;

rowsfrom_list: rowsfrom_item (COMMA rowsfrom_item)*;

opt_col_def_list: (AS OPEN_PAREN table_func_element_list CLOSE_PAREN)?;

opt_ordinality: (WITH ORDINALITY)?;

where_clause: (WHERE a_expr)?;

where_or_current_clause
  : WHERE a_expr
  | WHERE CURRENT_P OF cursor_name
  | /* nothing */
  ;

table_func_element_list: table_func_element (COMMA table_func_element)*;

table_func_element: colid typename opt_collate_clause;

xmltable
  : XMLTABLE OPEN_PAREN (XMLNAMESPACES OPEN_PAREN xml_namespace_list CLOSE_PAREN COMMA)? c_expr xmlexists_argument
      COLUMNS xmltable_column_list CLOSE_PAREN
  ;

xmltable_column_list: xmltable_column_el (COMMA xmltable_column_el)*;

xmltable_column_el: colid (typename xmltable_column_option_list? | FOR ORDINALITY);

xmltable_column_option_list: xmltable_column_option_el+;

xmltable_column_option_el
  : identifier b_expr
  | DEFAULT b_expr
  | NOT NULL_P
  | NULL_P
  ;

xml_namespace_list: xml_namespace_el (COMMA xml_namespace_el)*;

xml_namespace_el
  : b_expr AS collabel
  | DEFAULT b_expr
  ;
