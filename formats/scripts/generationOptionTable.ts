/*
 * Lists the kinds of content that a user can have written or ignored in DDL. Each entry joins a
 * label, the choices on offer and the keywords that hold the content at each level of a model.
 * Some keywords belong to two entries: `comments` covers the descriptions that the four finer
 * kinds of comments divide among themselves.
 */
import type { GenerationChoice, GenerationProperties } from '../../config/registry/scriptKind.ts';
import { listKeywords } from '../../config/levels/listKeywords.ts';
import type { TextKey } from '../../config/texts/getText.ts';

/**
 * An entry of the table, whose key there is the name of the option.
 */
interface KnownOption {
  readonly label: TextKey;
  /**
   * The choices differ by option, so a value that fits one may not exist for another.
   */
  readonly values: readonly GenerationChoice[];
  /**
   * Keywords are grouped by the level that has them. A key can be on the entity or on a field, so
   * both are listed, and leaving one out would miss that content. Foreign keys have no keywords
   * here, as they come from relationships.
   */
  readonly properties: GenerationProperties;
}

/**
 * For keys and checks, which can also be written `separate`.
 */
const movable = ['inline', 'separate', 'ignore'] as const;
/**
 * Without `separate`: NOT NULL, default values and comments are either written inline or ignored.
 */
const fixed = ['inline', 'ignore'] as const;

/** The kinds of content that can be left out of DDL, in the order of the dialog. */
export const knownGenerationOptions: Readonly<Record<string, KnownOption>> = {
  primaryKeys: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___PRIMARY_KEYS',
    values: movable,
    properties: { entity: listKeywords.primaryKeys, field: ['primaryKey', 'compositePrimaryKey', 'primaryKeyOptions'] },
  },
  // These are the relationships of the model.
  foreignKeys: { label: 'FE_SCRIPT_GENERATION_OPTIONS___FOREIGN_KEYS', values: movable, properties: {} },
  uniqueKeys: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___UNIQUE_KEYS',
    values: movable,
    properties: { entity: listKeywords.uniqueKeys, field: ['unique', 'compositeUniqueKey', 'uniqueKeyOptions'] },
  },
  columnNotNull: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___COLUMN_NOT_NULL',
    values: fixed,
    properties: { field: ['required'] },
  },
  checkConstraints: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___CHECK_CONSTRAINTS',
    values: movable,
    properties: { entity: listKeywords.checks, field: ['checkConstraint'] },
  },
  columnDefaultValues: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___COLUMN_DEFAULT_VALUES',
    values: fixed,
    properties: { field: ['default', 'defaultConstraintName'] },
  },
  tableComments: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___TABLE_COMMENTS',
    values: fixed,
    properties: { entity: ['description'] },
  },
  columnComments: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___COLUMN_COMMENTS',
    values: fixed,
    properties: { field: ['description', 'refDescription'] },
  },
  schemaComments: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___SCHEMA_COMMENTS',
    values: fixed,
    properties: { container: ['description'] },
  },
  viewComments: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___VIEW_COMMENTS',
    values: fixed,
    properties: { view: ['description'] },
  },
  // For targets that don't distinguish kinds of comments.
  comments: {
    label: 'FE_SCRIPT_GENERATION_OPTIONS___SKIP_COMMENT_LABEL',
    values: fixed,
    properties: {
      container: ['description'],
      entity: ['description'],
      view: ['description'],
      field: ['description', 'refDescription'],
    },
  },
};
