parser grammar PostgresTriggers;

// Triggers

createtrigstmt
  : CREATE opt_or_replace TRIGGER name triggeractiontime triggerevents ON qualified_name
      triggerreferencing triggerforspec triggerwhen
      EXECUTE function_or_procedure func_name OPEN_PAREN triggerfuncargs CLOSE_PAREN
  | CREATE opt_or_replace CONSTRAINT TRIGGER name AFTER triggerevents ON qualified_name
      optconstrfromtable constraint_attribute_spec FOR EACH ROW triggerwhen
      EXECUTE function_or_procedure func_name OPEN_PAREN triggerfuncargs CLOSE_PAREN
  ;

triggeractiontime
  : BEFORE
  | AFTER
  | INSTEAD OF
  ;

triggerevents: triggeroneevent (OR triggeroneevent)*;

triggeroneevent
  : INSERT
  | DELETE_P
  | UPDATE (OF column_list)?
  | TRUNCATE
  ;

triggerreferencing: (REFERENCING triggertransitions)?;

triggertransitions: triggertransition+;

triggertransition: transitionoldornew transitionrowortable opt_as transitionrelname;

transitionoldornew: NEW | OLD;

transitionrowortable: TABLE | ROW;

transitionrelname: colid;

triggerforspec: (FOR triggerforopteach triggerfortype)?;

triggerforopteach: EACH?;

triggerfortype: ROW | STATEMENT;

triggerwhen: (WHEN OPEN_PAREN a_expr CLOSE_PAREN)?;

function_or_procedure: FUNCTION | PROCEDURE;

triggerfuncargs: triggerfuncarg? (COMMA triggerfuncarg)*;

triggerfuncarg: integer_const | float_const | string_const | collabel;

optconstrfromtable: (FROM qualified_name)?;

constraint_attribute_spec: constraint_attribute_element*;

constraint_attribute_element
  : NOT? DEFERRABLE
  | INITIALLY (IMMEDIATE | DEFERRED)
  | NOT VALID
  | NO INHERIT
  | NOT? ENFORCED
  ;

createeventtrigstmt
  : CREATE EVENT TRIGGER name ON collabel (WHEN event_trigger_when_list)? EXECUTE function_or_procedure func_name
      OPEN_PAREN CLOSE_PAREN
  ;

event_trigger_when_list: event_trigger_when_item (AND event_trigger_when_item)*;

event_trigger_when_item: colid IN_P OPEN_PAREN event_trigger_value_list CLOSE_PAREN;

event_trigger_value_list: string_const (COMMA string_const)*;

altereventtrigstmt: ALTER EVENT TRIGGER name enable_trigger;

enable_trigger
  : ENABLE_P REPLICA?
  | ENABLE_P ALWAYS
  | DISABLE_P
  ;

// Rules

rulestmt: CREATE opt_or_replace RULE name AS ON event TO qualified_name where_clause DO opt_instead ruleactionlist;

ruleactionlist
  : NOTHING
  | ruleactionstmt
  | OPEN_PAREN ruleactionmulti CLOSE_PAREN
  ;

ruleactionmulti: ruleactionstmtOrEmpty (SEMI ruleactionstmtOrEmpty)*;

ruleactionstmt: select_stmt | insertstmt | updatestmt | deletestmt | notifystmt;

ruleactionstmtOrEmpty: ruleactionstmt?;

event: SELECT | UPDATE | DELETE_P | INSERT;

opt_instead
  : INSTEAD
  | ALSO
  | /* nothing */
  ;
