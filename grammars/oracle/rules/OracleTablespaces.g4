parser grammar OracleTablespaces;

create_tablespace
  : CREATE (BIGFILE | SMALLFILE)? (permanent_tablespace_clause | temporary_tablespace_clause | undo_tablespace_clause)
      statement_end
  ;
permanent_tablespace_clause
  : TABLESPACE id_expression (DATAFILE datafile_tempfile_spec (COMMA datafile_tempfile_spec)*)? tablespace_option*
  ;
tablespace_option
  : MINIMUM EXTENT size_clause
  | BLOCKSIZE size_clause
  | tablespace_logging_clauses
  | ENCRYPTION tablespace_encryption_spec? (ENCRYPT | DECRYPT)?
  | DEFAULT (table_compression | storage_clause | inmemory_table_clause | INDEX index_compression)+
  | extent_management_clause
  | segment_management_clause
  | flashback_mode_clause
  | tablespace_state_clauses
  ;
tablespace_encryption_spec: USING CHAR_STRING;
tablespace_logging_clauses: logging_clause | NO? FORCE LOGGING;
tablespace_state_clauses
  : ONLINE
  | OFFLINE (NORMAL | TEMPORARY | IMMEDIATE)?
  | READ (ONLY | WRITE)
  | PERMANENT
  | TEMPORARY
  ;
flashback_mode_clause: FLASHBACK (ON | OFF);
extent_management_clause: EXTENT MANAGEMENT LOCAL (AUTOALLOCATE | UNIFORM (SIZE size_clause)?)?;
segment_management_clause: SEGMENT SPACE_KEYWORD MANAGEMENT (AUTO | MANUAL);

temporary_tablespace_clause
  : TEMPORARY TABLESPACE id_expression tempfile_specification? tablespace_group_clause? extent_management_clause?
  ;
tablespace_group_clause: TABLESPACE GROUP (id_expression | quoted_string);
undo_tablespace_clause
  : UNDO TABLESPACE id_expression datafile_specification? extent_management_clause? tablespace_retention_clause?
  ;
tablespace_retention_clause: RETENTION (GUARANTEE | NOGUARANTEE);

datafile_specification: DATAFILE COMMA? datafile_tempfile_spec;
tempfile_specification: TEMPFILE COMMA? datafile_tempfile_spec;
datafile_tempfile_spec: CHAR_STRING? (SIZE size_clause)? REUSE? autoextend_clause?;
autoextend_clause: AUTOEXTEND (OFF | ON (NEXT size_clause)? maxsize_clause?);
maxsize_clause: MAXSIZE (UNLIMITED | size_clause);

alter_tablespace
  : ALTER TABLESPACE id_expression (
      tablespace_option
      | (ADD | DROP | SHRINK | RENAME) (DATAFILE | TEMPFILE | SPACE_KEYWORD | TO) rest_of_statement?
      | (BEGIN | END) BACKUP
      | COALESCE
      | RESIZE size_clause
      | autoextend_clause
      | tablespace_retention_clause
      | tablespace_group_clause
    ) statement_end
  ;
