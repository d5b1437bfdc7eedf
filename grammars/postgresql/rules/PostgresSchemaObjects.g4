parser grammar PostgresSchemaObjects;

// Schemas

create_schema_stmt
  : CREATE SCHEMA (IF_P NOT EXISTS)? (opt_schema_name AUTHORIZATION rolespec | colid) optschemaeltlist
  ;

opt_schema_name: colid?;

optschemaeltlist: schema_stmt*;

schema_stmt: create_table_stmt | create_index_stmt | createseqstmt | createtrigstmt | grantstmt | create_view_stmt;

// Indexes

/** Sharding and visibility are CockroachDB's. */
create_index_stmt
  : CREATE opt_unique INDEX opt_concurrently opt_if_not_exists opt_index_name ON relation_expr access_method_clause
      OPEN_PAREN index_params CLOSE_PAREN opt_hash_sharded? opt_c_include nulls_distinct opt_reloptions opt_tablespace
      table_group_clause? split_clause? where_clause split_clause? opt_index_visible?
  ;

opt_unique: UNIQUE?;

opt_concurrently: (CONCURRENTLY | NONCONCURRENTLY)?;

opt_index_name: name?;

access_method_clause: (USING name)?;

index_params: index_elem (COMMA index_elem)*;

index_elem_options: opt_collate opt_class opt_asc_desc opt_nulls_order;

index_elem
  : colid index_elem_options
  | func_expr_windowless index_elem_options
  | OPEN_PAREN a_expr CLOSE_PAREN index_elem_options
  | OPEN_PAREN column_list CLOSE_PAREN HASH
  ;

opt_collate: (COLLATE any_name)?;

opt_class: (any_name reloptions?)?;

opt_asc_desc
  : ASC
  | DESC
  | /* nothing */
  ;

opt_nulls_order
  : NULLS_P FIRST_P
  | NULLS_P LAST_P
  | /* nothing */
  ;

opt_index_visible
  : NOT? VISIBLE
  | INVISIBLE
  | VISIBILITY FCONST
  ;

opt_hash_sharded: USING HASH opt_hash_sharded_bucket_count?;

/** The whole comparison, BUCKET_COUNT = 8, with or without parentheses. */
opt_hash_sharded_bucket_count: WITH a_expr;

// Sequences

createseqstmt: CREATE opt_temp SEQUENCE (IF_P NOT EXISTS)? qualified_name optseqoptlist;

alterseqstmt: ALTER SEQUENCE (IF_P EXISTS)? qualified_name seqoptlist;

optseqoptlist: seqoptlist?;

optparenthesizedseqoptlist: (OPEN_PAREN seqoptlist CLOSE_PAREN)?;

seqoptlist: seqoptelem+;

seqoptelem
  : AS simple_type_name
  | CACHE numeric_only
  | NO? CYCLE
  | INCREMENT opt_by numeric_only
  | (MAXVALUE | MINVALUE) numeric_only
  | NO (MAXVALUE | MINVALUE)
  | OWNED BY any_name
  | SEQUENCE NAME_P any_name
  | START opt_with numeric_only
  | RESTART (opt_with numeric_only)?
  | LOGGED
  | UNLOGGED
  ;

opt_by: BY?;

numeric_only
  : (PLUS | MINUS)? float_const
  | signediconst
  ;

numeric_only_list: numeric_only (COMMA numeric_only)*;

// Views

create_view_stmt
  : CREATE opt_or_replace (TEMP | TEMPORARY)? RECURSIVE? VIEW qualified_name opt_column_list opt_reloptions AS
      select_stmt opt_check_option
  ;

opt_check_option
  : WITH CASCADED? CHECK OPTION
  | WITH LOCAL CHECK OPTION
  | /* nothing */
  ;

// Tables and materialized views made of a query

create_table_as_stmt: CREATE opt_temp TABLE (IF_P NOT EXISTS)? create_as_target AS select_stmt opt_with_data;

create_as_target
  : qualified_name opt_column_list table_access_method_clause opt_table_storage_parameters on_commit_option
      opt_tablespace
  ;

opt_with_data: (WITH NO? DATA_P)?;

creatematviewstmt
  : CREATE optnolog MATERIALIZED VIEW (IF_P NOT EXISTS)? create_mv_target AS select_stmt opt_with_data
  ;

create_mv_target: qualified_name opt_column_list table_access_method_clause opt_reloptions opt_tablespace;

optnolog: UNLOGGED?;

refreshmatviewstmt: REFRESH MATERIALIZED VIEW opt_concurrently qualified_name opt_with_data;

// Statistics

createstatsstmt: CREATE STATISTICS (IF_P NOT EXISTS)? any_name opt_name_list ON expr_list FROM from_list;

alterstatsstmt: ALTER STATISTICS (IF_P EXISTS)? any_name SET STATISTICS signediconst;
