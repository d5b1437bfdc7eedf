parser grammar OracleRoutines;

/**
 * The definition arrives as one token, from the declarations to the last END: whatever stands in it, the function is
 * known by its head.
 */
create_function_body
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? FUNCTION if_not_exists? function_name
      parameters? RETURN function_return
      ((IS | AS) (ROUTINE_DEFINITION | call_spec) | USING type_name) statement_end
  ;
function_return: type_spec routine_option*;

/** A function whose head is written in another way. */
unhandled_create_function
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? FUNCTION function_name rest_of_statement?
      statement_end
  ;
alter_function: ALTER FUNCTION function_name COMPILE DEBUG? compiler_parameters_clause* reuse_settings? statement_end;
drop_function: DROP FUNCTION if_exists? function_name statement_end;

create_procedure_body
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? PROCEDURE if_not_exists? procedure_name
      parameters? routine_option*
      (IS | AS) (ROUTINE_DEFINITION | call_spec | EXTERNAL) statement_end
  ;
unhandled_create_procedure
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? PROCEDURE procedure_name rest_of_statement?
      statement_end
  ;
alter_procedure
  : ALTER PROCEDURE procedure_name COMPILE DEBUG? compiler_parameters_clause* reuse_settings? statement_end
  ;
drop_procedure: DROP PROCEDURE if_exists? procedure_name statement_end;

create_package
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? PACKAGE if_not_exists? (schema_object_name PERIOD)?
      package_name package_option* (IS | AS) package_obj_spec* END package_name? statement_end
  ;
package_option: invoker_rights_clause | accessible_by_clause | default_collation_clause | sharing_clause;
package_obj_spec
  : pragma_declaration | exception_declaration | variable_declaration | subtype_declaration | cursor_declaration
  | type_declaration | procedure_spec | function_spec
  ;

create_package_body
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? PACKAGE BODY (schema_object_name PERIOD)? package_name
      (IS | AS) package_obj_body* (BEGIN seq_of_statements (EXCEPTION exception_handler+)?)? END package_name?
      statement_end
  ;
package_obj_body: declare_spec;
alter_package
  : ALTER PACKAGE (schema_object_name PERIOD)? package_name COMPILE DEBUG? (PACKAGE | BODY | SPECIFICATION)? compiler_parameters_clause*
      reuse_settings? statement_end
  ;
drop_package: DROP PACKAGE BODY? if_exists? (schema_object_name PERIOD)? package_name statement_end;

/** What its author keeps secret. Functions and procedures are taken as unhandled ones. */
wrapped_unit
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? (PACKAGE | TYPE) BODY? unit_name WRAPPED rest_of_statement
      statement_end
  ;

reuse_settings: REUSE SETTINGS (TIMESTAMP quoted_string)?;
compiler_parameters_clause: id_expression EQUALS_OP (quoted_string | numeric | id_expression);
