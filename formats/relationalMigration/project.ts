/*
 * Turns the untyped JSON of a migration project into a typed `Project`. `readProject` reaches into
 * the data through `at`, `textAt` and `entriesAt`, which give undefined, an empty text or an empty
 * list where a step of the path is missing, so a damaged project yields fewer parts instead of
 * stopping the reading. Rules, tables and collections refer to one another by plain ids and paths
 * that aren't checked here, so whoever follows one must expect to find nothing.
 */
import { isRecord, recordOrEmpty, textOf } from '../../model/objects.ts';
import type { Values } from '../drafts/draft.ts';

/** The relevant part of a migration project: how the tables of a relational schema become collections of documents. */
export interface Project {
  /** The names of collections, by id. */
  readonly collections: ReadonlyMap<string, string>;
  readonly rules: ReadonlyMap<string, Rule>;
  /** The source of `_id`. */
  readonly keyHandling: string;
  /** Foreign keys by the path of their table: "database.schema.table". */
  readonly foreignKeys: ReadonlyMap<string, readonly ForeignKey[]>;
}

/** Maps one table into one collection. */
export interface Rule {
  readonly collectionId: string;
  /**
   * Has the form of the keys of `foreignKeys`, such as "shop.main.LINES", because the two are
   * matched as texts.
   */
  readonly table: string;
  readonly kind: 'newDocument' | 'embeddedDocument' | 'embeddedArray';
  /** The dotted path below which its fields are added. When empty, they are among those of the rule above. */
  readonly embeddedPath: string;
  readonly isPrimitive: boolean;
  /** Only the migrated columns. */
  readonly columns: readonly Column[];
  readonly calculatedFields: readonly { readonly name: string; readonly expression: string }[];
  /**
   * Ids of the rules embedded in this one. They may name a missing rule or lead back to this one.
   */
  readonly children: readonly string[];
}

export interface Column {
  readonly column: string;
  readonly name: string;
  readonly type: string;
  readonly isPrimaryKey: boolean;
}

interface ForeignKey {
  readonly column: string;
  readonly parentTable: string;
  readonly parentColumn: string;
  /**
   * As the project writes it, such as "ONE_TO_MANY", or empty.
   */
  readonly cardinality: string;
}

/** Nothing for data that isn't a project. All other missing parts count as empty. */
export const readProject = (file: unknown): Project | undefined => {
  const content = at(file, 'project', 'content');
  if (!isRecord(at(content, 'collections'))) return undefined;

  // The nesting is stored apart from the rules, under the same ids.
  const childrenOf = (id: string): unknown => at(content, 'relationships', 'mappings', id, 'children');
  return {
    collections: new Map(entriesAt(content, 'collections').map(([id, { name }]) => [id, textOf(name) ?? id])),
    rules: new Map(entriesAt(content, 'mappings').map(([id, rule]) => [id, readRule(rule, childrenOf(id))])),
    keyHandling: textAt(content, 'settings', 'keyHandling') || 'GENERATED',
    foreignKeys: new Map(
      entriesAt(file, 'schema', 'full', 'databases').flatMap(([database, { schemas }]) =>
        entriesAt(schemas).flatMap(([schema, { tables }]) =>
          entriesAt(tables).map(([name, table]) => [`${database}.${schema}.${name}`, readForeignKeys(database, table)]),
        ),
      ),
    ),
  };
};

const readRule = (rule: Values, children: unknown): Rule => {
  const kind = textAt(rule, 'settings', 'type');

  // A type of "EMBEDDED_DOCUMENT_ARRAY" ends with "ARRAY" and gives an embedded array, while
  // "EMBEDDED_DOCUMENT", an unknown type and a missing one give an embedded document. A column is
  // dropped only if `included` is exactly false, so one that doesn't say stays.
  return {
    collectionId: textAt(rule, 'collectionId'),
    table: textAt(rule, 'table'),
    kind: kind === 'NEW_DOCUMENT' ? 'newDocument' : kind.endsWith('ARRAY') ? 'embeddedArray' : 'embeddedDocument',
    embeddedPath: textAt(rule, 'settings', 'embeddedPath'),
    isPrimitive: at(rule, 'settings', 'primitive') === true,
    columns: entriesAt(rule, 'fields')
      .filter(([, field]) => at(field, 'target', 'included') !== false)
      .map(([column, field]) => ({
        column,
        name: textAt(field, 'target', 'name') || column,
        type: textAt(field, 'target', 'type'),
        isPrimaryKey: at(field, 'source', 'isPrimaryKey') === true,
      })),
    calculatedFields: entriesAt(rule, 'calculatedFields').map(([, field]) => ({
      name: textAt(field, 'name'),
      expression: textAt(field, 'expression'),
    })),
    children: Array.isArray(children) ? children.map(String) : [],
  };
};

/**
 * A foreign key names no database, so its parent is taken to be in that of the child: schema
 * "main" and table "ITEMS" within "shop" give "shop.main.ITEMS".
 */
const readForeignKeys = (database: string, table: Values): readonly ForeignKey[] =>
  entriesAt(table, 'columns')
    .filter(([, { foreignKey }]) => isRecord(foreignKey))
    .map(([column, { foreignKey }]) => ({
      column,
      parentTable: [database, textAt(foreignKey, 'schema'), textAt(foreignKey, 'table')].join('.'),
      parentColumn: textAt(foreignKey, 'column'),
      cardinality: textAt(foreignKey, 'cardinality'),
    }));

/**
 * Without keys it returns the value itself, which `entriesAt(schemas)` relies on.
 */
const at = (value: unknown, ...keys: readonly string[]): unknown =>
  keys.reduce((holder, key) => (isRecord(holder) ? holder[key] : undefined), value);

const textAt = (value: unknown, ...keys: readonly string[]): string => textOf(at(value, ...keys)) ?? '';

const entriesAt = (value: unknown, ...keys: readonly string[]): readonly (readonly [string, Values])[] => {
  const found = at(value, ...keys);

  // Entries that aren't records are dropped, so callers can destructure the values without a
  // check.
  return Object.entries(recordOrEmpty(found)).filter((entry): entry is [string, Values] => isRecord(entry[1]));
};
