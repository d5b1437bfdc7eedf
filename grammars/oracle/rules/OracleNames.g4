parser grammar OracleNames;

identifier: (INTRODUCER char_set_name)? id_expression;

id_expression: regular_id | DELIMITED_ID;

/** Any word but those that the language keeps for itself. */
regular_id
  : ~(
    ALL | ALTER | AND | ANY | AS | ASC | AUDIT | BEGIN | BETWEEN | BY | CASE | CHECK | COMMENT | COMMIT
    | CONNECT | CONSTRAINT | CREATE | CURRENT | DECLARE | DEFAULT | DELETE | DESC | DISTINCT | DROP | ELSE | ELSIF | END
    | EXCLUSIVE | EXISTS | EXPLAIN | FETCH | FOR | FROM | FUNCTION | GOTO | GRANT | GROUP | HAVING | IDENTIFIED | IF
    | IN | INDEX | INSERT | INTERSECT | INTO | IS | LIKE | LOCK | LOOP | MERGE | MINUS | MODIFY | NOAUDIT | NOCOMPRESS
    | NOT | NOWAIT | NULL_ | OF | OFFLINE | ON | ONLINE | OPTION | OR | ORDER | PCTFREE | PRIOR | PROCEDURE | PUBLIC
    | REFERENCES | RENAME | RETURN | RETURNING | REVOKE | ROLLBACK | ROW | ROWS | SAVEPOINT | SELECT | SET | SHARE
    | START | SYNONYM | TABLE | THEN | TO | TRIGGER | TRUNCATE | UNION | UNIQUE | UPDATE | USING | VALUES | VIEW | WHEN
    | WHENEVER | WHERE | WITH
    // Key words only where they can't be names: the tokenizer knows
    | BULK | CROSS | FULL | INNER | JOIN | LEFT | NATURAL | OUTER | RIGHT
    // Functions with arguments of their own kinds
    | JSON_ARRAY | JSON_ARRAYAGG | JSON_EXISTS | JSON_OBJECT | JSON_OBJECTAGG | JSON_QUERY | JSON_SERIALIZE | JSON_TABLE
    | JSON_TRANSFORM | JSON_VALUE | XMLATTRIBUTES | XMLELEMENT | XMLNAMESPACES | XMLROOT | XMLSERIALIZE | XMLTABLE
    // Types of several words
    | CHARACTER_VARYING | CHAR_VARYING | DOUBLE_PRECISION | LONG_RAW | LONG_VARCHAR | NATIONAL_CHAR | NATIONAL_CHARACTER
    | NATIONAL_VARCHAR | NATIONAL_VARCHARACTER | NCHAR_VARYING | SMALL_DATETIME | SMALL_MONEY
    // What is no word
    | APPROXIMATE_NUM_LIT | BINDVAR | CHAR_STRING | DELIMITED_ID | UNSIGNED_INTEGER | ROUTINE_DEFINITION
    | PROMPT_MESSAGE | SPOOL | SQL_PLUS_LINE | START_CMD | LONE_SOLIDUS | PERCENT_TYPE | PERCENT_ROWTYPE
    | ASSIGN_OP | ASTERISK | AT_SIGN | BAR | COLON | COMMA | DOUBLE_ASTERISK | DOUBLE_PERIOD | EQUALS_OP
    | GREATER_THAN_OP | INTRODUCER | LEFT_BRACKET | LEFT_CURLY_BRACKET | LEFT_PAREN | LESS_THAN_OP | MINUS_SIGN
    | NOT_EQUAL_OP | PERCENT | PERIOD | PLUS_SIGN | RIGHT_BRACKET | RIGHT_CURLY_BRACKET | RIGHT_PAREN | SEMICOLON
    | SOLIDUS
  )
  ;

// Names of objects, with their schema

tableview_name: identifier (PERIOD id_expression)? (AT_SIGN link_name)?;
function_name: identifier (PERIOD id_expression)?;
procedure_name: identifier (PERIOD id_expression)?;
trigger_name: identifier (PERIOD id_expression)?;
index_name: identifier (PERIOD id_expression)?;
object_name: (id_expression PERIOD)? id_expression;
type_name: id_expression (PERIOD id_expression)*;
sequence_name: id_expression (PERIOD id_expression)*;
constraint_name: identifier (PERIOD id_expression)* (AT_SIGN link_name)?;
column_name: identifier (PERIOD id_expression)*;
routine_name: identifier (PERIOD id_expression)* (AT_SIGN link_name)?;
exception_name: identifier (PERIOD id_expression)*;
char_set_name: id_expression (PERIOD id_expression)*;

/** Of a database link: often with its domain. */
link_name: id_expression (PERIOD id_expression)*;

column_list: column_name (COMMA column_name)*;
paren_column_list: LEFT_PAREN column_list RIGHT_PAREN;

// Names of one word

schema_name: id_expression;
schema_object_name: id_expression;
package_name: id_expression;
partition_name: id_expression;
subpartition_name: id_expression;
synonym_name: id_expression;
synonym_schema_name: id_expression;
label_name: id_expression;
tablespace: id_expression;

/** A statement ends with a semicolon, or before the line on which the client is told to run it. */
statement_end: SEMICOLON | LONE_SOLIDUS;

/** What nobody looks into. */
rest_of_statement: ~(SEMICOLON | LONE_SOLIDUS)+;

// Text

quoted_string: CHAR_STRING;
numeric: UNSIGNED_INTEGER | APPROXIMATE_NUM_LIT;
numeric_negative: MINUS_SIGN numeric;
size_clause: UNSIGNED_INTEGER REGULAR_ID?;

if_exists: IF EXISTS;
if_not_exists: IF NOT EXISTS;
sharing_clause: SHARING EQUALS_OP (METADATA | NONE | DATA | EXTENDED DATA);
default_collation_clause: DEFAULT COLLATION (quoted_string | id_expression);
enable_or_disable: ENABLE | DISABLE;
allow_or_disallow: ALLOW | DISALLOW;
