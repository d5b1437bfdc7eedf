parser grammar OracleTables;

create_table
  : CREATE table_type? TABLE if_not_exists? tableview_name sharing_clause?
      (relational_table | object_table | xmltype_table) memoptimize_clause* parent_clause? (READ ONLY)?
      (AS select_only_statement_end)? statement_end
  // Only the rows of a blockchain are hashed
  | CREATE IMMUTABLE TABLE if_not_exists? tableview_name sharing_clause? relational_table blockchain_drop_table_clause
      blockchain_row_retention_clause relational_table_options* statement_end
  ;

table_type: (GLOBAL | PRIVATE) TEMPORARY | SHARDED | DUPLICATED | IMMUTABLE BLOCKCHAIN? | BLOCKCHAIN;
memoptimize_clause: MEMOPTIMIZE FOR (READ | WRITE);
parent_clause: PARENT tableview_name;

relational_table: (LEFT_PAREN relational_property (COMMA relational_property)* RIGHT_PAREN)? relational_table_options*;

relational_property
  : out_of_line_constraint
  | out_of_line_ref_constraint
  | column_definition
  | supplemental_logging_props
  | valid_time_period
  ;
/** PERIOD is no word of the language elsewhere. */
valid_time_period: REGULAR_ID FOR id_expression (LEFT_PAREN id_expression COMMA id_expression RIGHT_PAREN)?;

object_table
  : OF type_name object_table_substitution? (LEFT_PAREN object_properties (COMMA object_properties)* RIGHT_PAREN)?
      on_commit_clause? oid_clause? (OIDINDEX index_name? LEFT_PAREN segment_attributes_clause* RIGHT_PAREN)?
      relational_table_options*
  ;
object_table_substitution: NOT? SUBSTITUTABLE AT ALL LEVELS;
object_properties
  : out_of_line_constraint
  | out_of_line_ref_constraint
  | column_name default_clause? inline_constraint* inline_ref_constraint?
  | supplemental_logging_props
  ;
oid_clause: OBJECT IDENTIFIER IS (SYSTEM GENERATED | PRIMARY KEY);

xmltype_table
  : OF XMLTYPE (LEFT_PAREN object_properties (COMMA object_properties)* RIGHT_PAREN)?
      (XMLTYPE xmltype_storage)? xmlschema_spec? xmltype_virtual_columns? on_commit_clause? oid_clause?
      relational_table_options*
  ;
xmlschema_spec
  : (XMLSCHEMA DELIMITED_ID)? ELEMENT DELIMITED_ID (allow_or_disallow NONSCHEMA)? (allow_or_disallow ANYSCHEMA)?
  ;
xmltype_virtual_columns
  : VIRTUAL COLUMNS LEFT_PAREN column_name AS LEFT_PAREN expression RIGHT_PAREN
      (COMMA column_name AS LEFT_PAREN expression RIGHT_PAREN)* RIGHT_PAREN
  ;

drop_table: DROP TABLE if_exists? tableview_name (CASCADE (CONSTRAINT | CONSTRAINTS))? PURGE? statement_end;
truncate_table: TRUNCATE TABLE tableview_name PURGE? statement_end;

comment_on_column: COMMENT ON COLUMN column_name IS quoted_string;
comment_on_table_or_view: COMMENT ON (TABLE | MATERIALIZED VIEW) tableview_name IS quoted_string;
