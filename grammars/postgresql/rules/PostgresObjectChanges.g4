parser grammar PostgresObjectChanges;

// DROP, TRUNCATE, COMMENT, SECURITY LABEL and FETCH

dropstmt
  : DROP object_type_any_name (IF_P EXISTS)? any_name_list opt_drop_behavior
  | DROP drop_type_name (IF_P EXISTS)? name_list opt_drop_behavior
  | DROP object_type_name_on_any_name (IF_P EXISTS)? name ON any_name opt_drop_behavior
  | DROP (TYPE_P | DOMAIN_P) (IF_P EXISTS)? type_name_list opt_drop_behavior
  | DROP INDEX CONCURRENTLY (IF_P EXISTS)? any_name_list opt_drop_behavior
  ;

object_type_any_name
  : FOREIGN? TABLE
  | SEQUENCE
  | MATERIALIZED? VIEW
  | INDEX
  | COLLATION
  | CONVERSION_P
  | STATISTICS
  | text_search_object
  ;

object_type_name: drop_type_name | DATABASE | ROLE | SUBSCRIPTION | TABLESPACE;

drop_type_name
  : ACCESS METHOD
  | EVENT TRIGGER
  | EXTENSION
  | FOREIGN DATA_P WRAPPER
  | opt_procedural LANGUAGE
  | PUBLICATION
  | SCHEMA
  | SERVER
  ;

object_type_name_on_any_name: POLICY | RULE | TRIGGER;

truncatestmt: TRUNCATE opt_table relation_expr_list opt_restart_seqs opt_drop_behavior;

opt_restart_seqs
  : CONTINUE_P IDENTITY_P
  | RESTART IDENTITY_P
  | /* nothing */
  ;

commentstmt: COMMENT ON commented_object IS comment_text;

commented_object
  : extension_member
  | COLUMN any_name
  | object_type_name_on_any_name name ON any_name
  | CONSTRAINT name ON DOMAIN_P? any_name
  | LARGE_P OBJECT_P numeric_only
  ;

comment_text: string_const | NULL_P;

seclabelstmt: SECURITY LABEL opt_provider ON labelled_object IS security_label;

labelled_object
  : object_type_any_name any_name
  | COLUMN any_name
  | object_type_name name
  | (TYPE_P | DOMAIN_P) typename
  | AGGREGATE aggregate_with_argtypes
  | (FUNCTION | PROCEDURE | ROUTINE) function_with_argtypes
  | LARGE_P OBJECT_P numeric_only
  ;

opt_provider: (FOR non_reserved_word_or_string_const)?;

security_label: string_const | NULL_P;

fetchstmt: (FETCH | MOVE) fetch_args;

fetch_args: (fetch_direction opt_from_in | from_in)? cursor_name;

fetch_direction
  : NEXT
  | PRIOR
  | FIRST_P
  | LAST_P
  | (ABSOLUTE_P | RELATIVE_P)? signediconst
  | ALL
  | (FORWARD | BACKWARD) (signediconst | ALL)?
  ;

from_in: FROM | IN_P;

opt_from_in: from_in?;

// Renames, owners and schemas

altertblspcstmt
  : ALTER TABLESPACE name SET reloptions
  | ALTER TABLESPACE name RESET reloptions
  ;

rename_stmt
  : ALTER FOREIGN? TABLE (IF_P EXISTS)? ONLY? qualified_name RENAME TO name
  | ALTER FOREIGN? TABLE (IF_P EXISTS)? ONLY? qualified_name RENAME opt_column name TO name
  | ALTER TABLE (IF_P EXISTS)? ONLY? qualified_name RENAME CONSTRAINT name TO name
  | ALTER MATERIALIZED? VIEW (IF_P EXISTS)? qualified_name RENAME TO name
  | ALTER MATERIALIZED? VIEW (IF_P EXISTS)? qualified_name RENAME opt_column name TO name
  | ALTER (INDEX | SEQUENCE) (IF_P EXISTS)? qualified_name RENAME TO name
  | ALTER (DOMAIN_P | TYPE_P | COLLATION | CONVERSION_P | STATISTICS | text_search_object) any_name RENAME TO name
  | ALTER DOMAIN_P any_name RENAME CONSTRAINT name TO name
  | ALTER TYPE_P any_name RENAME ATTRIBUTE name TO name opt_drop_behavior
  | ALTER object_type_name name RENAME TO name
  | ALTER (GROUP_P | USER) name RENAME TO name
  | ALTER AGGREGATE aggregate_with_argtypes RENAME TO name
  | ALTER (FUNCTION | PROCEDURE | ROUTINE) function_with_argtypes RENAME TO name
  | ALTER OPERATOR (CLASS | FAMILY) any_name USING name RENAME TO name
  | ALTER POLICY (IF_P EXISTS)? name ON qualified_name RENAME TO name
  | ALTER (RULE | TRIGGER) name ON qualified_name RENAME TO name
  ;

opt_column: COLUMN?;

opt_set_data: (SET DATA_P)?;

alterobjectdependsstmt
  : ALTER (FUNCTION | PROCEDURE | ROUTINE) function_with_argtypes opt_no DEPENDS ON EXTENSION name
  | ALTER TRIGGER name ON qualified_name opt_no DEPENDS ON EXTENSION name
  | ALTER (MATERIALIZED VIEW | INDEX) qualified_name opt_no DEPENDS ON EXTENSION name
  ;

opt_no: NO?;

alterobjectschemastmt
  : ALTER (FOREIGN? TABLE | SEQUENCE | MATERIALIZED? VIEW) (IF_P EXISTS)? relation_expr SET SCHEMA name
  | ALTER (DOMAIN_P | TYPE_P | COLLATION | CONVERSION_P | STATISTICS | text_search_object) any_name SET SCHEMA name
  | ALTER EXTENSION name SET SCHEMA name
  | ALTER AGGREGATE aggregate_with_argtypes SET SCHEMA name
  | ALTER (FUNCTION | PROCEDURE | ROUTINE) function_with_argtypes SET SCHEMA name
  | ALTER OPERATOR operator_with_argtypes SET SCHEMA name
  | ALTER OPERATOR (CLASS | FAMILY) any_name USING name SET SCHEMA name
  ;

alteroperatorstmt: ALTER OPERATOR operator_with_argtypes SET OPEN_PAREN operator_def_list CLOSE_PAREN;

operator_def_list: operator_def_elem (COMMA operator_def_elem)*;

operator_def_elem
  : collabel EQUAL NONE
  | collabel EQUAL operator_def_arg
  ;

operator_def_arg: func_type | reserved_keyword | qual_all_op | numeric_only | string_const;

altertypestmt: ALTER TYPE_P any_name SET OPEN_PAREN operator_def_list CLOSE_PAREN;

alterownerstmt
  : ALTER (DOMAIN_P | TYPE_P | COLLATION | CONVERSION_P | STATISTICS | text_search_object) any_name OWNER TO rolespec
  | ALTER object_type_name name OWNER TO rolespec
  | ALTER AGGREGATE aggregate_with_argtypes OWNER TO rolespec
  | ALTER (FUNCTION | PROCEDURE | ROUTINE) function_with_argtypes OWNER TO rolespec
  | ALTER LARGE_P OBJECT_P numeric_only OWNER TO rolespec
  | ALTER OPERATOR operator_with_argtypes OWNER TO rolespec
  | ALTER OPERATOR (CLASS | FAMILY) any_name USING name OWNER TO rolespec
  ;
