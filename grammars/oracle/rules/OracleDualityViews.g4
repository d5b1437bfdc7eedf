/** Views whose rows are JSON documents: each property is a column, or a query of a further table. */
parser grammar OracleDualityViews;

create_duality_view
  : CREATE (OR REPLACE)? (NO? FORCE)? (EDITIONABLE | NONEDITIONABLE)? JSON RELATIONAL? DUALITY VIEW tableview_name AS
      sql_duality_view_body
  ;
sql_duality_view_body
  : SELECT sql_duality_view_object_gen_clause FROM sql_duality_view_root_table_clause where_clause?
      subquery_restriction_clause?
  ;
sql_duality_view_root_table_clause: tableview_name table_alias? sql_duality_view_table_tags_clause?;
sql_duality_view_object_gen_clause
  : JSON LEFT_CURLY_BRACKET sql_duality_view_key_value_clause (COMMA sql_duality_view_key_value_clause)*
      RIGHT_CURLY_BRACKET
  ;

sql_duality_view_key_value_clause
  : sql_duality_view_key_value_clause_for_regular_field | sql_duality_view_key_value_clause_for_object_subquery
  | sql_duality_view_key_value_clause_for_array_subquery | sql_duality_view_key_value_clause_for_subquery_with_function
  | sql_duality_view_key_value_clause_for_unnested_subquery | sql_duality_view_flex_column_clause
  ;
sql_duality_view_key_value_clause_for_regular_field
  : (KEY? quoted_string (IS | COLON))? column_name sql_duality_view_column_tags_clause?
  ;
sql_duality_view_key_value_clause_for_object_subquery
  : KEY? quoted_string (IS | COLON) LEFT_PAREN sql_duality_view_plain_subquery RIGHT_PAREN
  ;
sql_duality_view_key_value_clause_for_array_subquery
  : KEY? quoted_string (IS | COLON) LEFT_BRACKET sql_duality_view_plain_subquery RIGHT_BRACKET
  ;
sql_duality_view_key_value_clause_for_subquery_with_function
  : KEY? quoted_string (IS | COLON) LEFT_PAREN sql_duality_view_subquery_with_sql_function RIGHT_PAREN
  ;
sql_duality_view_key_value_clause_for_unnested_subquery
  : UNNEST LEFT_PAREN (sql_duality_view_plain_subquery | sql_duality_view_subquery_with_sql_function) RIGHT_PAREN
  ;
sql_duality_view_flex_column_clause: column_name AS FLEX COLUMN?;

sql_duality_view_plain_subquery
  : SELECT sql_duality_view_object_gen_clause FROM tableview_name table_alias? sql_duality_view_table_tags_clause?
      where_clause subquery_restriction_clause?
  ;
sql_duality_view_subquery_with_sql_function
  : sql_duality_view_subquery_with_json_arrayagg_function | sql_duality_view_subquery_with_json_object_function
  ;
sql_duality_view_subquery_with_json_arrayagg_function
  : SELECT JSON_ARRAYAGG LEFT_PAREN sql_duality_view_object_gen_clause RIGHT_PAREN FROM tableview_name table_alias?
      sql_duality_view_table_tags_clause? where_clause subquery_restriction_clause?
  ;
sql_duality_view_subquery_with_json_object_function
  : SELECT JSON_OBJECT LEFT_PAREN (sql_duality_view_key_value_clause (COMMA sql_duality_view_key_value_clause)*)?
      RIGHT_PAREN FROM tableview_name table_alias? sql_duality_view_table_tags_clause? where_clause
      subquery_restriction_clause?
  ;

// What documents may change

sql_duality_view_table_tags_clause: WITH sql_duality_view_table_tag+;
sql_duality_view_table_tag: (CHECK | NOCHECK) ETAG? | INSERT | NOINSERT | DELETE | NODELETE | UPDATE | NOUPDATE;
sql_duality_view_column_tags_clause: WITH sql_duality_view_column_tag+;
sql_duality_view_column_tag: (CHECK | NOCHECK) ETAG? | UPDATE | NOUPDATE;
