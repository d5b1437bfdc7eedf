/*
 * Translates the objects of a PowerDesigner file into the structure that a parsed SQL script has.
 * readTables first collects what concerns the whole file, namely which key names are unique and
 * which table names each owner has used, and then reads every entity with it. Within a table,
 * columns get their names first, because keys and indexes refer to columns by id and look those
 * names up. Columns and user-defined types meet through a type name made from the id of the type.
 */
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import type { DdlProperties, ParsedDdl, ParsedRow, ParsedTable, ParsedView } from '../sql/parsedDdl.ts';
import type { PdObject } from './parseFile.ts';
import { codeOf, isFlagged, listAll, listNamed, listOf, nameOf, type PdReading, withDataItem } from './pdReading.ts';
import { readColumn } from './readColumn.ts';

/**
 * Extends the reading by what readTable can't find out from a single entity.
 */
interface Tables extends PdReading {
  /** The names of keys that are unique, as databases require. */
  readonly keyNames: ReadonlySet<string>;
  /** Whether to read indexes, which only suit the database that they were made for. */
  readonly hasIndexes: boolean;
}

/**
 * Reads entities, tables and domains like those of a script, so that they can be fitted to a target in the same way.
 * They have their technical names.
 */
export const readTables = (reading: PdReading, { hasIndexes }: Pick<Tables, 'hasIndexes'>): ParsedDdl => {
  const entities = listEntities(reading);
  const names = Map.groupBy(entities.flatMap(listKeys), codeOf);
  // Codes that occur more than once are dropped altogether: from PK, PK and AK only AK remains,
  // and both keys called PK go without a name unless they have a ConstraintName.
  const keyNames = new Set([...names].flatMap(([name, same]) => (same.length === 1 ? name : [])));
  const tables: Tables = { ...reading, keyNames, hasIndexes };
  const namers = new Map<string | undefined, (name: string) => string>();
  // Keeps one name checker for each owner, so two tables of different owners may share a name
  // while those of one owner are told apart. Entities without an owner share the checker under
  // undefined. The checkers remember names, so this should run once per entity.
  const nameApart = (entity: PdObject): string => {
    const owner = ownerOf(reading, entity);
    const namer = namers.get(owner) ?? createNameChecker({ fieldKeyword: 'name', siblings: [] });
    namers.set(owner, namer);
    return namer(codeOf(entity));
  };

  // Relationships and indexes stay empty at this level: indexes are put into the data of their
  // tables, and readPowerDesigner creates the relationships from lines after the conversion.
  return {
    tableList: entities.map((entity) => readTable(tables, entity, nameApart(entity))),
    views: listAll(reading, 'Views', 'View').map((view) => readView(reading, view)),
    userDefinedTypes: [...listDomains(reading), ...listAll(reading, 'AbstractDataTypes', 'AbstractDataType')].map(
      (object) => readType(reading, object),
    ),
    relationships: [],
    schemas: [],
    indexes: [],
    functions: [],
    procedures: [],
    sequences: [],
    tablespaces: [],
    users: [],
    warnings: [],
  };
};

/**
 * Conceptual and logical files have entities where physical ones have tables; taking both lists
 * lets the callers ignore the kind of model.
 */
export const listEntities = (reading: PdReading): readonly PdObject[] => [
  ...listAll(reading, 'Entities', 'Entity'),
  ...listAll(reading, 'Tables', 'Table'),
];

/** The user whose schema contains the object: queries distinguish tables of the same name by it. */
const ownerOf = (reading: PdReading, object: PdObject): string | undefined =>
  listNamed(reading, object, 'Owner').map(codeOf)[0];

const listDomains = (reading: PdReading): readonly PdObject[] =>
  listAll(reading, 'Domains', 'Domain', 'PhysicalDomain');

const listKeys = (entity: PdObject): readonly PdObject[] => [
  ...listOf(entity, 'Identifiers', 'Identifier'),
  ...listOf(entity, 'Keys', 'Key'),
];

const readTable = (tables: Tables, entity: PdObject, tableName: string): ParsedTable => {
  const { getId, keyNames, hasIndexes } = tables;
  const nameApart = createNameChecker({ fieldKeyword: 'name', siblings: [] });
  const columns = [...listOf(entity, 'Attributes', 'EntityAttribute'), ...listOf(entity, 'Columns', 'Column')].map(
    (object) => withDataItem(tables, object),
  );
  // Maps column ids to their final names. Keys and indexes have to use these rather than the
  // codes, since a repeated code may have been changed by nameApart. listCodes skips objects that
  // are not columns of this table.
  const codes = new Map(columns.map((column) => [column.id, nameApart(codeOf(column))]));
  const listCodes = (named: readonly PdObject[]): readonly string[] => named.flatMap(({ id }) => codes.get(id) ?? []);

  const [primary] = listNamed(tables, entity, 'PrimaryIdentifier', 'PrimaryKey');
  const keys = listKeys(entity).map((key) => {
    // An empty ConstraintName counts as none, hence the || operator. The code of the key stands in
    // only if no other key in the file has it.
    const name = key.texts.get('ConstraintName') || (keyNames.has(codeOf(key)) ? codeOf(key) : undefined);
    const members = listCodes(listNamed(tables, key, 'Attributes', 'Columns'));
    return { key, members, options: name ? { constraintName: name } : {} };
  });
  // Keys without any column found are left out, as a constraint needs at least one.
  const whole = keys.filter(({ members }) => members.length > 0);

  // The primary key is recognised by being the same object that the entity refers to. If the
  // entity names none, all its keys become unique keys.
  return {
    id: getId(entity),
    schemaName: ownerOf(tables, entity),
    tableName,
    data: {
      primaryKey: whole
        .filter(({ key }) => key === primary)
        .map(({ members, options }) => ({ ...options, compositePrimaryKey: members })),
      uniqueKey: whole
        .filter(({ key }) => key !== primary)
        .map(({ members, options }) => ({ ...options, compositeUniqueKey: members })),
      ...(hasIndexes && {
        Indxs: listOf(entity, 'Indexes', 'Index').map((index) => readIndex(tables, index, listCodes)),
      }),
    },
    tableContent: {
      rows: columns.map((object) =>
        readColumnOfTable(tables, object, { owner: nameOf(entity), code: codes.get(object.id) ?? '' }),
      ),
    },
  };
};

/** A column with the type of its domain refers to that. If the two differ, the column's own type counts. */
const readColumnOfTable = (
  reading: PdReading,
  object: PdObject,
  { owner, code }: { readonly owner: string; readonly code: string },
): ParsedRow => {
  const [domain] = listNamed(reading, object, 'Domain');
  // With VA20 in both, the column refers to the domain; with VA30 in the column, it is read by its
  // own type. If both lack a data type, they count as equal too.
  const isOfDomain = domain && domain.texts.get('DataType') === object.texts.get('DataType');
  const type = isOfDomain ? domain : findAbstractType(reading, object);
  if (!type) return readColumn(reading, { object, owner, code });

  const { getId } = reading;
  // The type is the name that readType gives to the same object, which ties the column to its
  // definition.
  return {
    id: getId(object),
    name: code,
    type: getTypeName(reading, type),
    required: isFlagged(object, 'Mandatory'),
    default: object.texts.get('DefaultValue'),
  };
};

/** The type of a column may be one that a user of the database has created: "[owner].[type]". */
const findAbstractType = (reading: PdReading, column: PdObject): PdObject | undefined => {
  // "[dbo].[Address]" yields the owner dbo and the name Address. A plain type such as "int"
  // doesn't match, which leaves the name empty and ends the search.
  const [, owner = '', name = ''] = /\[(\w+)\]\.\[(\w+)\]/.exec(column.texts.get('DataType') ?? '') ?? [];
  const isCalled = (object: PdObject | undefined, wanted: string): boolean =>
    object !== undefined && [nameOf(object), codeOf(object)].includes(wanted);

  // Both parts have to fit, by name or code and with the same case. A type without an owner is
  // never found.
  return name
    ? listAll(reading, 'AbstractDataTypes', 'AbstractDataType').find(
        (type) => isCalled(type, name) && isCalled(listNamed(reading, type, 'Owner')[0], owner),
      )
    : undefined;
};

/** No column has such a type by accident. */
const getTypeName = ({ getId }: PdReading, type: PdObject): string => `domain ${getId(type)}`;

/**
 * A type with attributes becomes an object with a row for each of them. Domains and types without
 * attributes are read like a single column, under the name that columns refer to.
 */
const readType = (reading: PdReading, object: PdObject): DdlProperties => {
  const rows = listOf(object, 'Attributes', 'AbstractDataTypeAttribute').map((attribute) =>
    readColumn(reading, { object: attribute, owner: nameOf(object), code: codeOf(attribute) }),
  );
  const code = getTypeName(reading, object);
  return rows.length > 0
    ? { id: reading.getId(object), name: code, type: 'object', properties: { rows } }
    : { ...readColumn(reading, { object, owner: '', code }) };
};

const readIndex = (
  reading: PdReading,
  index: PdObject,
  listCodes: (named: readonly PdObject[]) => readonly string[],
): DdlProperties => {
  const parts = listOf(index, 'IndexColumns', 'IndexColumn');
  // A part that refers to no column of the table, such as an expression, adds nothing here. Only
  // an explicit "0" means descending; a missing value means ascending.
  const indxKey = parts.flatMap((part) =>
    listCodes(listNamed(reading, part, 'Column')).map((name) => ({
      name,
      type: part.texts.get('Ascending') === '0' ? 'descending' : 'ascending',
    })),
  );
  // With a column and an expression, indxKey has one entry but parts has two, so the index is not
  // marked as unique. The search for "compress" wants the whole word and thus passes over
  // "nocompress".
  return {
    indxName: nameOf(index),
    // Without its expressions, the index would allow fewer rows.
    unique: isFlagged(index, 'Unique') && indxKey.length === parts.length,
    indxKey,
    indxTablespace: listNamed(reading, index, 'Tablespace', 'TableSpace').map(nameOf)[0],
    ...(/\bcompress\b/i.test(index.texts.get('PhysicalOptions') ?? '') && { indxCompress: true }),
  };
};

/**
 * The query is given twice, as asSelect and within data, and is an empty string if the view has
 * none. The aliases keep the order of the view's columns.
 */
const readView = (reading: PdReading, view: PdObject): ParsedView => {
  const query = view.texts.get('SQLQuery') ?? '';
  const columns = listOf(view, 'Columns', 'ViewColumn').map(codeOf);

  return {
    id: reading.getId(view),
    schemaName: ownerOf(reading, view),
    name: codeOf(view),
    asSelect: query,
    aliases: columns,
    data: { selectStatement: query },
  };
};
