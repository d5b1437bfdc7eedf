parser grammar OracleSchemaObjects;

create_sequence
  : CREATE SEQUENCE if_not_exists? sequence_name sharing_clause? (sequence_start_clause | sequence_spec)* statement_end
  ;
sequence_spec
  : INCREMENT BY MINUS_SIGN? UNSIGNED_INTEGER
  | MAXVALUE MINUS_SIGN? UNSIGNED_INTEGER
  | NOMAXVALUE
  | MINVALUE MINUS_SIGN? UNSIGNED_INTEGER
  | NOMINVALUE
  | CYCLE
  | NOCYCLE
  | NOPARTITION
  | CACHE UNSIGNED_INTEGER
  | NOCACHE
  | ORDER
  | NOORDER
  | KEEP
  | NOKEEP
  | SCALE (EXTEND | NOEXTEND)?
  | NOSCALE
  | SHARD (EXTEND | NOEXTEND)?
  | NOSHARD
  | SESSION
  | GLOBAL
  ;
sequence_start_clause: START WITH MINUS_SIGN? UNSIGNED_INTEGER;
sequence_start_limit_value_clause: START WITH LIMIT VALUE;
alter_sequence: ALTER SEQUENCE sequence_name (sequence_spec | RESTART sequence_start_clause?)+ statement_end;
drop_sequence: DROP SEQUENCE if_exists? sequence_name statement_end;

create_synonym
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? SYNONYM (synonym_schema_name PERIOD)? synonym_name FOR
      (schema_name PERIOD)? schema_object_name (AT_SIGN link_name)?
  ;
create_public_synonym
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? PUBLIC SYNONYM synonym_name FOR (schema_name PERIOD)?
      schema_object_name (AT_SIGN link_name)?
  ;

rename_object: RENAME object_name TO object_name statement_end;

create_directory: CREATE (OR REPLACE)? DIRECTORY id_expression AS quoted_string statement_end;

create_context
  : CREATE (OR REPLACE)? CONTEXT id_expression USING (schema_object_name PERIOD)? package_name
      (INITIALIZED (EXTERNALLY | GLOBALLY) | ACCESSED GLOBALLY)? statement_end
  ;

alter_library
  : ALTER LIBRARY library_name
      (COMPILE DEBUG? compiler_parameters_clause* reuse_settings? | EDITIONABLE | NONEDITIONABLE) statement_end
  ;
library_name: (regular_id PERIOD)? regular_id;

associate_statistics
  : ASSOCIATE STATISTICS WITH (column_association | function_association) storage_table_clause? statement_end
  ;
column_association
  : COLUMNS tableview_name PERIOD column_name (COMMA tableview_name PERIOD column_name)* using_statistics_type
  ;
function_association
  : (FUNCTIONS | PACKAGES | TYPES | INDEXES | INDEXTYPES) object_name (COMMA object_name)* (
      using_statistics_type
      | default_cost_clause (COMMA default_selectivity_clause)?
      | default_selectivity_clause (COMMA default_cost_clause)?
    )
  ;
using_statistics_type: USING (object_name | NULL_);
default_cost_clause: DEFAULT COST LEFT_PAREN UNSIGNED_INTEGER COMMA UNSIGNED_INTEGER COMMA UNSIGNED_INTEGER RIGHT_PAREN;
default_selectivity_clause: DEFAULT SELECTIVITY UNSIGNED_INTEGER;
storage_table_clause: WITH (SYSTEM | USER) MANAGED STORAGE TABLES;

analyze_statement: ANALYZE (TABLE | INDEX | CLUSTER) rest_of_statement;

/** Statements that mean nothing to a model and have no clause worth a rule. */
unread_statement
  : CREATE (OR REPLACE)? (unread_kind | LIBRARY) rest_of_statement
  | ALTER unread_kind rest_of_statement
  | DROP (unread_kind | LIBRARY | PUBLIC? SYNONYM | MATERIALIZED VIEW | USER | TABLESPACE | DIRECTORY | CONTEXT)
      rest_of_statement
  | (FLASHBACK | PURGE) rest_of_statement
  ;
unread_kind
  : SHARED? PUBLIC? DATABASE LINK
  | PLUGGABLE DATABASE
  | FLASHBACK ARCHIVE
  | RESTORE POINT
  | CLUSTER
  | DIMENSION
  | DOMAIN
  | EDITION
  | INDEXTYPE
  | OPERATOR
  | OUTLINE
  | PROFILE
  | ROLE
  | (SEARCH | VECTOR) INDEX
  ;
