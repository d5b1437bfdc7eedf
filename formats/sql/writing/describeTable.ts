import { memoize } from '../../../common/memoize.ts';
import { sha1 } from '../../../common/sha1.ts';
import { jsonTextTypes } from '../../../config/types/jsonText/jsonTextTypes.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getProperty, isTextList, listRows, omit, recordOrEmpty, textOf, textOrEmpty } from '../../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord, relationshipTypes } from '../../../model/relationship.ts';
import { convertReferenceToAttributeByDefinition } from '../../../modelling/convert/references.ts';
import { getDefaultIndexName } from '../../../modelling/entities/indexes.ts';
import { isChoice, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getDatabaseName } from '../../../modelling/items/databaseName.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { orderLikeKey } from '../../../modelling/keys/uniqueKeys.ts';
import { findWayToKey, getFieldNameHelper } from '../../../modelling/keys/keyFieldNames.ts';
import { getDefinitionByReference, isReference } from '../../../modelling/navigation.ts';
import { convertFieldType } from '../../../modelling/typeMapping/convertTypes.ts';
import { isDefaultRelationshipName } from '../../../modelling/relationships/relationshipName.ts';
import { relationshipsOf } from '../../../modelling/relationships/relationshipsOf.ts';
import { isItemActivated } from '../../writing/deactivated.ts';
import { withConditionalKeys } from './emptyRows.ts';
import { findNames, withoutEnclosingBrackets } from './expressions.ts';
import { isActive } from './lists.ts';
import type { DdlJob } from './provider.ts';
import type {
  Column,
  ForeignKey,
  Index,
  Key,
  KeyPart,
  Properties,
  Schema,
  SchemaObject,
  Table,
  UserType,
} from './sqlObjects.ts';
import { refuseDefault, refuseExpression } from './providers/common.ts';
import { findRepeatedTypes } from './repeatedTypes.ts';
import { findForeignIn, translateForModel } from './translateForModel.ts';
import { saysAnything, trimmedText } from './values.ts';

export const describeSchema = ({ model, provider }: DdlJob, bucketId: Id = ''): Schema => {
  const container = indexById(model.buckets).get(bucketId);
  const properties: Properties = container ?? {};
  return provider.hydrateSchema({
    name: container ? getNameInDatabase(container) : '',
    databaseName: getDatabaseName(model, container),
    description: textOf(properties['description']) ?? '',
    isActivated: isItemActivated(properties),
    properties,
  });
};

/**
 * A table or a view that others refer to. It is deactivated if none of its columns is active, since it couldn't be
 * created. A list without columns is fine: views may show all columns of a table, and for unchanged objects, a delta
 * only has the columns that matter.
 */
export const describeObject = (job: DdlJob, item: TreeItem): SchemaObject => {
  const { id, properties: fields = [] } = item;
  return {
    id,
    name: getNameInDatabase(item),
    schema: describeSchema(job, textOf(item.bucketId)),
    isActivated:
      isItemActivated(item) && (fields.some(isItemActivated) || (fields.length === 0 && !isEmptyTable(item))),
    properties: item,
    findWay: ({ keyId, path }) =>
      findWayToKey({
        fields,
        keyId: textOrEmpty(keyId),
        path: isTextList(path) ? path : undefined,
        model: job.model,
      }).map((step) => {
        const field = step.item as Field;
        return { ...resolveField(job, field), isActivated: isItemActivated(field) };
      }),
  };
};

export const isEmptyTable = ({ properties = [], collectionName, compMod }: TreeItem): boolean =>
  properties.length === 0 &&
  collectionName !== undefined &&
  (compMod === undefined || recordOrEmpty(compMod)['isEmpty'] === true);

export const describeTable = (job: DdlJob, given: TreeItem): Table => {
  const entity = withConditionalKeys(job, given);
  const fields = (entity.properties ?? []).filter((field) => !isChoice(field) && !field.isPatternField);
  const plain = fields.map((field) => describeColumn(job, field, entity));
  const findKeys = (list: unknown): readonly KeyPart[] => findKeysIn(job, entity, list);
  const { columns, keys } = placeKeys(job, entity, plain);

  const checks = listRows(entity.chkConstr).flatMap((row) => {
    const given = trimmedText(row['constrExpression']);
    const { sql: expression, foreign = findForeignColumn(job, entity, given) } = translateForModel(job, given);
    const isActivated = isItemActivated(row) && isSound(given, entity) && !foreign;
    return given
      ? [{ name: trimmedText(row['chkConstrName']), expression, foreign, isActivated, properties: row }]
      : [];
  });
  const own = describeObject(job, entity);
  const indexes = describeIndexes(job, entity, findKeys).flatMap(
    (index) => job.provider.hydrateIndex(index, own) ?? [],
  );
  return job.provider.hydrateTable({ ...own, columns, keys, checks, indexes, findKeys });
};

/** A computed column is deactivated with the columns that it uses. */
export const isColumnActivated = (field: Field, owner: TreeItem | undefined): boolean =>
  isItemActivated(field) && (!owner || isSound(textOf(field.expression), owner));

/** Whether an expression can be written: it is dropped with the deactivated columns that it names. */
const isSound = (expression: string | undefined, owner: TreeItem): boolean => {
  const gone = expression ? getDeactivatedNames(owner) : [];
  if (!expression || gone.length === 0) return true;

  const names = findNames(expression);
  return !gone.some((name) => names.has(name));
};

const getDeactivatedNames = memoize(({ properties = [] }: TreeItem): readonly string[] =>
  properties.filter((field) => !isItemActivated(field)).map((field) => nameInSmallLetters(field)),
);

export const describeColumn = (job: DdlJob, field: Field, entity?: TreeItem): Column => {
  const resolved = job.provider.hydrateJsonSchemaColumn(asColumn(job, resolveField(job, field)));
  const given = withoutEnclosingBrackets(trimmedText(resolved.expression));
  const { sql: expression, foreign = field.quorvelanMeta?.lostColumn } = translateForModel(job, given);
  const translated = given ? { ...resolved, expression } : resolved;
  const properties = foreign ? refuseExpression(translated, foreign) : translated;
  const definition = entity && field.ref ? findUserType(job, field.ref, entity) : undefined;
  return withoutForeignDefault(job, {
    name: getNameInDatabase(field),
    isActivated: isColumnActivated(field, entity),
    properties,
    description: textOf(field.refDescription) || (textOf(properties.description) ?? ''),
    isRequired: properties.required === true,
    isPrimaryKey: false,
    isUnique: false,
    userType: definition && isItemActivated(definition) ? describeType(job, definition) : undefined,
  });
};

export const describeType = (job: DdlJob, definition: Field): UserType => ({
  ...describeColumn(job, definition),
  schema: findSchemaOfType(job, definition),
});

/** Nothing if the schema is gone. A delta only has the schemas that have changed or that its objects are in. */
const findSchemaOfType = (job: DdlJob, { quorvelanMeta }: Field): Schema | undefined => {
  const { bucketId = '', name = '' } = quorvelanMeta?.schemaOfType ?? {};
  if (!name) return undefined;
  const { buckets = [] } = job.model;
  const container =
    indexById(buckets).get(bucketId) ?? buckets.find((bucket) => nameInSmallLetters(bucket) === name.toLowerCase());
  const schema = describeSchema(job, container?.id);
  const named = container ? schema : { ...schema, name };
  const isInEveryDatabase = job.provider.hydrateDropDatabase(named) === undefined;
  return container || job.isUpdate || isInEveryDatabase ? named : undefined;
};

const withoutForeignDefault = (job: DdlJob, given: Column): Column => {
  const hydrated = job.provider.hydrateColumn(given);
  const { foreign: missing } = hydrated.properties;
  const column = missing ? { ...hydrated, isRequired: false, foreign: textOf(missing) } : hydrated;
  const foreign = findForeignIn(job, job.provider.getDefault(column));
  return foreign ? { ...column, properties: refuseDefault(column.properties, foreign) } : column;
};

/** The field with its definition's own values. Nested fields don't matter to the table. */
const resolveField = ({ target, model }: DdlJob, field: Field): Field => {
  if (!isReference(field)) return field;

  let definition = getDefinitionByReference(field, model, 'shown');
  // Definitions may refer to others, maybe in a circle.
  for (let depth = 0; definition && isReference(definition) && depth < 10; depth += 1) {
    definition = getDefinitionByReference(definition, model, 'shown');
  }
  return convertReferenceToAttributeByDefinition({
    target,
    reference: field,
    definition: definition && omit(definition, ['properties']),
  });
};

/** A table that stands for the definition of a JSON column has the parts of that as its columns. */
const asColumn = ({ target }: DdlJob, field: Field): Field => {
  const isPart = jsonTextTypes.includes(typeOf(field));
  const checkTypeAllowed = (_field: Field, _path: IdPath, type: string): boolean => !jsonTextTypes.includes(type);
  return isPart ? convertFieldType({ from: target, to: target, checkTypeAllowed }, field) : field;
};

const findUserType = (job: DdlJob, id: Id, entity: TreeItem): Field | undefined =>
  indexById(entity.definitions?.properties).has(id)
    ? listOwnTypes(job, entity).find((type) => type.id === id)
    : indexById(job.model.definitions?.properties).get(id);

/** The types that belong to a table alone, without those that have the name of another one. */
export const listOwnTypes = ({ model }: DdlJob, { definitions }: TreeItem): readonly Field[] =>
  (definitions?.properties ?? []).filter((type) => !findRepeatedTypes(model).has(type.id));

/** Finds a column of a key. Only fields at the top level of a table are columns. */
const findKeyPart = (job: DdlJob, owner: TreeItem, id: Id = ''): KeyPart | undefined => {
  const field = indexById(owner.properties).get(id);
  return (
    field && {
      name: getNameInDatabase(field),
      isActivated: isColumnActivated(field, owner),
      foreign: trimmedText(field.expression) ? describeColumn(job, field, owner).foreign : undefined,
    }
  );
};

const findKeysIn = (job: DdlJob, owner: TreeItem, list: unknown): readonly KeyPart[] =>
  readKeyList(list, (id) => findKeyPart(job, owner, id));

/** Finds a column in an expression that rows have no value in, since the database lacks something of its own one. */
const findForeignColumn = (
  job: DdlJob,
  { properties = [], ...owner }: TreeItem,
  expression: string,
): string | undefined => {
  const computed = expression ? properties.filter((field) => trimmedText(field.expression)) : [];
  const names = computed.length > 0 ? findNames(expression) : new Set();
  return computed
    .filter((field) => names.has(nameInSmallLetters(field)))
    .flatMap((field) => describeColumn(job, field, { ...owner, properties }).foreign ?? [])[0];
};

const findForeignPart = (parts: readonly KeyPart[]): string | undefined =>
  parts.find(({ foreign }) => foreign !== undefined)?.foreign;

export const readKeyList = (list: unknown, find: (id: Id) => KeyPart | undefined): readonly KeyPart[] =>
  listRows(list).flatMap(({ keyId, type }) => {
    const part = find(textOf(keyId) ?? '');
    return part ? [{ ...part, type: textOf(type)?.toLowerCase() }] : [];
  });

/** The name of a part that is no column, for which the whole key is left out: a shorter one would be another key. */
const findLostPart = (
  { model }: DdlJob,
  { properties: fields }: TreeItem,
  { list, findKeys }: { readonly list: unknown } & Pick<Table, 'findKeys'>,
): string | undefined => {
  const lost = listRows(list).find((part) => findKeys([part]).length === 0);
  const keyId = textOf(lost?.['keyId']) ?? '';
  return lost && (trimmedText(lost['name']) || getFieldNameHelper({ fields, keyId, model, nameOf: getNameInDatabase }));
};

const primary = {
  keyType: 'PRIMARY KEY',
  choice: 'primaryKeys',
  group: 'primaryKey',
  list: 'compositePrimaryKey',
  flag: 'primaryKey',
  options: 'primaryKeyOptions',
} as const;

const unique = {
  keyType: 'UNIQUE',
  choice: 'uniqueKeys',
  group: 'uniqueKey',
  list: 'compositeUniqueKey',
  flag: 'unique',
  options: 'uniqueKeyOptions',
} as const;

export const isSeparate = ({ options }: DdlJob, keyword: string): boolean =>
  options.scriptGenerationOptions?.[keyword] === 'separate';

export const isKeySeparate = (job: DdlJob, { keyType }: Key): boolean =>
  isSeparate(job, (keyType === primary.keyType ? primary : unique).choice);

/** Collects the keys, which are in the entity's lists or marks on single fields. */
const placeKeys = (job: DdlJob, entity: TreeItem, given: readonly Column[]): Pick<Table, 'columns' | 'keys'> => {
  const keys: Key[] = [];
  const inline = { primaryKey: new Set<Column>(), unique: new Set<Column>() };
  let others: readonly Column[] = [];
  for (const kind of [primary, unique]) {
    const add = (parts: readonly KeyPart[], properties: Properties = {}): void => {
      const lost = findLostPart(job, entity, {
        list: properties[kind.list],
        findKeys: (list) => findKeysIn(job, entity, list),
      });
      const foreign = findForeignPart(parts);
      const isActivated = isItemActivated(properties) && parts.some(isActive) && lost === undefined && !foreign;
      const name = trimmedText(properties['constraintName']);
      if (parts.length > 0) keys.push({ name, keyType: kind.keyType, parts, isActivated, lost, foreign, properties });
    };
    const listed = listRows(getProperty(entity, kind.group));
    for (const row of listed) add(findKeysIn(job, entity, row[kind.list]), row);

    const members = new Set(listed.flatMap((row) => listRows(row[kind.list])).map(({ keyId }) => keyId));
    const flagged = given.filter(
      (column) =>
        others.includes(column) ||
        (column.properties[kind.flag] === true && (kind === unique || !members.has(column.properties.id))),
    );
    // If the primary key is in the list, a key on another column still matters: its values are unique, and foreign keys
    // may need it.
    if (kind === primary && keys.some(({ isActivated }) => isActivated)) {
      others = flagged;
      continue;
    }
    // A table has one primary key, even if several columns are marked.
    for (const parts of kind === primary ? [flagged] : flagged.map((column) => [column])) {
      const options = parts
        .flatMap(({ properties }) => listRows(properties[kind.options]))
        .filter((row) => saysAnything(row, kind === primary));
      const [first] = parts;
      if (options.length > 0) for (const row of kind === primary ? options.slice(0, 1) : options) add(parts, row);
      else if (first && parts.length === 1 && !first.foreign && !isSeparate(job, kind.choice))
        inline[kind.flag].add(first);
      else add(parts);
    }
  }

  // A primary key can only be added to columns that are NOT NULL already.
  const added = keys.filter((key) => key.keyType === primary.keyType && !key.foreign && isKeySeparate(job, key));
  const required = new Set(added.flatMap(({ parts }) => parts.map(({ name }) => name)));
  const columns = given.map((column) => {
    const isPrimaryKey = inline.primaryKey.has(column);
    const isUnique = inline.unique.has(column);
    if (!isPrimaryKey && !isUnique && !required.has(column.name)) return column;
    return { ...column, isPrimaryKey, isUnique, isRequired: column.isRequired || required.has(column.name) };
  });
  return { columns, keys };
};

export const describeIndexes = (job: DdlJob, owner: TreeItem, findKeys: Table['findKeys']): readonly Index[] =>
  listRows(owner.Indxs).map((row, place) => {
    const keys = findKeys(row['indxKey']);
    const include = findKeys(row['indxInclude']);
    const given = trimmedText(row['indxFilterExpression']);
    const { sql: filterExpression, foreign = findForeignPart(keys) ?? findForeignColumn(job, owner, given) } =
      translateForModel(job, given);
    const lost = findLostPart(job, owner, { list: row['indxKey'], findKeys });
    return {
      name: trimmedText(row['indxName']) || getDefaultIndexName(getNameInDatabase(owner), place),
      lost,
      isActivated:
        isItemActivated(row) &&
        lost === undefined &&
        (keys.length === 0 || keys.some(isActive)) &&
        isSound(given, owner) &&
        !foreign,
      keys,
      include: include.length > 0 ? [...include, ...findKeys(row['indxIncludedColumn'])] : [],
      filterExpression,
      foreign,
      properties: row,
    };
  });

/** Whether the rows are ordered by something other than the primary key: another key or an index can say so. */
export const hasOtherOrder = ({ keys, indexes }: Table): boolean =>
  indexes.some((index) => isActive(index) && index.properties['clusteredIndx']) ||
  keys.some((key) => isActive(key) && key.keyType === 'UNIQUE' && key.properties['clustered']);

/** The foreign keys of which the entity is the child. */
export const describeForeignKeys = (job: DdlJob, entityId: Id): readonly ForeignKey[] =>
  relationshipsOf(job.model, entityId).flatMap((relationship) =>
    relationship.childCollection === entityId ? (describeForeignKey(job, relationship) ?? []) : [],
  );

/** Shortens a name that is generated from those of tables and columns, if it is too long for databases. */
export const getKeyName = (relationship: RelationshipRecord): string => {
  const name = getNameInDatabase(relationship);
  return name.length > 127 && isDefaultRelationshipName(name)
    ? `${name.slice(0, 118)}_${sha1(name).slice(0, 8)}`
    : name;
};

/** Nothing for a relationship that doesn't join columns. */
export const describeForeignKey = (job: DdlJob, relationship: RelationshipRecord): ForeignKey | undefined => {
  const { parentCollection = '', childCollection = '', parentField, childField, relationshipType } = relationship;
  const entities = indexById(job.model.collections);
  const parent = entities.get(parentCollection);
  const child = entities.get(childCollection);
  if (!parent || !child || relationshipType === relationshipTypes.foreignMaster) return undefined;

  const [parentPaths, childPaths] = [parentField, childField].map(getFieldPaths) as [
    readonly IdPath[],
    readonly IdPath[],
  ];
  if (parentPaths.length === 0 || parentPaths.length !== childPaths.length) return undefined;
  // A delta doesn't know the keys of tables that stay as they are.
  const places = parent.compMod
    ? [...parentPaths.keys()]
    : orderLikeKey(
        parent,
        parentPaths.map((path) => path.at(-1) ?? ''),
      );
  const findParts = (owner: TreeItem, paths: readonly IdPath[]) =>
    places.map((place) => findKeyPart(job, owner, paths[place]?.at(-1)));
  const primaryKey = findParts(parent, parentPaths);
  const columns = findParts(child, childPaths);
  if (!primaryKey.every((part) => part !== undefined) || !columns.every((part) => part !== undefined)) return undefined;

  // If a column is deactivated in the parent's key, its partner is left out, too. If only the child's column is
  // deactivated, the key can't be created.
  const isWhole = primaryKey.every((part, place) => !part.isActivated || columns[place]?.isActivated);
  const foreignKey = columns.map((part, place) =>
    primaryKey[place]?.isActivated ? part : { ...part, isActivated: false },
  );
  const primaryTable = describeObject(job, parent);
  const foreignTable = describeObject(job, child);
  const isWanted =
    isItemActivated(relationship) &&
    isWhole &&
    primaryKey.some(isActive) &&
    [primaryTable, foreignTable].every(isActive);
  const foreign = findForeignPart([...primaryKey, ...foreignKey]);
  const fault = isWanted
    ? (job.findKeyFault(relationship) ?? (foreign && getText('SCRIPTS___NO_FOREIGN_PART', { foreign })))
    : undefined;
  return {
    name: getKeyName(relationship),
    isActivated: isWanted && !fault,
    fault,
    properties: relationship,
    others: job.model.relationships ?? [],
    primaryTable,
    primaryKey,
    foreignTable,
    foreignKey,
  };
};
