parser grammar PostgresAlterTable;

alter_table_stmt
  : ALTER FOREIGN? TABLE (IF_P EXISTS)? relation_expr alter_table_commands
  | ALTER TABLE (IF_P EXISTS)? relation_expr partition_cmd
  | ALTER TABLE ALL IN_P TABLESPACE name (OWNED BY role_list)? SET TABLESPACE name opt_nowait
  ;

alter_view_stmt
  : ALTER MATERIALIZED? VIEW (IF_P EXISTS)? qualified_name alter_table_commands
  | ALTER MATERIALIZED VIEW ALL IN_P TABLESPACE name (OWNED BY role_list)? SET TABLESPACE name opt_nowait
  ;

alter_sequence_stmt: ALTER SEQUENCE (IF_P EXISTS)? qualified_name alter_table_commands;

alter_index_stmt
  : ALTER INDEX (IF_P EXISTS)? qualified_name alter_table_commands
  | ALTER INDEX qualified_name index_partition_cmd
  | ALTER INDEX ALL IN_P TABLESPACE name (OWNED BY role_list)? SET TABLESPACE name opt_nowait
  ;

alter_table_commands: alter_table_command (COMMA alter_table_command)*;

partition_cmd
  : ATTACH PARTITION qualified_name partitionboundspec
  | DETACH PARTITION qualified_name
  ;

index_partition_cmd: ATTACH PARTITION qualified_name;

alter_table_command
  : ADD_P table_constraint
  | ADD_P COLUMN? (IF_P NOT EXISTS)? columnDef
  | ALTER COLUMN? colid alter_column_command
  | ALTER COLUMN? integer_const SET STATISTICS signediconst
  | DROP COLUMN? (IF_P EXISTS)? colid opt_drop_behavior
  | ALTER CONSTRAINT name constraint_attribute_spec
  | VALIDATE CONSTRAINT name
  | DROP CONSTRAINT (IF_P EXISTS)? name opt_drop_behavior
  | SET WITHOUT (OIDS | CLUSTER)
  | CLUSTER ON name
  | SET (LOGGED | UNLOGGED)
  | (ENABLE_P (ALWAYS | REPLICA)? | DISABLE_P) TRIGGER (name | ALL | USER)
  | (ENABLE_P (ALWAYS | REPLICA)? | DISABLE_P) RULE name
  | (ENABLE_P | DISABLE_P | FORCE | NO FORCE) ROW LEVEL SECURITY
  | NO? INHERIT qualified_name
  | OF any_name
  | NOT OF
  | OWNER TO rolespec
  | SET TABLESPACE name
  | SET ACCESS METHOD name
  | (SET | RESET) reloptions
  | REPLICA IDENTITY_P replica_identity
  | alter_generic_options
  ;

alter_column_command
  : alter_column_default
  | (SET | DROP) NOT NULL_P
  | opt_set_data TYPE_P typename opt_collate_clause alter_using
  | DROP (EXPRESSION | IDENTITY_P) (IF_P EXISTS)?
  | SET EXPRESSION AS OPEN_PAREN a_expr CLOSE_PAREN
  | SET STATISTICS (signediconst | DEFAULT)
  | SET (STORAGE | COMPRESSION) (colid | DEFAULT)
  | (SET | RESET) reloptions
  | ADD_P GENERATED generated_when AS IDENTITY_P optparenthesizedseqoptlist
  | alter_identity_column_option_list
  | alter_generic_options
  ;

alter_column_default
  : SET DEFAULT a_expr
  | DROP DEFAULT
  ;

opt_drop_behavior
  : CASCADE
  | RESTRICT
  | /* nothing */
  ;

opt_collate_clause: (COLLATE any_name)?;

alter_using: (USING a_expr)?;

replica_identity
  : NOTHING
  | FULL
  | DEFAULT
  | USING INDEX name
  ;

reloptions: OPEN_PAREN reloption_list CLOSE_PAREN;

opt_reloptions: (WITH reloptions)?;

reloption_list: reloption_elem (COMMA reloption_elem)*;

reloption_elem: collabel (DOT collabel)? (EQUAL def_arg)?;

alter_identity_column_option_list: alter_identity_column_option+;

alter_identity_column_option
  : RESTART (opt_with numeric_only)?
  | SET seqoptelem
  | SET GENERATED generated_when
  ;

partitionboundspec
  : FOR VALUES WITH OPEN_PAREN hash_partbound CLOSE_PAREN
  | FOR VALUES IN_P OPEN_PAREN expr_list CLOSE_PAREN
  | FOR VALUES FROM OPEN_PAREN expr_list CLOSE_PAREN TO OPEN_PAREN expr_list CLOSE_PAREN
  | DEFAULT
  ;

hash_partbound_elem: nonreservedword integer_const;

hash_partbound: hash_partbound_elem (COMMA hash_partbound_elem)*;

altercompositetypestmt: ALTER TYPE_P any_name alter_type_cmds;

alter_type_cmds: alter_type_cmd (COMMA alter_type_cmd)*;

alter_type_cmd
  : ADD_P ATTRIBUTE table_func_element opt_drop_behavior
  | DROP ATTRIBUTE (IF_P EXISTS)? colid opt_drop_behavior
  | ALTER ATTRIBUTE colid opt_set_data TYPE_P typename opt_collate_clause opt_drop_behavior
  ;

closeportalstmt
  : CLOSE cursor_name
  | CLOSE ALL
  ;
