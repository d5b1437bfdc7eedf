parser grammar OraclePlsql;

anonymous_block: (DECLARE seq_of_declare_specs)? BEGIN seq_of_statements (EXCEPTION exception_handler+)? END SEMICOLON;

body: BEGIN seq_of_statements (EXCEPTION exception_handler+)? END label_name?;
block: DECLARE? declare_spec+ body;
declarations_and_body: DECLARE? seq_of_declare_specs? body;
exception_handler: WHEN exception_name (OR exception_name)* THEN seq_of_statements;

seq_of_statements: (statement SEMICOLON | label_declaration)+;
label_declaration: LESS_THAN_OP LESS_THAN_OP label_name GREATER_THAN_OP GREATER_THAN_OP;

statement
  : body
  | block
  | assignment_statement
  | continue_statement
  | exit_statement
  | goto_statement
  | if_statement
  | loop_statement
  | forall_statement
  | case_statement
  | raise_statement
  | return_statement
  | pipe_row_statement
  | sql_statement
  | call_statement
  | NULL_
  ;

/** Also a call: `package.procedure(1)`. */
assignment_statement: (general_element | bind_variable) (ASSIGN_OP expression)?;
call_statement: CALL routine_name function_argument? (INTO bind_variable)?;
continue_statement: CONTINUE label_name? (WHEN condition)?;
exit_statement: EXIT label_name? (WHEN condition)?;
goto_statement: GOTO label_name;

if_statement: IF condition THEN seq_of_statements elsif_part* else_part? END IF;
elsif_part: ELSIF condition THEN seq_of_statements;
else_part: ELSE seq_of_statements;

case_statement
  : CASE expression? (WHEN expression THEN seq_of_statements)+ (ELSE seq_of_statements)? END CASE label_name?
  ;

loop_statement: (WHILE condition | FOR cursor_loop_param)? LOOP seq_of_statements END LOOP label_name?;
cursor_loop_param
  : identifier IN REVERSE? concatenation DOUBLE_PERIOD concatenation
  | identifier IN (general_element | LEFT_PAREN select_statement RIGHT_PAREN)
  ;

forall_statement: FORALL index_name IN bounds_clause sql_statement (SAVE EXCEPTIONS)?;
bounds_clause
  : concatenation DOUBLE_PERIOD concatenation
  | INDICES OF general_element (BETWEEN concatenation AND concatenation)?
  | VALUES OF index_name
  ;

raise_statement: RAISE exception_name?;
return_statement: RETURN expression?;
pipe_row_statement: PIPE ROW LEFT_PAREN expression RIGHT_PAREN;

sql_statement
  : execute_immediate | data_manipulation_language_statements | cursor_manipulation_statements
  | transaction_control_statements
  ;
execute_immediate
  : EXECUTE IMMEDIATE expression
      (into_clause using_clause? | using_clause dynamic_returning_clause? | dynamic_returning_clause)?
  ;
dynamic_returning_clause: (RETURNING | RETURN) into_clause;
using_clause: USING (ASTERISK | using_element (COMMA using_element)*);
using_element: (IN OUT? | OUT)? concatenation;

cursor_manipulation_statements: close_statement | open_statement | fetch_statement | open_for_statement;
close_statement: CLOSE general_element;
open_statement: OPEN general_element;
open_for_statement: OPEN (general_element | bind_variable) FOR (select_statement | expression) using_clause?;
fetch_statement: FETCH (general_element | bind_variable) into_clause (LIMIT expression)?;

// Declarations

seq_of_declare_specs: declare_spec+;
declare_spec
  : pragma_declaration | exception_declaration | variable_declaration | subtype_declaration | cursor_declaration
  | type_declaration | procedure_spec | function_spec | procedure_body | function_body
  ;

pragma_declaration: PRAGMA identifier (LEFT_PAREN expressions RIGHT_PAREN)? SEMICOLON;
exception_declaration: identifier EXCEPTION SEMICOLON;
variable_declaration: identifier CONSTANT? type_spec (NOT NULL_)? default_value_part? SEMICOLON;
default_value_part: (DEFAULT | ASSIGN_OP) expression;
subtype_declaration
  : SUBTYPE identifier IS type_spec (RANGE expression DOUBLE_PERIOD expression)? (NOT NULL_)? SEMICOLON
  ;
cursor_declaration
  : CURSOR identifier (LEFT_PAREN parameter_spec (COMMA parameter_spec)* RIGHT_PAREN)? (RETURN type_spec)?
      (IS select_statement)? SEMICOLON
  ;
parameter_spec: identifier IN? type_spec default_value_part?;

type_declaration
  : TYPE identifier IS (table_type_def | varray_type_def | record_type_def | ref_cursor_type_def) SEMICOLON
  ;
table_type_def: TABLE OF type_spec table_indexed_by_part? (NOT NULL_)?;
table_indexed_by_part: (INDEXED | INDEX) BY type_spec;
varray_type_def: (VARRAY | VARYING? ARRAY) LEFT_PAREN expression RIGHT_PAREN OF type_spec (NOT NULL_)?;
record_type_def: RECORD LEFT_PAREN field_spec (COMMA field_spec)* RIGHT_PAREN;
field_spec: identifier type_spec (NOT? NULL_)? default_value_part?;
ref_cursor_type_def: REF CURSOR (RETURN type_spec)?;

procedure_spec: PROCEDURE identifier parameters? SEMICOLON;
procedure_body
  : PROCEDURE identifier parameters? routine_option* (IS | AS)
      (call_spec | declarations_and_body) SEMICOLON
  ;
function_spec: FUNCTION identifier parameters? RETURN type_spec PIPELINED? DETERMINISTIC? RESULT_CACHE? SEMICOLON;
function_body
  : FUNCTION identifier parameters? RETURN type_spec routine_option* (IS | AS)
      (call_spec | declarations_and_body) SEMICOLON
  ;
parameters: LEFT_PAREN parameter (COMMA parameter)* RIGHT_PAREN;
parameter: identifier (IN | OUT | INOUT | NOCOPY)* type_spec? default_value_part?;

routine_option
  : DETERMINISTIC
  | PIPELINED
  | AGGREGATE
  | result_cache_clause
  | parallel_enable_clause
  | accessible_by_clause
  | invoker_rights_clause
  | default_collation_clause
  ;

result_cache_clause: RESULT_CACHE relies_on_part?;
relies_on_part: RELIES_ON LEFT_PAREN tableview_name (COMMA tableview_name)* RIGHT_PAREN;
parallel_enable_clause: PARALLEL_ENABLE partition_by_clause?;
partition_by_clause
  : LEFT_PAREN PARTITION expression BY (ANY | (HASH | LIST | RANGE) paren_column_list) streaming_clause? RIGHT_PAREN
  ;
streaming_clause: (ORDER | CLUSTER) expression BY paren_column_list;
invoker_rights_clause: AUTHID (CURRENT_USER | DEFINER);
accessible_by_clause: ACCESSIBLE BY LEFT_PAREN accessor RIGHT_PAREN;
accessor: unit_kind? unit_name;
unit_kind: FUNCTION | PACKAGE | PROCEDURE | TRIGGER | TYPE;
unit_name: id_expression (PERIOD id_expression)*;

call_spec: LANGUAGE (JAVA NAME CHAR_STRING | c_spec);
c_spec: C_LETTER (NAME CHAR_STRING)? LIBRARY identifier c_agent_in_clause? (WITH CONTEXT)? c_parameters_clause?;
c_agent_in_clause: AGENT IN LEFT_PAREN expressions RIGHT_PAREN;
c_parameters_clause: PARAMETERS LEFT_PAREN (expressions | PERIOD PERIOD PERIOD) RIGHT_PAREN;
