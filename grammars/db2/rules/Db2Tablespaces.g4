parser grammar Db2Tablespaces;

create_tablespace
  : CREATE (BIGFILE | SMALLFILE)? (permanent_tablespace_clause | temporary_tablespace_clause | undo_tablespace_clause)
      statement_end
  | CREATE (REGULAR | LARGE | (SYSTEM | USER)? TEMPORARY)? TABLESPACE id_expression
      (IN | MANAGED BY | PAGESIZE | USING) rest_of_statement statement_end
  ;
permanent_tablespace_clause: TABLESPACE id_expression datafile_specification? tablespace_option*;
tablespace_option
  : MINIMUM EXTENT size_clause
  | BLOCKSIZE size_clause
  | logging_clause
  | FORCE LOGGING
  | ONLINE
  | OFFLINE
  | ENCRYPTION tablespace_encryption_spec
  | DEFAULT
  | extent_management_clause
  | segment_management_clause
  | flashback_mode_clause
  ;

/** One change a statement. */
alter_tablespace
  : ALTER TABLESPACE tablespace (
      DEFAULT table_compression? storage_clause?
      | MINIMUM EXTENT size_clause
      | RESIZE size_clause
      | COALESCE
      | SHRINK SPACE_KEYWORD (KEEP size_clause)?
      | RENAME TO tablespace
      | (BEGIN | END) BACKUP
      | datafile_tempfile_clauses
      | tablespace_logging_clauses
      | tablespace_group_clause
      | tablespace_state_clauses
      | autoextend_clause
      | flashback_mode_clause
      | tablespace_retention_clause
      | (AUTORESIZE | BUFFERPOOL | INCREASESIZE | MANAGED | PREFETCHSIZE | REBALANCE | REDUCE | USING)
          rest_of_statement?
    ) statement_end
  ;
datafile_tempfile_clauses
  : ADD (datafile_specification | tempfile_specification)
  | (DROP (DATAFILE | TEMPFILE) | SHRINK TEMPFILE) (CHAR_STRING | UNSIGNED_INTEGER) (KEEP size_clause)?
  | RENAME DATAFILE CHAR_STRING (COMMA CHAR_STRING)* TO CHAR_STRING (COMMA CHAR_STRING)*
  | (DATAFILE | TEMPFILE) (OFFLINE | ONLINE)
  ;
