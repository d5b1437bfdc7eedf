parser grammar Db2Administration;

grant_statement: GRANT ~(TO | SEMICOLON | LONE_SOLIDUS)+ TO rest_of_statement;
revoke_statement: REVOKE ~(FROM | SEMICOLON | LONE_SOLIDUS)+ FROM rest_of_statement;

unread_statement
  : (CREATE (OR REPLACE)? | ALTER | DROP) (
      AUDIT POLICY | BUFFERPOOL | DATABASE PARTITION GROUP | EVENT MONITOR | MASK | MODULE | PERMISSION | ROLE | STOGROUP
      | VARIABLE
    ) rest_of_statement
  | DROP (ALIAS | SCHEMA) rest_of_statement
  ;

create_cluster
  : CREATE CLUSTER object_name LEFT_PAREN cluster_column (COMMA cluster_column)* RIGHT_PAREN cluster_option* statement_end
  ;
cluster_column: column_name datatype SORT?;
cluster_option
  : physical_attributes_clause
  | SIZE size_clause
  | TABLESPACE tablespace
  | INDEX
  | (SINGLE TABLE)? HASHKEYS UNSIGNED_INTEGER (HASH IS expression)?
  | parallel_clause
  | ROWDEPENDENCIES
  | NOROWDEPENDENCIES
  | CACHE
  | NOCACHE
  ;
