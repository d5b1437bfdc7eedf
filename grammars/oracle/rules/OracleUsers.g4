parser grammar OracleUsers;

create_user: CREATE USER if_not_exists? id_expression user_option* statement_end;
alter_user
  : ALTER USER id_expression (COMMA id_expression)* (
      user_option
      | user_default_role_clause
      | alter_user_editions_clause
      | container_data_clause
      | (GRANT | REVOKE) CONNECT THROUGH rest_of_statement
    )* statement_end
  ;
user_option
  : alter_identified_by
  | identified_other_clause
  | no_authentication
  | user_tablespace_clause
  | quota_clause
  | profile_clause
  | password_expire_clause
  | user_lock_clause
  | user_editions_clause
  | container_clause
  | default_collation_clause
  ;

alter_identified_by: IDENTIFIED BY (VALUES quoted_string | id_expression)? (REPLACE id_expression)?;
identified_other_clause: IDENTIFIED (EXTERNALLY | GLOBALLY) (AS quoted_string)?;
no_authentication: NO AUTHENTICATION;
user_tablespace_clause: (DEFAULT | TEMPORARY) TABLESPACE id_expression;
quota_clause: QUOTA (size_clause | UNLIMITED) ON id_expression;
profile_clause: PROFILE (DEFAULT | id_expression | CHAR_STRING);
password_expire_clause: PASSWORD EXPIRE;
user_lock_clause: ACCOUNT (LOCK | UNLOCK);
user_editions_clause: ENABLE EDITIONS;
alter_user_editions_clause: user_editions_clause (FOR regular_id (COMMA regular_id)*)? FORCE?;
container_clause: CONTAINER EQUALS_OP (CURRENT | ALL);

user_default_role_clause: DEFAULT ROLE (NONE | role_clause);
role_clause: ALL (EXCEPT id_expression (COMMA id_expression)*)? | id_expression (COMMA id_expression)*;

container_data_clause: set_container_data | add_rem_container_data (FOR object_name)?;
set_container_data: SET CONTAINER_DATA EQUALS_OP (ALL | DEFAULT | container_names);
add_rem_container_data: (ADD | REMOVE) CONTAINER_DATA EQUALS_OP container_names;
container_names: LEFT_PAREN id_expression (COMMA id_expression)* RIGHT_PAREN;

// Rights

grant_statement: (GRANT | REVOKE) rest_of_statement;
set_role_command: SET ROLE (NONE | role_clause);
alter_session: ALTER (SESSION | SYSTEM) rest_of_statement;

audit_statement
  : (AUDIT | NOAUDIT) (audit_schema_object_clause | audit_operation (COMMA audit_operation)*) auditing_by_clause?
      (BY (SESSION | ACCESS))? (WHENEVER NOT? SUCCESSFUL)? (CONTAINER EQUALS_OP (CURRENT | ALL))?
  | (AUDIT | NOAUDIT) POLICY rest_of_statement
  ;
audit_operation: ~(COMMA | BY | ON | WHENEVER | SEMICOLON | LONE_SOLIDUS)+;
audit_schema_object_clause: (sql_operation (COMMA sql_operation)* | ALL) auditing_on_clause;
sql_operation
  : ALTER | AUDIT | COMMENT | DELETE | EXECUTE | FLASHBACK | GRANT | INDEX | INSERT | LOCK | READ | RENAME | SELECT
  | UPDATE
  ;
auditing_on_clause
  : ON (object_name | DIRECTORY regular_id | MINING MODEL object_name | SQL TRANSLATION PROFILE object_name | DEFAULT)
  ;
auditing_by_clause: BY id_expression (COMMA id_expression)*;
