parser grammar Db2SchemaObjects;

create_schema: CREATE SCHEMA if_not_exists? schema_name? schema_authorization? data_capture_clause?;
schema_authorization: AUTHORIZATION schema_name;

create_alias
  : CREATE (OR REPLACE)? PUBLIC? ALIAS tableview_name FOR (MODULE | SEQUENCE | TABLE)? tableview_name
  ;

create_sequence
  : CREATE (OR REPLACE)? SEQUENCE if_not_exists? sequence_name sharing_clause? (AS datatype)?
      (sequence_start_clause | sequence_spec)*
  ;
/** Dumps write a plus before each number. */
sequence_number: PLUS_SIGN? UNSIGNED_INTEGER;
sequence_start_clause: START WITH sequence_number;
sequence_spec
  : INCREMENT BY sequence_number
  | MAXVALUE sequence_number
  | NOMAXVALUE
  | MINVALUE sequence_number
  | NOMINVALUE
  | CYCLE
  | NOCYCLE
  | CACHE sequence_number
  | NOCACHE
  | ORDER
  | NOORDER
  | NO (CACHE | CYCLE | MAXVALUE | MINVALUE | ORDER)
  | KEEP
  | NOKEEP
  | SCALE (EXTEND | NOEXTEND)?
  | NOSCALE
  | SHARD (EXTEND | NOEXTEND)?
  | NOSHARD
  | SESSION
  | GLOBAL
  ;
alter_sequence: ALTER SEQUENCE sequence_name (sequence_spec | RESTART (WITH sequence_number)?)+ statement_end;

rename_object: RENAME (INDEX | TABLE)? object_name TO object_name statement_end;

/** A type of its own, made of a built-in one, of fields or of items. */
create_distinct_type
  : CREATE (OR REPLACE)? DISTINCT? TYPE type_name AS (
      datatype ARRAY LEFT_BRACKET (UNSIGNED_INTEGER | datatype)? RIGHT_BRACKET
      | datatype (WITH COMPARISONS | WITH (STRONG | WEAK) TYPE RULES)?
      | ROW? LEFT_PAREN type_field (COMMA type_field)* RIGHT_PAREN type_field_option*
    ) statement_end
  ;
type_field: column_name (datatype | type_name);
type_field_option: ~(SEMICOLON | LONE_SOLIDUS);
