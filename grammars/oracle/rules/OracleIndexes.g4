parser grammar OracleIndexes;

create_index: create_index_body SEMICOLON?;
create_index_body
  : CREATE (UNIQUE | BITMAP | MULTIVALUE)? INDEX if_not_exists? index_name ON
      (cluster_index_clause | table_index_clause | bitmap_join_index_clause) UNUSABLE?
  ;

cluster_index_clause: CLUSTER object_name index_attributes*;

table_index_clause: tableview_name table_alias? LEFT_PAREN table_index_columns RIGHT_PAREN index_properties*;
table_index_columns: index_column_definition | functional_index_column_definition;
index_column_definition: index_single_column_definition (COMMA index_single_column_definition)*;
index_single_column_definition: column_name (ASC | DESC)?;
functional_index_column_definition: index_expression (COMMA index_expression)*;
index_expression: expression (ASC | DESC)?;

/** Exports write the index of a large object without columns, and never close the parenthesis before its options. */
create_lob_index
  : CREATE UNIQUE INDEX index_name ON tableview_name LEFT_PAREN (PCTFREE UNSIGNED_INTEGER | PARALLEL LEFT_PAREN DEGREE)
      rest_of_statement
  ;

bitmap_join_index_clause
  : tableview_name LEFT_PAREN index_column_definition RIGHT_PAREN FROM tableview_name table_alias?
      (COMMA tableview_name table_alias?)* where_clause index_properties*
  ;

/** One of them. */
index_properties
  : index_attributes
  | local_partitioned_index
  | global_partitioned_index
  | INDEXTYPE IS (xmlindex_clause | domain_index_clause)
  ;
index_attributes
  : physical_attributes_clause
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
  | INDEXING id_expression
  | annotations_clause
  ;
index_compression: NOCOMPRESS | COMPRESS (UNSIGNED_INTEGER | ADVANCED (LOW | HIGH)?)?;

domain_index_clause
  : object_name local_domain_index_clause? parallel_clause? (PARAMETERS LEFT_PAREN quoted_string RIGHT_PAREN)?
  ;
local_domain_index_clause: LOCAL (LEFT_PAREN domain_index_partition (COMMA domain_index_partition)* RIGHT_PAREN)?;
domain_index_partition: PARTITION partition_name (PARAMETERS LEFT_PAREN quoted_string RIGHT_PAREN)?;
xmlindex_clause
  : (XDB PERIOD)? XMLINDEX local_xmlindex_clause? parallel_clause? (PARAMETERS LEFT_PAREN quoted_string RIGHT_PAREN)?
  ;
local_xmlindex_clause: LOCAL (LEFT_PAREN PARTITION partition_name (COMMA PARTITION partition_name)* RIGHT_PAREN)?;

global_partitioned_index
  : GLOBAL (
      PARTITION BY (
          RANGE paren_column_list LEFT_PAREN index_partitioning_clause (COMMA index_partitioning_clause)* RIGHT_PAREN
          | HASH paren_column_list (individual_hash_partitions | hash_partitions_by_quantity)
        )
    )?
  ;
index_partitioning_clause: PARTITION partition_name? range_values_clause segment_attributes_clause*;

local_partitioned_index
  : LOCAL (on_range_partitioned_table | store_in_clause on_comp_partitioned_table? | on_comp_partitioned_table)?
  ;
on_range_partitioned_table: LEFT_PAREN partitioned_table (COMMA partitioned_table)* RIGHT_PAREN;
partitioned_table: PARTITION partition_name? (segment_attributes_clause | index_subpartition_clause)* UNUSABLE?;
on_comp_partitioned_table: LEFT_PAREN on_comp_partitioned_clause (COMMA on_comp_partitioned_clause)* RIGHT_PAREN;
on_comp_partitioned_clause: PARTITION partition_name? segment_attributes_clause* UNUSABLE index_subpartition_clause?;
index_subpartition_clause
  : store_in_clause
  | LEFT_PAREN index_subpartition_subclause (COMMA index_subpartition_subclause)* RIGHT_PAREN
  ;
index_subpartition_subclause
  : SUBPARTITION subpartition_name? storage_clause? (TABLESPACE tablespace)? key_compression? UNUSABLE?
  ;

alter_index: ALTER INDEX index_name (alter_index_ops_set1+ | alter_index_ops_set2) statement_end;
alter_index_ops_set1
  : deallocate_unused_clause | allocate_extent_clause | shrink_clause | parallel_clause | physical_attributes_clause
  | logging_clause
  ;
alter_index_ops_set2
  : rebuild_clause
  | PARAMETERS LEFT_PAREN quoted_string RIGHT_PAREN
  | COMPILE
  | ENABLE
  | DISABLE
  | UNUSABLE ONLINE?
  | VISIBLE
  | INVISIBLE
  | RENAME TO id_expression
  | COALESCE CLEANUP? parallel_clause?
  | MONITORING USAGE
  | NOMONITORING USAGE
  | UPDATE BLOCK REFERENCES
  | alter_index_partitioning
  ;
rebuild_clause
  : REBUILD (PARTITION partition_name | SUBPARTITION subpartition_name | REVERSE | NOREVERSE)? index_attributes*
  ;

alter_index_partitioning
  : modify_index_default_attrs
  | add_hash_index_partition
  | modify_index_partition
  | rename_index_partition
  | drop_index_partition
  | split_index_partition
  | coalesce_index_partition
  | modify_index_subpartition
  ;
modify_index_default_attrs: MODIFY DEFAULT ATTRIBUTES (FOR PARTITION partition_name)? segment_attributes_clause+;
add_hash_index_partition: ADD PARTITION partition_name? (TABLESPACE tablespace)? key_compression? parallel_clause?;
coalesce_index_partition: COALESCE PARTITION parallel_clause?;
modify_index_partition
  : MODIFY PARTITION partition_name (modify_index_partitions_ops+ | COALESCE | UPDATE BLOCK REFERENCES | UNUSABLE)
  ;
modify_index_partitions_ops
  : deallocate_unused_clause | allocate_extent_clause | physical_attributes_clause | logging_clause | key_compression
  ;
rename_index_partition: RENAME (PARTITION partition_name | SUBPARTITION subpartition_name) TO id_expression;
drop_index_partition: DROP PARTITION partition_name;
split_index_partition
  : SPLIT PARTITION partition_name AT LEFT_PAREN partition_value (COMMA partition_value)* RIGHT_PAREN
      (INTO LEFT_PAREN index_partition_description COMMA index_partition_description RIGHT_PAREN)? parallel_clause?
  ;
index_partition_description: PARTITION (partition_name segment_attributes_clause* UNUSABLE?)?;
modify_index_subpartition
  : MODIFY SUBPARTITION subpartition_name (UNUSABLE | allocate_extent_clause | deallocate_unused_clause)
  ;

drop_index: DROP INDEX if_exists? index_name statement_end;
