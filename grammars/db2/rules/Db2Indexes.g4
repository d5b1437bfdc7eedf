parser grammar Db2Indexes;

create_index: create_index_body SEMICOLON;
index_expression: expression (ASC | DESC)?;
index_single_column_definition: column_name (ASC | DESC | RANDOM | WITHOUT OVERLAPS)?;

bitmap_join_index_clause
  : tableview_name LEFT_PAREN bitmap_join_column (COMMA bitmap_join_column)* RIGHT_PAREN FROM tableview_name table_alias
      (COMMA tableview_name table_alias)* where_clause index_properties*
  ;
bitmap_join_column: tableview_name? column_name (ASC | DESC)?;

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
  | NOT REGULAR_ID
  | SPECIFICATION ONLY?
  | EXTEND USING index_name (LEFT_PAREN expressions RIGHT_PAREN)?
  | PAGE SPLIT (HIGH | LOW | SYMMETRIC)
  | USING STOGROUP id_expression
  | (BUFFERPOOL | CLOSE | COPY | DEFER | DEFINE | ERASE | FREEPAGE | PIECESIZE | PRIQTY | SECQTY)
      (id_expression | MINUS_SIGN? size_clause)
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

rebuild_clause
  : REBUILD (PARTITION partition_name | SUBPARTITION subpartition_name | REVERSE | NOREVERSE)? rebuild_option*
  ;
rebuild_option
  : physical_attributes_clause | logging_clause | parallel_clause | TABLESPACE tablespace | index_compression | ONLINE
  ;
modify_index_default_attrs
  : MODIFY DEFAULT ATTRIBUTES (FOR PARTITION partition_name)?
      (TABLESPACE (tablespace | DEFAULT) | physical_attributes_clause | logging_clause)
  ;
