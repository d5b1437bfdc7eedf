parser grammar OracleTableOptions;

/** One option: a table may have any number of them, in any order. */
relational_table_options
  : blockchain_table_clause
  | physical_properties
  | table_partitioning_clauses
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
  | annotations_clause
  ;

on_commit_clause: ON COMMIT (DELETE | DROP | PRESERVE) (DEFINITION | ROWS);
row_movement_clause: (ENABLE | DISABLE)? ROW MOVEMENT;
flashback_archive_clause: FLASHBACK ARCHIVE id_expression? | NO FLASHBACK ARCHIVE;
logical_replication_clause: (ENABLE | DISABLE) LOGICAL REPLICATION ((ALL | ALLOW NOVALIDATE) KEYS)? (NO? PARTIAL JSON)?;
enable_disable_clause
  : (ENABLE | DISABLE) (VALIDATE | NOVALIDATE)? (UNIQUE paren_column_list | PRIMARY KEY | CONSTRAINT constraint_name)
      using_index_clause? exceptions_clause? CASCADE? ((KEEP | DROP) INDEX)?
  ;

blockchain_table_clause
  : blockchain_drop_table_clause blockchain_row_retention_clause blockchain_hash_and_data_format_clause
  ;
blockchain_drop_table_clause: NO DROP (UNTIL UNSIGNED_INTEGER DAYS IDLE)?;
blockchain_row_retention_clause: NO DELETE (UNTIL UNSIGNED_INTEGER DAYS AFTER INSERT)? LOCKED?;
blockchain_hash_and_data_format_clause: HASHING USING? (quoted_string | DELIMITED_ID) VERSION (quoted_string | DELIMITED_ID);

// Where and how the rows are stored

physical_properties
  : segment_attributes_clause
  | ORGANIZATION (HEAP | INDEX | EXTERNAL external_table_clause)
  | EXTERNAL PARTITION ATTRIBUTES external_table_clause
  | index_org_table_clause
  | CLUSTER object_name paren_column_list
  | ilm_clause
  ;

segment_attributes_clause
  : physical_attributes_clause
  | TABLESPACE tablespace
  | logging_clause
  | table_compression
  | inmemory_table_clause
  | deferred_segment_creation
  ;

physical_attributes_clause: (PCTFREE | PCTUSED | INITRANS | MAXTRANS) UNSIGNED_INTEGER | storage_clause;

storage_clause
  : STORAGE LEFT_PAREN (
      (INITIAL | NEXT | MINEXTENTS | MAXEXTENTS | MAXSIZE | PCTINCREASE | FREELISTS | FREELIST GROUPS | OPTIMAL)
          (size_clause | UNLIMITED | NULL_)
      | (BUFFER_POOL | FLASH_CACHE | CELL_FLASH_CACHE) (KEEP | RECYCLE | NONE | DEFAULT)
      | ENCRYPT
    )+ RIGHT_PAREN
  ;

deferred_segment_creation: SEGMENT CREATION (IMMEDIATE | DEFERRED);
logging_clause: LOGGING | NOLOGGING | FILESYSTEM_LIKE_LOGGING;
parallel_clause
  : NOPARALLEL
  | PARALLEL UNSIGNED_INTEGER?
  | PARALLEL LEFT_PAREN (DEGREE UNSIGNED_INTEGER)? (INSTANCES UNSIGNED_INTEGER)? RIGHT_PAREN
  ;
key_compression: NOCOMPRESS | COMPRESS UNSIGNED_INTEGER;
table_compression
  : NOCOMPRESS
  | COMPRESS (
      UNSIGNED_INTEGER
      | BASIC
      | FOR (OLTP | ALL OPERATIONS | DIRECT_LOAD OPERATIONS | (QUERY | ARCHIVE) (LOW | HIGH)?)
    )?
  | ROW STORE COMPRESS (BASIC | ADVANCED)?
  | COLUMN STORE COMPRESS (FOR (QUERY | ARCHIVE) (LOW | HIGH)?)? (NO? ROW LEVEL LOCKING)?
  ;

index_org_table_clause
  : MAPPING TABLE
  | NOMAPPING
  | PCTTHRESHOLD UNSIGNED_INTEGER
  | (INCLUDING column_name)? OVERFLOW
  ;

external_table_clause
  : LEFT_PAREN (TYPE id_expression)? external_table_data_props? RIGHT_PAREN
      (REJECT LIMIT (UNSIGNED_INTEGER | UNLIMITED))?
  ;
external_table_data_props
  : (DEFAULT DIRECTORY id_expression | LOCATION location_value | ACCESS PARAMETERS access_parameters)+
  ;
location_value: LEFT_PAREN location_name (COMMA location_name)* RIGHT_PAREN;
location_name: (id_expression COLON?)? quoted_string | id_expression;
access_parameters: USING CLOB LEFT_PAREN? select_only_statement RIGHT_PAREN? | opaque_format_spec;
opaque_format_spec: LEFT_PAREN (~(LEFT_PAREN | RIGHT_PAREN) | opaque_format_spec)* RIGHT_PAREN;

// Memory and lifecycle

inmemory_table_clause
  : (NO INMEMORY | INMEMORY inmemory_attributes*) inmemory_columns*
  | inmemory_columns+
  ;
inmemory_columns: NO? INMEMORY inmemory_memcompress? paren_column_list;
inmemory_attributes
  : inmemory_memcompress | inmemory_priority | inmemory_distribute | inmemory_duplicate | inmemory_sparcial
  ;
inmemory_memcompress: NO? MEMCOMPRESS (AUTO | FOR (QUERY | CAPACITY | DML) (LOW | HIGH)?);
inmemory_priority: PRIORITY (NONE | LOW | MEDIUM | HIGH | CRITICAL);
inmemory_distribute
  : DISTRIBUTE (FOR SERVICE (DEFAULT | ALL | column_name) | AUTO | BY (ROWID RANGE | PARTITION | SUBPARTITION))?
  ;
inmemory_duplicate: NO? DUPLICATE ALL?;
inmemory_sparcial: SPARCIAL column_name;

ilm_clause
  : ILM (ADD | DELETE | ENABLE | DISABLE | DELETE_ALL | ENABLE_ALL | DISABLE_ALL) POLICY? ilm_policy_clause?
      quoted_string?
  ;
ilm_policy_clause: ilm_compression_policy | ilm_tiering_policy | ilm_inmemory_policy;
ilm_compression_policy: table_compression (SEGMENT | GROUP | ROW)? ilm_condition?;
ilm_tiering_policy: TIER TO tablespace (READ ONLY)? (SEGMENT | GROUP)? ilm_condition?;
ilm_inmemory_policy: (SET inmemory_table_clause | MODIFY inmemory_table_clause | NO INMEMORY) SEGMENT? ilm_condition?;
ilm_condition: AFTER ilm_time_period OF (NO (ACCESS | MODIFICATION) | CREATION) | ON function_name;
ilm_time_period: UNSIGNED_INTEGER (DAY | DAYS | MONTH | MONTHS | YEAR | YEARS);

// Space

allocate_extent_clause
  : ALLOCATE EXTENT (LEFT_PAREN (SIZE size_clause | DATAFILE CHAR_STRING | INSTANCE UNSIGNED_INTEGER)+ RIGHT_PAREN)?
  ;
deallocate_unused_clause: DEALLOCATE UNUSED (KEEP size_clause)?;
shrink_clause: SHRINK SPACE_KEYWORD COMPACT? CASCADE?;
