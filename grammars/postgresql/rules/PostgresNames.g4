parser grammar PostgresNames;

// Names

qualified_name_list: qualified_name (COMMA qualified_name)*;

qualified_name: colid indirection?;

name_list: name (COMMA name)*;

name: colid;

attr_name: collabel;

file_name: string_const;

func_name
  : type_function_name
  | colid indirection
  ;

aexprconst
  : integer_const
  | float_const
  | string_const
  | binary_const
  | hexadecimal_const
  | func_name string_const
  | consttypename string_const
  | const_interval string_const opt_interval
  | const_interval OPEN_PAREN integer_const CLOSE_PAREN string_const
  | TRUE_P
  | FALSE_P
  | NULL_P
  ;

hexadecimal_const: HexadecimalStringConstant;

binary_const: BinaryStringConstant;

float_const: Numeric;

integer_const: Integral;

string_const: anysconst opt_uescape;

anysconst
  : StringConstant
  | UnicodeEscapeStringConstant
  | BeginDollarStringConstant DollarText* EndDollarStringConstant
  | EscapeStringConstant
  ;

opt_uescape: (UESCAPE anysconst)?;

signediconst: (PLUS | MINUS)? integer_const;

roleid: rolespec;

rolespec: nonreservedword | CURRENT_ROLE | CURRENT_USER | SESSION_USER;

role_list: rolespec (COMMA rolespec)*;

colid: identifier | unreserved_keyword | col_name_keyword | added_keyword;

type_function_name: identifier | unreserved_keyword | type_func_name_keyword;

nonreservedword: identifier | unreserved_keyword | col_name_keyword | type_func_name_keyword;

collabel
  : identifier
  | unreserved_keyword
  | /**
 * Columns and tables may have these names, functions and types not. Only single words: if a type of several could be a
 * name, what may follow a type would be anything, and learning that takes a third of a second.
 */
col_name_keyword
  | type_func_name_keyword
  | reserved_keyword
  | added_keyword
  ;

identifier
  : Identifier
  | QuotedIdentifier
  | UnicodeQuotedIdentifier opt_uescape
  | plsql_unreserved_keyword
  | plain_word
  | curly_braces_quoted_identifier
  | plsqlvariablename
  | plsqlidentifier
  ;

plsqlidentifier: PLSQLIDENTIFIER;

curly_braces_quoted_identifier
  : OPEN_DOUBLE_CURLY_SYMBOL (Identifier | unreserved_keyword) CLOSE_DOUBLE_CURLY_SYMBOL
  ;

any_name: colid attrs?;

any_name_list: any_name (COMMA any_name)*;

attrs: (DOT attr_name)+;

type_name_list: typename (COMMA typename)*;

// Key words, by what they may name. PostgreSQL's documentation has the same classes.

unreserved_keyword
  : ABORT_P | ABSOLUTE_P | ACCESS | ACTION | ADD_P | ADMIN | AFTER | AGGREGATE | ALSO | ALTER | ALWAYS | ASSERTION
  | ASSIGNMENT | AT | ATOMIC | ATTACH | ATTRIBUTE | BACKWARD | BEFORE | BEGIN_P | BY | CACHE | CALL | CALLED
  | CASCADE | CASCADED | CHAIN | CHARACTERISTICS | CHECKPOINT | CLASS | CLOSE | CLUSTER | COLUMNS | COMMENT
  | COMMENTS | COMMIT | COMMITTED | CONFIGURATION | CONFLICT | CONNECTION | CONSTRAINTS | CONTENT_P | CONTINUE_P
  | CONVERSION_P | COPY | COST | CSV | CUBE | CURRENT_P | CURSOR | CYCLE | DATABASE | DATA_P | DAY_P | DEALLOCATE
  | DECLARE | DEFAULTS | DEFERRED | DEFINER | DELETE_P | DELIMITER | DELIMITERS | DEPENDS | DETACH | DICTIONARY
  | DISABLE_P | DISCARD | DOCUMENT_P | DOMAIN_P | DOUBLE_P | DROP | EACH | ENABLE_P | ENCODING | ENCRYPTED
  | ENUM_P | ESCAPE | EVENT | EXCLUDE | EXCLUDING | EXCLUSIVE | EXECUTE | EXPLAIN | EXPRESSION | EXTENSION
  | EXTERNAL | FAMILY | FILTER | FIRST_P | FOLLOWING | FORCE | FORWARD | FUNCTION | FUNCTIONS | GENERATED | GLOBAL
  | GRANTED | GROUPS | HANDLER | HASH | HEADER_P | HOLD | HOUR_P | IDENTITY_P | IF_P | IMMEDIATE | IMMUTABLE
  | IMPLICIT_P | IMPORT_P | INCLUDE | INCLUDING | INCREMENT | INDEX | INDEXES | INHERIT | INHERITS | INLINE_P
  | INPUT_P | INSENSITIVE | INSERT | INSTEAD | INVOKER | ISOLATION | KEY | LABEL | LANGUAGE | LARGE_P | LAST_P
  | LEAKPROOF | LEVEL | LISTEN | LOAD | LOCAL | LOCATION | LOCKED | LOCK_P | LOGGED | MAPPING | MATCH
  | MATERIALIZED | MAXVALUE | METHOD | MINUTE_P | MINVALUE | MODE | MONTH_P | MOVE | NAMES | NAME_P | NEW | NEXT
  | NFC | NFD | NFKC | NFKD | NO | NORMALIZED | NOTHING | NOTIFY | NOWAIT | NULLS_P | OBJECT_P | OF | OFF | OIDS
  | OLD | OPERATOR | OPTION | OPTIONS | ORDINALITY | OTHERS | OVER | OVERRIDING | OWNED | OWNER | PARALLEL
  | PARSER | PARTIAL | PARTITION | PASSING | PASSWORD | PLANS | POLICY | PRECEDING | PREPARE | PREPARED | PRESERVE
  | PRIOR | PRIVILEGES | PROCEDURAL | PROCEDURE | PROCEDURES | PROGRAM | PUBLICATION | QUOTE | RANGE | READ
  | REASSIGN | RECHECK | RECURSIVE | REF | REFERENCING | REFRESH | REINDEX | RELATIVE_P | RELEASE | RENAME
  | REPEATABLE | REPLACE | REPLICA | RESET | RESTART | RESTRICT | RETURNS | REVOKE | ROLE | ROLLBACK | ROLLUP
  | ROUTINE | ROUTINES | ROWS | RULE | SAVEPOINT | SCHEMA | SCHEMAS | SCROLL | SEARCH | SECOND_P | SECURITY
  | SEQUENCE | SEQUENCES | SERIALIZABLE | SERVER | SESSION | SET | SETS | SHARE | SHOW | SIMPLE | SKIP_P
  | SNAPSHOT | SQL_P | STABLE | STANDALONE_P | START | STATEMENT | STATISTICS | STDIN | STDOUT | STORAGE | STORED
  | STRICT_P | STRIP_P | SUBSCRIPTION | SUPPORT | SYSID | SYSTEM_P | TABLES | TABLESPACE | TEMP | TEMPLATE
  | TEMPORARY | TEXT_P | TIES | TRANSACTION | TRANSFORM | TRIGGER | TRUNCATE | TRUSTED | TYPES_P | TYPE_P
  | UESCAPE | UNBOUNDED | UNCOMMITTED | UNENCRYPTED | UNKNOWN | UNLISTEN | UNLOGGED | UNTIL | UPDATE | VACUUM
  | VALID | VALIDATE | VALIDATOR | VALUE_P | VARYING | VERSION_P | VIEW | VIEWS | VOLATILE | WHITESPACE_P | WITHIN
  | WITHOUT | WORK | WRAPPER | WRITE | XML_P | YEAR_P | YES_P | ZONE
  ;

col_name_keyword
  : BETWEEN | BIGINT | BIT | BOOLEAN_P | CHARACTER | CHAR_P | COALESCE | DEC | DECIMAL_P | EXISTS | EXTRACT
  | FLOAT_P | GREATEST | GROUPING | INOUT | INT64 | INTEGER | INTERVAL | INT_P | LEAST | NATIONAL | NCHAR | NONE
  | NORMALIZE | NULLIF | NUMERIC | OUT_P | OVERLAY | POSITION | PRECISION | REAL | ROW | SETOF | SMALLINT
  | SUBSTRING | TIME | TIMESTAMP | TREAT | TRIM | VALUES | VARCHAR | XMLATTRIBUTES | XMLCONCAT | XMLELEMENT
  | XMLEXISTS | XMLFOREST | XMLNAMESPACES | XMLPARSE | XMLPI | XMLROOT | XMLSERIALIZE | XMLTABLE
  ;

/** The other way round. */
type_func_name_keyword
  : AUTHORIZATION | BINARY | COLLATION | CONCURRENTLY | CROSS | CURRENT_SCHEMA | FREEZE | FULL | ILIKE | INNER_P
  | IS | ISNULL | JOIN | LEFT | LIKE | NATURAL | NOTNULL | OUTER_P | OVERLAPS | RIGHT | SIMILAR | TABLESAMPLE
  | VERBOSE
  ;

/** Only labels behind AS, and names behind a dot. */
reserved_keyword
  : ALL | ANALYSE | ANALYZE | AND | ANY | ARRAY | AS | ASC | ASYMMETRIC | BOTH | CASE | CAST | CHECK | COLLATE
  | COLUMN | CONSTRAINT | CREATE | CURRENT_CATALOG | CURRENT_DATE | CURRENT_ROLE | CURRENT_TIME
  | CURRENT_TIMESTAMP | CURRENT_USER | DEFAULT | DEFERRABLE | DESC | DISTINCT | DO | ELSE | END_P | EXCEPT
  | FALSE_P | FETCH | FOR | FOREIGN | FROM | GRANT | GROUP_P | HAVING | INITIALLY | INTERSECT | IN_P | LATERAL_P
  | LEADING | LIMIT | LOCALTIME | LOCALTIMESTAMP | NOT | NULL_P | OFFSET | ON | ONLY | OR | ORDER | PLACING
  | PRIMARY | REFERENCES | RETURNING | SELECT | SESSION_USER | SOME | SYMMETRIC | TABLE | THEN | TO | TRAILING
  | TRUE_P | UNION | UNIQUE | USER | USING | VARIADIC | WHEN | WHERE | WINDOW | WITH
  ;

/** Names everywhere, even those that PostgreSQL itself reserves. */
plsql_unreserved_keyword
  : ABSOLUTE_P | ALIAS | AND | ARRAY | ASSERT | BACKWARD | CALL | CHAIN | CLOSE | COLLATE | COLUMN | COMMIT
  | CONSTANT | CONSTRAINT | CONTINUE_P | CURRENT_P | CURSOR | DEBUG | DEFAULT | DIAGNOSTICS | DO | DUMP | ELSIF
  | ERROR | EXCEPTION | EXIT | FETCH | FIRST_P | FORWARD | GET | INFO | INSERT | IS | LAST_P | LOG | MOVE | NEXT
  | NO | NOTICE | OPEN | OPTION | OUTER_P | PERFORM | PRINT_STRICT_PARAMS | PRIOR | QUERY | RAISE | RELATIVE_P
  | RESET | RETURN | REVERSE | ROLLBACK | ROWTYPE | SCHEMA | SCROLL | SET | SLICE | SQLSTATE | STACKED | TABLE
  | TYPE_P | USE_COLUMN | USE_VARIABLE | VARIABLE_CONFLICT | WARNING
  ;

/** No words of PostgreSQL, or of PL/pgSQL alone: real schemas have columns that are called so. */
added_keyword: CATALOG_P | FOREACH | HALFVEC | INVISIBLE | LOOP | SPARSEVEC | VECTOR | VISIBILITY | VISIBLE | WHILE;

/** These mean something in one place each, and are ordinary names elsewhere. */
plain_word
  : BREADTH | COMPRESSION | DEPTH | ENFORCED | JSON | KEYS | NONCONCURRENTLY | PARAMETER | PERIOD | RESTRICTED
  | MERGE | SAFE | SCALAR | SPLIT | STORING | TABLEGROUP | TABLETS | UNSAFE | VIRTUAL | json_function
  ;

/** The arguments of these have a language of their own. */
json_function
  : JSON_ARRAY | JSON_ARRAYAGG | JSON_EXISTS | JSON_OBJECT | JSON_OBJECTAGG | JSON_QUERY | JSON_SCALAR
  | JSON_SERIALIZE | JSON_TABLE | JSON_VALUE
  ;
