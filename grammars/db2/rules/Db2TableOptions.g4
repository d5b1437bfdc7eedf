parser grammar Db2TableOptions;

/** One option: a table may have any number of them, in any order. */
relational_table_options
  : db2_table_option
  | blockchain_table_clause
  | physical_properties
  | table_partitioning_clauses
  | under_clause
  | auxiliary_table_option
  | memoptimize_clause
  | parent_clause
  | tablespace_clause
  | data_capture_clause
  | organize_clause
  | distribute_clause
  | ROW ARCHIVAL
  | on_commit_clause
  | column_properties
  | parallel_clause
  | CACHE
  | NOCACHE
  | MONITORING
  | NOMONITORING
  | ROWDEPENDENCIES
  | NOROWDEPENDENCIES
  | RESULT_CACHE LEFT_PAREN MODE (DEFAULT | FORCE) RIGHT_PAREN
  | row_movement_clause
  | flashback_archive_clause
  | enable_disable_clause
  | default_collation_clause
  | logical_replication_clause
  ;

tablespace_clause: IN tablespace;
data_capture_clause: DATA CAPTURE (NONE | CHANGES (INCLUDE id_expression COLUMNS)?);

organize_clause
  : ORGANIZE BY (COLUMN | ROW USING?) (INSERT TIME | dimensions_clause | sequence_key_clause)?
  | ORGANIZE BY (dimensions_clause | sequence_key_clause)
  ;
dimensions_clause: DIMENSIONS? LEFT_PAREN dimension (COMMA dimension)* RIGHT_PAREN;
dimension: column_name | paren_column_list;
sequence_key_clause: KEY SEQUENCE LEFT_PAREN sequence_key (COMMA sequence_key)* RIGHT_PAREN (ALLOW | DISALLOW) OVERFLOW;
sequence_key: column_name (STARTING FROM? constant)? ENDING AT? constant;
distribute_clause
  : DISTRIBUTE BY (HASH paren_column_list | REPLICATION | RANDOM)
  | PARTITIONING KEY paren_column_list (USING HASHING)?
  ;

db2_table_option
  : (INDEX | LONG) IN tablespace
  | IN DATABASE id_expression
  | COMPRESS (NO | YES (ADAPTIVE | STATIC)?)
  | VALUE COMPRESSION
  | NOT LOGGED (INITIALLY | ON ROLLBACK (DELETE | PRESERVE) ROWS)?
  | LOGGED
  | WITH RESTRICT ON DROP
  | WITH REPLACE
  | CCSID (ASCII | EBCDIC | UNICODE)
  | AUDIT (ALL | CHANGES | NONE)
  | NOT? VOLATILE CARDINALITY?
  | SECURITY POLICY id_expression
  | (EDITPROC | VALIDPROC) id_expression
  | (OBID | DSSIZE) numeric REGULAR_ID?
  | (BUFFERPOOL | LOCKSIZE | PAGENUM | RCDFMT | TRACKMOD) id_expression
  | PARTITION BY SIZE (EVERY size_clause)?
  | OPTIONS LEFT_PAREN opaque_option+ RIGHT_PAREN
  ;
opaque_option: ~(LEFT_PAREN | RIGHT_PAREN) | LEFT_PAREN opaque_option* RIGHT_PAREN;

inmemory_table_clause
  : (NO? INMEMORY inmemory_memcompress? paren_column_list)+
  | NO INMEMORY
  | INMEMORY inmemory_attributes* (NO? INMEMORY inmemory_memcompress? paren_column_list)*
  ;
ilm_clause
  : ILM (ADD | DELETE | ENABLE | DISABLE | DELETE_ALL | ENABLE_ALL | DISABLE_ALL) POLICY? ilm_policy_clause?
      (quoted_string | id_expression)?
  ;

// Partitions by ranges that say where they begin and end

table_partitioning_clauses
  : range_partitions
  | list_partitions
  | hash_partitions
  | system_partitioning
  | reference_partitioning
  | bounded_partitions
  ;
bounded_partitions
  : PARTITION BY RANGE? LEFT_PAREN partition_column (COMMA partition_column)* RIGHT_PAREN
      LEFT_PAREN bounded_partition (COMMA bounded_partition)* RIGHT_PAREN
  ;
partition_column: column_name (ASC | DESC)? (NULLS (FIRST | LAST))?;
bounded_partition
  : ((PART | PARTITION) (partition_name | UNSIGNED_INTEGER)?)? (starting_clause ending_clause? | ending_clause) (EVERY every_value)?
      ((INDEX | LONG)? IN tablespace)*
  ;
starting_clause: STARTING FROM? bound (INCLUSIVE | EXCLUSIVE)?;
ending_clause: ENDING AT? bound (INCLUSIVE | EXCLUSIVE)?;
bound: LEFT_PAREN bound_value (COMMA bound_value)* RIGHT_PAREN | bound_value;
bound_value: constant | MINVALUE | MAXVALUE | numeric_negative;
every_value: LEFT_PAREN numeric id_expression? RIGHT_PAREN | numeric id_expression?;
