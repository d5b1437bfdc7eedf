parser grammar Db2Tables;

create_table
  : CREATE (OR REPLACE)? (table_type | SUMMARY)? TABLE if_not_exists? tableview_name (FOR SYSTEM NAME id_expression)?
      sharing_clause? (object_table | xmltype_table | relational_table) (AS select_only_statement_end)?
  ;

table_type
  : (GLOBAL | PRIVATE) TEMPORARY | SHARDED | DUPLICATED | IMMUTABLE BLOCKCHAIN? | BLOCKCHAIN | AUXILIARY | AUX
  ;
relational_table
  : (LEFT_PAREN relational_property (COMMA relational_property)* RIGHT_PAREN | like_table)? relational_table_options*
  ;
/** A table whose columns are those of a type. It has one more, by which others refer to its rows. */
object_table
  : OF type_name object_table_substitution? under_clause?
      (LEFT_PAREN object_properties (COMMA object_properties)* RIGHT_PAREN)? on_commit_clause? oid_clause?
      (OIDINDEX index_name? LEFT_PAREN segment_attributes_clause* RIGHT_PAREN)? relational_table_options*
  ;
object_properties
  : out_of_line_constraint
  | out_of_line_ref_constraint
  | REF IS column_name (SYSTEM | USER) GENERATED
  | column_name (WITH OPTIONS)? default_clause? inline_constraint* inline_ref_constraint?
  | supplemental_logging_props
  ;
under_clause: UNDER tableview_name (INHERIT SELECT PRIVILEGES)?;

like_table: LIKE tableview_name like_table_options*;
like_table_options
  : (INCLUDING | EXCLUDING)
      (COLUMN? DEFAULTS | IDENTITY (COLUMN ATTRIBUTES)? | GENERATED ALWAYS | CONSTRAINTS | INDEXES)
  | INHERIT PRIVILEGES
  | WITHOUT DATA
  ;

/** An auxiliary table holds the large objects of one column of another table. */
auxiliary_table_option: stores_column_clause | stores_clause | append_clause | column_clause | part_clause;
stores_column_clause: stores_clause append_clause? column_clause;
stores_clause: STORES tableview_name;
append_clause: APPEND (NO | YES);
column_clause: COLUMN column_name;
part_clause: PART numeric;

relational_property
  : out_of_line_constraint
  | out_of_line_ref_constraint
  | period_definition
  | column_definition
  | supplemental_logging_props
  ;
period_definition: PERIOD_KEYWORD FOR? id_expression LEFT_PAREN column_name COMMA column_name RIGHT_PAREN;

truncate_table
  : TRUNCATE TABLE tableview_name
      (PURGE | (DROP | REUSE) STORAGE | (IGNORE | RESTRICT WHEN) DELETE TRIGGERS | CONTINUE IDENTITY | IMMEDIATE)*
      statement_end
  ;

/** Several columns of one table. */
comment_on_columns: COMMENT ON tableview_name LEFT_PAREN column_comment (COMMA column_comment)* RIGHT_PAREN;
column_comment: column_name IS quoted_string;
comment_on_schema: COMMENT ON SCHEMA schema_name IS quoted_string;
comment_on_object
  : COMMENT ON (
      ALIAS | CONSTRAINT | FUNCTION | INDEX | MASK | MODULE | PACKAGE | PERMISSION | PROCEDURE | ROLE | SEQUENCE
      | SPECIFIC | TABLESPACE | TRIGGER | TYPE | VARIABLE
    ) ~(IS | LONE_SOLIDUS | SEMICOLON)+ IS quoted_string
  ;
