/*
 * Folds a sequence of parsed DDL commands into one final description of the database. Handlers
 * chosen by command type change a shared `Script` object in the order of the commands, so a later
 * command sees what earlier ones left, even across scripts. After the last command, a second phase
 * reads that state without running more commands: it ties relationships to tables, completes
 * columns and spells names as they now are. Each helper of that phase returns a new table instead
 * of changing the one it gets.
 */
import { pick } from '../../../model/objects.ts';
import type { DdlRelationshipData, ParsedDdl, ParsedTable, TableProperties } from '../parsedDdl.ts';
import { columnHandlers, typeKeywords } from './columnHandlers.ts';
import type { DdlCommand } from './commands.ts';
import { constraintHandlers } from './constraintHandlers.ts';
import { objectHandlers } from './objectHandlers.ts';
import { withWholeColumns } from './inheritedColumns.ts';
import { withPresentNames } from './presentNames.ts';
import { createRelationship, matchColumns } from './relationships.ts';
import { type CommandOf, createScript, type Handlers, type Script } from './script.ts';
import { listAttributes, typeHandlers } from './typeHandlers.ts';

interface Folding {
  readonly defaultSchemaName?: string | undefined;
}

/**
 * Runs the commands as a single script without a path, so its warnings name no file.
 */
export const foldCommands = (commands: readonly DdlCommand[], options?: Folding): ParsedDdl =>
  foldScripts([{ commands }], options);

/**
 * Carries out the commands of scripts, one after the other. Links between tables are resolved at the end: a dump adds
 * the keys after the tables, and names may change on the way.
 */
export const foldScripts = (
  scripts: readonly { readonly path?: string; readonly commands: readonly DdlCommand[] }[],
  { defaultSchemaName }: Folding = {},
): ParsedDdl => {
  const script = createScript(defaultSchemaName);
  for (const { path, commands } of scripts) {
    // Remembers where this script's warnings begin, since the list is shared by all scripts.
    const warningCount = script.warnings.length;
    for (const command of commands) carryOut(script, command);
    if (path === undefined) continue;
    // Takes out just the warnings that this script added and puts them back with its path. With 2
    // warnings before and 3 new ones, `splice(2)` removes those 3. Other details of the place are
    // kept.
    const newWarnings = script.warnings.splice(warningCount);
    for (const warning of newWarnings) script.warnings.push({ ...warning, place: { ...warning.place, file: path } });
  }

  const joins = [...script.relationships].map(({ relationship, child, parent: known }): Join => {
    const name = { schemaName: relationship.parentDbName, name: relationship.parentTableName };
    // Tries the parent that is already known, then the present name, then a former name, which
    // helps a key written with a name from before a rename. Tables that were dropped since are
    // passed over, so the parent may end up undefined.
    const parent = [known, script.tablesByName.find(name), script.tablesByFormerName.find(name)].find(
      (table) => table && script.tables.has(table),
    );
    const tables = { child: child?.current, parent: parent?.current };
    return { ...tables, relationship: createRelationship({ relationship, ...tables }, { defaultSchemaName }) };
  });
  // The groups are keyed by the identity of the `current` object. They can be looked up below
  // because nothing replaces `current` any more, but a copy of the table would find no group.
  const joinsByChild = Map.groupBy(joins, ({ child }) => child);
  // View queries are rewritten if at least one table or column was renamed; otherwise they stay
  // exactly as written.
  const hasNewNames = [...script.tables].some(
    ({ current }) => current.formerNames ?? current.tableContent.rows.some(({ formerNames }) => formerNames),
  );
  const { tablespaces, users } = script;
  // The order of the table steps matters: inherited columns are completed first, so that types are
  // taken from a parent just where none was found, and keys are matched last against the finished
  // rows. Warnings with the same message become one that keeps the first place: three equal ones
  // give `count: 3`, a single one gets no count.
  return {
    tableList: [...script.tables].map(({ current }) =>
      withMatchedKeys(withTypesOfParents(withWholeColumns(script, current), joinsByChild.get(current) ?? [])),
    ),
    views: [...script.views].map(({ current }) => (hasNewNames ? withPresentNames(script, current) : current)),
    relationships: joins.map(({ relationship }) => relationship),
    schemas: [...script.schemas.values()],
    indexes: [...script.indexes].map(({ index, table }) =>
      table ? { ...index, schemaName: table.current.schemaName, tableName: table.current.tableName } : index,
    ),
    functions: [...script.functions.values()],
    procedures: [...script.procedures.values()],
    sequences: script.sequences.map(({ current }) => current),
    userDefinedTypes: [...script.types].map(({ current }) =>
      current['supertype'] ? { ...current, properties: { rows: listAttributes(script, current) } } : current,
    ),
    tablespaces,
    users,
    warnings: [...Map.groupBy(script.warnings, ({ message }) => message).values()].flatMap(([first, ...others]) =>
      first && others.length > 0 ? { ...first, count: others.length + 1 } : (first ?? []),
    ),
  };
};

/**
 * If two groups had a handler for the same command type, the later group in this list would win.
 */
const handlers: Handlers = { ...objectHandlers, ...typeHandlers, ...columnHandlers, ...constraintHandlers };

/**
 * The cast is needed because TypeScript can't see that the handler found by `command.type` accepts
 * exactly this command. Handlers return nothing; their effect is the change to `script`.
 */
const carryOut = <Type extends DdlCommand['type']>(script: Script, command: CommandOf<Type>): void => {
  const handler = handlers[command.type] as (script: Script, command: CommandOf<Type>) => void;
  handler(script, command);
};

/**
 * A side is undefined if the script has no such table, for example when a key refers to a table
 * that is created elsewhere.
 */
interface Join {
  readonly child: ParsedTable | undefined;
  readonly parent: ParsedTable | undefined;
  readonly relationship: DdlRelationshipData;
}

/** Oracle's `boss REFERENCES people` gets the type of the column that it refers to. */
const withTypesOfParents = (table: ParsedTable, joins: readonly Join[]): ParsedTable => {
  const rows = table.tableContent.rows.map((row) => {
    if (row.type) return row;
    for (const { parent, relationship } of joins) {
      // Child and parent columns correspond by position. If the row isn't part of this key,
      // `place` is -1, the parent name is undefined, no source is found and the loop goes on to
      // the next key.
      const place = relationship.childFieldNames.indexOf(row.name);
      const source = parent?.tableContent.rows.find(({ name }) => name === relationship.parentFieldNames[place]);
      if (source) return { ...row, ...pick(source, ['type', 'quorvelanTypeData', ...typeKeywords]) };
    }
    return row;
  });
  return { ...table, tableContent: { rows } };
};

/** Keys and partitions may spell a column differently from its definition: `ID` for `id`. */
const withMatchedKeys = (table: ParsedTable): ParsedTable => {
  const match = (names: readonly string[] = []) => matchColumns(names, table.tableContent.rows);
  const { partitioning, primaryKey, uniqueKey } = table.data;
  // Lists that the table lacks stay absent instead of becoming empty ones, hence the conditional
  // spreads.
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
