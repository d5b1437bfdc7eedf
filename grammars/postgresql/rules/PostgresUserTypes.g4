parser grammar PostgresUserTypes;

// Types, domains and aggregates

createassertionstmt: CREATE ASSERTION any_name CHECK OPEN_PAREN a_expr CLOSE_PAREN constraint_attribute_spec;

create_type_stmt: CREATE TYPE_P any_name (definition | AS created_type)?;

created_type
  : OPEN_PAREN table_func_element_list? CLOSE_PAREN
  | ENUM_P OPEN_PAREN enum_val_list? CLOSE_PAREN
  | RANGE definition
  ;

define_stmt
  : CREATE opt_or_replace AGGREGATE func_name (aggr_args definition | old_aggr_definition)
  | CREATE OPERATOR any_operator definition
  | CREATE text_search_object any_name definition
  | CREATE COLLATION (IF_P NOT EXISTS)? any_name (definition | FROM any_name)
  ;

definition: OPEN_PAREN def_list CLOSE_PAREN;

def_list: def_elem (COMMA def_elem)*;

def_elem: collabel (EQUAL def_arg)?;

def_arg: func_type | reserved_keyword | qual_all_op | numeric_only | string_const | a_expr | NONE;

old_aggr_definition: OPEN_PAREN old_aggr_list CLOSE_PAREN;

old_aggr_list: old_aggr_elem (COMMA old_aggr_elem)*;

old_aggr_elem: identifier EQUAL def_arg;

enum_val_list: string_const (COMMA string_const)*;

alterenumstmt
  : ALTER TYPE_P any_name ADD_P VALUE_P opt_if_not_exists string_const (BEFORE string_const)?
  | ALTER TYPE_P any_name ADD_P VALUE_P opt_if_not_exists string_const AFTER string_const
  | ALTER TYPE_P any_name RENAME VALUE_P string_const TO string_const
  ;

opt_if_not_exists: (IF_P NOT EXISTS)?;

create_domain_stmt: CREATE DOMAIN_P any_name opt_as typename column_constraint_list;

alterdomainstmt
  : ALTER DOMAIN_P any_name alter_column_default
  | ALTER DOMAIN_P any_name DROP NOT NULL_P
  | ALTER DOMAIN_P any_name SET NOT NULL_P
  | ALTER DOMAIN_P any_name ADD_P table_constraint
  | ALTER DOMAIN_P any_name DROP CONSTRAINT (IF_P EXISTS)? name opt_drop_behavior
  | ALTER DOMAIN_P any_name VALIDATE CONSTRAINT name
  ;

// Operator classes and families

createopclassstmt
  : CREATE OPERATOR CLASS any_name opt_default FOR TYPE_P typename USING name opt_opfamily AS opclass_item_list
  ;

opclass_item_list: opclass_item (COMMA opclass_item)*;

opclass_item
  : OPERATOR integer_const any_operator opclass_purpose opt_recheck
  | OPERATOR integer_const operator_with_argtypes opclass_purpose opt_recheck
  | FUNCTION integer_const (OPEN_PAREN type_list CLOSE_PAREN)? function_with_argtypes
  | STORAGE typename
  ;

opt_default: DEFAULT?;

opt_opfamily: (FAMILY any_name)?;

opclass_purpose
  : FOR SEARCH
  | FOR ORDER BY any_name
  | /* nothing */
  ;

opt_recheck: RECHECK?;

createopfamilystmt: CREATE OPERATOR FAMILY any_name USING name;

alteropfamilystmt
  : ALTER OPERATOR FAMILY any_name USING name ADD_P opclass_item_list
  | ALTER OPERATOR FAMILY any_name USING name DROP opclass_drop_list
  ;

opclass_drop_list: opclass_drop (COMMA opclass_drop)*;

opclass_drop
  : OPERATOR integer_const OPEN_PAREN type_list CLOSE_PAREN
  | FUNCTION integer_const OPEN_PAREN type_list CLOSE_PAREN
  ;

dropopclassstmt: DROP OPERATOR CLASS (IF_P EXISTS)? any_name USING name opt_drop_behavior;

dropopfamilystmt: DROP OPERATOR FAMILY (IF_P EXISTS)? any_name USING name opt_drop_behavior;

dropownedstmt: DROP OWNED BY role_list opt_drop_behavior;

reassignownedstmt: REASSIGN OWNED BY role_list TO rolespec;

// Text search, collations and conversions

text_search_object: TEXT_P SEARCH (PARSER | DICTIONARY | TEMPLATE | CONFIGURATION);

altertsdictionarystmt: ALTER TEXT_P SEARCH DICTIONARY any_name definition;

altertsconfigurationstmt
  : ALTER TEXT_P SEARCH CONFIGURATION any_name (ADD_P | ALTER) MAPPING FOR name_list any_with any_name_list
  | ALTER TEXT_P SEARCH CONFIGURATION any_name ALTER MAPPING (FOR name_list)? REPLACE any_name any_with any_name
  | ALTER TEXT_P SEARCH CONFIGURATION any_name DROP MAPPING (IF_P EXISTS)? FOR name_list
  ;

any_with: WITH;

altercollationstmt: ALTER COLLATION any_name REFRESH VERSION_P;

createconversionstmt: CREATE opt_default CONVERSION_P any_name FOR string_const TO string_const FROM any_name;
