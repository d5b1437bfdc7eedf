parser grammar OraclePartitions;

table_partitioning_clauses
  : range_partitions
  | list_partitions
  | hash_partitions
  | system_partitioning
  | reference_partitioning
  ;

range_partitions
  : PARTITION BY RANGE paren_column_list
      (INTERVAL interval_value store_in_clause? (TRANSITION LEFT_PAREN expressions RIGHT_PAREN)?)?
      subpartition_by? LEFT_PAREN range_partition_clause (COMMA range_partition_clause)* RIGHT_PAREN
  ;
interval_value: LEFT_PAREN expression RIGHT_PAREN;
range_partition_clause: PARTITION partition_name? range_values_clause table_partition_description* subpartitions?;
range_values_clause: VALUES LESS THAN (MAXVALUE | LEFT_PAREN range_values_list RIGHT_PAREN);
range_values_list: partition_value (COMMA partition_value)*;

list_partitions
  : PARTITION BY LIST paren_column_list
      (AUTOMATIC store_in_clause?)?
      subpartition_by? LEFT_PAREN list_partition_clause (COMMA list_partition_clause)* RIGHT_PAREN
  ;
list_partition_clause: PARTITION partition_name? list_values_clause table_partition_description* subpartitions?;
list_values_clause: VALUES LEFT_PAREN list_partition_value RIGHT_PAREN;
list_partition_value: list_partition_value_tuple | list_partition_values_tuples | DEFAULT;
list_partition_value_tuple: partition_value (COMMA partition_value)*;
list_partition_values_tuples
  : list_partition_value_tuple_in_parenthesis (COMMA list_partition_value_tuple_in_parenthesis)*
  ;
list_partition_value_tuple_in_parenthesis: LEFT_PAREN list_partition_value_tuple RIGHT_PAREN;

partition_value
  : literal
  | numeric_negative
  | NULL_
  | (DATE | TIMESTAMP) quoted_string
  | INTERVAL quoted_string interval_field (TO interval_field)?
  | regular_id function_argument
  ;

hash_partitions
  : PARTITION BY HASH paren_column_list subpartition_by?
      (individual_hash_partitions | hash_partitions_by_quantity)
  ;
individual_hash_partitions: LEFT_PAREN individual_hash_partition (COMMA individual_hash_partition)* RIGHT_PAREN;
individual_hash_partition: PARTITION partition_name? table_partition_description* subpartitions?;
hash_partitions_by_quantity
  : PARTITIONS hash_partition_quantity store_in_clause? (table_compression | key_compression)?
      overflow_config?
  ;
hash_partition_quantity: UNSIGNED_INTEGER;
store_in_clause: STORE IN LEFT_PAREN tablespace (COMMA tablespace)* RIGHT_PAREN;
overflow_config: OVERFLOW store_in_clause;

system_partitioning
  : PARTITION BY SYSTEM (
      PARTITIONS UNSIGNED_INTEGER
      | reference_partition_desc (COMMA reference_partition_desc)*
      | LEFT_PAREN reference_partition_desc (COMMA reference_partition_desc)* RIGHT_PAREN
    )?
  ;
reference_partitioning
  : PARTITION BY REFERENCE LEFT_PAREN text_constraint RIGHT_PAREN
      (LEFT_PAREN reference_partition_desc (COMMA reference_partition_desc)* RIGHT_PAREN)?
  ;
text_constraint: out_of_line_constraint | inline_constraint | quoted_string | column_list;
reference_partition_desc: PARTITION partition_name? table_partition_description*;

/** One attribute. A partition may also be written without any. */
table_partition_description
  : segment_attributes_clause
  | OVERFLOW
  | READ (ONLY | WRITE)
  | INDEXING (ON | OFF)
  | lob_storage_clause
  | varray_col_properties
  | nested_table_col_properties
  ;

// Subpartitions

subpartition_by: subpartition_by_range | subpartition_by_list | subpartition_by_hash;
subpartition_by_range: SUBPARTITION BY RANGE paren_column_list subpartition_template?;
subpartition_by_list: SUBPARTITION BY LIST paren_column_list subpartition_template?;
subpartition_by_hash: SUBPARTITION BY HASH paren_column_list subpartition_by_hash_descs?;
subpartition_by_hash_descs: SUBPARTITIONS UNSIGNED_INTEGER store_in_clause? | subpartition_template;
subpartition_template
  : SUBPARTITION TEMPLATE (LEFT_PAREN subpartition_desc (COMMA subpartition_desc)* RIGHT_PAREN | UNSIGNED_INTEGER)
  ;

subpartitions
  : LEFT_PAREN subpartition_desc (COMMA subpartition_desc)* RIGHT_PAREN
  | SUBPARTITIONS UNSIGNED_INTEGER store_in_clause?
  ;
subpartition_desc
  : SUBPARTITION subpartition_name? (range_values_clause | list_values_clause)? table_partition_description*
  ;
