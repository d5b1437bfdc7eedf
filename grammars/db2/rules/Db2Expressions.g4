parser grammar Db2Expressions;

constant
  : NULL_
  | TRUE
  | FALSE
  | DEFAULT
  | numeric
  | quoted_string
  | (DATE | TIME | TIMESTAMP) quoted_string
  | INTERVAL quoted_string interval_field (TO interval_field)?
  | special_register
  | (NEXT | PREVIOUS) VALUE FOR sequence_name
  ;

/** With its unit, a number is a length of time: `CURRENT DATE + 1 MONTH`. */
model_expression
  : unary_expression (LEFT_BRACKET model_expression_element (COMMA model_expression_element)* RIGHT_BRACKET)?
      unit_of_time?
  ;
unit_of_time
  : interval_field (TO interval_field)? | DAYS | HOURS | MICROSECOND | MICROSECONDS | MINUTES | MONTHS | SECONDS | YEARS
  ;

concatenation
  : model_expression
  | concatenation AT (LOCAL | TIME ZONE concatenation)
  | concatenation DOUBLE_ASTERISK concatenation
  | concatenation (ASTERISK | SOLIDUS | MOD) concatenation
  | concatenation (PLUS_SIGN | MINUS_SIGN | BAR BAR | CONCAT) concatenation
  | concatenation MULTISET (EXCEPT | INTERSECT | UNION) (ALL | DISTINCT)? concatenation
  | concatenation COLLATE id_expression
  ;

standard_function: json_function | xml_function | db2_xml_function;
db2_xml_function
  : XMLPARSE LEFT_PAREN (CONTENT | DOCUMENT) expression (WELLFORMED | (PRESERVE | STRIP) WHITESPACE)? RIGHT_PAREN
  | XMLEXISTS LEFT_PAREN quoted_string PASSING xml_values RIGHT_PAREN
  | XMLQUERY LEFT_PAREN quoted_string PASSING xml_values RETURNING (CONTENT | SEQUENCE) RIGHT_PAREN
  | (XMLCOLATTVAL | XMLFOREST) LEFT_PAREN xml_values RIGHT_PAREN
  ;
xml_values: xml_value (COMMA xml_value)*;
xml_value: expression (AS (identifier | EVALNAME expression))?;

/** The second one tells whether the first one has a value. */
bind_variable: variable_mark (INDICATOR? variable_mark)? (PERIOD general_element_part)*;
variable_mark: BINDVAR | COLON (UNSIGNED_INTEGER | id_expression);

quantified_expression
  : (ALL | ANY | EXISTS | MULTISET | SOME)
      (LEFT_PAREN select_only_statement RIGHT_PAREN | LEFT_PAREN expression RIGHT_PAREN)
  ;
