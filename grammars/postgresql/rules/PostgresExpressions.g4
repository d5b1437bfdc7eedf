parser grammar PostgresExpressions;

// Expressions

opt_escape: (ESCAPE a_expr)?;

/** Any value or condition. What binds tightest comes first. */
a_expr
  : c_expr
  | a_expr TYPECAST typename
  | a_expr COLLATE any_name
  | a_expr AT TIME ZONE a_expr
  | a_expr AT LOCAL
  | (PLUS | MINUS) a_expr
  | a_expr CARET a_expr
  | a_expr (STAR | SLASH | PERCENT) a_expr
  | a_expr (PLUS | MINUS) a_expr
  | a_expr qual_op a_expr
  | qual_op a_expr
  | a_expr NOT? (LIKE | ILIKE | SIMILAR TO) a_expr opt_escape
  | a_expr NOT? BETWEEN (SYMMETRIC | ASYMMETRIC)? b_expr AND a_expr
  | a_expr NOT? IN_P in_expr
  | a_expr (LT | GT | EQUAL | LESS_EQUALS | GREATER_EQUALS | NOT_EQUALS) a_expr
  | a_expr subquery_Op sub_type (select_with_parens | OPEN_PAREN a_expr CLOSE_PAREN)
  | a_expr IS NOT? DISTINCT FROM a_expr
  | a_expr IS NOT? (NULL_P | TRUE_P | FALSE_P | UNKNOWN | DOCUMENT_P | unicode_normal_form? NORMALIZED)
  | a_expr IS NOT? OF OPEN_PAREN type_list CLOSE_PAREN
  | a_expr IS NOT? JSON (ARRAY | OBJECT_P | SCALAR | VALUE_P)? ((WITH | WITHOUT) UNIQUE KEYS)?
  | a_expr (ISNULL | NOTNULL)
  | a_expr OVERLAPS row
  | NOT a_expr
  | a_expr AND a_expr
  | a_expr OR a_expr
  ;

/**
 * A value without conditions, where a word behind it must stay free for the clause around: DEFAULT 0 NOT NULL,
 * BETWEEN 1 AND 2.
 */
b_expr
  : c_expr
  | b_expr TYPECAST typename
  | (PLUS | MINUS) b_expr
  | b_expr CARET b_expr
  | b_expr (STAR | SLASH | PERCENT) b_expr
  | b_expr (PLUS | MINUS) b_expr
  | b_expr qual_op b_expr
  | b_expr (LT | GT | EQUAL | LESS_EQUALS | GREATER_EQUALS | NOT_EQUALS) b_expr
  | qual_op b_expr
  | b_expr qual_op
  | b_expr IS NOT? DISTINCT FROM b_expr
  | b_expr IS NOT? OF OPEN_PAREN type_list CLOSE_PAREN
  | b_expr IS NOT? DOCUMENT_P
  ;

/** An operand. Values in parentheses and rows begin alike: one alternative for both spares reading them twice. */
c_expr
  : columnref
  | aexprconst
  | plsqlvariablename
  | PARAM opt_indirection
  | OPEN_PAREN a_expr (CLOSE_PAREN opt_indirection | COMMA expr_list CLOSE_PAREN)
  | func_expr
  | select_with_parens opt_indirection
  | ARRAY (select_with_parens | array_expr)
  | explicit_row
  | GROUPING OPEN_PAREN expr_list CLOSE_PAREN
  | EXISTS select_with_parens
  | case_expr
  ;

plsqlvariablename: PLSQLVARIABLENAME;

// Function calls and windows

func_application
  : json_function OPEN_PAREN json_argument* CLOSE_PAREN
  | func_name OPEN_PAREN func_arguments? CLOSE_PAREN
  ;

/** JSON_TABLE(a, '$[*]' COLUMNS (b int PATH '$.b')): nobody looks in. */
json_argument
  : OPEN_PAREN json_argument* CLOSE_PAREN
  | ~(OPEN_PAREN | CLOSE_PAREN | SEMI)
  ;

func_arguments
  : (ALL | DISTINCT)? func_arg_list opt_sort_clause
  | (func_arg_list COMMA)? VARIADIC func_arg_expr opt_sort_clause
  | STAR
  ;

// A call before a string is the type of a constant: numeric(3, 1) '1.5'.
func_expr
  : func_application (string_const | within_group_clause filter_clause over_clause)
  | func_expr_common_subexpr
  ;

func_expr_windowless: func_application | func_expr_common_subexpr;

func_expr_common_subexpr
  : COLLATION FOR OPEN_PAREN a_expr CLOSE_PAREN
  | CURRENT_CATALOG
  | CURRENT_DATE
  | CURRENT_ROLE
  | CURRENT_SCHEMA
  | CURRENT_USER
  | SESSION_USER
  | USER
  | (CURRENT_TIME | CURRENT_TIMESTAMP | LOCALTIME | LOCALTIMESTAMP) (OPEN_PAREN integer_const CLOSE_PAREN)?
  | (CAST | TREAT) OPEN_PAREN a_expr AS typename CLOSE_PAREN
  | EXTRACT OPEN_PAREN (extract_arg FROM a_expr)? CLOSE_PAREN
  | NORMALIZE OPEN_PAREN a_expr (COMMA unicode_normal_form)? CLOSE_PAREN
  | OVERLAY OPEN_PAREN overlay_list CLOSE_PAREN
  | POSITION OPEN_PAREN (b_expr IN_P b_expr)? CLOSE_PAREN
  | SUBSTRING OPEN_PAREN substr_list CLOSE_PAREN
  | TRIM OPEN_PAREN (BOTH | LEADING | TRAILING)? trim_list CLOSE_PAREN
  | NULLIF OPEN_PAREN a_expr COMMA a_expr CLOSE_PAREN
  | (COALESCE | GREATEST | LEAST | XMLCONCAT) OPEN_PAREN expr_list CLOSE_PAREN
  | XMLELEMENT OPEN_PAREN NAME_P collabel (COMMA xml_attributes)? (COMMA expr_list)? CLOSE_PAREN
  | XMLEXISTS OPEN_PAREN c_expr xmlexists_argument CLOSE_PAREN
  | XMLFOREST OPEN_PAREN xml_attribute_list CLOSE_PAREN
  | XMLPARSE OPEN_PAREN document_or_content a_expr xml_whitespace_option CLOSE_PAREN
  | XMLPI OPEN_PAREN NAME_P collabel (COMMA a_expr)? CLOSE_PAREN
  | XMLROOT OPEN_PAREN a_expr COMMA xml_root_version opt_xml_root_standalone CLOSE_PAREN
  | XMLSERIALIZE OPEN_PAREN document_or_content a_expr AS simple_type_name CLOSE_PAREN
  ;

xml_root_version: VERSION_P (a_expr | NO VALUE_P);

opt_xml_root_standalone: (COMMA STANDALONE_P (YES_P | NO VALUE_P?))?;

xml_attributes: XMLATTRIBUTES OPEN_PAREN xml_attribute_list CLOSE_PAREN;

xml_attribute_list: xml_attribute_el (COMMA xml_attribute_el)*;

xml_attribute_el: a_expr (AS collabel)?;

document_or_content: CONTENT_P | DOCUMENT_P;

xml_whitespace_option
  : PRESERVE WHITESPACE_P
  | STRIP_P WHITESPACE_P
  | /* nothing */
  ;

xmlexists_argument: PASSING xml_passing_mech? c_expr xml_passing_mech?;

xml_passing_mech
  : BY REF
  | BY VALUE_P
  ;

within_group_clause: (WITHIN GROUP_P OPEN_PAREN sort_clause CLOSE_PAREN)?;

filter_clause: (FILTER OPEN_PAREN WHERE a_expr CLOSE_PAREN)?;

window_clause: (WINDOW window_definition_list)?;

window_definition_list: window_definition (COMMA window_definition)*;

window_definition: colid AS window_specification;

over_clause
  : OVER window_specification
  | OVER colid
  | /* nothing */
  ;

window_specification
  : OPEN_PAREN opt_existing_window_name opt_partition_clause opt_sort_clause opt_frame_clause CLOSE_PAREN
  ;

opt_existing_window_name: colid?;

opt_partition_clause: (PARTITION BY expr_list)?;

opt_frame_clause
  : RANGE frame_extent opt_window_exclusion_clause
  | ROWS frame_extent opt_window_exclusion_clause
  | GROUPS frame_extent opt_window_exclusion_clause
  | /* nothing */
  ;

frame_extent
  : frame_bound
  | BETWEEN frame_bound AND frame_bound
  ;

frame_bound
  : UNBOUNDED PRECEDING
  | UNBOUNDED FOLLOWING
  | CURRENT_P ROW
  | a_expr PRECEDING
  | a_expr FOLLOWING
  ;

opt_window_exclusion_clause
  : EXCLUDE CURRENT_P ROW
  | EXCLUDE GROUP_P
  | EXCLUDE TIES
  | EXCLUDE NO OTHERS
  | /* nothing */
  ;

// Rows, operators and lists

row
  : explicit_row
  | OPEN_PAREN a_expr COMMA expr_list CLOSE_PAREN
  ;

explicit_row: ROW OPEN_PAREN expr_list? CLOSE_PAREN;

sub_type: ANY | SOME | ALL;

all_op: Operator | LESS_LESS | GREATER_GREATER | mathop;

mathop: PLUS | MINUS | STAR | SLASH | PERCENT | CARET | LT | GT | EQUAL | LESS_EQUALS | GREATER_EQUALS | NOT_EQUALS;

qual_op
  : Operator
  | LESS_LESS
  | GREATER_GREATER
  | OPERATOR OPEN_PAREN any_operator CLOSE_PAREN
  ;

qual_all_op
  : all_op
  | OPERATOR OPEN_PAREN any_operator CLOSE_PAREN
  ;

subquery_Op
  : all_op
  | OPERATOR OPEN_PAREN any_operator CLOSE_PAREN
  | LIKE
  | NOT LIKE
  | ILIKE
  | NOT ILIKE
  ;

expr_list: a_expr (COMMA a_expr)*;

func_arg_list: func_arg_expr (COMMA func_arg_expr)*;

func_arg_expr: (param_name (COLON_EQUALS | EQUALS_GREATER))? a_expr;

type_list: typename (COMMA typename)*;

array_expr: OPEN_BRACKET (expr_list | array_expr_list)? CLOSE_BRACKET;

array_expr_list: array_expr (COMMA array_expr)*;

extract_arg: identifier | YEAR_P | MONTH_P | DAY_P | HOUR_P | MINUTE_P | SECOND_P | string_const;

unicode_normal_form: NFC | NFD | NFKC | NFKD;

overlay_list
  : a_expr PLACING a_expr FROM a_expr (FOR a_expr)?
  | expr_list
  ;

substr_list
  : a_expr FROM a_expr (FOR a_expr)?
  | a_expr FOR a_expr (FROM a_expr)?
  | a_expr SIMILAR a_expr ESCAPE a_expr
  | expr_list
  ;

trim_list: (a_expr? FROM)? expr_list;

// IN, CASE, columns and select lists

in_expr
  : select_with_parens
  | OPEN_PAREN expr_list CLOSE_PAREN
  ;

case_expr: CASE case_arg when_clause_list case_default END_P;

when_clause_list: when_clause+;

when_clause: WHEN a_expr THEN a_expr;

case_default: (ELSE a_expr)?;

case_arg: a_expr?;

columnref: colid indirection?;

indirection_el
  : DOT (attr_name | STAR)
  | OPEN_BRACKET (a_expr | opt_slice_bound COLON opt_slice_bound) CLOSE_BRACKET
  ;

opt_slice_bound: a_expr?;

indirection: indirection_el+;

opt_indirection: indirection_el*;

opt_target_list: target_list?;

target_list: target_el (COMMA target_el)*;

target_el
  : a_expr (AS collabel | identifier | unreserved_keyword)?
  | STAR
  ;
