parser grammar Db2Tables;

create_table
  : CREATE table_type? TABLE if_not_exists? tableview_name sharing_clause?
      (like_table | object_table | xmltype_table | relational_table)
      under_clause? auxiliary_table_option* (memoptimize_clause | parent_clause)* relational_table_options*
      (AS select_only_statement_end)?
  ;

table_type: (GLOBAL | PRIVATE) TEMPORARY | SHARDED | DUPLICATED | IMMUTABLE BLOCKCHAIN? | BLOCKCHAIN | AUXILIARY | AUX;
under_clause: UNDER tableview_name (INHERIT SELECT PRIVILEGES)?;

like_table: LIKE tableview_name like_table_options*;
like_table_options
  : (INCLUDING | EXCLUDING) (COLUMN? DEFAULTS | IDENTITY (COLUMN ATTRIBUTES)? | GENERATED ALWAYS | CONSTRAINTS | INDEXES)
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

drop_table: DROP TABLE if_exists? tableview_name PURGE? statement_end;
truncate_table
  : TRUNCATE TABLE tableview_name
      (PURGE | (DROP | REUSE) STORAGE | (IGNORE | RESTRICT WHEN) DELETE TRIGGERS | CONTINUE IDENTITY | IMMEDIATE)*
      statement_end
  ;

comment_on_index: COMMENT ON INDEX index_name IS quoted_string;
/** Several columns of one table. */
comment_on_columns
  : COMMENT ON tableview_name LEFT_PAREN column_comment (COMMA column_comment)* RIGHT_PAREN
  ;
column_comment: column_name IS quoted_string;
