/*
 * Drafts entities and relationships from a migration project and hands them to `buildParts`. For a
 * collection, `draftRule` starts at the rules that create its documents and descends through their
 * children, and `withPrimaryKey` then puts `_id` first. On the way, `draftRule` notes in
 * `fieldIds` which field each column became. The warnings and `draftRelationships` read that map,
 * so they must come after all entities are drafted.
 */
import camelCase from 'lodash/camelCase.js';
import { getTargetText } from '../../config/texts/getText.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { ownValue } from '../../model/objects.ts';
import { type Cardinality, relationshipTypes } from '../../model/relationship.ts';
import { loadContent } from '../documents/loadContent.ts';
import { buildParts } from '../drafts/buildParts.ts';
import { type EntityDraft, type FieldDraft, type RelationshipDraft, withValues } from '../drafts/draft.ts';
import { mergeByName, nest, withIds } from '../drafts/locate.ts';
import { type ValueKind, valueKinds } from '../drafts/valueKinds.ts';
import type { Reader } from '../reading/reader.ts';
import { createReadFailure } from '../reading/readFailure.ts';
import { type Column, type Project, readProject, type Rule } from './project.ts';

/**
 * Reads an entity for each collection of a migration project, with the foreign keys of its source and its embedded
 * documents.
 */
export const readMigration: Reader = async (request) => {
  const { target, file } = request;
  const project = readProject(await loadContent(target, file, 'json'));
  if (!project) {
    const title = getTargetText(target, 'MODAL_WINDOW___ERROR_READING_RELMIG_FILE');
    throw createReadFailure(getTargetText(target, 'READING_MIGRATION___NO_PROJECT'), { title });
  }

  const fieldIds: FieldIds = new Map();
  // Embedded rules all land under the key `false`, which no collection asks for. They are reached
  // through the children of other rules instead.
  const roots = Map.groupBy(project.rules.values(), (rule) => rule.kind === 'newDocument' && rule.collectionId);
  const entities = [...project.collections].map(([collectionId, name]): EntityDraft => {
    const rules = roots.get(collectionId) ?? [];
    const fields = mergeByName(rules.flatMap((rule) => draftRule({ project, fieldIds }, rule)));
    return { id: getNewGuid(), name, fields: withIds(withPrimaryKey(project, rules, fields)) };
  });
  // The keys are the rules that were reached from a collection, so calculated fields of other
  // rules cause no warning.
  const warnings = [...fieldIds.keys()].flatMap(({ calculatedFields }) =>
    calculatedFields.map(({ name }) => ({
      message: getTargetText(target, 'READING_MIGRATION___CALCULATED', { name }),
    })),
  );

  return buildParts(request, { entities, relationships: draftRelationships(project, entities, fieldIds) }, warnings);
};

/** The fields that were created for the columns of each rule. */
type FieldIds = Map<Rule, ReadonlyMap<string, Id>>;

const draftRule = (
  drafting: { readonly project: Project; readonly fieldIds: FieldIds },
  rule: Rule,
): readonly FieldDraft[] => {
  const { project, fieldIds } = drafting;
  // In a damaged project, a rule may be embedded in itself.
  if (fieldIds.has(rule)) return [];

  // The ids are made before the fields so that relationships can find them by column later. They
  // must be stored before the children are drafted, since the check above relies on them to end a
  // cycle. It also means that a rule listed by two parents is drafted under the first one reached.
  const ids = new Map(rule.columns.map(({ column }) => [column, getNewGuid()]));
  fieldIds.set(rule, ids);
  const fields = mergeByName([
    ...rule.columns.map((column) => nest(column.name, { id: ids.get(column.column), kind: kindOf(column) })),
    ...rule.calculatedFields.map(({ name, expression }) =>
      nest(name, { kind: 'string', values: { description: expression } }),
    ),
    ...rule.children.flatMap((id) => project.rules.get(id) ?? []).flatMap((child) => draftRule(drafting, child)),
  ]);
  // Without a path, the fields go up as they are, and the `mergeByName` of the caller joins them
  // with its own.
  if (rule.kind === 'newDocument' || rule.embeddedPath.length === 0) return fields;

  const document: FieldDraft = { kind: 'document', children: fields };
  // Primitive items are the fields themselves without names: a column "item" of integers gives an
  // array of integers, not of documents with an "item". This matters for arrays alone, as an
  // embedded document ignores it.
  const items = rule.isPrimitive ? fields.map((field) => ({ ...field, name: undefined })) : [document];
  return [nest(rule.embeddedPath, rule.kind === 'embeddedArray' ? { kind: 'array', children: items } : document)];
};

const withPrimaryKey = (
  project: Project,
  rules: readonly Rule[],
  fields: readonly FieldDraft[],
): readonly FieldDraft[] => {
  const keys = (rules[0]?.columns ?? []).filter(({ isPrimaryKey }) => isPrimaryKey);
  const inherited =
    project.keyHandling === 'GENERATED' ? [] : keys.map((key) => ({ name: key.name, kind: kindOf(key) }));
  // As `_id` is a single field, two or more key columns are always wrapped in a document. One
  // column is wrapped if the setting contains "WRAPPED", and is otherwise used directly. Without
  // any, or with "GENERATED", `_id` becomes an objectId.
  const isWrapped = inherited.length > 1 || (inherited.length > 0 && project.keyHandling.includes('WRAPPED'));
  const made: FieldDraft = isWrapped
    ? { kind: 'document', children: inherited }
    : (inherited[0] ?? { kind: 'objectId' });
  const key = fields.find(({ name }) => name === '_id') ?? { ...made, name: '_id' };

  // A mapped `_id` moves to the front. Key columns that were used to make a new one also stay as
  // ordinary fields.
  return [withValues(key, { primaryKey: true, required: true }), ...fields.filter((field) => field !== key)];
};

/**
 * Creates relationships for the foreign keys of the source, and then a foreign master for each embedded copy of a field
 * that has its own collection.
 */
const draftRelationships = (
  project: Project,
  entities: readonly EntityDraft[],
  fieldIds: FieldIds,
): readonly RelationshipDraft[] => {
  const paths = new Map<Id | undefined, IdPath>();
  const register = ({ id = '', children = [] }: FieldDraft, above: IdPath): void => {
    // Relationships need the whole path from the entity down, such as the ids of orders, lines and
    // item.
    paths.set(id, [...above, id]);
    for (const child of children) register(child, [...above, id]);
  };
  for (const { id, fields } of entities) for (const field of fields) register(field, [id]);

  const rules = [...fieldIds.keys()];
  const rulesByTable = Map.groupBy(rules, ({ table }) => table);
  const join = (parent: readonly [Rule, string], child: readonly [Rule, string]) => {
    // Goes from rule and column to the id of the field, and from there to its path. If either end
    // isn't found, the empty list makes the relationship disappear in the `flatMap` of the caller.
    const [parentPath, childPath] = [parent, child].map(([rule, column]) => paths.get(fieldIds.get(rule)?.get(column)));
    return parentPath && childPath ? [{ parentField: [parentPath], childField: [childPath] }] : [];
  };

  const foreignKeys = rules.flatMap((rule) =>
    (project.foreignKeys.get(rule.table) ?? []).flatMap(({ column, parentTable, parentColumn, cardinality }) =>
      (rulesByTable.get(parentTable) ?? [])
        // A table that refers to itself does so within each of its copies, not from one copy to another.
        .filter((parent) => parent.table !== rule.table || parent === rule)
        .flatMap((parent) => join([parent, parentColumn], [rule, column]))
        .map((ends) => ({ ...ends, childCardinality: ownValue(cardinalities, cardinality) ?? '0..n' })),
    ),
  );
  const foreignMasters = rules
    .filter(({ kind }) => kind !== 'newDocument')
    .flatMap((rule) => {
      // The first rule that makes documents of the same table is the master. Columns that it
      // doesn't migrate get no relationship.
      const master = rulesByTable.get(rule.table)?.find(({ kind }) => kind === 'newDocument');
      return master ? rule.columns.flatMap(({ column }) => join([master, column], [rule, column])) : [];
    })
    .map((ends) => ({ ...ends, type: relationshipTypes.foreignMaster, childCardinality: '0..n' as const }));

  return [...foreignKeys, ...foreignMasters];
};

const kindOf = ({ type }: Column): ValueKind => {
  const name = camelCase(type);

  // The table comes first, and then the name in camel case, so "OBJECT_ID" is looked up as
  // `objectId`. An unknown or empty type becomes a string.
  return ownValue(kinds, type) ?? (Object.hasOwn(valueKinds, name) ? (name as ValueKind) : 'string');
};

const kinds: Readonly<Record<string, ValueKind>> = {
  INTEGER: 'int32',
  INT: 'int32',
  LONG: 'int64',
  DECIMAL128: 'decimal',
  BIN_DATA: 'binary',
  BOOL: 'boolean',
  DATE: 'dateTime',
  OBJECT: 'document',
  JSON: 'document',
  REGULAR_EXPRESSION: 'regex',
  JAVASCRIPT: 'code',
};

/**
 * Both halves describe the child side, as its least and greatest number: "ONE_TO_MANY" is 1..n,
 * not one parent with many children.
 */
const cardinalities: Readonly<Record<string, Cardinality>> = {
  ONE_TO_ONE: '1',
  ZERO_TO_ONE: '0..1',
  ONE_TO_MANY: '1..n',
  ZERO_TO_MANY: '0..n',
};
