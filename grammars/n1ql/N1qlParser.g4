parser grammar N1qlParser;

options {
    tokenVocab = N1qlLexer;
}

// A script. Reading ends, without an error, at the first token that can't begin another input: whoever needs the
// whole text checks that the end was reached.

statements: input+;
input: stmt_body SEMI* | expr_input | BLOCK_COMMENT | LINE_COMMENT;
stmt_body: advise | explain | prepare | execute | stmt;
stmt
    : select_stmt
    | dml_stmt
    | ddl_stmt
    | infer
    | update_statistics
    | role_stmt
    | function_stmt
    | transaction_stmt
    ;

advise: ADVISE INDEX? stmt;
explain: EXPLAIN stmt;
prepare: PREPARE FORCE? ((IDENT | STR) (FROM | AS))? stmt;
execute: EXECUTE expr (USING construction_expr)?;
infer: INFER (KEYSPACE | COLLECTION)? simple_keyspace_ref infer_ustat_with?;
infer_ustat_with: WITH expr;

select_stmt: fullselect;
dml_stmt: insert | upsert | delete_ | update | merge;
ddl_stmt: index_stmt | scope_stmt | collection_stmt;
role_stmt: grant_role | revoke_role;
index_stmt: create_index | create_primary_index | drop_index | alter_index | build_index;
scope_stmt: create_scope | drop_scope;
collection_stmt: create_collection | drop_collection | flush_collection;
function_stmt: create_function | drop_function | execute_function;
transaction_stmt
    : start_transaction
    | commit_transaction
    | rollback_transaction
    | savepoint
    | set_transaction_isolation
    ;

// Queries

fullselect: select_terms order_by? (limit offset? | offset limit?)?;
select_terms: (subselect | subquery_expr set_operation) set_operation*;
set_operation: (UNION | INTERSECT | EXCEPT) ALL? (subselect | subquery_expr);
subselect: from_select | select_from;
from_select: with? from let_? where? group? window_clause? select_clause;
select_from: with? select_clause from? let_? where? group? window_clause?;
select_clause: SELECT projection;
projection: (ALL | DISTINCT)? (projects | raw expr as_alias??);
raw: RAW | ELEMENT | VALUE;
projects: project (COMMA project)*;
project: STAR | expr DOT STAR | expr as_alias??;

// Not greedy: a name behind the very last expression of a script is an expression of its own.
as_alias: AS? alias;
alias: IDENT;

from: FROM from_term;
from_term: simple_from_term (RIGHT OUTER? JOIN simple_from_term ON expr)? join*;
join
    : join_type? (JOIN | NEST) simple_from_term (on_keys | on_key FOR IDENT | ON expr)
    | join_type? (UNNEST | FLATTEN) expr as_alias??
    ;
join_type: INNER | LEFT OUTER?;
on_keys: ON PRIMARY? KEYS expr;
on_key: ON PRIMARY? KEY expr;
simple_from_term: keyspace_term | expr as_alias?? use?;
keyspace_term: keyspace_path as_alias?? use?;
keyspace_path: namespace_term (bucket_name DOT scope_name DOT)? keyspace_name;
namespace_term: namespace_name | SYSTEM COLON;
namespace_name: IDENT COLON;
bucket_name: IDENT;
scope_name: IDENT;
keyspace_name: IDENT;

use: USE (use_keys join_hint? | use_index join_hint? | join_hint (use_keys | use_index)?);
use_keys: PRIMARY? KEYS expr;
use_index: INDEX LPAREN index_ref (COMMA index_ref)* RPAREN;
index_ref: index_name? index_using?;
join_hint: HASH LPAREN (BUILD | PROBE) RPAREN | NL;

// Clauses

let_: LET_ bindings;
bindings: binding (COMMA binding)*;
binding: alias EQ expr;
with: WITH with_term (COMMA with_term)*;
with_term: alias AS paren_expr;
where: WHERE expr;
group: GROUP BY group_term (COMMA group_term)* letting? having? | letting;
group_term: expr as_alias??;
letting: LETTING bindings;
having: HAVING expr;
order_by: ORDER BY sort_term (COMMA sort_term)*;
sort_term: expr (ASC | DESC)? (NULLS first_last)?;
first_last: FIRST | LAST;
limit: LIMIT expr;
offset: OFFSET expr;

// Data changes

insert: INSERT INTO new_documents;
upsert: UPSERT INTO new_documents;
new_documents
    : keyspace_ref values_header? values_list returning?
    | keyspace_ref LPAREN key_val_options_expr_header RPAREN fullselect returning?
    ;
simple_keyspace_ref: (keyspace_path | (bucket_name DOT scope_name DOT)? keyspace_name) as_alias??;
keyspace_ref: simple_keyspace_ref | param_expr as_alias??;
values_header: LPAREN key COMMA VALUE (COMMA OPTIONS)? RPAREN;
key: PRIMARY? KEY;
values_list: values (COMMA next_values)*;
values: VALUES (key_val_expr | key_val_options_expr);
next_values: values | key_val_expr | key_val_options_expr;
key_val_expr: LPAREN expr COMMA expr RPAREN;
key_val_options_expr: LPAREN expr COMMA expr COMMA expr RPAREN;
key_val_options_expr_header: key expr (COMMA VALUE expr)? (COMMA OPTIONS expr)?;
returning: RETURNING (projects | raw expr);

delete_: DELETE_ FROM keyspace_ref use? where? limit? returning?;

update: UPDATE keyspace_ref use? (set unset? | unset) where? limit? returning?;
set: SET set_term (COMMA set_term)*;
set_term: path EQ expr update_for? | function_meta_expr DOT path EQ expr;
function_meta_expr: function_name LPAREN exprs? RPAREN;
update_for: (FOR update_dimension)+ when? END;
update_dimension: coll_binding (COMMA coll_binding)*;
when: WHEN expr;
unset: UNSET unset_term (COMMA unset_term)*;
unset_term: path update_for?;

merge
    : MERGE INTO simple_keyspace_ref use? USING simple_from_term ON key? expr
      merge_update? merge_delete? merge_insert? limit? returning?
    ;
merge_update: WHEN MATCHED THEN UPDATE (set unset? | unset) where?;
merge_delete: WHEN MATCHED THEN DELETE_ where?;
merge_insert: WHEN NOT MATCHED THEN INSERT merge_document where?;
merge_document: expr | key_val_expr | key_val_options_expr | LPAREN key_val_options_expr_header RPAREN;

// Roles, scopes and collections

grant_role: GRANT role_list (ON keyspace_scope_list)? TO user_list;
revoke_role: REVOKE role_list (ON keyspace_scope_list)? FROM user_list;
role_list: role_name (COMMA role_name)*;
role_name: IDENT | SELECT | INSERT | UPDATE | DELETE_;
keyspace_scope_list: keyspace_scope (COMMA keyspace_scope)*;
keyspace_scope: namespace_name? (keyspace_name | bucket_name DOT scope_name (DOT keyspace_name)?);
user_list: user (COMMA user)*;
user: IDENT (COLON IDENT)?;

create_scope: CREATE SCOPE if_not_exists? named_scope_ref if_not_exists?;
drop_scope: DROP SCOPE named_scope_ref if_exists?;
named_scope_ref: namespace_name? bucket_name DOT scope_name;

create_collection: CREATE COLLECTION if_not_exists? named_keyspace_ref if_not_exists? index_with?;
drop_collection: DROP COLLECTION named_keyspace_ref if_exists?;
flush_collection: (FLUSH | TRUNCATE) COLLECTION named_keyspace_ref;

// Indexes

create_index
    : CREATE INDEX if_not_exists? index_name if_not_exists? ON named_keyspace_ref LPAREN index_terms RPAREN
      index_partition? index_where? index_using? index_with?
    ;
create_primary_index
    : CREATE PRIMARY INDEX if_not_exists? index_name? if_not_exists? ON named_keyspace_ref
      index_partition? index_using? index_with?
    ;
if_not_exists: IF NOT EXISTS;
if_exists: IF EXISTS;
index_name: IDENT;
named_keyspace_ref
    : simple_named_keyspace_ref
    | namespace_name bucket_name
    | bucket_name DOT scope_name DOT keyspace_name
    ;
simple_named_keyspace_ref: keyspace_name | namespace_name bucket_name DOT scope_name DOT keyspace_name;
index_terms: index_term (COMMA index_term)*;
index_term: index_term_expr (ikattr ikattr?)?;
index_term_expr: (all DISTINCT? | DISTINCT)? index_expr;
index_expr: expr;
all: ALL | EACH;
ikattr: ASC | DESC | INCLUDE? MISSING;
index_partition: PARTITION BY HASH LPAREN exprs RPAREN;
index_where: WHERE index_expr;
index_using: USING (VIEW | GSI | FTS);
index_with: WITH expr;

drop_index
    : DROP PRIMARY INDEX if_exists? ON named_keyspace_ref index_using?
    | DROP INDEX (simple_named_keyspace_ref DOT index_name if_exists? | index_name if_exists? ON named_keyspace_ref)
      index_using?
    ;
alter_index
    : ALTER INDEX (simple_named_keyspace_ref DOT index_name | index_name ON named_keyspace_ref)
      index_using? index_with
    ;
build_index: BUILD INDEX ON named_keyspace_ref LPAREN exprs RPAREN index_using?;

// Functions and statistics

create_function: CREATE (OR REPLACE)? FUNCTION func_name LPAREN parm_list? RPAREN func_body;
func_name: keyspace_name | long_func_name;
long_func_name: namespace_term (bucket_name DOT scope_name DOT)? keyspace_name;
parm_list: DOT DOT DOT | IDENT (COMMA IDENT)*;
func_body
    : LBRACE expr RBRACE
    | LANGUAGE INLINE AS expr
    | LANGUAGE (GOLANG | JAVASCRIPT) AS STR AT STR
    ;
drop_function: DROP FUNCTION func_name;
execute_function: EXECUTE FUNCTION func_name LPAREN exprs? RPAREN;

update_statistics
    : UPDATE STATISTICS FOR? named_keyspace_ref (new_statistics | DELETE_ (update_stat_terms | ALL))
    | UPDATE STATISTICS FOR INDEX index_statistics
    | ANALYZE (KEYSPACE | COLLECTION)? named_keyspace_ref (new_statistics | DELETE_ STATISTICS update_stat_terms?)
    | ANALYZE INDEX index_statistics
    ;
new_statistics: (update_stat_terms | INDEX (LPAREN exprs RPAREN | ALL) index_using?) infer_ustat_with?;
index_statistics
    : (simple_named_keyspace_ref DOT index_name | index_name ON named_keyspace_ref) index_using? infer_ustat_with?
    ;
update_stat_terms: LPAREN index_term_expr (COMMA index_term_expr)* RPAREN;

// Transactions

start_transaction: (START | BEGIN) transaction isolation_level?;
commit_transaction: COMMIT transaction?;
rollback_transaction: ROLLBACK transaction? (TO SAVEPOINT savepoint_name)?;
savepoint: SAVEPOINT savepoint_name;
set_transaction_isolation: SET TRANSACTION isolation_level;
transaction: TRAN | TRANSACTION | WORK;
savepoint_name: IDENT;
isolation_level: ISOLATION LEVEL READ COMMITTED;

// Expressions, the tightest operators first

path
    : IDENT
    | path DOT (IDENT | IDENT_ICASE)
    | path DOT LBRACKET expr (RBRACKET | RBRACKET_ICASE)
    | path LBRACKET expr RBRACKET
    ;

expr
    : c_expr
    | expr nested_access
    | EXISTS expr
    | expr (STAR | DIV | MOD) expr
    | expr (PLUS | MINUS | CONCAT) expr
    | expr IS NOT? (NULL | MISSING | VALUED | KNOWN)
    | expr NOT? (IN | WITHIN) expr
    | expr NOT? BETWEEN b_expr AND b_expr
    | expr NOT? LIKE expr
    | expr (LT | GT | LE | GE) expr
    | expr (EQ | EQ_EQ | NE) expr
    | NOT expr
    | expr AND expr
    | expr OR expr
    ;

// A bound of BETWEEN has no logical operator, so the next AND is the one of BETWEEN. Sums bind tighter here.
b_expr
    : c_expr
    | b_expr nested_access
    | b_expr PLUS b_expr
    | b_expr MINUS b_expr
    | b_expr STAR b_expr
    | b_expr DIV b_expr
    | b_expr MOD b_expr
    | b_expr CONCAT b_expr
    ;

nested_access
    : DOT (IDENT | IDENT_ICASE)
    | DOT LBRACKET expr (RBRACKET | RBRACKET_ICASE)
    | LBRACKET (expr (COLON expr?)? | STAR) RBRACKET
    ;

// A call stands before a name: else the name alone could end a statement, and its arguments begin the next.
c_expr
    : literal
    | construction_expr
    | function_expr
    | IDENT
    | IDENT_ICASE
    | SELF
    | param_expr
    | MINUS c_expr
    | case_expr
    | collection_expr
    | paren_expr
    | COVER LPAREN expr RPAREN
    ;

literal: NULL | MISSING | FALSE | TRUE | NUM | INT | STR;
construction_expr: object | array;
object: LBRACE (member (COMMA member)*)? RBRACE;
member: expr (COLON expr)?;
array: LBRACKET exprs? RBRACKET;
exprs: expr (COMMA expr)*;
param_expr: NAMED_PARAM | POSITIONAL_PARAM | NEXT_PARAM;
case_expr: CASE expr? (WHEN expr THEN expr)+ (ELSE expr)? END;

function_expr
    : NTH_VALUE LPAREN exprs RPAREN (FROM first_last)? nulls_treatment? window_function_details
    | function_name LPAREN (exprs? | (ALL | DISTINCT) expr | STAR) RPAREN
      nulls_treatment? filter? window_function_details?
    | long_func_name LPAREN exprs? RPAREN
    // FLATTEN_KEYS makes several keys of an array's items, each with an order of its own.
    | function_name LPAREN index_terms RPAREN
    ;
function_name: IDENT | REPLACE;
nulls_treatment: (RESPECT | IGNORE) NULLS;
filter: FILTER LPAREN where RPAREN;

collection_expr: collection_cond | collection_xform;
collection_cond: (ANY | SOME | (ANY AND | SOME AND)? EVERY) coll_bindings SATISFIES expr END;
collection_xform: (ARRAY expr | FIRST expr | OBJECT expr COLON expr) FOR coll_bindings when? END;
coll_bindings: coll_binding (COMMA coll_binding)*;
coll_binding: variable (COLON variable)? (IN | WITHIN) expr;
variable: IDENT;

paren_expr: LPAREN expr RPAREN | LPAREN all_expr RPAREN | subquery_expr;
subquery_expr: CORRELATED? LPAREN fullselect RPAREN;
expr_input: expr | all_expr;
all_expr: (all DISTINCT? | DISTINCT) expr;

// Windows

window_clause: WINDOW window_term (COMMA window_term)*;
window_term: IDENT AS window_specification;
window_specification: LPAREN IDENT? (PARTITION BY exprs)? order_by? window_frame? RPAREN;
window_frame: (ROWS | RANGE | GROUPS) window_frame_extents window_frame_exclusion?;
window_frame_extents: window_frame_extent | BETWEEN window_frame_extent AND window_frame_extent;
window_frame_extent: (UNBOUNDED | expr) (PRECEDING | FOLLOWING) | CURRENT ROW;
window_frame_exclusion: EXCLUDE (NO OTHERS | CURRENT ROW | TIES | GROUP);
window_function_details: OVER (IDENT | window_specification);
