parser grammar Db2Indexes;

create_index: create_index_body SEMICOLON;
create_index_body
  : CREATE (UNIQUE | BITMAP)? INDEX if_not_exists? index_name ON
      (cluster_index_clause | table_index_clause | bitmap_join_index_clause) UNUSABLE?
  ;

index_single_column_definition: column_name (ASC | DESC | RANDOM)?;

bitmap_join_index_clause
  : tableview_name LEFT_PAREN index_column_definition RIGHT_PAREN FROM tableview_name table_alias
      (COMMA tableview_name table_alias)* where_clause index_properties*
  ;

table_index_clause
  : tableview_name table_alias? LEFT_PAREN table_index_columns RIGHT_PAREN
      (index_properties* | INDEXTYPE IS (xmlindex_clause | domain_index_clause))
  ;
index_properties: index_attributes | local_partitioned_index | global_partitioned_index;

index_attributes
  : tablespace_clause
  | compress_clause
  | null_keys_clause
  | include_clause
  | physical_attributes_clause
  | logging_clause
  | TABLESPACE (tablespace | DEFAULT)
  | index_compression
  | SORT
  | NOSORT
  | REVERSE
  | VISIBLE
  | INVISIBLE
  | parallel_clause
  | COMPUTE STATISTICS
  | ONLINE
  | (MINPCTUSED | LEVEL2 PCTFREE) UNSIGNED_INTEGER
  | (ALLOW | DISALLOW) REVERSE SCANS
  | COLLECT (SAMPLED | UNSAMPLED)? DETAILED? STATISTICS
  | NOT? CLUSTER (NO | YES)?
  | NOT? PARTITIONED
  | SPECIFICATION ONLY?
  | EXTEND USING index_name (LEFT_PAREN expressions RIGHT_PAREN)?
  | PAGE SPLIT (HIGH | LOW | SYMMETRIC)
  | GENERATE KEY USING XMLPATTERN CHAR_STRING xml_specification_datatype_clause
  ;
compress_clause: COMPRESS (NO | YES)?;
null_keys_clause: (EXCLUDE | INCLUDE) NULL_ KEYS;
include_clause: INCLUDE LEFT_PAREN table_index_columns RIGHT_PAREN;
xml_specification_datatype_clause: AS SQL? datatype HASHED? ((IGNORE | REJECT) INVALID VALUES)?;
index_compression: NOCOMPRESS | COMPRESS UNSIGNED_INTEGER;

global_partitioned_index
  : GLOBAL PARTITION BY (
      RANGE paren_column_list LEFT_PAREN index_partitioning_clause RIGHT_PAREN
      | HASH paren_column_list (individual_hash_partitions | hash_partitions_by_quantity)
    )
  ;
local_partitioned_index
  : LOCAL (on_range_partitioned_table | store_in_clause on_comp_partitioned_table? | on_comp_partitioned_table)
  ;
partitioned_table: PARTITION partition_name? segment_attributes_clause* UNUSABLE?;
index_subpartition_subclause
  : SUBPARTITION subpartition_name? (TABLESPACE tablespace)? key_compression? UNUSABLE?
  ;

modify_index_default_attrs
  : MODIFY DEFAULT ATTRIBUTES (FOR PARTITION partition_name)?
      (TABLESPACE (tablespace | DEFAULT) | physical_attributes_clause | logging_clause)
  ;
