import type {
  DdlProperties,
  ParsedDdl,
  ParsedIndex,
  ParsedRow,
  ParsedSchema,
  ParsedSchemaObject,
  ParsedTable,
  ParsedView,
  TableProperties,
} from '../../../common/channels/ddl.ts';
import type { DdlCommand, DdlRelationship, InTable } from './commands.ts';
import { withColumnsOf } from './likeTables.ts';
import { NamedObjects } from './namedObjects.ts';
import { createRelationship, matchColumns } from './relationships.ts';

/**
 * Carries out the commands of a script, one after the other. What tables say of each other is settled when all are
 * known: a dump adds the keys after the tables, and names may change on the way.
 */
export const foldCommands = (
  commands: readonly DdlCommand[],
  { defaultSchemaName }: { readonly defaultSchemaName?: string | undefined } = {},
): ParsedDdl => {
  const script = createScript();
  for (const command of commands) carryOut(script, command);

  const { schemas, functions, procedures, userDefinedTypes } = script;
  return {
    tableList: script.tables.map(({ current }) => withMatchedKeys(current)),
    views: script.views.map(({ current }) => current),
    relationships: script.relationships.map((related) => {
      const { parentDbName: schemaName, parentTableName: name } = related.relationship;
      const parent = related.parent ?? script.tablesByName.find({ schemaName, name });
      return createRelationship(
        { relationship: related.relationship, child: related.child?.current, parent: parent?.current },
        { defaultSchemaName },
      );
    }),
    schemas: [...schemas.values()],
    indexes: script.indexes.map(({ index, table }) => (table ? { ...index, ...placeOf(table.current) } : index)),
    functions,
    procedures,
    sequences: script.sequences.map(({ current }) => current),
    userDefinedTypes,
  };
};

/** An object that later commands change. Its record is replaced, never changed in place. */
interface Changing<Item> {
  current: Item;
}

const createScript = () => ({
  tables: [] as Changing<ParsedTable>[],
  tablesByName: new NamedObjects<Changing<ParsedTable>>(),
  views: [] as Changing<ParsedView>[],
  viewsByName: new NamedObjects<Changing<ParsedView>>(),
  relationships: [] as {
    readonly relationship: DdlRelationship;
    readonly child: Changing<ParsedTable> | undefined;
    readonly parent: Changing<ParsedTable> | undefined;
  }[],
  indexes: [] as { readonly index: ParsedIndex; readonly table: Changing<ParsedTable> | undefined }[],
  schemas: new Map<string, ParsedSchema>(),
  functions: [] as ParsedSchemaObject[],
  procedures: [] as ParsedSchemaObject[],
  sequences: [] as Changing<ParsedSchemaObject>[],
  sequencesByName: new NamedObjects<Changing<ParsedSchemaObject>>(),
  userDefinedTypes: [] as DdlProperties[],
});

type Script = ReturnType<typeof createScript>;
type CommandOf<Type extends DdlCommand['type']> = Extract<DdlCommand, { readonly type: Type }>;

const carryOut = <Type extends DdlCommand['type']>(script: Script, command: CommandOf<Type>): void => {
  const handler = handlers[command.type] as (script: Script, command: CommandOf<Type>) => void;
  handler(script, command);
};

const handlers: { readonly [Type in DdlCommand['type']]: (script: Script, command: CommandOf<Type>) => void } = {
  addSchema: (script, { data }) => {
    script.schemas.set(data.name, data);
  },
  addTable: (script, { data }) => {
    const original = data.like && script.tablesByName.find(nameOf(data.like));
    const table = { current: original ? withColumnsOf(original.current, data) : data };
    script.tables.push(table);
    script.tablesByName.add(nameOf(data), table);
  },
  renameTable: (script, { newName, ...place }) => {
    const table = script.tablesByName.find(nameOf(place));
    if (!table) return;
    script.tablesByName.remove(nameOf(table.current), table);
    table.current = { ...table.current, tableName: newName };
    script.tablesByName.add(nameOf(table.current), table);
  },
  updateTable: (script, command) => {
    changeProperties(script, command, () => command.data);
    // COMMENT ON TABLE means views as well.
    const view = script.tablesByName.find(nameOf(command)) ? undefined : script.viewsByName.find(nameOf(command));
    if (view) view.current = { ...view.current, data: { ...view.current.data, ...command.data } };
  },
  addTableConstraint: (script, command) => {
    const { kind, data } = command.data;
    changeProperties(script, command, (properties) => ({ [kind]: [...(properties[kind] ?? []), data] }));
  },
  addColumn: (script, command) => changeRows(script, command, (rows) => [...rows, command.data]),
  modifyColumn: (script, command) =>
    changeRows(script, command, (rows) => {
      const [name] = matchColumns([command.columnName], rows);
      return rows.map((row) => (row.name === name ? { ...row, ...command.data } : row));
    }),
  removeColumn: (script, command) =>
    changeRows(script, command, (rows) => {
      const [name] = matchColumns([command.columnName], rows);
      return rows.filter((row) => row.name !== name);
    }),
  addRelationship: (script, { data: relationship }) => {
    const child = { schemaName: relationship.childDbName, name: relationship.childTableName };
    const parent = { schemaName: relationship.parentDbName, name: relationship.parentTableName };
    const { tablesByName } = script;
    script.relationships.push({ relationship, child: tablesByName.find(child), parent: tablesByName.find(parent) });
  },
  addTableIndex: (script, { schemaName, tableName, data }) => {
    const index = { schemaName, tableName, data };
    script.indexes.push({ index, table: script.tablesByName.find(nameOf(index)) });
  },
  addView: (script, { data }) => {
    const view = { current: data };
    script.views.push(view);
    script.viewsByName.add(data, view);
  },
  renameView: (script, { schemaName, viewName, newName }) => {
    const view = script.viewsByName.find({ schemaName, name: viewName });
    if (!view) return;
    script.viewsByName.remove(view.current, view);
    view.current = { ...view.current, name: newName };
    script.viewsByName.add(view.current, view);
  },
  updateEntityGroupItem: (script, { schemaName, entityName: name, groupKeyword, data }) => {
    const addItem = <Entity extends ParsedTable | ParsedView>(entity: Entity): Entity => ({
      ...entity,
      data: withItem(entity.data, groupKeyword, data),
    });
    const table = script.tablesByName.find({ schemaName, name });
    const view = table ? undefined : script.viewsByName.find({ schemaName, name });
    if (table) table.current = addItem(table.current);
    if (view) view.current = addItem(view.current);
  },
  updateBucketGroupItem: (script, { schemaName: name = '', groupKeyword, data }) => {
    script.schemas.set(name, { name, data: withItem(script.schemas.get(name)?.data ?? {}, groupKeyword, data) });
  },
  addSequence: (script, { data }) => {
    const sequence = { current: data };
    script.sequences.push(sequence);
    script.sequencesByName.add({ schemaName: data.schemaName, name: String(data['sequenceName']) }, sequence);
  },
  updateSequence: (script, { schemaName, sequenceName: name, data }) => {
    const sequence = script.sequencesByName.find({ schemaName, name });
    if (sequence) sequence.current = { ...sequence.current, ...data };
  },
  addFunction: (script, { data }) => {
    script.functions.push(data);
  },
  addProcedure: (script, { data }) => {
    script.procedures.push(data);
  },
  addUserDefinedType: (script, { data }) => {
    script.userDefinedTypes.push(data);
  },
};

const nameOf = ({ schemaName, tableName }: InTable) => ({ schemaName, name: tableName });
const placeOf = ({ schemaName, tableName }: InTable): InTable => ({ schemaName, tableName });

/** A table that the script doesn't create can't be changed by it either. */
const changeProperties = (script: Script, place: InTable, change: (data: TableProperties) => TableProperties): void => {
  const table = script.tablesByName.find(nameOf(place));
  if (!table) return;
  const { data } = table.current;
  table.current = { ...table.current, data: { ...data, ...change(data) } };
};

const changeRows = (
  script: Script,
  place: InTable,
  change: (rows: readonly ParsedRow[]) => readonly ParsedRow[],
): void => {
  const table = script.tablesByName.find(nameOf(place));
  if (table) table.current = { ...table.current, tableContent: { rows: change(table.current.tableContent.rows) } };
};

const withItem = (data: DdlProperties, groupKeyword: string, item: DdlProperties): DdlProperties => {
  const items = data[groupKeyword];
  return { ...data, [groupKeyword]: [...(Array.isArray(items) ? items : []), item] };
};

/** Keys and partitions may write a column otherwise than its definition does: `ID` for `id`. */
const withMatchedKeys = (table: ParsedTable): ParsedTable => {
  const match = (names: readonly string[] = []) => matchColumns(names, table.tableContent.rows);
  const { partitioning, primaryKey, uniqueKey } = table.data;
  const data: TableProperties = {
    ...table.data,
    ...(partitioning && {
      partitioning: partitioning.map((each) => ({ ...each, partitionKey: match(each.partitionKey) })),
    }),
    ...(primaryKey && {
      primaryKey: primaryKey.map((key) => ({ ...key, compositePrimaryKey: match(key.compositePrimaryKey) })),
    }),
    ...(uniqueKey && {
      uniqueKey: uniqueKey.map((key) => ({ ...key, compositeUniqueKey: match(key.compositeUniqueKey) })),
    }),
  };
  return { ...table, data };
};
