parser grammar Db2Routines;

/**
 * A body arrives as one token, from BEGIN or the declarations before it to its own END: whatever stands in it, the
 * routine is known by its head.
 */
create_function_body
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? FUNCTION function_name parameters?
      ((RETURN function_return)? (any_statement | any_statement? ROUTINE_DEFINITION any_statement?)) SEMICOLON
  ;
function_return: type_spec routine_option* (IS | AS | USING);
any_statement: ~(BEGIN | SEMICOLON | ROUTINE_DEFINITION)+;

create_procedure_body
  : CREATE (OR REPLACE)? PROCEDURE procedure_name any_statement? ROUTINE_DEFINITION any_statement? SEMICOLON
  | CREATE (OR REPLACE)? PROCEDURE procedure_name LEFT_PAREN any_statement SEMICOLON
  ;

create_trigger
  : CREATE (OR REPLACE)? TRIGGER trigger_name any_statement? (ROUTINE_DEFINITION any_statement?)? SEMICOLON
  ;

/** A block of SQL, not of PL/SQL. */
compound_statement: ROUTINE_DEFINITION SEMICOLON;

procedure_call: (callable_id | DELIMITED_ID) (PERIOD id_expression)* function_argument* (SEMICOLON | LONE_SOLIDUS | EOF);
