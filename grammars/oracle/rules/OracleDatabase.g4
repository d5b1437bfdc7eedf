parser grammar OracleDatabase;

alter_database
  : ALTER DATABASE id_expression? (
      startup_clauses
      | recovery_clauses
      | database_file_clauses
      | logfile_clauses
      | controlfile_clauses
      | standby_database_clauses
      | default_settings_clause
      | instance_clauses
      | security_clause
    ) statement_end
  ;

startup_clauses
  : MOUNT ((STANDBY | CLONE) DATABASE)?
  | OPEN (READ WRITE)? resetlogs_or_noresetlogs? upgrade_or_downgrade?
  | OPEN READ ONLY
  ;
resetlogs_or_noresetlogs: RESETLOGS | NORESETLOGS;
upgrade_or_downgrade: UPGRADE | DOWNGRADE;

recovery_clauses: RECOVER rest_of_statement? | (BEGIN | END) BACKUP;

database_file_clauses
  : RENAME FILE CHAR_STRING (COMMA CHAR_STRING)* TO CHAR_STRING
  | create_datafile_clause
  | (DATAFILE | TEMPFILE) datafile_item (COMMA datafile_item)* (
      ONLINE
      | OFFLINE (FOR DROP)?
      | RESIZE size_clause
      | autoextend_clause
      | END BACKUP
      | ENCRYPT
      | DECRYPT
      | DROP (INCLUDING DATAFILES)?
    )
  ;
create_datafile_clause: CREATE DATAFILE datafile_item (COMMA datafile_item)* (AS NEW)?;
datafile_item: CHAR_STRING | UNSIGNED_INTEGER;

logfile_clauses
  : ARCHIVELOG MANUAL?
  | NOARCHIVELOG
  | NO? FORCE LOGGING
  | RENAME FILE CHAR_STRING (COMMA CHAR_STRING)* TO CHAR_STRING
  | CLEAR UNARCHIVED? LOGFILE logfile_descriptor (COMMA logfile_descriptor)* (UNRECOVERABLE DATAFILE)?
  | ADD STANDBY? LOGFILE (MEMBER | THREAD | INSTANCE | GROUP | CHAR_STRING | LEFT_PAREN) rest_of_statement?
  | drop_logfile_clauses
  | switch_logfile_clause
  | supplemental_db_logging
  ;
drop_logfile_clauses
  : DROP STANDBY? LOGFILE (logfile_descriptor (COMMA logfile_descriptor)* | MEMBER CHAR_STRING (COMMA CHAR_STRING)*)
  ;
logfile_descriptor: GROUP UNSIGNED_INTEGER | LEFT_PAREN CHAR_STRING (COMMA CHAR_STRING)* RIGHT_PAREN | CHAR_STRING;
switch_logfile_clause: SWITCH ALL LOGFILES TO BLOCKSIZE UNSIGNED_INTEGER;
supplemental_db_logging
  : (ADD | DROP) SUPPLEMENTAL LOG (DATA | supplemental_id_key_clause | DATA FOR PROCEDURAL REPLICATION)
  ;

controlfile_clauses
  : CREATE (LOGICAL | PHYSICAL)? STANDBY CONTROLFILE AS CHAR_STRING REUSE?
  | BACKUP CONTROLFILE TO (CHAR_STRING REUSE? | trace_file_clause)
  ;
trace_file_clause: TRACE (AS CHAR_STRING REUSE?)? (RESETLOGS | NORESETLOGS)?;

standby_database_clauses
  : (
      activate_standby_db_clause
      | maximize_standby_db_clause
      | register_logfile_clause
      | commit_switchover_clause
      | start_standby_clause
      | stop_standby_clause
      | convert_database_clause
    ) parallel_clause?
  ;
activate_standby_db_clause: ACTIVATE (PHYSICAL | LOGICAL)? STANDBY DATABASE (FINISH APPLY)?;
maximize_standby_db_clause: SET STANDBY DATABASE TO MAXIMIZE (PROTECTION | AVAILABILITY | PERFORMANCE);
register_logfile_clause: REGISTER (OR REPLACE)? (PHYSICAL | LOGICAL) LOGFILE;
commit_switchover_clause
  : (PREPARE | COMMIT) TO SWITCHOVER
      (TO (PHYSICAL | LOGICAL)? (PRIMARY | STANDBY) ((WITH | WITHOUT) SESSION SHUTDOWN (WAIT | NOWAIT)?)?)? CANCEL?
  ;
start_standby_clause
  : START LOGICAL STANDBY APPLY IMMEDIATE? NODELAY?
      (NEW PRIMARY regular_id | INITIAL UNSIGNED_INTEGER? | SKIP_ FAILED TRANSACTION | FINISH)?
  ;
stop_standby_clause: (STOP | ABORT) LOGICAL STANDBY APPLY;
convert_database_clause: CONVERT TO (PHYSICAL | SNAPSHOT) STANDBY;

default_settings_clause
  : DEFAULT EDITION EQUALS_OP id_expression
  | SET DEFAULT (BIGFILE | SMALLFILE) TABLESPACE
  | DEFAULT TEMPORARY? TABLESPACE id_expression
  | RENAME GLOBAL_NAME TO id_expression (PERIOD id_expression)*
  | (ENABLE | DISABLE) BLOCK CHANGE TRACKING (USING FILE CHAR_STRING REUSE?)?
  | flashback_mode_clause
  | set_time_zone_clause
  ;
set_time_zone_clause: SET (TIMEZONE | TIME_ZONE) EQUALS_OP CHAR_STRING;

instance_clauses: enable_or_disable INSTANCE CHAR_STRING;
security_clause: GUARD (ALL | STANDBY | NONE);
