parser grammar PostgresServer;

// Databases and the server

loadstmt: LOAD file_name;

createdbstmt: CREATE DATABASE name opt_with createdb_opt_list;

createdb_opt_list: createdb_opt_items?;

createdb_opt_items: createdb_opt_item+;

createdb_opt_item
  : createdb_opt_name opt_equal signediconst
  | createdb_opt_name opt_equal opt_boolean_or_string
  | createdb_opt_name opt_equal DEFAULT
  ;

createdb_opt_name
  : identifier
  | CONNECTION LIMIT
  | ENCODING
  | LOCATION
  | OWNER
  | TABLESPACE
  | TEMPLATE
  ;

opt_equal: EQUAL?;

alterdatabasestmt: ALTER DATABASE name (WITH? createdb_opt_list | SET TABLESPACE name);

alterdatabasesetstmt: ALTER DATABASE name setresetclause;

dropdbstmt: DROP DATABASE (IF_P EXISTS)? name (opt_with OPEN_PAREN drop_option_list CLOSE_PAREN)?;

drop_option_list: drop_option (COMMA drop_option)*;

drop_option: FORCE;

altersystemstmt
  : ALTER SYSTEM_P SET generic_set
  | ALTER SYSTEM_P RESET generic_reset
  ;

opt_as: AS?;

// Languages, tablespaces and extensions

createplangstmt
  : CREATE opt_or_replace opt_trusted opt_procedural LANGUAGE name (HANDLER handler_name opt_inline_handler
      opt_validator)?
  ;

opt_trusted: TRUSTED?;

handler_name: name attrs?;

opt_inline_handler: (INLINE_P handler_name)?;

validator_clause
  : VALIDATOR handler_name
  | NO VALIDATOR
  ;

opt_validator: validator_clause?;

opt_procedural: PROCEDURAL?;

tablegroupstmt: (ALTER | CREATE | DROP) TABLEGROUP ~SEMI+;

createtablespacestmt: CREATE TABLESPACE name opttablespaceowner LOCATION string_const opt_reloptions;

opttablespaceowner: (OWNER rolespec)?;

droptablespacestmt: DROP TABLESPACE (IF_P EXISTS)? name;

createextensionstmt: CREATE EXTENSION (IF_P NOT EXISTS)? name opt_with create_extension_opt_list;

create_extension_opt_list: create_extension_opt_item*;

create_extension_opt_item
  : SCHEMA name
  | VERSION_P non_reserved_word_or_string_const
  | FROM non_reserved_word_or_string_const
  | CASCADE
  ;

alterextensionstmt: ALTER EXTENSION name UPDATE alter_extension_opt_list;

alter_extension_opt_list: alter_extension_opt_item*;

alter_extension_opt_item: TO non_reserved_word_or_string_const;

alterextensioncontentsstmt: ALTER EXTENSION name add_drop extension_member;

extension_member
  : object_type_any_name any_name
  | object_type_name name
  | (TYPE_P | DOMAIN_P) typename
  | AGGREGATE aggregate_with_argtypes
  | (FUNCTION | PROCEDURE | ROUTINE) function_with_argtypes
  | OPERATOR operator_with_argtypes
  | OPERATOR (CLASS | FAMILY) any_name USING name
  | CAST OPEN_PAREN typename AS typename CLOSE_PAREN
  | TRANSFORM FOR typename LANGUAGE name
  ;

// Foreign data

createfdwstmt: CREATE FOREIGN DATA_P WRAPPER name opt_fdw_options create_generic_options;

fdw_option
  : HANDLER handler_name
  | NO HANDLER
  | VALIDATOR handler_name
  | NO VALIDATOR
  ;

fdw_options: fdw_option+;

opt_fdw_options: fdw_options?;

alterfdwstmt
  : ALTER FOREIGN DATA_P WRAPPER name opt_fdw_options alter_generic_options
  | ALTER FOREIGN DATA_P WRAPPER name fdw_options
  ;

create_generic_options: (OPTIONS OPEN_PAREN generic_option_list CLOSE_PAREN)?;

generic_option_list: generic_option_elem (COMMA generic_option_elem)*;

alter_generic_options: OPTIONS OPEN_PAREN alter_generic_option_list CLOSE_PAREN;

alter_generic_option_list: alter_generic_option_elem (COMMA alter_generic_option_elem)*;

alter_generic_option_elem
  : generic_option_elem
  | SET generic_option_elem
  | ADD_P generic_option_elem
  | DROP generic_option_name
  ;

generic_option_elem: generic_option_name generic_option_arg;

generic_option_name: collabel;

generic_option_arg: string_const;

createforeignserverstmt
  : CREATE SERVER (IF_P NOT EXISTS)? name opt_type opt_foreign_server_version FOREIGN DATA_P WRAPPER name
      create_generic_options
  ;

opt_type: (TYPE_P string_const)?;

foreign_server_version
  : VERSION_P string_const
  | VERSION_P NULL_P
  ;

opt_foreign_server_version: foreign_server_version?;

alterforeignserverstmt: ALTER SERVER name (foreign_server_version alter_generic_options? | alter_generic_options);

createforeigntablestmt
  : CREATE FOREIGN TABLE (IF_P NOT EXISTS)? qualified_name OPEN_PAREN table_element_list? CLOSE_PAREN opt_inherit
      SERVER name create_generic_options
  | CREATE FOREIGN TABLE (IF_P NOT EXISTS)? qualified_name PARTITION OF qualified_name opttypedtableelementlist
      partitionboundspec SERVER name create_generic_options
  ;

importforeignschemastmt
  : IMPORT_P FOREIGN SCHEMA name import_qualification FROM SERVER name INTO name create_generic_options
  ;

import_qualification_type
  : LIMIT TO
  | EXCEPT
  ;

import_qualification: (import_qualification_type OPEN_PAREN relation_expr_list CLOSE_PAREN)?;

createusermappingstmt: CREATE USER MAPPING (IF_P NOT EXISTS)? FOR auth_ident SERVER name create_generic_options;

auth_ident: rolespec | USER;

dropusermappingstmt: DROP USER MAPPING (IF_P EXISTS)? FOR auth_ident SERVER name;

alterusermappingstmt: ALTER USER MAPPING FOR auth_ident SERVER name alter_generic_options;

// Publications and subscriptions

createpublicationstmt: CREATE PUBLICATION name opt_publication_for_tables opt_definition;

opt_publication_for_tables: publication_for_tables?;

publication_for_tables
  : FOR ALL TABLES
  | FOR publication_objects
  ;

publication_objects: publication_object (COMMA publication_object)*;

publication_object
  : TABLE publication_table_list
  | TABLES IN_P SCHEMA name_list
  ;

publication_table_list: publication_table (COMMA publication_table)*;

publication_table: relation_expr opt_column_list exclusionwhereclause;

alterpublicationstmt
  : ALTER PUBLICATION name SET definition
  | ALTER PUBLICATION name (ADD_P | SET | DROP) publication_objects
  ;

createsubscriptionstmt
  : CREATE SUBSCRIPTION name CONNECTION string_const PUBLICATION publication_name_list opt_definition
  ;

publication_name_list: publication_name_item (COMMA publication_name_item)*;

publication_name_item: collabel;

altersubscriptionstmt
  : ALTER SUBSCRIPTION name SET definition
  | ALTER SUBSCRIPTION name CONNECTION string_const
  | ALTER SUBSCRIPTION name REFRESH PUBLICATION opt_definition
  | ALTER SUBSCRIPTION name SET PUBLICATION publication_name_list opt_definition
  | ALTER SUBSCRIPTION name ENABLE_P
  | ALTER SUBSCRIPTION name DISABLE_P
  ;

dropsubscriptionstmt: DROP SUBSCRIPTION (IF_P EXISTS)? name opt_drop_behavior;
