parser grammar Db2ObjectTypes;

/** Of a method: a name and its type, and nothing more. */
type_parameters: LEFT_PAREN type_parameter (COMMA type_parameter)* RIGHT_PAREN;
type_parameter: identifier type_spec;

type_procedure_spec: PROCEDURE procedure_name type_parameters ((IS | AS) call_spec)?;
type_function_spec
  : FUNCTION function_name type_parameters? RETURN (type_spec | SELF AS RESULT)
      ((IS | AS) call_spec | EXTERNAL VARIABLE? NAME expression)?
  ;
constructor_parameters: LEFT_PAREN SELF IN OUT type_spec (COMMA type_parameter)+ RIGHT_PAREN;
