parser grammar OracleObjectTypes;

create_type
  : CREATE (OR REPLACE)? (EDITIONABLE | NONEDITIONABLE)? TYPE (plsql_type_source | BODY plsql_type_body_source)
      statement_end
  ;
plsql_type_source
  : type_name FORCE? (OID CHAR_STRING)? sharing_clause? default_collation_clause? type_source_opts*
      (object_base_type_def | object_subtype_def)?
  ;
type_source_opts: accessible_by_clause | invoker_rights_clause;

object_base_type_def: (IS | AS) (object_type_def | varray_type_spec | nested_table_type_spec);
object_subtype_def: UNDER type_name attribute_datatype? object_type_def_opt*;
object_type_def: OBJECT attribute_datatype? object_type_def_opt*;
object_type_def_opt: NOT? (FINAL | INSTANTIABLE | PERSISTABLE);
attribute_datatype: sqlj_object_type? LEFT_PAREN object_member_spec (COMMA object_member_spec)* RIGHT_PAREN;
varray_type_spec: (VARRAY | VARYING? ARRAY) LEFT_PAREN size_clause RIGHT_PAREN OF type_decl (NOT? PERSISTABLE)?;
nested_table_type_spec: TABLE OF type_decl (NOT? PERSISTABLE)?;
type_decl: LEFT_PAREN? type_spec (NOT? NULL_)? RIGHT_PAREN?;
sqlj_object_type: EXTERNAL NAME expression LANGUAGE JAVA USING (SQLDATA | CUSTOMDATUM | ORADATA);
sqlj_object_type_attr: EXTERNAL NAME expression;

// Members

object_member_spec: identifier type_spec sqlj_object_type_attr? | element_spec | other_method;
/** A method with clauses that these rules don't know. Nobody reads them, and the attributes beside it count. */
other_method
  : (MEMBER | STATIC | MAP | ORDER | CONSTRUCTOR | NOT | INSTANTIABLE | FINAL | OVERRIDING) method_part+
  ;
method_part: ~(LEFT_PAREN | RIGHT_PAREN | COMMA | SEMICOLON) | LEFT_PAREN (method_part | COMMA)* RIGHT_PAREN;
element_spec: modifier_clause* element_spec_options+ (COMMA pragma_clause)?;
element_spec_options: subprogram_spec | constructor_spec | map_order_function_spec;
modifier_clause: NOT? (INSTANTIABLE | FINAL | OVERRIDING);
subprogram_spec: (MEMBER | STATIC) (type_procedure_spec | type_function_spec);
map_order_function_spec: (MAP | ORDER) MEMBER type_function_spec;
type_procedure_spec: PROCEDURE procedure_name parameters? ((IS | AS) call_spec)?;
type_function_spec
  : FUNCTION function_name parameters? RETURN (type_spec | SELF AS RESULT)
      ((IS | AS) call_spec | EXTERNAL VARIABLE? NAME expression)?
  ;
constructor_spec
  : FINAL? INSTANTIABLE? CONSTRUCTOR FUNCTION type_spec constructor_parameters? RETURN SELF AS RESULT
      ((IS | AS) call_spec)?
  ;
constructor_parameters: LEFT_PAREN (SELF IN OUT NOCOPY? type_spec COMMA)? parameter (COMMA parameter)* RIGHT_PAREN;
pragma_clause: PRAGMA RESTRICT_REFERENCES LEFT_PAREN pragma_elements (COMMA pragma_elements)* RIGHT_PAREN;
pragma_elements: DEFAULT | identifier;

// Their definitions

plsql_type_body_source: type_name sharing_clause? (IS | AS) type_body_elements (COMMA? type_body_elements)* END;
type_body_elements: map_order_func_declaration | subprog_decl_in_type | overriding_subprogram_spec;
map_order_func_declaration: (MAP | ORDER) MEMBER func_decl_in_type;
subprog_decl_in_type: (MEMBER | STATIC)? (proc_decl_in_type | func_decl_in_type | constructor_declaration);
proc_decl_in_type: PROCEDURE procedure_name parameters? (IS | AS) (call_spec | declarations_and_body SEMICOLON);
func_decl_in_type
  : FUNCTION function_name parameters? RETURN type_spec
      func_decl_in_type_option* PIPELINED? (IS | AS) (call_spec | declarations_and_body SEMICOLON)
  ;
func_decl_in_type_option
  : DETERMINISTIC | result_cache_clause | parallel_enable_clause | accessible_by_clause | invoker_rights_clause
  ;
constructor_declaration
  : FINAL? INSTANTIABLE? CONSTRUCTOR FUNCTION type_spec constructor_parameters? RETURN SELF AS RESULT (IS | AS)
      (call_spec | declarations_and_body SEMICOLON)
  ;
overriding_subprogram_spec: OVERRIDING MEMBER overriding_function_spec;
overriding_function_spec
  : FUNCTION function_name parameters? RETURN (type_spec | SELF AS RESULT)
      (PIPELINED? (IS | AS) declarations_and_body)? SEMICOLON?
  ;

// Changes

alter_type
  : ALTER TYPE type_name (
      compile_type_clause
      | replace_type_clause
      | alter_method_spec
      | alter_collection_clauses
      | modifier_clause
      | overriding_subprogram_spec
    ) dependent_handling_clause? statement_end
  ;
compile_type_clause: COMPILE DEBUG? (SPECIFICATION | BODY)? compiler_parameters_clause* reuse_settings?;
replace_type_clause
  : REPLACE invoker_rights_clause? AS OBJECT LEFT_PAREN object_member_spec (COMMA object_member_spec)* RIGHT_PAREN
  ;
alter_method_spec: alter_method_element (COMMA alter_method_element)*;
alter_method_element: (ADD | DROP) (map_order_function_spec | subprogram_spec);
alter_collection_clauses: MODIFY (LIMIT expression | ELEMENT TYPE type_spec);
dependent_handling_clause
  : INVALIDATE
  | CASCADE (CONVERT TO SUBSTITUTABLE | NOT? INCLUDING TABLE DATA)? dependent_exceptions_part?
  ;
dependent_exceptions_part: FORCE? EXCEPTIONS INTO tableview_name;
drop_type: DROP TYPE BODY? if_exists? type_name (FORCE | VALIDATE)? statement_end;
