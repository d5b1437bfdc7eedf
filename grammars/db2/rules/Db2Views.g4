parser grammar Db2Views;

create_view
  : CREATE (OR REPLACE)? (NO? FORCE)? EDITIONABLE? EDITIONING? NONEDITIONABLE? VIEW if_not_exists? tableview_name
      sharing_clause? view_options? view_properties AS select_only_statement_end
  ;
view_alias_constraints: LEFT_PAREN (COMMA? view_alias_constraint)+ RIGHT_PAREN;
object_view_clause
  : OF (REGULAR_ID | DELIMITED_ID) (PERIOD id_expression)? (
      WITH OBJECT (IDENTIFIER | ID | OID) (DEFAULT | LEFT_PAREN regular_id (COMMA regular_id)* RIGHT_PAREN)
      | UNDER tableview_name
    ) (LEFT_PAREN (COMMA? (out_of_line_constraint | regular_id inline_constraint))+ RIGHT_PAREN)*
  ;
xml_schema_spec
  : (XMLSCHEMA DELIMITED_ID)? ELEMENT DELIMITED_ID (STORE ALL VARRAYS AS (LOBS | TABLES))?
      (allow_or_disallow NONSCHEMA)? (allow_or_disallow ANYSCHEMA)?
  ;

alter_view
  : ALTER VIEW tableview_name (
      ADD out_of_line_constraint
      | MODIFY CONSTRAINT constraint_name (RELY | NORELY)
      | DROP (CONSTRAINT constraint_name | PRIMARY KEY | UNIQUE paren_column_list)
      | COMPILE
      | READ (ONLY | WRITE)
      | EDITIONABLE
      | NONEDITIONABLE
      | (ENABLE | DISABLE) QUERY OPTIMIZATION
    )? statement_end
  ;

create_materialized_view
  : CREATE MATERIALIZED VIEW tableview_name (OF type_name)?
      (LEFT_PAREN mv_column (COMMA mv_column)* RIGHT_PAREN)? materialized_view_properties AS select_only_statement_end
      statement_end
  ;
/** What tells how the rows are stored comes before the refresh. */
materialized_view_properties
  : (relational_table_options | ON PREBUILT TABLE ((WITH | WITHOUT) REDUCED PRECISION)? | build_clause | mv_index)*
      create_mv_refresh? evaluation_edition_clause? (FOR UPDATE)?
      ((ENABLE | DISABLE) (ON QUERY COMPUTATION | QUERY REWRITE))*
  ;
mv_index: USING (INDEX (physical_attributes_clause | TABLESPACE id_expression)* | NO INDEX);

alter_materialized_view: ALTER MATERIALIZED VIEW rest_of_statement statement_end;

create_materialized_view_log: CREATE MATERIALIZED VIEW LOG ON tableview_name rest_of_statement?;

// Duality views: they show all rows of their root table, and each object has a field

sql_duality_view_body: SELECT sql_duality_view_object_gen_clause FROM sql_duality_view_root_table_clause;
sql_duality_view_subquery_with_json_object_function
  : SELECT JSON_OBJECT LEFT_PAREN sql_duality_view_key_value_clause (COMMA sql_duality_view_key_value_clause)*
      RIGHT_PAREN FROM tableview_name table_alias? sql_duality_view_table_tags_clause? where_clause
  ;

drop_view: DROP VIEW if_exists? tableview_name (CASCADE CONSTRAINT)? statement_end;
