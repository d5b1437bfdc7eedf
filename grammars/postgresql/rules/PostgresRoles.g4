parser grammar PostgresRoles;

// Roles

createrolestmt: CREATE ROLE roleid opt_with optrolelist;

opt_with: WITH?;

optrolelist: createoptroleelem*;

alteroptrolelist: alteroptroleelem*;

alteroptroleelem
  : PASSWORD string_const
  | PASSWORD NULL_P
  | ENCRYPTED PASSWORD string_const
  | UNENCRYPTED PASSWORD string_const
  | INHERIT
  | CONNECTION LIMIT signediconst
  | VALID UNTIL string_const
  | USER role_list
  | identifier
  ;

createoptroleelem
  : alteroptroleelem
  | SYSID integer_const
  | ADMIN role_list
  | ROLE role_list
  | IN_P ROLE role_list
  | IN_P GROUP_P role_list
  ;

createuserstmt: CREATE USER roleid opt_with optrolelist;

alterrolestmt: ALTER (ROLE | USER) rolespec opt_with alteroptrolelist;

opt_in_database: (IN_P DATABASE name)?;

alterrolesetstmt: ALTER (ROLE | USER) (rolespec | ALL) opt_in_database setresetclause;

droprolestmt: DROP (ROLE | USER | GROUP_P) (IF_P EXISTS)? role_list;

creategroupstmt: CREATE GROUP_P roleid opt_with optrolelist;

altergroupstmt: ALTER GROUP_P rolespec add_drop USER role_list;

add_drop: ADD_P | DROP;

// Privileges

grantstmt: GRANT privileges ON privilege_target TO grantee_list opt_grant_grant_option;

revokestmt: REVOKE (GRANT OPTION FOR)? privileges ON privilege_target FROM grantee_list opt_drop_behavior;

privileges
  : privilege_list
  | ALL PRIVILEGES?
  | ALL PRIVILEGES? OPEN_PAREN column_list CLOSE_PAREN
  ;

privilege_list: privilege (COMMA privilege)*;

privilege
  : SELECT opt_column_list
  | REFERENCES opt_column_list
  | CREATE opt_column_list
  | colid opt_column_list
  ;

privilege_target
  : TABLE? qualified_name_list
  | SEQUENCE qualified_name_list
  | FOREIGN (DATA_P WRAPPER | SERVER) name_list
  | (FUNCTION | PROCEDURE | ROUTINE) function_with_argtypes_list
  | (DATABASE | LANGUAGE | SCHEMA | TABLESPACE) name_list
  | (DOMAIN_P | TYPE_P) any_name_list
  | LARGE_P OBJECT_P numeric_only_list
  | PARAMETER qualified_name_list
  | ALL (TABLES | SEQUENCES | FUNCTIONS | PROCEDURES | ROUTINES) IN_P SCHEMA name_list
  ;

grantee_list: grantee (COMMA grantee)*;

grantee: GROUP_P? rolespec;

opt_grant_grant_option: (WITH GRANT OPTION)?;

grantrolestmt: GRANT privilege_list TO role_list opt_grant_admin_option opt_granted_by;

revokerolestmt: REVOKE (ADMIN OPTION FOR)? privilege_list FROM role_list opt_granted_by opt_drop_behavior;

opt_grant_admin_option: (WITH role_grant_option (COMMA role_grant_option)*)?;

role_grant_option: (ADMIN | INHERIT | SET) (OPTION | TRUE_P | FALSE_P);

opt_granted_by: (GRANTED BY rolespec)?;

alterdefaultprivilegesstmt: ALTER DEFAULT PRIVILEGES defacloptionlist defaclaction;

defacloptionlist: defacloption*;

defacloption
  : IN_P SCHEMA name_list
  | FOR ROLE role_list
  | FOR USER role_list
  ;

defaclaction
  : GRANT privileges ON defacl_privilege_target TO grantee_list opt_grant_grant_option
  | REVOKE (GRANT OPTION FOR)? privileges ON defacl_privilege_target FROM grantee_list opt_drop_behavior
  ;

defacl_privilege_target: TABLES | FUNCTIONS | ROUTINES | SEQUENCES | TYPES_P | SCHEMAS;

// Row security and access methods

createpolicystmt
  : CREATE POLICY name ON qualified_name rowsecuritydefaultpermissive rowsecuritydefaultforcmd
      rowsecuritydefaulttorole rowsecurityoptionalexpr rowsecurityoptionalwithcheck
  ;

alterpolicystmt
  : ALTER POLICY name ON qualified_name rowsecurityoptionaltorole rowsecurityoptionalexpr rowsecurityoptionalwithcheck
  ;

rowsecurityoptionalexpr: (USING OPEN_PAREN a_expr CLOSE_PAREN)?;

rowsecurityoptionalwithcheck: (WITH CHECK OPEN_PAREN a_expr CLOSE_PAREN)?;

rowsecuritydefaulttorole: (TO role_list)?;

rowsecurityoptionaltorole: (TO role_list)?;

rowsecuritydefaultpermissive: (AS identifier)?;

rowsecuritydefaultforcmd: (FOR row_security_cmd)?;

row_security_cmd: ALL | SELECT | INSERT | UPDATE | DELETE_P;

createamstmt: CREATE ACCESS METHOD name TYPE_P am_type HANDLER handler_name;

am_type: INDEX | TABLE;
