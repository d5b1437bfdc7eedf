/*
 * Applies commands about whole objects to the state of a script, which the column and constraint
 * handlers called here change too. Tables, views and sequences are held twice: in a collection
 * that keeps their order and in an index by name, and both must agree. A change replaces the
 * record in `current`, while the object around it stays the same for whatever points to it. The
 * index files an object under its name at that moment, so a rename takes it out before the record
 * changes and puts it back afterwards. Lookups see only what earlier commands have left, so the
 * order of commands counts.
 */
import type { DdlProperties, ParsedTable, ParsedView } from '../parsedDdl.ts';
import { columnHandlers } from './columnHandlers.ts';
import { constraintHandlers } from './constraintHandlers.ts';
import { findColumn } from './relationships.ts';
import { listRows } from '../../../model/objects.ts';
import { describeMissing, getCopiedIndexes, withColumnsOf } from './likeTables.ts';
import { getName, isCalled, keepsEarlier, replacesIndex } from './namedConstraints.ts';
import { getFullName, isSameName, type ObjectName } from './namedObjects.ts';
import { allColumnsOf, withColumnsOfQuery } from './queryColumns.ts';
import { listAttributes, withTypeOfScript } from './typeHandlers.ts';
import { findTableToChange, getSignature, type Handlers, nameOf, type Script, type Table } from './script.ts';

/**
 * Statements about tables, views and other objects as a whole. An object that is created again replaces the earlier
 * one.
 */
export const objectHandlers = {
  addSchema: ({ schemas }, { data: { name, isCreated, data } }) => {
    const known = schemas.get(name.toLowerCase());
    // The first spelling of the name stays, a schema once created stays created, and later data
    // only overrides the properties that it has itself.
    schemas.set(name.toLowerCase(), {
      name: known?.name ?? name,
      isCreated: isCreated || known?.isCreated,
      data: { ...known?.data, ...data },
    });
  },
  // Those of the model get their new names there.
  renameSchema: ({ tables, warnings }, { name, newName }) => {
    // Only tables that have no id and still lie in the old schema are worth a warning.
    if (![...tables].some(({ current }) => !current.id && isSameName(current.schemaName, name))) return;
    warnings.push({ message: `The schema "${name}" isn't renamed to "${newName}".`, skipped: 'change' });
  },
  // Emptied and filled in place, because the name indexes hold this same array. A new array would
  // leave them with the old path.
  setSearchPath: ({ searchPath }, { schemaNames }) => void searchPath.splice(0, Infinity, ...schemaNames),
  addTable: (script, { data }) => {
    // With `matchCase`, "Users" and "users" are two tables, and creating one doesn't replace the
    // other.
    const earlier = script.tablesByName.findInSchema(nameOf(data), { matchCase: true });
    if (earlier && keepsEarlier(data.data)) return;
    const copied = (data.likes ?? []).flatMap((like) => {
      const name = nameOf(like);
      // A table comes before a view, and a view before a type. If none has the name, the new table
      // is still created, without those columns and with a warning.
      const original = script.tablesByName.find(name) ?? findViewAsTable(script, name) ?? findTypeAsTable(script, name);
      if (original) return { like, original };
      script.warnings.push({ message: describeMissing(`Table "${data.tableName}"`, like.tableName) });
      return [];
    });
    // Comes after the search for the originals, so that a table can be created like the one that
    // it replaces.
    if (earlier) removeTable(script, earlier);
    if (earlier && !earlier.current.id && !data.data['orReplace']) {
      script.warnings.push({ message: `Table "${getFullName(nameOf(data))}" is created twice: the later one holds.` });
    }
    // From the last to the first, so that the places of the others don't move.
    const rows = data.tableContent.rows.map((row) => withTypeOfScript(script, row));
    // The query's columns are worked out before others are copied in, as they count by position:
    // the untyped rows `a, b` become columns 0 and 1 of the query, and the row for the rest notes
    // that 2 are listed.
    const current = copied.reduceRight(
      (whole, { like, original }) => withColumnsOf(original.current, like, whole),
      withColumnsOfQuery({ ...data, tableContent: { ...data.tableContent, rows } }),
    );
    const table = { current: withFormerNames(current, earlier?.current), relationships: [], indexes: [] };
    script.tables.add(table);
    script.tablesByName.add(nameOf(data), table);
    for (const index of copied.flatMap(({ like, original }) => getCopiedIndexes(original, like, data)))
      constraintHandlers.addTableIndex(script, { type: 'addTableIndex', ...index });
  },
  removeTableOrView: (script, place) => {
    // A table wins over a view of the same name. If there is neither, nothing happens, not even a
    // warning.
    const table = script.tablesByName.findInSchema(nameOf(place));
    if (table) return removeTable(script, table);
    const view = script.viewsByName.findInSchema(nameOf(place));
    if (!view) return;
    script.views.delete(view);
    script.viewsByName.remove(view.current, view);
  },
  renameTable: (script, { newName, newSchemaName, orColumn, ...place }) => {
    // The name may also mean a column, but a table that has it wins. Only if there is none, and
    // the other reading leads to a column that exists, is that column renamed.
    const owner = orColumn && !script.tablesByName.find(nameOf(place)) && script.tablesByName.find(nameOf(orColumn));
    if (owner && findColumn(owner.current.tableContent.rows, orColumn.columnName)) {
      columnHandlers.renameColumn(script, { type: 'renameColumn', ...orColumn, newName });
      return;
    }
    const before = script.tablesByName.find(nameOf(place));
    // Without a new schema, the table stays in its own. Case is ignored here, so renaming `users`
    // to `Users` finds the table itself, which the next condition therefore excludes.
    const namesake = script.tablesByName.findInSchema({
      schemaName: newSchemaName || (before ? before.current.schemaName : place.schemaName),
      name: newName,
    });
    // The model has both from a newer dump, or that comes with its migrations.
    if (namesake && namesake !== before && (!before || before.current.id)) {
      const { current } = namesake;
      // Only the table that already has the new name changes: it learns the former one, and
      // nothing is moved or removed.
      namesake.current = { ...current, formerNames: [...(current.formerNames ?? []), nameOf(place)] };
      return;
    }
    const table = findTableToChange(script, place);
    if (!table) {
      // RENAME TABLE means views as well.
      const { schemaName, tableName: viewName } = place;
      // If no view has the name either, `findTableToChange` has already warned, and this call does
      // nothing.
      return objectHandlers.renameView(script, { type: 'renameView', schemaName, viewName, newName });
    }
    // Taken from the record, not from the statement, which may leave out the schema or write the
    // name in another case.
    const formerName = nameOf(table.current);
    script.tablesByName.remove(formerName, table);
    // Lets queries written before the rename still find the table, see `withPresentNames`.
    script.tablesByFormerName.add(formerName, table);
    table.current = {
      ...table.current,
      ...(newSchemaName && { schemaName: newSchemaName }),
      tableName: newName,
      formerNames: [...(table.current.formerNames ?? []), formerName],
    };
    // The table itself has left the index above, so one found here is another, and it gives way to
    // the renamed one.
    const earlier = script.tablesByName.findInSchema(nameOf(table.current), { matchCase: true });
    if (earlier) removeTable(script, earlier);
    script.tablesByName.add(nameOf(table.current), table);
  },
  // COMMENT ON TABLE means views as well.
  updateTable: (script, command) => changeTableOrView(script, command, (data) => ({ ...data, ...command.data })),
  updateEntityGroupItem: (script, { schemaName, entityName: tableName, groupKeyword, data: item }) =>
    changeTableOrView(script, { schemaName, tableName }, (data) => {
      // Only indexes can be kept as they are. In other groups, `earlier` is falsy and the new item
      // goes straight to `withItem`.
      const earlier =
        groupKeyword === 'Indxs' && listRows(data[groupKeyword]).find((each) => isCalled(each, getName(item)));
      const isKept = earlier && !replacesIndex(script, tableName, { earlier, data: item });
      return isKept ? data : withItem(data, groupKeyword, item);
    }),
  // Dumps also drop triggers of tables that they create only later.
  removeTrigger: (script, { name, ...place }) => {
    // Without this check, `findTableToChange` would warn about a trigger that nobody misses.
    if (!script.tablesByName.find(nameOf(place)) && !script.viewsByName.find(nameOf(place))) return;
    changeTableOrView(script, place, (data) => ({
      ...data,
      triggers: listRows(data['triggers']).filter((trigger) => !isSameName(trigger['name'], name)),
    }));
  },
  addView: ({ views, viewsByName }, { data }) => {
    const earlier = viewsByName.findInSchema(data, { matchCase: true });
    if (earlier) {
      // Only the record changes, so the view keeps its place in the order of `views`. A table that
      // is created again moves to the end.
      if (!keepsEarlier(data.data)) earlier.current = replaceView(earlier.current, data);
      return;
    }
    const view = { current: data };
    views.add(view);
    viewsByName.add(data, view);
  },
  renameView: ({ viewsByName }, { schemaName, viewName, newName }) => {
    const view = viewsByName.find({ schemaName, name: viewName });
    if (!view) return;
    // Must come before the new record, as the index looks for the view under the name it is given.
    viewsByName.remove(view.current, view);
    view.current = { ...view.current, name: newName };
    viewsByName.add(view.current, view);
  },
  updateBucketGroupItem: ({ schemas }, { schemaName: name = '', groupKeyword, data }) => {
    const known = schemas.get(name.toLowerCase());
    schemas.set(name.toLowerCase(), {
      ...known,
      name: known?.name ?? name,
      data: withItem(known?.data ?? {}, groupKeyword, data),
    });
  },
  addSequence: ({ sequences, sequencesByName }, { data }) => {
    const name = { schemaName: data.schemaName, name: String(data['sequenceName']) };
    const earlier = sequencesByName.findInSchema(name, { matchCase: true });
    if (earlier) {
      // Replaces all the data of the earlier sequence, while `updateSequence` keeps the properties
      // that its command doesn't mention.
      if (!keepsEarlier(data)) earlier.current = data;
      return;
    }
    const sequence = { current: data };
    sequences.push(sequence);
    sequencesByName.add(name, sequence);
  },
  updateSequence: (script, { schemaName, sequenceName: name, data }) => {
    const sequence = script.sequencesByName.find({ schemaName, name });
    if (sequence) sequence.current = { ...sequence.current, ...data };
  },
  // The key includes the arguments, so `f(int)` and `f(text)` both stay, while a second `f(int)`
  // replaces the first.
  addFunction: ({ functions }, { data }) => void functions.set(getSignature(data), data),
  addProcedure: ({ procedures }, { data }) => void procedures.set(getSignature(data), data),
  addTablespace: ({ tablespaces }, { data }) => void tablespaces.push(data),
  addUser: ({ users }, { data }) => void users.push(data),
  warn: ({ warnings }, { data }) => void warnings.push(data),
} satisfies Partial<Handlers>;

const findViewAsTable = (script: Script, name: ObjectName): Table | undefined => {
  const view = script.viewsByName.find(name)?.current;
  if (!view) return undefined;
  // The view's columns aren't looked up here: a single `*` row stands for them, with a query that
  // selects everything from the view.
  const tableContent = { rows: [allColumnsOf(view)] };
  return { current: { tableName: view.name, data: {}, tableContent }, relationships: [], indexes: [] };
};

const findTypeAsTable = (script: Script, name: ObjectName): Table | undefined => {
  const type = script.typesByName.find(name)?.current;
  if (!type) return undefined;
  const rows = listAttributes(script, type).map((row) => withTypeOfScript(script, row));
  // Only serves as an original to copy from and is never added to the script.
  return { current: { tableName: name.name, data: {}, tableContent: { rows } }, relationships: [], indexes: [] };
};

const removeTable = (script: Script, table: Table): void => {
  script.tables.delete(table);
  script.tablesByName.remove(nameOf(table.current), table);
  // Only the script's sets shrink. The table's own lists stay filled, so `addTable` can still pass
  // a replaced table on as an original.
  for (const related of table.relationships) script.relationships.delete(related);
  for (const indexed of table.indexes) script.indexes.delete(indexed);
};

/** The dump with the results of migrations may come after these, which have renamed the model's table. */
const withFormerNames = (table: ParsedTable, earlier: ParsedTable | undefined): ParsedTable => {
  if (!earlier?.id) return table;
  const rows = table.tableContent.rows.map((row) => {
    // If the earlier `email` was once `mail`, the new `email` row takes over `mail` as a former
    // name. Rows without such a match stay as they are.
    const former = earlier.tableContent.rows.find(({ name }) => isSameName(name, row.name));
    return former?.formerNames ? { ...row, formerNames: former.formerNames } : row;
  });
  return { ...table, formerNames: earlier.formerNames, tableContent: { ...table.tableContent, rows } };
};

/** A dump creates a placeholder for a view and describes it, long before the real query comes. */
const replaceView = ({ columnDescriptions, data: { description } }: ParsedView, later: ParsedView): ParsedView => ({
  ...(columnDescriptions && { columnDescriptions }),
  ...later,
  data: { ...(description !== undefined && { description }), ...later.data },
});

const changeTableOrView = (
  script: Script,
  place: Pick<ParsedTable, 'schemaName' | 'tableName'>,
  change: (data: DdlProperties) => DdlProperties,
): void => {
  // Warns if neither a table nor a view has the name, and then `change` is never called.
  const table = findTableToChange(script, place);
  const view = table ? undefined : script.viewsByName.find(nameOf(place));
  if (table) table.current = { ...table.current, data: change(table.current.data) };
  if (view) view.current = { ...view.current, data: change(view.current.data) };
};

const withItem = (data: DdlProperties, groupKeyword: string, item: DdlProperties): DdlProperties => {
  const listed = data[groupKeyword];
  const items: readonly DdlProperties[] = Array.isArray(listed) ? listed : [];
  // The first of these properties that the item has decides what counts as the same: `{ indxName:
  // 'IX_a' }` replaces `{ indxName: 'ix_a' }` and goes to the end of the list. An item with none
  // of them is just appended.
  const keyword = namingKeywords.find((each) => item[each]);
  const others = keyword ? items.filter((other) => !isSameName(other[keyword], item[keyword])) : items;
  return { ...data, [groupKeyword]: [...others, item] };
};

const namingKeywords = ['name', 'indxName', 'sequenceName', 'tagName'];
