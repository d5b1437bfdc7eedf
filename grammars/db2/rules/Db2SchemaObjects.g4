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
drop_sequence: DROP SEQUENCE if_exists? sequence_name RESTRICT? statement_end;
/** Dumps write a plus before each number. */
sequence_number: (PLUS_SIGN | MINUS_SIGN)? UNSIGNED_INTEGER;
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

/**
 * A type of its own, made of a built-in one, of items or of fields. What stands behind it tells it from the types of
 * PL/SQL.
 */
create_distinct_type
  : CREATE (OR REPLACE)? DISTINCT TYPE type_name AS source_type rest_of_statement? statement_end
  | CREATE (OR REPLACE)? TYPE type_name supertype
      (AS LEFT_PAREN type_field (COMMA type_field)* RIGHT_PAREN rest_of_statement | MODE rest_of_statement) statement_end
  | CREATE (OR REPLACE)? TYPE type_name AS (
      source_type (ARRAY LEFT_BRACKET (UNSIGNED_INTEGER | datatype)? RIGHT_BRACKET | WITH rest_of_statement)
      | ROW LEFT_PAREN type_field (COMMA type_field)* RIGHT_PAREN
      | LEFT_PAREN type_field (COMMA type_field)* RIGHT_PAREN rest_of_statement
    ) statement_end
  ;
supertype: UNDER type_name;
/** Dumps write the schema of the built-in types, too. */
source_type: (id_expression PERIOD)? (datatype | quoted_type precision_part?);
quoted_type: DELIMITED_ID;
type_field: column_name (datatype | type_name);
