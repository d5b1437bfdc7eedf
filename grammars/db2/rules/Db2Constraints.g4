parser grammar Db2Constraints;

foreign_key_clause: FOREIGN KEY constraint_name? paren_column_list references_clause;
references_clause: REFERENCES tableview_name paren_column_list? (on_delete_clause | on_update_clause)*;
on_delete_clause: ON DELETE referential_action;
on_update_clause: ON UPDATE referential_action;
referential_action: NO ACTION | CASCADE | SET NULL_ | SET DEFAULT | RESTRICT;

constraint_state
  : (
      defer_clause
      | using_index_clause
      | exceptions_clause
      | NOT? ENFORCED
      | NOT? TRUSTED
      | (ENABLE | DISABLE) (QUERY OPTIMIZATION)?
      | rely=(RELY | NORELY)
      | validate=(VALIDATE | NOVALIDATE)
    )+
  ;
