parser grammar SQLSelectParser;

options {
    tokenVocab = SQLSelectLexer;
}

// One SELECT statement of any SQL dialect. The rules follow MySQL's manual; what other dialects add stands beside it.
// Rules are cut so that the next token or two decide: the views of a whole database pass through here.

// What follows the first semicolon stays unread.
query: (withClause withClause?)? selectStatement (';' EOF? | EOF);
selectStatement: queryExpression (intoClause lockingClauseList? | lockingClauseList)? | lockingClauseList intoClause;

queryExpression: queryExpressionBody orderClause? limitClause? procedureAnalyseClause?;
queryExpressionBody: queryOperand ('UNION' unionOption? queryOperand)*;
queryOperand: queryPrimary | queryExpressionParens;
queryExpressionParens: '(' withClause? queryExpression intoClause? lockingClauseList? ')';
queryPrimary: querySpecification | tableValueConstructor | explicitTable;
unionOption: 'DISTINCT' | 'ALL';

// A subquery without parentheses reaches to the end of the statement.
subquery: queryExpressionParens | openSubquery;
openSubquery
    : (withClause withClause?)? queryPrimary ('UNION' unionOption? queryOperand)*
      orderClause? limitClause? procedureAnalyseClause? intoClause? lockingClauseList? (';' EOF? | EOF)
    ;

querySpecification
    : 'SELECT' selectOption* selectItemList intoClause? fromClause? whereClause? unpivotClause* qualifyClause?
      groupByClause? havingClause? windowClause?
    ;
selectOption
    : 'DISTINCT' 'ON' '(' exprList ')'
    | 'DISTINCT'
    | 'ALL'
    | 'TOP' (INT_NUMBER | '(' expr ')') 'PERCENT'? ('WITH' 'TIES')?
    | 'STRAIGHT_JOIN'
    | 'HIGH_PRIORITY'
    | 'SQL_SMALL_RESULT'
    | 'SQL_BIG_RESULT'
    | 'SQL_BUFFER_RESULT'
    | 'SQL_CALC_FOUND_ROWS'
    | 'SQL_NO_CACHE'
    | 'SQL_CACHE'
    | 'MAX_STATEMENT_TIME' '=' real_ulong_number
    ;

selectItemList: selectItem (',' selectItem)*;
selectItem: expr (selectAlias? | starChange+) | '*' starChange*;
// `* EXCLUDE (a) RENAME (b AS c)`
starChange
    : ('EXCEPT' | 'EXCLUDE') (identifier | identifierListWithParentheses)
    | 'RENAME' (renamedColumn | '(' renamedColumn (',' renamedColumn)* ')')
    | 'REPLACE' anyParentheses
    ;
renamedColumn: identifier 'AS' identifier;
selectAlias: 'AS'? identifier | 'AS' clauseWord;

tableValueConstructor: 'VALUES' rowValueExplicit (',' rowValueExplicit)*;
rowValueExplicit: 'ROW' '(' values? ')';
values: (expr | 'DEFAULT') (',' (expr | 'DEFAULT'))*;
explicitTable: 'TABLE' qualifiedIdentifier;

// Clauses

withClause: 'WITH' 'RECURSIVE'? commonTableExpression (',' commonTableExpression)*;
commonTableExpression: identifier columnInternalRefList? 'AS' ('NOT'? 'MATERIALIZED')? queryExpressionParens;

whereClause: 'WHERE' expr;
qualifyClause: 'QUALIFY' expr;
unpivotClause
    : ('UNPIVOT' '(' identifier ('FOR' identifier)? 'IN' identifierListWithParentheses ')' | 'PIVOT' anyParentheses)
      tableAlias? columnInternalRefList? joinedTable* whereClause*
    ;
anyParentheses: '(' (~('(' | ')') | anyParentheses)* ')';
groupByClause: 'GROUP' 'BY' groupList olapOption?;
groupList: groupItem (',' groupItem)*;
groupItem: orderExpression | 'GROUPING' 'SETS' anyParentheses;
olapOption: 'WITH' ('ROLLUP' | 'CUBE');
havingClause: 'HAVING' expr;

orderClause: 'ORDER' 'BY' orderList;
orderList: orderExpression (',' orderExpression)*;
orderExpression: expr direction? nullsOrder?;
direction: 'ASC' | 'DESC';
nullsOrder: 'NULLS' ('FIRST' | 'LAST');

limitClause
    : 'LIMIT' limitOption ((',' | 'OFFSET') limitOption)?
    | 'OFFSET' limitOption ('ROW' | 'ROWS') fetchClause?
    | fetchClause
    ;
fetchClause: 'FETCH' identifier limitOption? 'PERCENT'? ('ROW' | 'ROWS') ('ONLY' | 'WITH' 'TIES');
limitOption: identifier | PARAM_MARKER | INT_NUMBER;
procedureAnalyseClause: 'PROCEDURE' 'ANALYSE' '(' (INT_NUMBER (',' INT_NUMBER)?)? ')';

intoClause
    : 'INTO' 'OUTFILE' textStringLiteral charsetClause? fieldsClause? linesClause?
    | 'INTO' 'DUMPFILE' textStringLiteral
    | 'INTO' (identifier | userVariable) (',' (identifier | userVariable))*
    ;
charsetClause: charset charsetName;
fieldsClause: COLUMNS_SYMBOL fieldTerm+;
fieldTerm: ('TERMINATED' | 'OPTIONALLY'? 'ENCLOSED' | 'ESCAPED') 'BY' textString;
linesClause: 'LINES' lineTerm+;
lineTerm: ('TERMINATED' | 'STARTING') 'BY' textString;

lockingClauseList: lockingClause+;
lockingClause
    : 'FOR' ('UPDATE' | 'SHARE') ('OF' tableAliasRefList)? lockedRowAction?
    | 'LOCK' 'IN' 'SHARE' 'MODE'
    ;
lockedRowAction: 'SKIP' 'LOCKED' | 'NOWAIT';
tableAliasRefList: qualifiedIdentifier (',' qualifiedIdentifier)*;

// Windows

windowClause: 'WINDOW' windowDefinition (',' windowDefinition)*;
windowDefinition: identifier 'AS' windowSpec;
windowSpec: '(' identifier? ('PARTITION' 'BY' orderList)? orderClause? windowFrameClause? ')';
windowFrameClause: ('ROWS' | 'RANGE' | 'GROUPS') windowFrameExtent windowFrameExclusion?;
windowFrameExtent: windowFrameStart | 'BETWEEN' windowFrameBound 'AND' windowFrameBound;
windowFrameStart: windowFrameDistance 'PRECEDING' | 'CURRENT' 'ROW';
windowFrameBound: windowFrameStart | windowFrameDistance 'FOLLOWING';
windowFrameDistance: 'UNBOUNDED' | ulonglong_number | PARAM_MARKER | 'INTERVAL' expr interval;
windowFrameExclusion: 'EXCLUDE' ('CURRENT' 'ROW' | 'GROUP' | 'TIES' | 'NO' 'OTHERS');

// Tables

fromClause: 'FROM' ('DUAL' | tableReferenceList | openSubquery);
tableReferenceList: tableReference (',' tableReference)*;
tableReference: (tableFactor | '{' identifier escapedTableReference '}') joinedTable*;
escapedTableReference: tableFactor joinedTable*;

// A join reads on to its right: in `a JOIN b JOIN c ON x`, x belongs to b and c.
joinedTable
    : innerJoinType tableReference joinCondition?
    | outerJoinType tableReference joinCondition
    | naturalJoinType tableFactor
    ;
innerJoinType: ('INNER' | 'CROSS')? 'JOIN' | 'STRAIGHT_JOIN' | ('CROSS' | 'OUTER') 'APPLY';
outerJoinType: ('LEFT' | 'RIGHT' | 'FULL') 'OUTER'? 'JOIN';
naturalJoinType: 'NATURAL' ('INNER' | ('LEFT' | 'RIGHT' | 'FULL') 'OUTER'?)? 'JOIN';
joinCondition: 'ON' expr | 'USING' identifierListWithParentheses;

tableFactor: singleTable | singleTableParens | derivedTable | tableReferenceListParens | tableFunction;
// SQL Server writes hints as WITH (NOLOCK).
singleTable: ('ONLY'? qualifiedIdentifier | 'ONLY' '(' qualifiedIdentifier ')') usePartition? tableAlias? (indexHintList | 'WITH' exprListWithParentheses)?;
singleTableParens: '(' (singleTable | singleTableParens) ')';
derivedTable
    : 'LATERAL'? queryExpressionParens tableAlias? columnInternalRefList?
    | '(' 'VALUES' exprListWithParentheses (',' exprListWithParentheses)* ')' tableAlias? columnInternalRefList?
    | 'LATERAL' flattenFunction tableAlias?
    ;
tableReferenceListParens: '(' tableReferenceList ')';
tableAlias: ('AS' | '=')? identifier;
usePartition: 'PARTITION' identifierListWithParentheses;

// The arrow of `INPUT => x` comes as two tokens.
flattenFunction: 'FLATTEN' '(' 'INPUT' '=' '>'? expr (',' flattenOption)* ')';
flattenOption
    : 'PATH' '=' '>'? expr
    | ('OUTER' | 'RECURSIVE') '=' ('TRUE' | 'FALSE')
    | 'MODE' '=' textStringLiteral
    ;

indexHintList: indexHint (',' indexHint)*;
indexHint
    : ('FORCE' | 'IGNORE') keyOrIndex indexHintClause? '(' indexList ')'
    | 'USE' keyOrIndex indexHintClause? '(' indexList? ')'
    ;
keyOrIndex: 'KEY' | 'INDEX';
indexHintClause: 'FOR' ('JOIN' | 'ORDER' 'BY' | 'GROUP' 'BY');
indexList: identifier (',' identifier)*;

tableFunction
    : 'JSON_TABLE' '(' expr ',' textStringLiteral columnsClause ')' tableAlias?
    | 'TABLE' '(' 'FLATTEN' callArguments ')' tableAlias?
    | 'LATERAL'? functionCall ('WITH' ('ORDINALITY' | 'OFFSET'))? tableAlias? columnDefinitions?
    ;
columnDefinitions: '(' identifier dataType? (',' identifier dataType?)* ')';
columnsClause: COLUMNS_SYMBOL '(' jtColumn (',' jtColumn)* ')';
jtColumn
    : identifier 'FOR' 'ORDINALITY'
    | identifier dataType collate? 'EXISTS'? 'PATH' textStringLiteral onEmptyOrError?
    | 'NESTED' 'PATH' textStringLiteral columnsClause
    ;
onEmptyOrError: onEmpty onError? | onError onEmpty?;
onEmpty: jtOnResponse 'ON' 'EMPTY';
onError: jtOnResponse 'ON' 'ERROR';
jtOnResponse: 'ERROR' | 'NULL' | 'DEFAULT' textStringLiteral;

// Expressions, the tightest operators first

expr
    : boolPri ('IS' 'NOT'? ('TRUE' | 'FALSE' | 'UNKNOWN'))?
    | 'NOT' expr
    | expr ('AND' | '&&') expr
    | expr 'XOR' expr
    | expr ('OR' | '||') expr
    ;
boolPri
    : predicate
    | boolPri 'IS' 'NOT'? 'NULL'
    | boolPri compOp predicate
    | boolPri compOp ('ALL' | ANY_SYMBOL) subquery
    ;
compOp: EQUAL_OPERATOR | '<=>' | '>=' | '>' | '<=' | '<' | NOT_EQUAL_OPERATOR | 'IS' 'NOT'? 'DISTINCT' 'FROM';

predicate
    : bitExpr
      ( 'NOT'? predicateOperations
      | 'MEMBER' 'OF'? simpleExprWithParentheses
      | 'SOUNDS' 'LIKE' bitExpr
      | nullTreatment
      )?
    ;
predicateOperations
    : 'IN' (subquery | '(' exprList ')')
    | 'BETWEEN' bitExpr 'AND' predicate
    | ('LIKE' | 'ILIKE') simpleExpr ('ESCAPE' simpleExpr)?
    | REGEXP_SYMBOL bitExpr
    ;

bitExpr
    : simpleExpr
    | bitExpr '^' bitExpr
    | bitExpr ('*' | '/' | '%' | 'DIV' | 'MOD') bitExpr
    | bitExpr ('+' | '-') 'INTERVAL' expr interval
    | bitExpr ('+' | '-') bitExpr
    | bitExpr ('<<' | '>>') bitExpr
    | bitExpr ('&' | '|' | '~' | OTHER_OPERATOR) bitExpr
    | 'INTERVAL' expr interval
    ;

simpleExpr
    : jsonFunction
    | trimFunction
    | substringFunction
    | functionCall callClause*
    | 'ARRAY' (SUBSCRIPT | queryExpressionParens)
    | qualifiedIdentifier
    | literal
    | variable (':=' expr)?
    | PARAM_MARKER
    | 'ROW'? exprListWithParentheses fieldStep*
    | 'EXISTS'? subquery
    | caseExpression
    | 'MATCH' identListArg 'AGAINST' '(' bitExpr fulltextOptions? ')'
    | 'INTERVAL' textStringLiteral interval?
    | '{' identifier expr '}'
    | simpleExpr jsonOperator
    | simpleExpr '::' dataType
    | simpleExpr pathStep+
    | simpleExpr 'COLLATE' collationName
    | simpleExpr 'AT' 'TIME' 'ZONE' simpleExpr
    | ('+' | '-' | '~' | '!' | 'BINARY') simpleExpr
    ;
simpleExprWithParentheses: '(' simpleExpr ')';
jsonOperator: ('->' | '->>') (textStringLiteral | simpleExpr);
// A part of a composite value: (address).street
fieldStep: '.' (identifier | '*');
// A path into a semi-structured column: v:a.b[0]
pathStep: (':' identifier | SUBSCRIPT) ('.' identifier)*;
caseExpression: 'CASE' expr? ('WHEN' expr 'THEN' expr)+ ('ELSE' expr)? 'END';

identListArg: identList | '(' identList ')';
identList: qualifiedIdentifier (',' qualifiedIdentifier)*;
fulltextOptions
    : 'IN' 'BOOLEAN' 'MODE'
    | 'IN' 'NATURAL' 'LANGUAGE' 'MODE' ('WITH' 'QUERY' 'EXPANSION')?
    | 'WITH' 'QUERY' 'EXPANSION'
    ;

exprList: expr (',' expr)*;
exprListWithParentheses: '(' exprList ')';

// Calls

functionCall: (qualifiedIdentifier | 'LEFT' | 'RIGHT') callArguments;
callArguments: '(' ('*' | ('DISTINCT' | 'ALL')? udfExprList orderClause? ('SEPARATOR' textString)?)? ')';
udfExprList: udfExpr (',' udfExpr)*;
// `CAST(x AS numeric(10, 2))`, `CONVERT(x USING utf8)`, `EXTRACT(YEAR FROM x)`, `POSITION(x IN y)`
udfExpr: identifier '=' '>' expr | expr (selectAlias | 'AS' dataType weightStringLevels? | 'USING' charsetName | 'FROM' expr | 'IN' bitExpr)?;
weightStringLevels: 'LEVEL' (real_ulong_number '-' real_ulong_number | weightStringLevel (',' weightStringLevel)*);
weightStringLevel: real_ulong_number direction? 'REVERSE'?;

callClause: nullTreatment | 'FILTER' '(' whereClause ')' | 'WITHIN' 'GROUP' '(' orderClause ')' | windowingClause;
nullTreatment: ('RESPECT' | 'IGNORE') 'NULLS';
windowingClause: 'OVER' (identifier | windowSpec);

jsonFunction
    : 'JSON_ARRAYAGG' '(' inSumExpr ')' windowingClause?
    | 'JSON_OBJECTAGG' '(' inSumExpr ',' inSumExpr ')' windowingClause?
    ;
inSumExpr: 'ALL'? expr;
trimFunction: 'TRIM' '(' (expr ('FROM' expr)? | ('LEADING' | 'TRAILING' | 'BOTH') expr? 'FROM' expr) ')';
substringFunction: SUBSTRING_SYMBOL '(' expr (',' expr (',' expr)? | 'FROM' expr ('FOR' expr)?) ')';

// Types

dataType
    : ( 'DOUBLE' 'PRECISION'
      | 'NATIONAL'? CHAR_SYMBOL 'VARYING'?
      | ('SIGNED' | 'UNSIGNED') identifier?
      | 'INTERVAL'
      | qualifiedIdentifier
      )
      typeLength? (('WITH' | 'WITHOUT') 'LOCAL'? 'TIME' 'ZONE')? fieldOption* charsetWithOptBinary? SUBSCRIPT*
    ;
typeLength: '(' typeSize (',' typeSize)* ')';
typeSize: '-'? (INT_NUMBER | HEX_NUMBER | DECIMAL_NUMBER) (CHAR_SYMBOL | 'BYTE')? | identifier;
fieldOption: 'SIGNED' | 'UNSIGNED' | 'ZEROFILL';
charsetWithOptBinary
    : ('ASCII' | 'UNICODE') 'BINARY'?
    | 'BINARY' ('ASCII' | 'UNICODE')
    | 'BYTE'
    | charset charsetName 'BINARY'?
    | 'BINARY' (charset charsetName)?
    ;
charset: CHAR_SYMBOL 'SET' | 'CHARSET';
charsetName: identifier;
collate: 'COLLATE' collationName;
collationName: qualifiedIdentifier;

interval
    : 'MICROSECOND' | 'SECOND' | 'MINUTE' | 'HOUR' | 'DAY' | 'WEEK' | 'MONTH' | 'QUARTER' | 'YEAR'
    | 'SECOND_MICROSECOND' | 'MINUTE_MICROSECOND' | 'MINUTE_SECOND' | 'HOUR_MICROSECOND' | 'HOUR_SECOND'
    | 'HOUR_MINUTE' | 'DAY_MICROSECOND' | 'DAY_SECOND' | 'DAY_MINUTE' | 'DAY_HOUR' | 'YEAR_MONTH'
    ;

// Literals

literal
    : textLiteral
    | INT_NUMBER
    | DECIMAL_NUMBER
    | FLOAT_NUMBER
    | UNDERSCORE_CHARSET? (HEX_NUMBER | BIN_NUMBER)
    | ('DATE' | 'TIME' | 'TIMESTAMP') SINGLE_QUOTED_TEXT
    | 'NULL'
    | NULL2_SYMBOL
    | 'TRUE'
    | 'FALSE'
    ;
textLiteral: (UNDERSCORE_CHARSET? textStringLiteral | NCHAR_TEXT) textStringLiteral*;
textString: textStringLiteral | HEX_NUMBER | BIN_NUMBER;
textStringLiteral: SINGLE_QUOTED_TEXT | DOUBLE_QUOTED_TEXT;
real_ulong_number: INT_NUMBER | HEX_NUMBER;
ulonglong_number: INT_NUMBER | DECIMAL_NUMBER | FLOAT_NUMBER;

// Names

variable: userVariable | systemVariable;
userVariable: '@' identifier | AT_TEXT_SUFFIX;
systemVariable: '@@' (('GLOBAL' | 'LOCAL' | 'SESSION') '.')? identifier ('.' identifier)?;

// SQL Server's `sales..orders` leaves the schema out.
qualifiedIdentifier: identifier ('.' '.'? nameBehindDot)* ('.' '*')?;
/** There no word is reserved. FROM comes as a name where it touches the dot. */
nameBehindDot: identifier | clauseWord;
identifierList: identifier (',' identifier)*;
identifierListWithParentheses: '(' identifierList ')';
columnInternalRefList: '(' identifier (',' identifier)* ')';

identifier: pureIdentifier | identifierKeyword;
pureIdentifier
    : IDENTIFIER
    | BACK_TICK_QUOTED_ID
    | SINGLE_QUOTED_TEXT
    | DOUBLE_QUOTED_TEXT
    | BRACKET_QUOTED_TEXT
    | CURLY_BRACES_QUOTED_TEXT
    | UNDERSCORE_CHARSET
    ;

// Every keyword but those that would swallow the clause or operator that they begin.
identifierKeyword
    : 'AGAINST' | 'ALL' | 'ANALYSE' | ANY_SYMBOL | 'APPLY' | 'ARRAY' | 'AS' | 'ASC' | 'ASCII' | 'AT' | 'BINARY'
    | 'BOOLEAN' | 'BOTH' | 'BYTE' | CHAR_SYMBOL | 'CHARSET' | 'COLLATE' | COLUMNS_SYMBOL | 'CUBE' | 'CURRENT'
    | 'DATE' | 'DAY' | 'DAY_HOUR' | 'DAY_MICROSECOND' | 'DAY_MINUTE' | 'DAY_SECOND' | 'DEFAULT' | 'DESC'
    | 'DOUBLE' | 'DUAL' | 'DUMPFILE' | 'EMPTY' | 'ENCLOSED' | 'ERROR' | 'ESCAPE' | 'ESCAPED' | 'EXCLUDE'
    | 'EXPANSION' | 'FIRST' | 'FOLLOWING' | 'FORCE' | 'GLOBAL' | 'GROUPING' | 'GROUPS' | 'HIGH_PRIORITY' | 'HOUR'
    | 'HOUR_MICROSECOND' | 'HOUR_MINUTE' | 'HOUR_SECOND' | 'IGNORE' | 'INDEX' | 'INPUT' | 'JSON_ARRAYAGG'
    | 'JSON_OBJECTAGG' | 'JSON_TABLE' | 'KEY' | 'LANGUAGE' | 'LAST' | 'LEADING' | 'LEVEL' | 'LINES' | 'LOCAL'
    | 'LOCK' | 'LOCKED' | 'MATCH' | 'MATERIALIZED' | 'MEMBER' | 'MICROSECOND' | 'MINUTE' | 'MINUTE_MICROSECOND'
    | 'MINUTE_SECOND' | 'MOD' | 'MODE' | 'MONTH' | 'NATIONAL' | 'NESTED' | 'NO' | 'NOWAIT' | 'NULLS' | 'OF'
    | 'OFFSET' | 'ONLY' | 'OPTIONALLY' | 'ORDINALITY' | 'OTHERS' | 'OUTER' | 'OUTFILE' | 'OVER' | 'PARTITION'
    | 'PATH' | 'PERCENT' | 'PIVOT' | 'PRECEDING' | 'PRECISION' | 'PROCEDURE' | 'QUARTER' | 'QUERY' | 'RANGE' | 'RECURSIVE' | 'RENAME' | 'REPLACE'
    | 'RESPECT' | 'REVERSE' | 'ROLLUP' | 'ROW' | 'ROWS' | 'SECOND' | 'SECOND_MICROSECOND' | 'SEPARATOR'
    | 'SESSION' | 'SET' | 'SETS' | 'SHARE' | 'SIGNED' | 'SKIP' | 'SOUNDS' | 'SQL_BIG_RESULT' | 'SQL_BUFFER_RESULT'
    | 'SQL_CACHE' | 'SQL_CALC_FOUND_ROWS' | 'SQL_NO_CACHE' | 'SQL_SMALL_RESULT' | 'STARTING' | SUBSTRING_SYMBOL
    | 'TABLE' | 'TERMINATED' | 'TIES' | 'TIME' | 'TIMESTAMP' | 'TOP' | 'TRAILING' | 'TRIM' | 'UNBOUNDED'
    | 'UNICODE' | 'UNKNOWN' | 'UNSIGNED' | 'UPDATE' | 'USE' | 'VALUES' | 'VARYING' | 'WEEK' | 'WITHOUT' | 'YEAR'
    | 'YEAR_MONTH' | 'ZEROFILL' | 'ZONE'
    ;

// Names as well, but only where nothing else can stand: SELECT a AS group, b AS order
clauseWord
    : 'AND' | 'BETWEEN' | 'BY' | 'CASE' | 'CROSS' | 'DISTINCT' | 'ELSE' | 'END' | 'EXCEPT' | 'EXISTS' | 'FALSE' | 'FETCH' | 'FILTER' | 'FOR'
    | 'FULL' | 'GROUP' | 'HAVING' | 'IN' | 'INNER' | 'INTERVAL' | 'INTO' | 'IS' | 'JOIN' | 'LEFT' | 'LIKE' | 'LIMIT'
    | 'NATURAL' | 'NOT' | 'NULL' | 'ON' | 'OR' | 'ORDER' | 'RIGHT' | 'SELECT' | 'THEN' | 'TRUE' | 'UNION' | 'USING'
    | 'WHEN' | 'WHERE' | 'WINDOW' | 'WITH' | 'WITHIN'
    ;
