parser grammar OracleConstraints;

inline_constraint
  : (CONSTRAINT constraint_name)? (NOT? NULL_ | UNIQUE | PRIMARY KEY | references_clause | check_constraint)
      constraint_state?
  ;

/** Of a column that refers to an object. */
inline_ref_constraint: SCOPE IS tableview_name | WITH ROWID;

out_of_line_constraint
  : (CONSTRAINT constraint_name)?
      (UNIQUE paren_column_list | PRIMARY KEY paren_column_list | foreign_key_clause | check_constraint)
      constraint_state?
  ;
out_of_line_ref_constraint
  : SCOPE FOR LEFT_PAREN column_name RIGHT_PAREN IS tableview_name
  | REF LEFT_PAREN column_name RIGHT_PAREN WITH ROWID
  ;

foreign_key_clause: FOREIGN KEY paren_column_list references_clause;
references_clause: REFERENCES tableview_name paren_column_list? on_delete_clause?;
on_delete_clause: ON DELETE (CASCADE | SET NULL_);

check_constraint: CHECK LEFT_PAREN any_expression RIGHT_PAREN;

constraint_state
  : (
      defer_clause
      | using_index_clause
      | exceptions_clause
      | ENABLE
      | DISABLE
      | rely=(RELY | NORELY)
      | validate=(VALIDATE | NOVALIDATE)
    )+
  ;
defer_clause: NOT? DEFERRABLE (INITIALLY (IMMEDIATE | DEFERRED))? | INITIALLY (IMMEDIATE | DEFERRED) (NOT? DEFERRABLE)?;
/** What may follow comes before a name: the `ENABLE` of `USING INDEX ENABLE` is the constraint's. */
using_index_clause: USING INDEX (LEFT_PAREN create_index_body RIGHT_PAREN | index_properties+ | index_name??);
exceptions_clause: EXCEPTIONS INTO tableview_name;
