/**
 * PostgreSQL's statements, as scripts and dumps hold them. YugabyteDB's YSQL is the same language.
 *
 * Rules and key words have the names that PostgreSQL's own grammar gives them, with _P behind words that programming
 * languages keep for themselves. Lists are loops, not chains of nodes. A clause that isn't written leaves an empty node.
 */
parser grammar PostgresParser;

import
  PostgresTokens, PostgresNames, PostgresTypes, PostgresExpressions, PostgresQueries, PostgresData,
  PostgresTables, PostgresAlterTable, PostgresSchemaObjects, PostgresUserTypes, PostgresRoutines,
  PostgresTriggers, PostgresPlpgsql, PostgresRoles, PostgresSession, PostgresServer, PostgresObjectChanges;

/** The entry: a whole script. A statement may be empty; a psql command ends one as well as a semicolon does. */
stmtmulti: ((stmt | endtransactionstmt) (SEMI | plsqlconsolecommand))* EOF;

/** No alternative of stmt: in a routine's body, END closes the body. */
endtransactionstmt: END_P opt_transaction opt_transaction_chain;

plsqlconsolecommand: MetaCommand EndMetaCommand?;

// Where two statements fit the same text, the earlier one is taken.
stmt
  : create_table_stmt | create_table_as_stmt | alter_table_stmt | createforeigntablestmt
  | create_schema_stmt | create_index_stmt | alter_index_stmt | createseqstmt | alterseqstmt | alter_sequence_stmt
  | create_view_stmt | creatematviewstmt | refreshmatviewstmt | alter_view_stmt | createstatsstmt | alterstatsstmt
  | create_type_stmt | create_domain_stmt | altercompositetypestmt | alterenumstmt | altertypestmt | alterdomainstmt
  | define_stmt | createassertionstmt
  | createopclassstmt | createopfamilystmt | alteropfamilystmt | dropopclassstmt | dropopfamilystmt
  | alteroperatorstmt
  | altertsdictionarystmt | altertsconfigurationstmt | altercollationstmt | createconversionstmt
  | create_function_stmt | create_procedure_stmt | alterfunctionstmt | removefuncstmt | removeaggrstmt
  | removeoperstmt | dostmt | callstmt
  | createcaststmt | dropcaststmt | createtransformstmt | droptransformstmt
  | createtrigstmt | createeventtrigstmt | altereventtrigstmt | rulestmt
  | dropstmt | truncatestmt | commentstmt | seclabelstmt | rename_stmt | alterobjectdependsstmt
  | alterobjectschemastmt | alterownerstmt
  | select_stmt | insertstmt | updatestmt | deletestmt | mergestmt | copystmt | lockstmt | declarecursorstmt | fetchstmt
  | closeportalstmt
  | createrolestmt | createuserstmt | creategroupstmt | alterrolestmt | alterrolesetstmt | altergroupstmt
  | droprolestmt | dropownedstmt | reassignownedstmt
  | grantstmt | revokestmt | grantrolestmt | revokerolestmt | alterdefaultprivilegesstmt | createpolicystmt
  | alterpolicystmt | createamstmt
  | set_variable_stmt | variable_reset_stmt | variableshowstmt | constraintssetstmt | discardstmt | transactionstmt
  | notifystmt | listenstmt | unlistenstmt | checkpointstmt
  | clusterstmt | vacuumstmt | analyzestmt | reindexstmt | explainstmt | preparestmt | executestmt | deallocatestmt
  | createdbstmt | alterdatabasestmt | alterdatabasesetstmt | dropdbstmt | altersystemstmt | loadstmt
  | createplangstmt | createtablespacestmt | tablegroupstmt | altertblspcstmt | droptablespacestmt | createextensionstmt
  | alterextensionstmt | alterextensioncontentsstmt
  | createfdwstmt | alterfdwstmt | createforeignserverstmt | alterforeignserverstmt | importforeignschemastmt
  | createusermappingstmt | alterusermappingstmt | dropusermappingstmt
  | createpublicationstmt | alterpublicationstmt | createsubscriptionstmt | altersubscriptionstmt
  | dropsubscriptionstmt
  | /* nothing */
  ;

callstmt: CALL func_application;
