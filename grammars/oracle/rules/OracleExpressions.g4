parser grammar OracleExpressions;

expressions: expression (COMMA expression)*;

expression: CURSOR LEFT_PAREN subquery RIGHT_PAREN | logical_expression;

condition: expression;

/** Nobody looks into it: it only has to end where its parentheses do. */
any_expression: any_expression_part+;
any_expression_part: ~(LEFT_PAREN | RIGHT_PAREN | SEMICOLON) | LEFT_PAREN any_expression_part* RIGHT_PAREN;

logical_expression
  : unary_logical_expression
  | logical_expression AND logical_expression
  | logical_expression OR logical_expression
  ;

unary_logical_expression: NOT? multiset_expression (IS NOT? logical_operation)*;

logical_operation
  : NULL_
  | NAN
  | INFINITE
  | PRESENT
  | ANY
  | EMPTY
  | TRUE
  | FALSE
  | A_LETTER SET
  | JSON (FORMAT JSON)? (json_strictness | LEFT_PAREN json_strictness RIGHT_PAREN)
  | OF TYPE? LEFT_PAREN ONLY? type_name (COMMA ONLY? type_name)* RIGHT_PAREN
  ;

json_strictness: (STRICT | LAX)? ((WITH | WITHOUT) UNIQUE KEYS)?;

multiset_expression: relational_expression ((MEMBER | SUBMULTISET) OF? concatenation)?;

relational_expression: relational_expression relational_operator relational_expression | compound_expression;

relational_operator
  : EQUALS_OP
  | NOT_EQUAL_OP
  | LESS_THAN_OP EQUALS_OP?
  | GREATER_THAN_OP EQUALS_OP?
  ;

compound_expression: concatenation (NOT? range_or_pattern)?;

range_or_pattern
  : IN in_elements
  | BETWEEN concatenation AND concatenation
  | (LIKE | LIKEC | LIKE2 | LIKE4) concatenation (ESCAPE concatenation)?
  ;

in_elements
  : LEFT_PAREN subquery RIGHT_PAREN
  | LEFT_PAREN concatenation (COMMA concatenation)* RIGHT_PAREN
  | constant
  | bind_variable
  | general_element
  ;

concatenation
  : model_expression
  | concatenation AT (LOCAL | TIME ZONE concatenation)
  | concatenation DOUBLE_ASTERISK concatenation
  | concatenation (ASTERISK | SOLIDUS | MOD) concatenation
  | concatenation (PLUS_SIGN | MINUS_SIGN | BAR BAR) concatenation
  | concatenation MULTISET (EXCEPT | INTERSECT | UNION) (ALL | DISTINCT)? concatenation
  | concatenation COLLATE id_expression
  ;

model_expression
  : unary_expression (LEFT_BRACKET model_expression_element (COMMA model_expression_element)* RIGHT_BRACKET)?
  ;

model_expression_element: ANY | model_for_loop | expression;

model_for_loop
  : FOR (column_name | paren_column_list) (
      IN LEFT_PAREN (subquery | expressions) RIGHT_PAREN
      | (LIKE expression)? FROM expression TO expression (INCREMENT | DECREMENT) expression
    )
  ;

unary_expression
  : (PLUS_SIGN | MINUS_SIGN | PRIOR | CONNECT_BY_ROOT | NEW) unary_expression
  | case_expression
  | quantified_expression
  | standard_function
  | atom
  ;

case_expression
  : CASE (WHEN expression THEN expression)+ (ELSE expression)? END CASE?
  | CASE expression (WHEN expression THEN expression)+ (ELSE expression)? END CASE?
  ;

quantified_expression
  : (ALL | ANY | EXISTS | SOME) (LEFT_PAREN select_only_statement RIGHT_PAREN | LEFT_PAREN expression RIGHT_PAREN)
  ;

atom
  : bind_variable
  | constant
  | general_element outer_join_sign?
  | LEFT_PAREN subquery RIGHT_PAREN subquery_operation_part*
  | LEFT_PAREN expressions RIGHT_PAREN
  ;

outer_join_sign: LEFT_PAREN PLUS_SIGN RIGHT_PAREN;

bind_variable: (BINDVAR | COLON (UNSIGNED_INTEGER | id_expression)) (PERIOD general_element_part)*;

constant
  : NULL_
  | TRUE
  | FALSE
  | DEFAULT
  | numeric
  | quoted_string
  | (DATE | TIMESTAMP) quoted_string
  | INTERVAL quoted_string interval_field (TO interval_field)?
  ;

interval_field: (YEAR | MONTH | DAY | HOUR | MINUTE | SECOND) (LEFT_PAREN numeric (COMMA numeric)? RIGHT_PAREN)?;
