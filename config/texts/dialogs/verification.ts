import { helpLink } from '../addresses.ts';

/** The verification of a model by rules. */
export const verificationTexts = {
  VERIFY_DATA_MODEL__MODAL_ANNOTATION_RULE_GROUP_NAME: 'Annotation',
  VERIFY_DATA_MODEL__MODAL_ATTRIBUTE_PROPERTIES_RULES_PATH: 'Attribute properties rules file',
  VERIFY_DATA_MODEL__MODAL_ATTRIBUTE_RULE_GROUP_NAME: 'Attribute',
  VERIFY_DATA_MODEL__MODAL_CONSTRAINTS_RULE_GROUP_NAME: 'Indexes and constraints',
  VERIFY_DATA_MODEL__MODAL_CONTAINER_RULE_GROUP_NAME: 'Container',
  VERIFY_DATA_MODEL__MODAL_ENTITY_RULE_GROUP_NAME: 'Entity',
  VERIFY_DATA_MODEL__MODAL_ERROR_TOOLTIP: 'Error',
  VERIFY_DATA_MODEL__MODAL_GLOSSARY_FILE: 'Glossary file',
  VERIFY_DATA_MODEL__MODAL_GLOSSARY_RULE_GROUP_NAME: 'Glossary',
  VERIFY_DATA_MODEL__MODAL_INVALID_REGULAR_EXPRESSION_MESSAGE: `\nSome of the rules hold expressions that are not valid ECMAScript regular expressions. They were compared as plain strings instead of patterns. See ${helpLink('verify-data-model', 'user documentation')}.`,
  VERIFY_DATA_MODEL__MODAL_MAKE_ALL_RULE_ERROR_TOOLTIP: 'Assign severity "error" to all rules',
  VERIFY_DATA_MODEL__MODAL_MAKE_ALL_RULE_WARNING_TOOLTIP: 'Assign severity "warning" to all rules',
  VERIFY_DATA_MODEL__MODAL_MODEL_RULE_GROUP_NAME: 'Model',
  VERIFY_DATA_MODEL__MODAL_REFRESH_REG_EXP_TOOLTIP: 'Refresh rules from file',
  VERIFY_DATA_MODEL__MODAL_REGULAR_EXPRESSIONS_RULES_PATH: 'Regular expressions rules file',
  VERIFY_DATA_MODEL__MODAL_REGULAR_EXPRESSION_RULE_GROUP_NAME: 'Regular expression rules from file',
  VERIFY_DATA_MODEL__MODAL_REPORT_SAVED_MESSAGE: 'The report has been saved.',
  VERIFY_DATA_MODEL__MODAL_TITLE: 'Verify Data Model',
  VERIFY_DATA_MODEL__MODAL_VIEW_RULE_GROUP_NAME: 'View',
  VERIFY_DATA_MODEL__MODAL_WARNING_TOOLTIP: 'Warning',
  VERIFY_DATA_MODEL__REGULAR_EXPRESSION_RULE_GROUP_PLACEHOLDER_MESSAGE: 'No rule found in regular expression rules file',
} as const;
