parser grammar Db2Administration;

grant_statement: GRANT ~(TO | SEMICOLON | LONE_SOLIDUS)+ TO rest_of_statement statement_end;
revoke_statement: REVOKE ~(FROM | SEMICOLON | LONE_SOLIDUS)+ FROM rest_of_statement statement_end;

role_clause: ALL (EXCEPT id_expression (COMMA id_expression)*)* | id_expression (COMMA id_expression)*;

audit_statement
  : AUDIT POLICY id_expression ((BY | EXCEPT) id_expression (COMMA id_expression)*)? (WHENEVER NOT? SUCCESSFUL)?
      statement_end
  | AUDIT CONTEXT NAMESPACE id_expression ATTRIBUTES id_expression (COMMA id_expression)* auditing_by_clause?
      statement_end
  | AUDIT (
      audit_schema_object_clause
      | audit_operation (COMMA audit_operation)* (auditing_by_clause | IN SESSION CURRENT)?
      | DIRECT_PATH auditing_by_clause
    ) (BY (SESSION | ACCESS))? (WHENEVER NOT? SUCCESSFUL)? container_clause? statement_end
  ;
audit_operation: ~(BY | COMMA | DIRECT_PATH | IN | LONE_SOLIDUS | NAMESPACE | ON | POLICY | SEMICOLON | WHENEVER)+;

alter_session
  : ALTER SESSION (
      ADVISE (COMMIT | ROLLBACK | NOTHING)
      | CLOSE DATABASE LINK id_expression
      | enable_or_disable (COMMIT IN PROCEDURE | GUARD)
      | (enable_or_disable | FORCE) PARALLEL (DML | DDL | QUERY) (PARALLEL (numeric | id_expression))?
      | SET compiler_parameters_clause
    ) statement_end
  ;

analyze_statement
  : ANALYZE ((TABLE tableview_name | INDEX index_name) partition_extension_clause? | CLUSTER object_name) (
      VALIDATE (REF UPDATE (SET DANGLING TO NULL_)? | STRUCTURE (CASCADE FAST?)? (OFFLINE | ONLINE)* into_clause?)
      | LIST CHAINED ROWS into_clause?
      | DELETE SYSTEM? STATISTICS
    ) statement_end
  ;

/** Statements that mean nothing to a model and have no clause worth a rule. */
unread_statement
  : (CREATE (OR REPLACE)? | ALTER | DROP) (
      AUDIT POLICY | BUFFERPOOL | DATABASE PARTITION GROUP | EVENT MONITOR | MASK | METHOD | MODULE | NICKNAME
      | PERMISSION | ROLE | SECURITY (LABEL | POLICY) | SERVER | SERVICE CLASS | STOGROUP | THRESHOLD | TRUSTED CONTEXT
      | USER MAPPING | VARIABLE | WORKLOAD | WRAPPER
    ) rest_of_statement
  | CREATE DATABASE rest_of_statement
  | DROP (ALIAS | DATABASE | MATERIALIZED VIEW | PUBLIC? SYNONYM | SCHEMA | TABLESPACE | USER) rest_of_statement
  | ALTER SCHEMA rest_of_statement
  | DECLARE (GLOBAL TEMPORARY TABLE | id_expression CURSOR) rest_of_statement
  | (LABEL ON | TRANSFER OWNERSHIP) rest_of_statement
  ;

create_cluster
  : CREATE CLUSTER object_name LEFT_PAREN cluster_column (COMMA cluster_column)* RIGHT_PAREN cluster_option*
      statement_end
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
