/*
 * Lets scripts alter tables that they don't create, by giving them the model's tables in parsed
 * form and carrying the differences back. The ids of the model's fields, keys and indexes travel
 * in the parsed rows and tie the state before a script to the state after it. Where a script
 * rebuilds a column or a table, these ties are made again by name. Altering then compares both
 * states, converts what is new or changed, and leaves the rest of the entity alone. Other
 * functions report renamed and dropped objects, mostly by comparing names without regard to case.
 */
import { memoize } from '../../../common/memoize.ts';
import { isEqual, mapValues } from '../../../common/records.ts';
import { getTextKeywords } from '../../../config/levels/textProperties.ts';
import { listKeywords } from '../../../config/levels/listKeywords.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList, without } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, isBlank, isRecord, listRows, omit, pick, textOf, textOrEmpty } from '../../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { collectIds, replaceIdsByMap } from '../../../model/replaceIds.ts';
import { digestValue, getSourceNotes, placeOfColumn, readDigest } from '../../../model/sourceDigest.ts';
import type { View } from '../../../model/view.ts';
import { getKeptKeywords } from '../../../modelling/convert/fieldType.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getCompositeKeywords, resetPrimaryKey } from '../../../modelling/keys/fieldKeys.ts';
import { markKeyFields } from '../../../modelling/keys/markKeyFields.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { createNameChecker } from '../../../modelling/names/uniqueNames.ts';
import { isReference } from '../../../modelling/navigation.ts';
import {
  findColumnOfSource,
  findMovedColumn,
  findTableOfSource,
  findViewOfSource,
  listNamesOfColumns,
  renameAsSource,
} from '../../reading/namesInSource.ts';
import { getTypeSizes } from '../../../modelling/typeMapping/sizes.ts';
import { typeKeywords } from '../commands/columnHandlers.ts';
import type { DdlCommand } from '../commands/commands.ts';
import { getName } from '../commands/namedConstraints.ts';
import { getColumnsOfIndex, nameOf } from '../commands/script.ts';
import { isSameName, NamedObjects, type ObjectName } from '../commands/namedObjects.ts';
import { note, placeOf, readNotes } from '../../reading/objectNotes.ts';
import type { ModelParts, Renamed } from '../../reading/reader.ts';
import type { DdlProperties, ParsedRow, ParsedTable, ParsedView } from '../parsedDdl.ts';
import { findNames, quoteLike, replaceNames } from '../writing/expressions.ts';
import { type Conversion, type ConversionRequest, leaveOut, nameKnownObjects } from './conversion.ts';
import { findGroup, fitValues, getDescriptors } from './fitValues.ts';

// Migrations change tables that earlier ones have created. So a script that changes a table without creating it begins
// with the model's one, in the words of its source. What it has changed by its end goes to the model's table, and all else
// stays as people have it.

/** The model's tables that scripts change without creating them. */
export const listAlteredTables = (
  { target, model, dialect }: Pick<ConversionRequest, 'target' | 'model' | 'dialect'>,
  scripts: readonly { readonly commands: readonly DdlCommand[] }[],
): readonly ParsedTable[] => {
  // The scripts count as one sequence, so a table that one of them creates is no table of the
  // model for the others.
  const commands = scripts.flatMap((script) => script.commands);
  // Filled before the main loop, so it has what the scripts create at any point, also after the
  // command at hand.
  const created = new NamedObjects<ParsedTable | ParsedView>(dialect.defaultSchemaName);
  // A table may get another name before a new one is created under the old.
  const createdBefore = new NamedObjects<ParsedTable | ParsedView>(dialect.defaultSchemaName);
  // A renamed table is added under its new name and stays under the old one, so commands with
  // either name find it. The renaming of a table that the list doesn't have adds nothing.
  const addCreated = (list: typeof created, command: DdlCommand): void => {
    if (command.type === 'addTable') list.add(nameOf(command.data), command.data);
    if (command.type === 'addView') list.add(command.data, command.data);
    const renamedTable = command.type === 'renameTable' && list.find(nameOf(command));
    if (renamedTable)
      list.add({ schemaName: command.newSchemaName || command.schemaName, name: command.newName }, renamedTable);
  };
  for (const command of commands) addCreated(created, command);
  const known = nameKnownObjects({ model, earlier: [], dialect }).knownEntities;
  // The names that sources have used come first, with the default schema filled in. The names in
  // the model are the second choice.
  const findKnown = (name: ObjectName): Entity | undefined =>
    findTableOfSource(model, { ...name, schemaName: name.schemaName || dialect.defaultSchemaName }) ?? known.find(name);
  // Tables of the model under the names that scripts have given them: after orders becomes
  // old_orders, a command about old_orders still has to reach the same entity.
  const renamed = new NamedObjects<Entity>(dialect.defaultSchemaName);
  // The key is the entity's id, so a table that commands call by several names has one entry.
  const altered = new Map<Id, FoundTable>();
  // A script that runs again would rename the table that has taken the place of the old one.
  const isReplacedBefore = (command: DdlCommand): boolean =>
    command.type === 'renameTable' &&
    commands.some((other) => {
      // Looks for another renaming that ends at the name this one starts from: new_orders becomes
      // orders, while this command turns orders into old_orders.
      if (other.type !== 'renameTable' || !isSameName(other.newName, command.tableName)) return false;
      const name = nameOf(other);
      // If new_orders is neither created, nor renamed into being, nor in the model, the swap has
      // already happened. The orders of the model is then the new table and must keep its name.
      return [created, renamed].every((list) => !list.find(name)) && !findKnown(name);
    });
  for (const command of commands) {
    addCreated(createdBefore, command);
    const name = getAlteredName(command);
    // A renaming looks just at what was created up to here. With orders renamed to old_orders and
    // a new orders created later, the renaming still means the model's table, while other commands
    // on orders are left to the created one.
    if (!name || (command.type === 'renameTable' ? createdBefore : created).find(name)) continue;
    // Names given by the scripts win over those of the model, since a renaming may have changed
    // whose name this is.
    const entity = renamed.find(name) ?? findKnown(name);
    // A derived table has its columns from a definition, which other tables may have, too.
    if (!entity || isReference(entity) || isReplacedBefore(command)) continue;
    // The name of the first command stays with the entry, since that is how the script finds the
    // table at its start.
    const found = altered.get(entity.id) ?? createFound(entity, name);
    altered.set(entity.id, found);
    // The whole command is kept as text. Its words are later tried as names of columns, as the
    // notes of a source hold digests and not the names.
    found.texts.push(JSON.stringify(command));
    if (command.type === 'addColumn') found.added.push(command.data.name);
    if (command.type === 'renameColumn' || command.type === 'replaceColumn') {
      // An id comes back for a column that now lies in another table of the model. This table's
      // rows won't have it, so its renaming has to be remembered apart.
      const id = findMovedColumn(model, entity, command.columnName);
      const after = command.type === 'renameColumn' ? command.newName : command.data.name;
      const names = { before: command.columnName, after };
      // A change from Price to price is no renaming here.
      if (id && !isSameName(names.before, after)) found.renamedElsewhere.push({ entityId: entity.id, id, ...names });
    }
    if (command.type === 'removeColumn' && findMovedColumn(model, entity, command.columnName))
      found.droppedElsewhere.push(command.columnName);
    if (command.type === 'renameTable') {
      const schemaName = command.newSchemaName || name.schemaName || dialect.defaultSchemaName;
      const newName = { schemaName, name: command.newName };
      // A table of the model may already have the new name, unless the scripts create one under
      // it.
      const namesake = created.find(newName) ? undefined : findKnown(newName);
      // Such a namesake becomes an altered table, too, so that findReplaced can recognize it as
      // the one whose place is taken. The column names of the renamed table serve as words to try
      // for it, since a replacement tends to have the same columns.
      if (namesake && !isReference(namesake) && !altered.has(namesake.id)) {
        const texts = [JSON.stringify(entity.properties?.map((field) => getObjectName(field, 'technical')))];
        altered.set(namesake.id, { ...createFound(namesake, newName), texts });
      } else renamed.add(newName, entity);
      // A new table created under the old name probably repeats its columns, so its definition
      // gives more words to try. Without one, JSON.stringify returns undefined, and an empty text
      // is added.
      found.texts.push(JSON.stringify(created.find(name)) ?? '');
    }
  }
  return [...altered.values()].map(({ entity, name, texts, added, renamedElsewhere, droppedElsewhere }) => {
    // Underscores and dollar signs belong to words, so unit_price stays one name and isn't tried
    // as unit and price.
    const words = new Set(texts.join(' ').match(/[\p{L}\p{N}_$]+/gu));
    return {
      ...describeTable(target, entity, listNamesOfColumns(model, entity, { words, added })),
      ...toTableName(name),
      renamedElsewhere,
      droppedElsewhere,
    };
  });
};

/**
 * What the commands have told about one table of the model. The lists are filled while the loop in
 * listAlteredTables runs, so an entry must not share them with another.
 */
interface FoundTable {
  readonly entity: Entity;
  readonly name: ObjectName;
  readonly texts: string[];
  /** The names of new columns. */
  readonly added: string[];
  /**
   * Columns that the scripts rename here, although they lie in another table of the model.
   */
  readonly renamedElsewhere: Renamed[];
  /**
   * Columns that the scripts drop here, although they lie in another table. They are reported and
   * not deleted.
   */
  readonly droppedElsewhere: string[];
}

const createFound = (entity: Entity, name: ObjectName): FoundTable => ({
  entity,
  name,
  texts: [],
  added: [],
  renamedElsewhere: [],
  droppedElsewhere: [],
});

const toTableName = ({ schemaName, name: tableName }: ObjectName): Pick<ParsedTable, 'schemaName' | 'tableName'> => ({
  schemaName,
  tableName,
});

/**
 * Gives the name of the table that a command changes, or nothing for commands that name no table
 * or just clear the way for a new one.
 */
const getAlteredName = (command: DdlCommand): ObjectName | undefined => {
  // This command keeps the name of its table under another key, so the check for tableName below
  // would miss it.
  if (command.type === 'updateEntityGroupItem') return { schemaName: command.schemaName, name: command.entityName };
  if (!('tableName' in command) || unaltering.has(command.type)) return undefined;
  return { schemaName: command.schemaName, name: command.tableName };
};

/** A dump drops what it creates next, and so may the first statements of a script that belongs to others. */
const unaltering: ReadonlySet<DdlCommand['type']> = new Set(['removeTableOrView', 'removeTrigger', 'replaceColumns']);

/**
 * Turns an entity back into what the parser gives for a CREATE TABLE, so that commands can work on
 * it as on a created table. The table name stays empty here, and the caller sets it. Keys are
 * listed with the names of columns, as in a script, and not with ids.
 */
const describeTable = (target: TargetConfigs, entity: Entity, names: ReadonlyMap<Id, string>): ParsedTable => {
  const { properties = [] } = entity;
  // The name in the source is preferred to the one in the model: a script that drops prc must find
  // the column even if it is called price by now.
  const nameOf = (id: unknown): string =>
    names.get(String(id)) ?? getObjectName(indexById(properties).get(String(id)) ?? { id: '' }, 'technical');
  // Rows without a keyId refer to no column and are skipped.
  const listColumns = (value: unknown): readonly string[] =>
    listRows(value).flatMap(({ keyId }) => (keyId ? nameOf(keyId) : []));
  const nameRow = (row: object): string | undefined =>
    textOf(getProperty(row, getTextKeywords(target).names.find((keyword) => keyword in row) ?? ''));
  const rowsOf = (keywords: readonly string[]) =>
    listRows(getProperty(entity, findGroup(getDescriptors(target, 'collection'), keywords) ?? ''));
  // Collects keys that are flags on a single field. A field with the list keyword belongs to a
  // composite key, which keysOf already gives, so taking it here would list that key twice.
  const ofField = (flag: 'primaryKey' | 'unique', list: string, options: 'primaryKeyOptions' | 'uniqueKeyOptions') =>
    properties
      .filter((field) => getProperty(field, flag) && !getProperty(field, list) && !field.containerLevelKey)
      .map((field) => {
        // The options may be one object or a list of them. Flattening makes both a list, of which
        // the first object gives the name of the constraint.
        const [said] = [getProperty(field, options)].flat().filter(isRecord);
        // The id is made up from the flag and the field, such as unique 42 for the field 42.
        // alterTable builds the same text to see whether the key is still there.
        return { id: nameKeyOfField(flag, field), constraintName: said && nameRow(said), [list]: [nameOf(field.id)] };
      });
  const keysOf = (flag: 'primaryKey' | 'uniqueKey', list: string) =>
    rowsOf([flag]).flatMap((row) => {
      // A key without columns says nothing about the table and is left out.
      const columns = listColumns(row[list]);
      return columns.length > 0 ? [{ id: row['id'], constraintName: nameRow(row), [list]: columns }] : [];
    });
  // The keywords are those of the parser. Targets name their own ones differently, so the
  // condition of a check is found by a keyword with expression in it, and the columns of an index
  // by the first list that refers to fields.
  const data = {
    primaryKey: [
      ...keysOf('primaryKey', 'compositePrimaryKey'),
      ...ofField('primaryKey', 'compositePrimaryKey', 'primaryKeyOptions'),
    ],
    uniqueKey: [
      ...keysOf('uniqueKey', 'compositeUniqueKey'),
      ...ofField('unique', 'compositeUniqueKey', 'uniqueKeyOptions'),
    ],
    chkConstr: rowsOf(listKeywords.checks).map((row) => ({
      id: row['id'],
      chkConstrName: nameRow(row),
      constrExpression: Object.entries(row).find(([keyword]) => /expression/i.test(keyword))?.[1],
    })),
    Indxs: rowsOf(listKeywords.indexes).map((row) => ({
      id: row['id'],
      indxName: nameRow(row),
      indxKey: (
        Object.values(row)
          .map(listColumns)
          .find(({ length }) => length > 0) ?? []
      ).map((name) => ({ name })),
    })),
  };
  // Fields without a name and the keys of the container are no columns that a script could name. A
  // blank default is left out.
  const rows = properties
    .filter((field) => field.name && !field.containerLevelKey)
    .map((field): ParsedRow => ({
      id: field.id,
      name: nameOf(field.id),
      type: String(field.childType ?? typeOf(field)),
      required: field.required === true,
      ...(!isBlank(field.default) && pick(field, ['default', 'defaultConstraintName'])),
    }));
  return { id: entity.id, tableName: '', data: data as DdlProperties, tableContent: { rows } };
};

/** A key of one column is noted on its field, and has no id. */
const nameKeyOfField = (flag: 'primaryKey' | 'unique', { id }: Field): string => `${flag} ${id}`;

/**
 * The table with its columns as those of the model, where a script has made one anew: it adds `new_price`, fills it, drops
 * `price`, and gives its name to the new one. Its keys and indexes stay, unless a script drops them by their names.
 */
export const withRenewedColumns = (
  table: ParsedTable,
  altered: readonly ParsedTable[],
  commands: readonly DdlCommand[],
): ParsedTable => {
  // A new table has no id, so there is no earlier state to compare it with.
  const known = table.id === undefined ? undefined : altered.find(({ id }) => id === table.id);
  if (!known) return table;
  const before = known.tableContent.rows;
  const renewed: string[] = [];
  // A copy, since the loop takes rows out and puts them back, and the given table must stay as it
  // is.
  const rows = [...table.tableContent.rows];
  // Reads the rows as they are at the moment, so columns that the loop has already renewed count
  // as left.
  const isLeft = ({ id }: ParsedRow): boolean => rows.some((row) => row.id === id);
  for (const [place, column] of before.entries()) {
    // Just a row without an id can be the new column, as the others are columns of the model
    // already.
    const index = isLeft(column) ? -1 : rows.findIndex(({ id, name }) => !id && isSameName(name, column.name));
    const [row] = index < 0 ? [] : rows.splice(index, 1);
    if (!row) continue;
    renewed.push(column.name.toLowerCase());
    // Finds the place by the next former column that is still there. With a, price, c before and
    // a, c, price after, that is c at index 1, so price goes in at 1 and the order is a, price, c
    // again.
    const next = before.slice(place + 1).find(isLeft);
    // The index is looked up after the row was taken out, as this shifts the rows behind it.
    // Without a later column, the row returns to where it was.
    const nextIndex = next ? rows.findIndex(({ id }) => id === next.id) : index;
    // With the old id, the row is the model's column from here on, and alterColumn compares it
    // with its former state.
    rows.splice(nextIndex, 0, { ...row, id: column.id });
  }
  if (renewed.length === 0) return table;

  // Constraints that a script drops by name must not come back below.
  const dropped = new Set(
    commands.flatMap((each) => (each.type === 'removeConstraint' ? each.name.toLowerCase() : [])),
  );
  // The id is left out, as it isn't part of what the key says. Whole words are compared, so a key
  // on price_list isn't taken for one on price.
  const isAboutRenewed = (row: DdlProperties): boolean => {
    const words: readonly string[] =
      JSON.stringify(omit(row, ['id']))
        .toLowerCase()
        .match(/[\p{L}\p{N}_$]+/gu) ?? [];
    return renewed.some((name) => words.includes(name)) && !dropped.has(textOrEmpty(getName(row)).toLowerCase());
  };
  const lists = listsOfTable.map((list) => {
    const now = listRows(table.data[list]);
    const isGone = (row: DdlProperties): boolean => !now.some((each) => each['id'] === row['id']);
    // What is still listed comes first. Then follow the former rows that have gone, if they
    // mention a renewed column and no command has dropped them by name.
    return [list, [...now, ...listRows(known.data[list]).filter((row) => isGone(row) && isAboutRenewed(row))]] as const;
  });
  // Empty lists are filtered out, so the table gets no keyword that it didn't have.
  const data = { ...table.data, ...Object.fromEntries(lists.filter(([, kept]) => kept.length > 0)) };
  return { ...table, data, tableContent: { ...table.tableContent, rows } };
};

/**
 * The model's table whose name another one has taken: a script fills `new_orders`, drops `orders` or renames it, and gives
 * its name to the new one. That is the same table from then on, unless the old one lives on with other columns.
 */
export const findReplaced = (
  { id, ...table }: ParsedTable,
  altered: readonly ParsedTable[],
  left: readonly ParsedTable[],
): ParsedTable | undefined =>
  altered.find((before) => {
    // Schemas are compared if both tables name one. A table without a schema may be the namesake
    // in any.
    const isNamesake =
      isSameName(before.tableName, table.tableName) &&
      (!before.schemaName || !table.schemaName || isSameName(before.schemaName, table.schemaName));
    // The same id means the same table, which can't replace itself.
    if (!isNamesake || before.id === id) return false;
    const [old, now] = [before, table].map(({ tableContent }) => tableContent.rows);
    const shared = old?.filter(({ name }) => now?.some((row) => isSameName(row.name, name))) ?? [];
    // More than half of the old columns have to be in the new table: with 4 old ones, 3 shared are
    // enough (6 > 4) and 2 aren't (4 > 4). If the old table is gone at the end, the name alone
    // decides.
    return shared.length * 2 > (old?.length ?? 0) || !left.some((each) => each.id === before.id);
  });

/**
 * A copy has the names of its source, by which the next dump finds its columns. Nothing if the script doesn't tell them
 * all: the notes only have digests.
 */
export const withNamesOfSource = (
  { target, model }: Conversion,
  entity: Entity,
  { before, after }: Readonly<Record<'before' | 'after', ParsedTable>>,
): Entity | undefined => {
  // One reader of digests for each source that has left notes on the table. Without notes, there
  // is nothing to contradict the names.
  const digests = Object.values(getSourceNotes(model, entity.id)).map(readDigest);
  // A name is known if the sources that have noted this column have the digest of just this name.
  // A source without a note on it gives undefined and raises no objection.
  const isKnown = ({ id = '', name }: ParsedRow): boolean =>
    digests.every(({ find }) => [undefined, digestValue(placeOfColumn(name))].includes(find(placeOf(`id ${id}`))));
  if (!before.tableContent.rows.every(isKnown)) return undefined;
  // New rows share the empty id here, which does no harm, as rows are looked up by the ids of
  // fields.
  const rows = indexById(after.tableContent.rows.map((row) => ({ ...row, id: row.id ?? '' })));
  const renamed = new Map<string, string>();
  const properties = entity.properties?.map((field) => {
    // A field without a row keeps its own name.
    const [own, name = own] = [getObjectName(field, 'technical'), rows.get(field.id)?.name];
    if (name === own) return field;
    // Remembers the old name in small letters, as renameColumns expects, so that conditions can
    // follow.
    renamed.set(own.toLowerCase(), name);
    // The code is emptied, or the technical name people gave would stay beside the name from the
    // source.
    return { ...field, name, code: '' };
  });
  const withNames = (value: unknown, keyword: string): unknown =>
    typeof value === 'string' && /expression|where/i.test(keyword) ? renameColumns(value, renamed) : value;
  const descriptors = getDescriptors(target, 'collection');
  // Checks and indexes contain conditions as text, which the renaming of a field doesn't reach.
  // Their lists of columns go by keyId and need no change.
  const lists = [listKeywords.checks, listKeywords.indexes].flatMap((keywords) => {
    const list = findGroup(descriptors, keywords);
    const own = list ? listRows(getProperty(entity, list)) : [];
    return own.length > 0 ? [[list, own.map((row) => mapValues(row, withNames))] as const] : [];
  });
  return { ...entity, ...Object.fromEntries(lists), ...(properties && { properties }) };
};

/**
 * Both groups enter the parts with new ids. They differ in what happens to the model's own table:
 * it is dropped for the renewed ones and stays for the copied ones.
 */
interface NewTables {
  /** Those that have taken the place of others, and go. */
  readonly renewed: readonly Entity[];
  /** Those that live on under another name, while a new one has their place with all that people have written. */
  readonly copied: readonly Entity[];
}

/** Makes tables of the model, with their foreign keys, new ones of the script. */
export const renewTables = (
  { relationships = [] }: Model,
  { renewed, copied }: NewTables,
  parts: ModelParts,
): ModelParts => {
  if (renewed.length + copied.length === 0) return parts;
  const [former, kept] = [renewed, copied].map(indexById) as [ReadonlyMap<Id, Entity>, ReadonlyMap<Id, Entity>];
  // For a renewed table, foreign keys in both directions go along. For a copied one, just its own
  // do: keys of other tables that refer to it stay with the table that has its place.
  const isOfTables = ({ parentCollection = '', childCollection = '' }: RelationshipRecord): boolean =>
    former.has(parentCollection) || former.has(childCollection) || kept.has(childCollection);
  const keys = relationships.filter(isOfTables);
  // One map for the tables and their keys, so that a key still refers to its fields after the
  // change of ids.
  const idMap = Object.fromEntries([...collectIds([renewed, copied, keys])].map((id) => [id, getNewGuid()]));
  // The dropped ids and the renamings are set after the exchange, because they speak of the
  // model's objects and need their former ids.
  return {
    ...replaceIdsByMap(idMap, { ...parts, relationships: [...(parts.relationships ?? []), ...keys] }),
    droppedIds: [...(parts.droppedIds ?? []), ...renewed.map(({ id }) => id)],
    renamed: parts.renamed,
  };
};

/** The table and its columns that have got other names, also those columns that people have moved to other tables. */
export const listRenamed = (before: ParsedTable, after: ParsedTable): readonly Renamed[] => {
  const { id: entityId = '' } = before;
  // New columns have no id and share the key undefined. The lookup below uses an empty text
  // instead, so it doesn't meet them.
  const names = new Map(after.tableContent.rows.map(({ id, name }) => [id, name]));
  const renamed = before.tableContent.rows.flatMap(({ id = '', name }) => {
    const newName = names.get(id);
    // An absent name means that the column was dropped. The comparison is exact, so a change of
    // capitals counts as a renaming here.
    const isRenamed = newName !== undefined && newName !== name;
    return isRenamed ? { entityId, id, before: name, after: newName } : [];
  });
  // A move to another schema makes an entry for the table as well, even though its names before
  // and after are the same.
  const isInPlace = before.tableName === after.tableName && isSameName(before.schemaName, after.schemaName);
  const table = { entityId, id: entityId, before: before.tableName, after: after.tableName };
  return [...(isInPlace ? [] : [table]), ...renamed, ...(before.renamedElsewhere ?? [])];
};

/** What the model has under a name that a new table or one of its columns had earlier: a migration may come with its dump. */
export const listFormerNames = (
  { model, dialect }: Pick<ConversionRequest, 'model' | 'dialect'>,
  table: ParsedTable,
): readonly Renamed[] => {
  const { formerNames = [], tableName, tableContent } = table;
  const rows = tableContent.rows.filter((row) => row.formerNames);
  // Saves the search in the model for tables that were created under their final names.
  if (formerNames.length === 0 && rows.length === 0) return [];
  const find = ({ schemaName, name }: ObjectName) =>
    findTableOfSource(model, { name, schemaName: schemaName || dialect.defaultSchemaName });
  const present = find(nameOf(table));
  // If the model has the table under its present name, the renaming has been taken over before,
  // and former names don't matter.
  const former = present ? undefined : formerNames.find(find);
  const entity = present ?? (former && find(former));
  if (!entity || isReference(entity)) return [];
  const { id: entityId } = entity;
  // A column may be nested, so the last id of its path is the column itself. Columns that were
  // moved to other tables are tried after that.
  const findId = (name: string): Id | undefined =>
    findColumnOfSource(model, entity, name)?.at(-1) ?? findMovedColumn(model, entity, name);
  const columns = rows.flatMap((row) => {
    // A column that the model already has under its new name isn't renamed again. Otherwise the
    // first former name that is found counts.
    const before = findId(row.name) ? undefined : row.formerNames?.find(findId);
    const id = before && findId(before);
    return id ? { entityId, id, before, after: row.name } : [];
  });
  return [...(former ? [{ entityId, id: entityId, before: former.name, after: tableName }] : []), ...columns];
};

/** The model's containers whose schemas scripts rename. */
export const listRenamedSchemas = (
  model: Model,
  scripts: readonly { readonly commands: readonly DdlCommand[] }[],
): readonly Renamed[] =>
  scripts.flatMap(({ commands }) =>
    commands.flatMap((command) => {
      if (command.type !== 'renameSchema') return [];
      // Looks for both names in the same way: the technical name of a container or a name that its
      // notes have on record.
      const [container, present] = [command.name, command.newName].map((name) =>
        model.buckets?.find(
          (each) =>
            isSameName(getObjectName(each, 'technical'), name) ||
            readNotes(model, each.id, {}).hasSaid(note('name', name)),
        ),
      );
      const names = { before: command.name, after: command.newName };
      // If a container with the new name is there, the renaming has been done or would clash, and
      // nothing is reported.
      return container && !present ? { entityId: container.id, id: container.id, ...names } : [];
    }),
  );

/** The model's views that scripts rename. Those that have the old name by the end stay the same ones. */
export const listRenamedViews = (
  { model, dialect }: Pick<ConversionRequest, 'model' | 'dialect'>,
  scripts: readonly { readonly commands: readonly DdlCommand[] }[],
  views: readonly ParsedView[],
): readonly Renamed[] => {
  const renamed = new Map<Id, Renamed>();
  // Views under the names that earlier commands have given them, so that a chain of renamings
  // leads to one view.
  const present = new NamedObjects<View>(dialect.defaultSchemaName);
  const { knownEntities, knownViews } = nameKnownObjects({ model, earlier: [], dialect });
  for (const command of scripts.flatMap(({ commands }) => commands)) {
    if (command.type !== 'renameView' && command.type !== 'renameTable') continue;
    // Both commands are brought to one shape, with the old name under name, so that the lookups
    // can share it.
    const name = { ...command, name: command.type === 'renameView' ? command.viewName : command.tableName };
    const inSchema = { ...name, schemaName: name.schemaName || dialect.defaultSchemaName };
    // RENAME TABLE means views as well.
    const isTable = command.type === 'renameTable' && (findTableOfSource(model, inSchema) ?? knownEntities.find(name));
    // Tables belong to other functions. A view that the scripts leave under the old name keeps its
    // identity, so the renaming must not take it away.
    if (isTable || views.some((view) => isSameName(view.name, name.name))) continue;
    const view = present.find(name) ?? findViewOfSource(model, inSchema) ?? knownViews.findInSchema(name);
    if (!view) continue;
    // A chain keeps its first name: from a to b and from b to c is reported once, from a to c.
    const { before } = renamed.get(view.id) ?? { before: name.name };
    renamed.set(view.id, { entityId: view.id, id: view.id, before, after: command.newName });
    // Added under the new name but in the old schema, as the next command will look for it there.
    present.add({ ...name, name: command.newName }, view);
  }
  return [...renamed.values()];
};

/** The model's tables and views that scripts drop and don't create anew, under their own name or by a renaming. */
export const listDroppedObjects = (
  { model, dialect }: Pick<ConversionRequest, 'model' | 'dialect'>,
  scripts: readonly { readonly commands: readonly DdlCommand[] }[],
): readonly TreeItem[] => {
  const commands = scripts.flatMap((script) => script.commands);
  const dropped = commands.flatMap((command) =>
    command.type === 'removeTableOrView' ? { schemaName: command.schemaName, name: command.tableName } : [],
  );
  if (dropped.length === 0) return [];
  // Compared by bare names in small letters. A dump that drops orders and creates it again hasn't
  // dropped it, and neither has a script that renames another table to orders.
  const created = new Set(
    commands.flatMap((command) => {
      if (command.type === 'addTable') return command.data.tableName.toLowerCase();
      if (command.type === 'addView') return command.data.name.toLowerCase();
      return command.type === 'renameTable' || command.type === 'renameView' ? command.newName.toLowerCase() : [];
    }),
  );
  const { knownEntities, knownViews } = nameKnownObjects({ model, earlier: [], dialect });
  const found = dropped.flatMap((name): readonly TreeItem[] => {
    if (created.has(name.name.toLowerCase())) return [];
    const schemaName = name.schemaName || dialect.defaultSchemaName;
    // Tables are looked for before views, since the command for dropping doesn't tell which of the
    // two it means.
    const table = findTableOfSource(model, { ...name, schemaName }) ?? knownEntities.findInSchema(name);
    return [table ?? knownViews.findInSchema(name) ?? []].flat();
  });
  // An object that several scripts drop is the same object in the list, and the set leaves it
  // once.
  return [...new Set(found)];
};

/** The model's foreign keys that scripts drop. */
export const listDroppedKeys = (
  { relationships = [] }: Model,
  altered: readonly ParsedTable[],
  scripts: readonly { readonly commands: readonly DdlCommand[] }[],
): readonly RelationshipRecord[] =>
  scripts.flatMap(({ commands }) =>
    commands.flatMap((command) => {
      // Commands that concern just an index can't mean a foreign key.
      if (command.type !== 'removeConstraint' || command.only === 'index') return [];
      const table = altered.find(({ tableName }) => isSameName(tableName, command.tableName));
      // The foreign key belongs to the child table, which is the one that the command alters.
      const ofTable = relationships.filter((key) => table?.id !== undefined && key.childCollection === table.id);
      const named = ofTable.filter((key) => isSameName(getObjectName(key, 'technical'), command.name));
      // A key with that very name settles it. Without an altered table, there are no keys to look
      // through.
      if (named.length > 0 || !table) return named;
      // The name that PostgreSQL has given to a key without one.
      const nameOf = (id: unknown) => table.tableContent.rows.find((row) => row.id === id)?.name;
      // The name is put together from the table, the columns and fkey: a key of orders on
      // customer_id is orders_customer_id_fkey. Of a nested path, the last id is the column.
      return ofTable.filter((key) => {
        const columns = getFieldPaths(key.childField).map((path) => nameOf(path.at(-1)));
        return isSameName([table.tableName, ...columns, 'fkey'].join('_'), command.name);
      });
    }),
  );

/** The model's column with what the script has changed. Nothing if the column is new. */
export const alterColumn = (
  { target, model, altered = [] }: Conversion,
  row: ParsedRow,
  convert: () => Field,
): Field | undefined => {
  // Ids that aren't in the altered tables, such as those from withFreeNames, belong to new
  // columns.
  const known = row.id ? indexColumns(altered).get(row.id) : undefined;
  // The field is looked up in the table that the id came from, which need not be the one where the
  // row is now.
  const field = known && indexById(indexById(model.collections).get(known.tableId ?? '')?.properties).get(known.id);
  if (!field) return undefined;

  const { before } = known;
  const named = renameAsSource(field, { before: before.name, after: row.name });
  // An absent value equals an empty text, so a property that the parser leaves out in one state
  // and empties in the other is no change.
  const isChanged = (keyword: string): boolean =>
    !keysOfName.has(keyword) && !isEqual(row[keyword] ?? '', before[keyword] ?? '');
  // Keywords of both states are compared, so a property that the script has removed is noticed,
  // too.
  const changed = Object.keys({ ...before, ...row }).filter(isChanged);
  if (changed.length === 0) return named;

  // Conversion starts only here, when something besides the name has changed.
  const converted = convert();
  const isTyped = ['type', ...typeKeywords].some((keyword) => changed.includes(keyword));
  // Without a new type, just the changed keywords are exchanged. Dropping a default takes it off
  // the field, while a comment that people wrote stays.
  if (!isTyped) return { ...omit<Field>(named, changed), ...pick(converted, changed) } as Field;
  // A new type makes the converted field the base. From the old one come the keywords that suit
  // the new type and the marks of keys. The sizes are excluded, as the old length must not limit
  // the new type.
  const kept = getKeptKeywords({ target, field: named, type: typeOf(converted) });
  const marks = ['compositeKey', ...getCompositeKeywords(named)];
  const sizes = Object.keys(getTypeSizes(target, typeOf(converted)));
  return { ...converted, ...omit(pick(named, [...kept, ...marks]), [...changed, ...sizes]) } as Field;
};

/** Kept because each column of these tables is looked for. */
const indexColumns = memoize((tables: readonly ParsedTable[]) =>
  indexById(
    tables.flatMap(({ id: tableId, tableContent }) =>
      tableContent.rows.map((before) => ({ id: before.id ?? '', tableId, before })),
    ),
  ),
);

/**
 * These are handled by renameAsSource and must not count as changes of the column itself.
 */
const keysOfName: ReadonlySet<string> = new Set(['id', 'name', 'formerNames']);

/**
 * What alterTable needs for one table. The ids in both states have to be those of the model, since
 * keys and columns are matched by them.
 */
interface Alteration {
  readonly entity: Entity;
  /** The container of the schema that the script has moved the table to. */
  readonly newBucketId: Id | undefined;
  /** The table as the script has found it, and as it has left it. */
  readonly before: ParsedTable;
  readonly after: ParsedTable;
  /**
   * Indexes that stand outside the table's own data and are joined with those in it.
   */
  readonly indexes: readonly DdlProperties[];
  readonly convert: (table: ParsedTable, indexes: readonly DdlProperties[]) => Entity;
}

/** The model's table with what the script has changed. */
export const alterTable = (conversion: Conversion, given: Alteration): Entity => {
  const { target, model } = conversion;
  // Has to run first and once per table, as it notes renamed columns in the conversion, which
  // createTranslation and the codes below read.
  const alteration = { ...given, after: withFreeNames(conversion, given) };
  const { entity, newBucketId, before, after, convert } = alteration;
  const isMoved = (name: string): boolean =>
    !after.tableContent.rows.some((row) => isSameName(row.name, name)) &&
    findMovedColumn(model, entity, name) !== undefined;
  // People have put one of its columns into another table.
  const isWhole = ({ constrExpression, chkConstrName }: DdlProperties): boolean => {
    // A check can't refer to a column that is in another table now. It is reported and left out,
    // under its name or else that of the table.
    const isLost = [...findNames(textOrEmpty(constrExpression))].some(isMoved);
    if (isLost) leaveOut(conversion, 'check', chkConstrName || after.tableName);
    return !isLost;
  };
  for (const name of before.droppedElsewhere ?? [])
    leaveOut(conversion, 'deletion of a column', `${after.tableName}.${name}`);
  const indexes = [...listRows(after.data['Indxs']), ...alteration.indexes];
  const lists: Readonly<Record<string, readonly DdlProperties[]>> = {
    ...pick(after.data, listsOfKeys),
    Indxs: indexes,
  };
  // Former keys, checks and indexes by their ids, with the form they have now. An id that is
  // absent at the end was dropped by the script.
  const known = new Map<string, DdlProperties>();
  const { withConditions, withColumns } = createTranslation(conversion, alteration);
  const added = Object.fromEntries(
    listsOfTable.map((list) => {
      const own = listRows(before.data[list]);
      // Equal ids settle it. Otherwise the subject has to agree and the names must not contradict
      // each other, so a migration that adds an index on a, b again finds the one from its first
      // run.
      const isSame = (one: DdlProperties, other: DdlProperties): boolean =>
        (one['id'] !== undefined && one['id'] === other['id']) ||
        (describeSubject(one) === describeSubject(other) && mayBeCalled(one, other));
      // Conditions are translated before the comparison, as the former ones already speak in the
      // model's names. Columns are still in the source's names on both sides, so they are
      // translated afterwards.
      const rows = (lists[list] ?? []).map(withConditions);
      for (const row of own) {
        const now = rows.find((each) => isSame(each, row));
        if (now) known.set(String(row['id']), now);
      }
      const isNew = (row: DdlProperties): boolean => !own.some((each) => isSame(row, each)) && isWhole(row);
      return [list, rows.filter(isNew).map(withColumns)];
    }),
  );
  // Indexes are passed to convert apart from the keys.
  const { Indxs: newIndexes = [], ...newKeys } = added;
  // The table is converted with just its new keys, checks and indexes. With the former ones in it,
  // they would appear a second time beside the rows that the entity keeps.
  const converted = convert({ ...after, data: { ...omit(after.data, listsOfTable), ...newKeys } }, newIndexes);

  const descriptors = getDescriptors(target, 'collection');
  const groups = Object.values(listKeywords).flatMap((keywords) => findGroup(descriptors, keywords) ?? []);
  // Rows that the state before didn't have, such as those that the source doesn't know, stay. The
  // others stay if they were found again.
  const isLeft = ({ id }: DdlProperties): boolean => !isKnownBefore(before, id) || known.has(String(id));
  const changed = groups.map((group) => {
    const own = listRows(getProperty(entity, group)).filter(isLeft);
    // A constraint may have got another name, which is all that changes in a row that stays.
    const renamed = own.map((row) => withNameOf(target, row, known.get(String(row['id']))));
    return [group, [...renamed, ...listRows(getProperty(converted, group))]] as const;
  });
  const listed = new Set(before.tableContent.rows.map(({ id }) => id));
  const isOfSource = ({ id }: Field): boolean => listed.has(id);
  // Keys that are flags on a field have no row in the entity's lists, so their loss has to be
  // found by their made-up ids.
  const isLost = (key: string): boolean =>
    !known.has(key) &&
    [...listRows(before.data.primaryKey), ...listRows(before.data.uniqueKey)].some(({ id }) => id === key);
  const withoutLostKeys = (field: Field): Field => {
    const left = isLost(nameKeyOfField('unique', field)) ? omit<Field>(field, ['unique', 'uniqueKeyOptions']) : field;
    // If the script adds another primary key, the converted fields may carry its marks, and a
    // reset would take them off.
    const isKeyLost = isLost(nameKeyOfField('primaryKey', field)) && !newKeys['primaryKey']?.length;
    return (isKeyLost ? resetPrimaryKey(left as Field) : left) as Field;
  };
  // For a column that withFreeNames has renamed, the code holds the name that scripts use.
  const codes = new Map(conversion.addedColumns.map(({ id, code }) => [id, code]));
  const fields = (converted.properties ?? []).map((field) =>
    withoutLostKeys(codes.has(field.id) ? { ...field, code: codes.get(field.id) } : field),
  );
  // Later entries win: first the entity as people have it, then the new container and the table's
  // properties, then the lists. A list that has become empty is still written if the entity had
  // one, or the old rows would come back. Fields that the source doesn't know go before the
  // converted ones.
  const successor: Entity = {
    ...renameAsSource(entity, { before: before.tableName, after: after.tableName }),
    ...(newBucketId && { bucketId: newBucketId }),
    ...fitValues(omit(after.data, listsOfTable), descriptors),
    ...Object.fromEntries(changed.filter(([group, rows]) => rows.length > 0 || getProperty(entity, group))),
    properties: [...(entity.properties ?? []).filter((field) => !isOfSource(field)), ...fields],
  };
  return markKeyFields({ target, entity: successor, before: entity });
};

/** People may have given a column the name that a new one has. That gets another one, as from a dump. */
const withFreeNames = (conversion: Conversion, { entity, before, after }: Alteration): ParsedTable => {
  const { rows } = after.tableContent;
  // Ids of the columns at the start and at the end. A column in the first set and not in the
  // second was dropped, and its name is free again.
  const [known, left] = [before.tableContent.rows, rows].map((list) => new Set(list.map(({ id }) => id)));
  const isGone = ({ id }: Field): boolean => known?.has(id) === true && !left?.has(id);
  const siblings = without(entity.properties ?? [], isGone);
  // A field takes up two names, the shown one and the technical one, and a new column must avoid
  // both.
  const taken = siblings.flatMap((field) => [
    { name: getObjectName(field) },
    { name: getObjectName(field, 'technical') },
  ]);
  const findName = createNameChecker({ fieldKeyword: 'name', siblings: taken, ignoresCase: true });
  const shownNames = new Set(siblings.map((field) => getObjectName(field)));
  const rename = (row: ParsedRow): ParsedRow => {
    // Columns with an id are the model's own and keep their names.
    if (row.id) return row;
    const isCodeTaken = siblings.some((field) => isSameName(getObjectName(field, 'technical'), row.name));
    if (!isCodeTaken && !shownNames.has(row.name)) return row;
    const [id, name] = [getNewGuid(), findName(row.name)];
    // If just the shown name is taken, the technical one can stay as in the script: beside a field
    // shown as price with the code prc, the new column price gets another name and the code price.
    const code = isCodeTaken ? name : row.name;
    conversion.addedColumns.push({ entityId: entity.id, id, before: name, after: row.name, code });
    // The row gets its id here, so that the note and the later field agree.
    return { ...row, id, name };
  };
  const renamed = mapList(rows, rename);
  // The same list comes back if nothing was renamed, and then the table stays the same object.
  return renamed === rows ? after : { ...after, tableContent: { ...after.tableContent, rows: renamed } };
};

/** New keys, indexes and conditions name the columns as their source does, and people may have renamed these. */
const createTranslation = ({ addedColumns }: Conversion, { entity, before, after }: Alteration) => {
  const earlier = new Map(before.tableContent.rows.map(({ id, name }) => [id, name]));
  // Pairs the name that the script uses with the field in the model. Added columns aren't among
  // the entity's fields yet, so they come from the notes of withFreeNames.
  const columns = [
    ...after.tableContent.rows.flatMap(({ id = '', name }) => {
      const field = indexById(entity.properties).get(id);
      return field ? [{ name, field: renameAsSource(field, { before: earlier.get(id) ?? '', after: name }) }] : [];
    }),
    ...addedColumns
      .filter(({ entityId }) => entityId === entity.id)
      .map((column) => ({ name: column.after, field: { id: column.id, name: column.before, code: column.code } })),
  ];
  // Two maps from the script's names to the model's, one for shown names and one for technical
  // ones. Names that agree are left out, so an empty map means that nothing has to be translated.
  const [shownNames = new Map(), names = new Map()] = (['business', 'technical'] as const).map((kind) => {
    const own = columns.map(({ name, field }) => [name, getObjectName(field, kind)] as const);
    return new Map(own.flatMap(([name, now]) => (name === now ? [] : [[name.toLowerCase(), now] as const])));
  });
  const withConditions = (row: DdlProperties): DdlProperties => {
    // Conditions that were there before are in the model's words already. Translating them again
    // could swap names twice.
    if (names.size === 0 || isKnownBefore(before, row['id'])) return row;
    const texts = Object.entries(pick(row, conditions)).flatMap(([keyword, text]) =>
      typeof text === 'string' ? [[keyword, renameColumns(text, names)]] : [],
    );
    return { ...row, ...Object.fromEntries(texts) };
  };
  const nameColumn = (column: unknown): unknown => {
    // A plain value is the name of a column. One that isn't in the map stays as it is.
    if (!isRecord(column)) return shownNames.get(String(column).toLowerCase()) ?? column;
    const { name, isExpression } = column;
    // An expression is text of a script and gets technical names in it, while a plain column gets
    // its shown name.
    return { ...column, name: isExpression ? renameColumns(String(name), names) : nameColumn(name) };
  };
  // Columns are found in the lists of a row. Names of constraints and conditions aren't lists and
  // pass unchanged.
  const withColumns = (row: DdlProperties): DdlProperties =>
    mapValues(row, (value) => (shownNames.size > 0 && Array.isArray(value) ? value.map(nameColumn) : value));
  return { withConditions, withColumns };
};

/** @param names the new names of columns, by the old ones in small letters */
const renameColumns = (text: string, names: ReadonlyMap<string, string>): string =>
  replaceNames(text, (name) => {
    // A name that isn't in the map is left as it was. The new one is quoted in the way the text
    // quotes its names.
    const now = names.get(name);
    return now === undefined ? undefined : quoteLike(text, now);
  });

const conditions = ['constrExpression', 'where', 'indxFilterExpression'];
const listsOfKeys = ['primaryKey', 'uniqueKey', 'chkConstr'];
const listsOfTable = [...listsOfKeys, 'Indxs'];

const isKnownBefore = ({ data }: ParsedTable, id: unknown): boolean =>
  id !== undefined && listsOfTable.some((list) => listRows(data[list]).some((row) => row['id'] === id));

/** What a key, a check or an index is about. A migration that runs again adds nothing. */
const describeSubject = (row: DdlProperties): string =>
  JSON.stringify([
    row['compositePrimaryKey'] ?? row['compositeUniqueKey'] ?? getColumnsOfIndex(row),
    String(row['constrExpression'] ?? '').replaceAll(/[\s()]/g, ''),
  ]).toLowerCase();

/**
 * A name is missing where a script left it out, so an unnamed row can be the same as a named one.
 * Two different names mean two different constraints.
 */
const mayBeCalled = (one: DdlProperties, other: DdlProperties): boolean => {
  const [name, known] = [one, other].map(getName);
  return !name || !known || isSameName(name, known);
};

/**
 * Puts the present name under the keyword that the row already uses for it. Without such a keyword
 * or without a name, the row stays unchanged.
 */
const withNameOf = (target: TargetConfigs, row: DdlProperties, now: DdlProperties | undefined): DdlProperties => {
  const keyword = getTextKeywords(target).names.find((each) => each in row);
  const name = now && getName(now);
  return keyword && name ? { ...row, [keyword]: name } : row;
};
