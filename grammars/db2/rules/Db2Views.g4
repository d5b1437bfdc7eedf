parser grammar Db2Views;

create_view
  : CREATE (OR REPLACE)? (NO? FORCE)? EDITIONABLE? EDITIONING? NONEDITIONABLE? VIEW if_not_exists? tableview_name
      sharing_clause? view_options? view_properties AS select_only_statement_end
  ;
view_alias_constraints: LEFT_PAREN (COMMA? view_alias_constraint)+ RIGHT_PAREN;
object_view_clause
  : OF type_name (
      WITH OBJECT (IDENTIFIER | ID | OID) (DEFAULT | LEFT_PAREN REGULAR_ID (COMMA REGULAR_ID)* RIGHT_PAREN)
      | UNDER tableview_name
    ) (LEFT_PAREN (COMMA? (out_of_line_constraint | REGULAR_ID inline_constraint))+ RIGHT_PAREN)*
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
      (LEFT_PAREN mv_column (COMMA mv_column)* RIGHT_PAREN)? materialized_view_properties* AS select_only_statement_end
      statement_end
  ;

sql_duality_view_body
  : SELECT sql_duality_view_object_gen_clause FROM sql_duality_view_root_table_clause
  ;
