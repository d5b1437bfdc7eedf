parser grammar Db2Routines;

/**
 * A body arrives as one token, from BEGIN or the declarations before it to its own END: whatever stands in it, the
 * routine is known by its head.
 */
create_function_body
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? FUNCTION function_name function_parameters? (
      RETURN function_return (call_spec | type_name | ROUTINE_DEFINITION any_statement?)
      | (RETURNS type_spec)? any_statement? ROUTINE_DEFINITION any_statement?
      | RETURNS type_spec any_statement
      | ~(BEGIN | LEFT_PAREN | ROUTINE_DEFINITION | SEMICOLON) any_statement?
    ) SEMICOLON
  ;
function_parameters: LEFT_PAREN (function_parameter (COMMA function_parameter)*)? RIGHT_PAREN;
function_parameter: parameter_part+;
parameter_part: ~(COMMA | LEFT_PAREN | RIGHT_PAREN | SEMICOLON) | LEFT_PAREN (parameter_part | COMMA)* RIGHT_PAREN;
function_return: type_spec routine_option* (IS | AS | USING);
any_statement: ~(BEGIN | SEMICOLON | ROUTINE_DEFINITION)+;

drop_function: DROP SPECIFIC? FUNCTION if_exists? function_name type_list? statement_end;
drop_procedure: DROP SPECIFIC? PROCEDURE if_exists? procedure_name type_list? statement_end;
type_list: LEFT_PAREN (type_spec (COMMA type_spec)*)? RIGHT_PAREN;

create_procedure_body
  : CREATE (OR REPLACE)? PROCEDURE procedure_name any_statement? ROUTINE_DEFINITION any_statement? SEMICOLON
  ;

create_trigger
  : CREATE (OR REPLACE)? TRIGGER trigger_name any_statement? (ROUTINE_DEFINITION any_statement?)? SEMICOLON
  ;

alter_trigger
  : ALTER TRIGGER trigger_name (
      ENABLE
      | DISABLE
      | RENAME TO trigger_name
      | COMPILE DEBUG? compiler_parameters_clause* (REUSE SETTINGS)?
    ) statement_end
  ;

/** A block that stands alone. */
compound_statement: ROUTINE_DEFINITION SEMICOLON;

/** Without CALL. The tokenizer knows that a name at the beginning of a statement is none of the statement before. */
procedure_call: CALLED_NAME (PERIOD id_expression)* function_argument*;
