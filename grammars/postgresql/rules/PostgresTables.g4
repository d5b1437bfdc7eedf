parser grammar PostgresTables;

// CREATE TABLE

create_table_stmt: create_regular_table_stmt | create_table_of_type_stmt | create_partition_of_parent_table_stmt;

create_regular_table_stmt
  : CREATE opt_temp TABLE (IF_P NOT EXISTS)? table_name OPEN_PAREN table_element_list? CLOSE_PAREN opt_inherit
      opt_partition_spec table_access_method_clause opt_table_storage_parameters on_commit_option opt_tablespace
      table_group_clause? split_clause?
  ;

/** YugabyteDB's, as every dump of it has them. */
table_group_clause: NO? TABLEGROUP name?;
split_clause: SPLIT (INTO Integral TABLETS | AT VALUES OPEN_PAREN expr_list CLOSE_PAREN);

table_name: qualified_name;

create_table_of_type_stmt
  : CREATE opt_temp TABLE (IF_P NOT EXISTS)? table_name OF any_name opttypedtableelementlist opt_partition_spec
      table_access_method_clause opt_table_storage_parameters on_commit_option opt_tablespace
  ;

parent_table_name: qualified_name;

create_partition_of_parent_table_stmt
  : CREATE opt_temp TABLE (IF_P NOT EXISTS)? table_name PARTITION OF parent_table_name opttypedtableelementlist
      partitionboundspec opt_partition_spec table_access_method_clause opt_table_storage_parameters on_commit_option
      opt_tablespace split_clause?
  ;

opt_temp
  : (LOCAL | GLOBAL)? (TEMPORARY | TEMP)
  | UNLOGGED
  | /* nothing */
  ;

opttypedtableelementlist: (OPEN_PAREN typedtableelementlist CLOSE_PAREN)?;

table_element_list: table_element (COMMA table_element)*;

typedtableelementlist: typedtableelement (COMMA typedtableelement)*;

// CONSTRAINT c CHECK (…) could also be a column that is named "constraint", so constraints come first.
table_element: table_constraint | table_index | column_family | columnDef | table_like_clause;

/** These two are CockroachDB's. */
table_index
  : opt_unique INDEX opt_index_name OPEN_PAREN index_params CLOSE_PAREN opt_hash_sharded? opt_c_include where_clause
      opt_index_visible?
  ;
column_family: FAMILY name OPEN_PAREN column_list CLOSE_PAREN;

typedtableelement: columnOptions | table_constraint;

columnDef: colid typename column_storage* create_generic_options column_constraint_list;

column_storage: (STORAGE | COMPRESSION) (colid | DEFAULT);

columnOptions: colid (WITH OPTIONS)? column_constraint_list;

column_constraint_list: column_constraint*;

opt_inherit: (INHERITS OPEN_PAREN qualified_name_list CLOSE_PAREN)?;

opt_partition_spec: partition_spec?;

partition_spec: PARTITION BY colid OPEN_PAREN part_params CLOSE_PAREN;

part_params: part_elem (COMMA part_elem)*;

part_elem
  : colid opt_collate opt_class
  | func_expr_windowless opt_collate opt_class
  | OPEN_PAREN a_expr CLOSE_PAREN opt_collate opt_class
  ;

table_access_method_clause: (USING name)?;

opt_table_storage_parameters
  : WITH reloptions
  | WITHOUT OIDS
  | /* nothing */
  ;

on_commit_option
  : ON COMMIT DROP
  | ON COMMIT DELETE_P ROWS
  | ON COMMIT PRESERVE ROWS
  | /* nothing */
  ;

opt_tablespace: (TABLESPACE name)?;

index_tablespace: (USING INDEX TABLESPACE name)?;

existingindex: USING INDEX name;

// Constraints

column_constraint
  : CONSTRAINT name column_constraint_element
  | column_constraint_element
  | constraintattr
  | COLLATE any_name
  // Greenplum's exports say it of every column that is kept for itself.
  | ENCODING definition
  ;

column_constraint_element
  : NOT NULL_P opt_no_inherit
  | NULL_P
  | UNIQUE nulls_distinct constraint_index_parameters
  | PRIMARY KEY constraint_index_parameters
  | CHECK OPEN_PAREN a_expr CLOSE_PAREN opt_no_inherit
  | DEFAULT b_expr
  | GENERATED generated_when AS IDENTITY_P optparenthesizedseqoptlist
  | GENERATED generated_when AS OPEN_PAREN a_expr CLOSE_PAREN (STORED | VIRTUAL)?
  | REFERENCES constraint_references
  ;

constraint_index_parameters: opt_c_include opt_definition index_tablespace;

constraint_references: qualified_name opt_column_list key_match key_actions;

generated_when
  : ALWAYS
  | BY DEFAULT
  ;

constraintattr
  : NOT? DEFERRABLE
  | INITIALLY (IMMEDIATE | DEFERRED)
  | NOT? ENFORCED
  ;

table_like_clause: LIKE qualified_name tablelikeoptionlist;

tablelikeoptionlist: ((INCLUDING | EXCLUDING) tablelikeoption)*;

tablelikeoption
  : COMMENTS | CONSTRAINTS | DEFAULTS | IDENTITY_P | GENERATED | INDEXES | STATISTICS | STORAGE | COMPRESSION | ALL
  ;

/** H2 lets a constraint be added only where it is missing. */
table_constraint
  : CONSTRAINT (IF_P NOT EXISTS)? name constraint_element
  | constraint_element
  ;

constraint_element
  : CHECK OPEN_PAREN a_expr CLOSE_PAREN constraint_attribute_spec
  | NOT NULL_P colid constraint_attribute_spec
  | UNIQUE nulls_distinct OPEN_PAREN key_column_list CLOSE_PAREN opt_c_include opt_definition index_tablespace
      constraint_attribute_spec
  | PRIMARY KEY OPEN_PAREN key_column_list CLOSE_PAREN opt_c_include opt_definition index_tablespace
      constraint_attribute_spec
  | (UNIQUE | PRIMARY KEY) existingindex constraint_attribute_spec
  | EXCLUDE access_method_clause OPEN_PAREN exclusionconstraintlist CLOSE_PAREN opt_c_include opt_definition
      index_tablespace exclusionwhereclause constraint_attribute_spec
  | FOREIGN KEY OPEN_PAREN column_list CLOSE_PAREN REFERENCES constraint_foreign_key_spec
  ;

constraint_foreign_key_spec: qualified_name opt_column_list key_match key_actions constraint_attribute_spec;

opt_no_inherit: (NO INHERIT)?;

opt_column_list: (OPEN_PAREN column_list CLOSE_PAREN)?;

column_list: columnElem (COMMA PERIOD? columnElem)*;

/** In PostgreSQL a list of names. The databases that descend from it write how each column is ordered. */
key_column_list: key_column (COMMA key_column)*;
key_column: (columnElem | OPEN_PAREN column_list CLOSE_PAREN) (ASC | DESC | HASH | WITHOUT OVERLAPS)?;

columnElem: colid;

nulls_distinct: (NULLS_P NOT? DISTINCT)?;

opt_c_include: ((INCLUDE | STORING) OPEN_PAREN column_list CLOSE_PAREN)?;

key_match
  : MATCH FULL
  | MATCH PARTIAL
  | MATCH SIMPLE
  | /* nothing */
  ;

exclusionconstraintlist: exclusionconstraintelem (COMMA exclusionconstraintelem)*;

exclusionconstraintelem
  : index_elem WITH any_operator
  | index_elem WITH OPERATOR OPEN_PAREN any_operator CLOSE_PAREN
  ;

exclusionwhereclause: (WHERE OPEN_PAREN a_expr CLOSE_PAREN)?;

key_actions
  : key_update key_delete?
  | key_delete key_update?
  | /* nothing */
  ;

key_update: ON UPDATE key_action;

key_delete: ON DELETE_P key_action (OPEN_PAREN column_list CLOSE_PAREN)?;

key_action
  : NO ACTION
  | RESTRICT
  | CASCADE
  | SET NULL_P
  | SET DEFAULT
  ;
