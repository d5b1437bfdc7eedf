import type { DdlProperties } from '../parsedDdl.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import { isBlank, listRows, omit, textOf } from '../../../model/objects.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import { alignKeys } from '../../../modelling/columnTypes/alignKeys.ts';
import { noteEmptyRows } from '../../../modelling/columnTypes/emptyRows.ts';
import { findRulesOf } from '../../../modelling/columnTypes/dialectRules.ts';
import {
  addScaleToDecimals,
  findUnlimited,
  isInKey,
  listJoined,
  mapColumns,
  withLengthOfKey,
} from '../../../modelling/columnTypes/unsizedColumns.ts';
import { type Conversion, leaveOut } from './conversion.ts';

interface Tables {
  readonly collections: readonly Entity[];
  readonly relationships: readonly RelationshipRecord[];
}

/** Adds what is a default in a script's own database, and has to be written in those that scripts are generated for. */
export const fitToScripts = (conversion: Conversion, { collections, relationships }: Tables): readonly Entity[] => {
  if (!getWrittenDialect(conversion.target)) return collections;
  const joined = listJoined(relationships);
  // Elsewhere, NUMERIC without a size holds whole numbers.
  const hasFractions = /^(?:postgres|yugabytedb|oracle|db2|teradata)/.test(conversion.dialect.key);
  const claimName = collectNames(collections, relationships);
  const fitted = collections.map((entity) => {
    const counting = removeOtherCounters(conversion, entity);
    const limited = limitKeys(conversion, hasFractions ? addScaleToDecimals(counting, joined) : counting, joined);
    return nameConstraints(conversion, limited, claimName);
  });
  if (conversion.dialect.key === 'mssql') return fitted;
  const { collections: aligned, changed } = alignKeys(conversion.target, { collections: fitted, relationships });
  conversion.changed.push(...changed);
  // Db2 takes only one such row, too.
  const repeatsEmpty = !conversion.dialect.key.startsWith('db2');
  return repeatsEmpty ? aligned.map((entity) => noteEmptyRows(conversion.target, entity)) : aligned;
};

/** Leaves a table only one column that numbers itself. PostgreSQL allows several, and SQL Server doesn't. */
const removeOtherCounters = (conversion: Conversion, entity: Entity): Entity => {
  if (!findRulesOf(conversion.target)?.hasOneCounter) return entity;
  const counters = (entity.properties ?? []).filter(({ identity }) => !isBlank(identity));
  const kept = counters.find(({ primaryKey, compositePrimaryKey }) => primaryKey || compositePrimaryKey) ?? counters[0];
  const others = new Set(counters.filter((field) => field !== kept));
  if (others.size === 0) return entity;

  for (const { name } of others) leaveOut(conversion, 'second counter of a table', `${entity.collectionName}.${name}`);
  return mapColumns(entity, (field) => (others.has(field) ? omit(field, ['identity']) : field));
};

/**
 * Limits the length of texts and bytes in keys and indexes, where SQL Server requires one. PostgreSQL only allows short
 * values there anyway. MySQL indexes the beginning of longer ones, which SQL Server can't.
 */
const limitKeys = (conversion: Conversion, entity: Entity, joined: ReadonlySet<Id>): Entity => {
  const { dialect, target } = conversion;
  if (!findRulesOf(target)?.limitsKeys) return entity;
  const unlimited = findUnlimited(entity);
  if (unlimited.size === 0) return entity;

  const indexes = listRows(entity.Indxs);
  const listKeys = (index: DdlProperties) => listRows(index['indxKey']).flatMap(({ keyId }) => textOf(keyId) ?? []);
  const hasPrefixes = /^(?:mysql|mariadb)$/.test(dialect.key);
  const lost = hasPrefixes ? indexes.filter((index) => listKeys(index).some((id) => unlimited.has(id))) : [];
  for (const index of lost) leaveOut(conversion, 'index on the beginning of a text', index['indxName']);
  const indexed = new Set(hasPrefixes ? [] : indexes.flatMap(listKeys));
  const isKey = (field: Field): boolean => joined.has(field.id) || indexed.has(field.id) || isInKey(field);
  const limited = mapColumns(entity, (field) => {
    if (!unlimited.has(field.id) || !isKey(field)) return field;
    const limited = withLengthOfKey(field);
    conversion.changed.push(`${entity.collectionName}.${field.name} (length now ${limited.length})`);
    return limited;
  });
  return lost.length === 0 ? limited : { ...limited, Indxs: indexes.filter((index) => !lost.includes(index)) };
};

/**
 * Makes the names of foreign keys unique in their schema, as SQL Server requires. In PostgreSQL they are only unique in
 * their table.
 */
export const nameForeignKeys = (
  { target }: Conversion,
  { collections, relationships }: Tables,
): readonly RelationshipRecord[] => {
  if (!findRulesOf(target)?.hasKeyNamesInSchema) return relationships;
  const children = indexById(collections);
  const claimName = collectNames(collections, []);
  return mapList(relationships, (relationship) => {
    const child = children.get(relationship.childCollection ?? '');
    const name = child ? claimName(child, relationship.name) : relationship.name;
    return name === relationship.name ? relationship : { ...relationship, name };
  });
};

type ClaimName = (entity: Entity, name: string) => string;

/** If the name is in use in the schema, it gets the name of the table as a prefix. */
const collectNames = (collections: readonly Entity[], relationships: Tables['relationships']): ClaimName => {
  const toKey = ({ bucketId = '' }: Partial<Entity>, name = ''): string => `${bucketId} ${name.toLowerCase()}`;
  const children = indexById(collections);
  const taken = new Set([
    ...collections.map((entity) => toKey(entity, entity.collectionName)),
    ...relationships.map(({ childCollection = '', name }) => toKey(children.get(childCollection) ?? {}, name)),
  ]);
  return (entity, name) => {
    const free = taken.has(toKey(entity, name)) ? `${entity.collectionName}_${name}` : name;
    taken.add(toKey(entity, free));
    return free;
  };
};

/**
 * Makes the names of keys unique in their schema, as SQL Server requires. MySQL names a key after its column, so many
 * tables have one called `name`.
 */
const nameConstraints = ({ target }: Conversion, entity: Entity, claimName: ClaimName): Entity => {
  if (!findRulesOf(target)?.hasKeyNamesInSchema) return entity;
  const rename = <Item extends DdlProperties>(item: Item, list: string, keyword: string): Item => {
    const rows = listRows(item[list]);
    const renamed = mapList(rows, (row) => {
      const name = textOf(row[keyword]);
      const free = name && claimName(entity, name);
      return free === name ? row : { ...row, [keyword]: free };
    });
    return renamed === rows ? item : { ...item, [list]: renamed };
  };
  const named = mapColumns(entity, (field) =>
    ['primaryKeyOptions', 'uniqueKeyOptions'].reduce((each, list) => rename(each, list, 'constraintName'), field),
  );
  const keyed = ['primaryKey', 'uniqueKey'].reduce((each, list) => rename(each, list, 'constraintName'), named);
  return rename(keyed, 'chkConstr', 'chkConstrName');
};
