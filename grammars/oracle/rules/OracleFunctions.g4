parser grammar OracleFunctions;

general_element: general_element_part (PERIOD general_element_part)*;

/** A name or a call: `schema.package.function(1, 2)`. */
general_element_part
  : identifier (PERIOD id_expression)* (AT_SIGN link_name)? (PERCENT id_expression)?
      (function_argument+ analytic_part*)?
  ;

/** Of any function that has no rule below. Words may stand among its arguments, as in TRIM(LEADING '0' FROM a). */
function_argument
  : LEFT_PAREN (
      (DISTINCT | UNIQUE | ALL)? (ASTERISK | argument (COMMA argument)*)
          (respect_or_ignore_nulls | order_by_clause | overflow_clause)*
    )? RIGHT_PAREN
  ;
overflow_clause: ON OVERFLOW (ERROR | TRUNCATE quoted_string? ((WITH | WITHOUT) COUNT)?);

argument
  : (identifier EQUALS_OP GREATER_THAN_OP)? expression argument_detail*
  | (LEADING | TRAILING | BOTH) expression? FROM expression
  ;

argument_detail
  : FROM expression
  | AS (type_spec | quoted_string)
  | USING (select_list_elements (COMMA select_list_elements)* | ASTERISK)
  | DEFAULT expression ON CONVERSION ERROR
  | xml_passing_clause RETURNING CONTENT (NULL_ ON EMPTY)?
  ;

analytic_part
  : respect_or_ignore_nulls
  | FROM (FIRST | LAST)
  | WITHIN GROUP LEFT_PAREN order_by_clause RIGHT_PAREN
  | KEEP LEFT_PAREN DENSE_RANK (FIRST | LAST) order_by_clause RIGHT_PAREN
  | over_clause
  ;

respect_or_ignore_nulls: (IGNORE | RESPECT) NULLS;
over_clause: OVER LEFT_PAREN query_partition_clause? (order_by_clause windowing_clause?)? RIGHT_PAREN;
windowing_clause: (ROWS | RANGE) (BETWEEN windowing_elements AND windowing_elements | windowing_elements);
windowing_elements: UNBOUNDED PRECEDING | CURRENT ROW | concatenation (PRECEDING | FOLLOWING);

literal: CHAR_STRING | string_function | numeric | MAXVALUE;
string_function: (CHR | DECODE | NVL | SUBSTR | TO_CHAR | TRIM | TO_DATE) function_argument;

standard_function: json_function | xml_function;

// JSON

json_function
  : JSON_ARRAY LEFT_PAREN (json_array_element (COMMA json_array_element)*)? json_on_null_clause? json_return_clause?
      STRICT? RIGHT_PAREN
  | JSON_ARRAYAGG LEFT_PAREN json_array_element order_by_clause? json_on_null_clause? json_return_clause? STRICT?
      RIGHT_PAREN
  | JSON_OBJECT LEFT_PAREN json_object_content RIGHT_PAREN
  | JSON_OBJECTAGG LEFT_PAREN json_object_content RIGHT_PAREN
  | JSON_QUERY LEFT_PAREN json_input json_query_returning_clause json_query_wrapper_clause? json_query_on_error_clause?
      json_query_on_empty_clause? RIGHT_PAREN
  | JSON_VALUE LEFT_PAREN json_input json_value_return_clause?
      (json_value_on_error_clause | json_value_on_mismatch_clause | TYPE LEFT_PAREN (STRICT | LAX) RIGHT_PAREN)*
      RIGHT_PAREN
  | JSON_EXISTS LEFT_PAREN json_input (PASSING json_passed_value (COMMA json_passed_value)*)?
      ((TRUE | FALSE | ERROR) ON (ERROR | EMPTY))* RIGHT_PAREN
  | JSON_SERIALIZE LEFT_PAREN expression json_return_clause? PRETTY? ASCII? TRUNCATE? json_query_on_error_clause?
      RIGHT_PAREN
  | JSON_TRANSFORM LEFT_PAREN expression (COMMA json_transform_op)+ json_return_clause? RIGHT_PAREN
  ;

json_input: expression (FORMAT JSON)? (COMMA CHAR_STRING)?;
json_passed_value: expression AS identifier;
json_object_content
  : (json_object_entry (COMMA json_object_entry)* | ASTERISK)? json_on_null_clause? json_return_clause? STRICT?
      (WITH UNIQUE KEYS)?
  ;
json_object_entry: KEY? expression ((VALUE | IS | COLON) expression)? (FORMAT JSON)?;
json_array_element: expression (FORMAT JSON)?;
json_on_null_clause: (NULL_ | ABSENT) ON NULL_;
json_return_clause: RETURNING json_query_return_type;
json_query_returning_clause: (RETURNING json_query_return_type)? PRETTY? ASCII?;
json_query_return_type: VARCHAR2 (LEFT_PAREN UNSIGNED_INTEGER (BYTE | CHAR)? RIGHT_PAREN)? | CLOB | BLOB;
json_query_wrapper_clause: WITHOUT ARRAY? WRAPPER | WITH (UNCONDITIONAL | CONDITIONAL)? ARRAY? WRAPPER;
json_query_on_error_clause: (ERROR | NULL_ | EMPTY | EMPTY ARRAY | EMPTY OBJECT) ON ERROR;
json_query_on_empty_clause: (ERROR | NULL_ | EMPTY | EMPTY ARRAY | EMPTY OBJECT) ON EMPTY;
json_value_return_clause: RETURNING json_value_return_type? ASCII?;
json_value_return_type: datatype | SDO_GEOMETRY | type_name (USING CASESENSITIVE MAPPING)?;
json_value_on_error_clause: (ERROR | NULL_ | DEFAULT expression) ON (ERROR | EMPTY);
json_value_on_mismatch_clause
  : (IGNORE | ERROR | NULL_) ON MISMATCH (LEFT_PAREN (MISSING DATA | EXTRA DATA | TYPE ERROR) RIGHT_PAREN)?
  ;

json_transform_op
  : REMOVE CHAR_STRING ((IGNORE | ERROR) ON MISSING)?
  | (INSERT | REPLACE | APPEND | SET) CHAR_STRING EQUALS_OP expression (FORMAT JSON)?
      ((IGNORE | ERROR | REPLACE | CREATE | NULL_ | REMOVE) ON (EXISTING | MISSING | NULL_))*
  | RENAME CHAR_STRING WITH CHAR_STRING ((IGNORE | ERROR) ON MISSING)?
  | KEEP CHAR_STRING (COMMA CHAR_STRING)* ((IGNORE | ERROR) ON MISSING)?
  ;

json_table_clause
  : JSON_TABLE LEFT_PAREN json_input ((ERROR | NULL_) ON (ERROR | EMPTY))* json_column_clause RIGHT_PAREN
  ;

json_column_clause: COLUMNS LEFT_PAREN json_column_definition (COMMA json_column_definition)* RIGHT_PAREN;

json_column_definition
  : NESTED PATH? CHAR_STRING json_column_clause
  | identifier FOR ORDINALITY
  | identifier datatype? (EXISTS | FORMAT JSON json_query_wrapper_clause?)? TRUNCATE?
      (PATH (CHAR_STRING | column_name))? json_value_on_error_clause*
  ;

// XML

xml_function
  : XMLELEMENT LEFT_PAREN (ENTITYESCAPING | NOENTITYESCAPING)? (NAME | EVALNAME)? expression
      (COMMA xml_attributes_clause)? (COMMA expression column_alias?)* RIGHT_PAREN
  | XMLROOT LEFT_PAREN expression COMMA VERSION (NO VALUE | expression) (COMMA STANDALONE (YES | NO VALUE?))?
      RIGHT_PAREN
  | XMLSERIALIZE LEFT_PAREN (DOCUMENT | CONTENT) expression (AS datatype)? (ENCODING concatenation)?
      (VERSION concatenation)? (NO INDENT | INDENT (SIZE EQUALS_OP concatenation)?)? ((HIDE | SHOW) DEFAULTS)?
      RIGHT_PAREN
  ;

xml_attributes_clause
  : XMLATTRIBUTES LEFT_PAREN (ENTITYESCAPING | NOENTITYESCAPING)? (NOSCHEMACHECK | SCHEMACHECK)?
      xml_multiuse_expression_element (COMMA xml_multiuse_expression_element)* RIGHT_PAREN
  ;
xml_multiuse_expression_element: expression (AS (id_expression | EVALNAME concatenation))?;

xmltable
  : XMLTABLE LEFT_PAREN (xml_namespaces_clause COMMA)? concatenation xml_passing_clause? (RETURNING SEQUENCE BY REF)?
      (COLUMNS xml_table_column (COMMA xml_table_column)*)? RIGHT_PAREN (PERIOD general_element_part)?
  ;

xml_namespaces_clause
  : XMLNAMESPACES LEFT_PAREN (concatenation column_alias)? (COMMA concatenation column_alias)*
      xml_general_default_part? RIGHT_PAREN
  ;
xml_general_default_part: DEFAULT concatenation;
xml_passing_clause: PASSING (BY VALUE)? expression column_alias? (COMMA expression column_alias?)*;
xml_table_column
  : identifier (
      FOR ORDINALITY
      | type_spec (LEFT_PAREN SEQUENCE RIGHT_PAREN BY REF)? (PATH concatenation)? (DEFAULT concatenation)?
    )
  ;
