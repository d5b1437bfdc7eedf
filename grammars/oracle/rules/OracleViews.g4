parser grammar OracleViews;

create_view
  : CREATE (OR REPLACE)? (NO? FORCE)? (EDITIONABLE EDITIONING? | EDITIONING | NONEDITIONABLE)? VIEW if_not_exists?
      tableview_name sharing_clause? view_options? view_properties AS select_only_statement_end
  ;
view_properties: default_collation_clause? (BEQUEATH (CURRENT_USER | DEFINER))? annotations_clause?;

view_options: view_alias_constraints | object_view_clause | xmltype_view_clause;
view_alias_constraints: LEFT_PAREN view_alias_constraint (COMMA view_alias_constraint)* RIGHT_PAREN;
view_alias_constraint: out_of_line_constraint | table_alias (VISIBLE | INVISIBLE)? inline_constraint* annotations_clause?;
object_view_clause
  : OF type_name (WITH OBJECT (IDENTIFIER | ID | OID) (DEFAULT | paren_column_list) | UNDER tableview_name)
      view_alias_constraints?
  ;
xmltype_view_clause
  : OF XMLTYPE xml_schema_spec? WITH OBJECT (IDENTIFIER | ID)
      (DEFAULT | LEFT_PAREN expression (COMMA expression)* RIGHT_PAREN)
  ;
xml_schema_spec: (XMLSCHEMA DELIMITED_ID)? ELEMENT DELIMITED_ID;

alter_view
  : ALTER VIEW tableview_name (
      ADD out_of_line_constraint
      | MODIFY CONSTRAINT constraint_name (RELY | NORELY)
      | DROP (CONSTRAINT constraint_name | PRIMARY KEY | UNIQUE paren_column_list)
      | COMPILE
      | READ (ONLY | WRITE)
      | EDITIONABLE
      | NONEDITIONABLE
    ) statement_end
  ;
drop_view: DROP VIEW if_exists? tableview_name (CASCADE (CONSTRAINT | CONSTRAINTS))? statement_end;

// Materialized views

create_materialized_view
  : CREATE (OR REPLACE)? MATERIALIZED VIEW if_not_exists? tableview_name (OF type_name)?
      (LEFT_PAREN mv_column (COMMA mv_column)* RIGHT_PAREN)? materialized_view_properties* AS select_only_statement_end
  ;
mv_column: scoped_table_ref_constraint | mv_column_alias;
scoped_table_ref_constraint: SCOPE FOR LEFT_PAREN identifier RIGHT_PAREN IS (schema_name PERIOD)? identifier;
mv_column_alias: (identifier | quoted_string) (ENCRYPT encryption_spec)?;

/** One of them. */
materialized_view_properties
  : relational_table_options
  | ON PREBUILT TABLE ((WITH | WITHOUT) REDUCED PRECISION)?
  | build_clause
  | USING (INDEX index_attributes* | NO INDEX)
  | create_mv_refresh
  | FOR UPDATE
  | (ENABLE | DISABLE) (QUERY REWRITE | ON QUERY COMPUTATION | CONCURRENT REFRESH)
  | default_collation_clause
  ;
build_clause: BUILD (IMMEDIATE | DEFERRED);
create_mv_refresh
  : NEVER REFRESH
  | REFRESH (
      FAST
      | COMPLETE
      | FORCE
      | ON (DEMAND | COMMIT | STATEMENT)
      | START WITH expression
      | NEXT expression
      | WITH (PRIMARY KEY | ROWID)
      | USING (DEFAULT (MASTER | LOCAL)? ROLLBACK SEGMENT | (MASTER | LOCAL)? ROLLBACK SEGMENT id_expression)
      | USING (ENFORCED | TRUSTED) CONSTRAINTS
    )+
  ;

alter_materialized_view
  : ALTER MATERIALIZED VIEW tableview_name
      (modify_mv_column_clause | COMPILE | CONSIDER FRESH | materialized_view_properties)* statement_end
  ;
modify_mv_column_clause: MODIFY LEFT_PAREN column_name (ENCRYPT encryption_spec | DECRYPT)? RIGHT_PAREN;

create_materialized_view_log
  : CREATE MATERIALIZED VIEW LOG if_not_exists? ON tableview_name relational_table_options*
      (WITH mv_log_column (COMMA? mv_log_column)* new_values_clause?)? mv_log_purge_clause? statement_end
  ;
mv_log_column: OBJECT ID | PRIMARY KEY | ROWID | SEQUENCE | COMMIT SCN | paren_column_list;
new_values_clause: (INCLUDING | EXCLUDING) NEW VALUES;
mv_log_purge_clause: PURGE (IMMEDIATE (SYNCHRONOUS | ASYNCHRONOUS)? | (START WITH expression | NEXT expression)+);
alter_materialized_view_log
  : ALTER MATERIALIZED VIEW LOG FORCE? ON tableview_name (
      add_mv_log_column_clause
      | move_mv_log_clause
      | ADD mv_log_column (COMMA? mv_log_column)* new_values_clause?
      | relational_table_options+
    )? mv_log_purge_clause? statement_end
  ;
add_mv_log_column_clause: ADD LEFT_PAREN column_name RIGHT_PAREN;
move_mv_log_clause: MOVE segment_attributes_clause+ parallel_clause?;
