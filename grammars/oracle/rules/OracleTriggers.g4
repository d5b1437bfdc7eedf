parser grammar OracleTriggers;

create_trigger
  : CREATE (OR REPLACE)? editioning_clause? TRIGGER trigger_name
      (simple_dml_trigger | compound_dml_trigger | non_dml_trigger) trigger_follows_clause? (ENABLE | DISABLE)?
      trigger_when_clause? trigger_body statement_end
  ;
editioning_clause: EDITIONING | EDITIONABLE EDITIONING? | NONEDITIONABLE;
trigger_follows_clause: FOLLOWS trigger_name (COMMA trigger_name)*;
trigger_when_clause: WHEN LEFT_PAREN condition RIGHT_PAREN;

simple_dml_trigger: (BEFORE | AFTER | INSTEAD OF) dml_event_clause referencing_clause? for_each_row?;
for_each_row: FOR EACH ROW;
compound_dml_trigger: FOR dml_event_clause referencing_clause?;
dml_event_clause: dml_event_element (OR dml_event_element)* ON dml_event_nested_clause? tableview_name;
dml_event_element: (DELETE | INSERT | UPDATE) (OF column_list)?;
dml_event_nested_clause: NESTED TABLE tableview_name OF;
referencing_clause: REFERENCING referencing_element+;
referencing_element: (NEW | OLD | PARENT) column_alias;

non_dml_trigger: (BEFORE | AFTER) non_dml_event (OR non_dml_event)* ON (DATABASE | (schema_name PERIOD)? SCHEMA);
non_dml_event
  : ALTER | ANALYZE | ASSOCIATE STATISTICS | AUDIT | COMMENT | CREATE | DDL | DISASSOCIATE STATISTICS | DROP | GRANT
  | NOAUDIT | RENAME | REVOKE | TRUNCATE | DB_ROLE_CHANGE | LOGOFF | LOGON | SERVERERROR | SHUTDOWN | STARTUP | SUSPEND
  ;

trigger_body: COMPOUND TRIGGER | CALL identifier | compound_trigger_block | trigger_block;
trigger_block: (DECLARE declare_spec*)? body;
compound_trigger_block: COMPOUND TRIGGER seq_of_declare_specs? timing_point_section+ END trigger_name?;
timing_point_section: timing_point IS declarations_and_body timing_point SEMICOLON;
timing_point: (BEFORE | AFTER) (STATEMENT | EACH ROW) | INSTEAD OF EACH ROW;

alter_trigger
  : ALTER TRIGGER trigger_name (
      ENABLE
      | DISABLE
      | RENAME TO id_expression
      | EDITIONABLE
      | NONEDITIONABLE
      | COMPILE DEBUG? compiler_parameters_clause* reuse_settings?
    ) statement_end
  ;
drop_trigger: DROP TRIGGER if_exists? trigger_name statement_end;
