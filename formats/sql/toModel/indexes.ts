/*
 * Turns the indexes of a parsed script into rows of the list that the target keeps for the indexes
 * of a table or view. Each index is first spelled out under the keywords of all targets, and
 * `fitValues` then picks those that this target declares. An index that would change its meaning
 * on the way is left out and noted in the conversion. The helpers for unique keys let the code
 * that places keys use the same lists, and avoid writing a key twice.
 */
import type { DdlProperties } from '../parsedDdl.ts';
import { listKeywords } from '../../../config/levels/listKeywords.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import { isRecord, listRows, ownValue } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getDefaultIndexName, getIndex } from '../../../modelling/entities/indexes.ts';
import { findColumn } from '../commands/relationships.ts';
import { type Conversion, leaveOut } from './conversion.ts';
import { declares, findGroup, type FindFieldId, fitRow, fitValues, getDescriptors } from './fitValues.ts';
import { countLostOptions } from './lostOptions.ts';
import { isEntity } from './selectColumns.ts';

interface IndexesOfOwner {
  readonly owner: Entity | View;
  readonly indexes: readonly DdlProperties[];
  /**
   * Has to know the columns of the owner already: an index with a column that it can't find is
   * left out as a whole.
   */
  readonly findFieldId: FindFieldId;
}

/** The indexes of any dialect, in the list that the target has for them. */
export const convertIndexes = (
  conversion: Conversion,
  { owner, indexes, findFieldId }: IndexesOfOwner,
): DdlProperties => {
  // Returns before the target's list is looked up, so an owner without indexes gets no list. If
  // all indexes are left out further down, the list is there but empty.
  if (indexes.length === 0) return {};
  const { target } = conversion;
  const { fieldKeyword, structure } = findIndexList(target, isEntity(owner) ? 'collection' : 'view');

  const rows = indexes.flatMap((index, place) => {
    // An empty name gets a default, too. The place counts the indexes that are left out as well.
    const name = String(index['indxName'] || getDefaultIndexName(owner.code ?? '', place));
    const values = inAllWords(name, withoutNullKeys(index, owner));
    // Only the key columns are checked here. Expressions are already separated from them, and
    // included columns aren't looked at.
    const missing = values.key.map((part) => String(part['name'])).filter((column) => !findFieldId(column));
    if (missing.length > 0) {
      const message = `The index ${name} is left out: ${explainMissing(missing)}.`;
      conversion.warnings.push({ message, skipped: 'index' });
      return [];
    }
    // Without its condition, a unique index would also refuse duplicates among the rows that the
    // condition exempts. One on `email` where `active` would forbid two inactive rows with the
    // same email.
    if (values.unique && values.where && fieldKeyword && !conditions.some((keyword) => declares(structure, keyword))) {
      leaveOut(conversion, 'unique index with a condition', name);
      return [];
    }
    // Without its expressions, the index would be another one, and a unique one would forbid more.
    const isWhole = values.indxExpression.length === 0 || declares(structure, 'indxExpression');
    if (!fieldKeyword || !isWhole) {
      leaveOut(
        conversion,
        fieldKeyword ? 'index on an expression' : isEntity(owner) ? 'index' : 'index on a view',
        name,
      );
      return [];
    }
    const fitted = fitValues(values, structure, findFieldId);
    // Prefix lengths belong to the columns of the index, so they are reduced to one flag before
    // the lost options are counted.
    const prefixLength = getParts(index).some((part) => part['prefixLength']);
    countLostOptions(conversion, { prefixLength, filegroup: index['filegroup'] }, {});
    const special = ownValue(specialIndexes, String(index['indxType'] || index['index_method']));
    // Checks the fitted row, not the script: a GIN index stays if the target took over its method,
    // and is left out if nothing in the row tells it from a plain index. In some targets, only the
    // type of the key columns tells.
    const isKept = ['indxType', 'index_method', 'index_attributes'].some((said) => fitted[said]) || hasTextKey(fitted);
    if (special && !isKept) {
      leaveOut(conversion, special, name);
      return [];
    }
    // The fitted values come last, so what the script says replaces the defaults of a new index.
    return [
      { ...(isEntity(owner) ? getIndex({ target, entity: owner, fieldKeyword }) : fitRow({}, structure)), ...fitted },
    ];
  });
  return fieldKeyword ? { [fieldKeyword]: rows } : {};
};

/** Why a key or an index can't be there as a whole. */
export const explainMissing = (names: readonly string[]): string =>
  names.some((name) => name.endsWith(' WITHOUT OVERLAPS'))
    ? "a model can't say that periods of time don't overlap"
    : `its table has no column "${names.join('" and "')}"`;

const conditions = ['where', 'indxFilterExpression'];

/** Db2's EXCLUDE NULL KEYS leaves out rows in which all columns of the key are empty, as a condition does elsewhere. */
const withoutNullKeys = (index: DdlProperties, { properties = [] }: Entity | View): DdlProperties => {
  const columns = getParts(index).map(({ name }) => String(name));
  // If one column is required, the key is never entirely empty, and the condition would exclude no
  // row.
  const isNeeded =
    index['indxNullKeys'] === 'exclude' && !columns.some((name) => findColumn(properties, name)?.required);
  // Names with other characters than letters, digits and underscores are quoted, as they become
  // part of an SQL condition. Columns a and b c give: a IS NOT NULL OR "b c" IS NOT NULL.
  const written = columns.map((name) => (/^\w+$/.test(name) ? name : `"${name.replaceAll('"', '""')}"`));
  return isNeeded ? { ...index, where: written.map((name) => `${name} IS NOT NULL`).join(' OR ') } : index;
};

/** Databases refuse a plain index on most columns of these kinds. */
const specialIndexes: Readonly<Record<string, string>> = {
  XML: 'XML index',
  FullText: 'full-text index',
  domain: 'domain index',
  gin: 'GIN index',
  gist: 'GiST index',
  spgist: 'SP-GiST index',
  hnsw: 'vector index',
  ivfflat: 'vector index',
};

const hasTextKey = ({ key, indxKey }: DdlProperties): boolean =>
  [key, indxKey].flat().some((part) => isRecord(part) && part['type'] === keyTypes['FullText']);

const findIndexList = (target: TargetConfigs, category: 'collection' | 'view') => {
  const descriptors = getDescriptors(target, category);
  const fieldKeyword = findGroup(descriptors, listKeywords.indexes);
  const structure = descriptors.find((descriptor) => descriptor.fieldKeyword === fieldKeyword)?.structure ?? [];
  // A plugin may have its own keyword for the columns of its indexes.
  const hasColumns = ['key', 'indxKey', 'columns', 'partitionKey'].some((keyword) => declares(structure, keyword));
  // Without a keyword for columns, the list counts as absent, and the callers leave its indexes
  // out.
  return { fieldKeyword: hasColumns ? fieldKeyword : undefined, structure };
};

/**
 * Tells whether a unique key can become an index in targets that have no other place for it. Only
 * the lists of tables count, not those of views.
 */
export const hasUniqueIndexes = (target: TargetConfigs): boolean =>
  ['unique', 'uniqueIndx'].some((keyword) => declares(findIndexList(target, 'collection').structure, keyword));

/** Exports may write a unique key twice: as an index, and as the constraint that uses it. */
export const withKeys = (
  indexes: readonly DdlProperties[],
  keys: readonly DdlProperties[],
): readonly DdlProperties[] => {
  if (keys.length === 0) return indexes;
  // Compares names without regard to case, but in their order: a unique index on (A, b) covers a
  // key on (a, B), and not one on (b, a).
  const getColumns = (index: DdlProperties) => JSON.stringify(getParts(index).map(({ name }) => name)).toLowerCase();
  // A plain index on the same columns doesn't cover a key, because it doesn't forbid duplicates.
  const covered = new Set(indexes.filter(isUnique).map(getColumns));
  return [...indexes, ...keys.filter((key) => !covered.has(getColumns(key)))];
};

const getParts = (index: DdlProperties) => listRows(index['indxKey'] ?? index['columns']);

/**
 * Scripts state uniqueness either as a flag or as the type of the index.
 */
export const isUnique = (index: DdlProperties): boolean => Boolean(index['unique']) || index['indxType'] === 'unique';

/** For targets in which the keys say what kind of index it is. */
const keyTypes: Readonly<Record<string, string>> = { FullText: 'text', Spatial: '2DSphere' };

/** The parts of an index under the keywords of all dialects and targets. */
const inAllWords = (name: string, index: DdlProperties) => {
  const parts = getParts(index);
  const type = ownValue(keyTypes, String(index['indxType']));
  // Later entries win: the sort order gives the type, a type of the part itself replaces it, and
  // the kind of the index replaces both. Without any of them, a part is ascending.
  const keys: readonly DdlProperties[] = parts
    .filter(({ isExpression }) => !isExpression)
    .map((part) => ({
      type: part['sortOrder'] === 'DESC' ? 'descending' : 'ascending',
      ...part,
      ...(type && { type }),
    }));
  const unique = isUnique(index);
  const include = index['include'] ?? index['indxInclude'] ?? index['indxIncludeKey'];
  const where = index['where'] ?? index['indxFilterExpression'];

  // The index is spread first, so that the unified values replace its own. With keys a, b and c,
  // the partition key is a, the sort key is b, and c is only in the full lists.
  return {
    ...index,
    name,
    indxName: name,
    unique,
    uniqueIndx: unique,
    key: keys,
    indxKey: keys,
    columns: keys,
    partitionKey: keys.slice(0, 1),
    sortKey: keys.slice(1, 2),
    includeSortKey: keys.length > 1,
    include,
    indxInclude: include,
    where,
    indxFilterExpression: where,
    indxDescription: index['indxDescription'] ?? index['indexComment'],
    indxExpression: parts.filter(({ isExpression }) => isExpression).map(({ name: value }) => ({ value })),
  };
};
