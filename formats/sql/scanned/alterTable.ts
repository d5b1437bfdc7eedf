/*
 * Turns the rest of an ALTER TABLE statement into a list of commands on the model. The table name
 * is read once, then each member of the action list is matched to a phrase, whose `Action` reads
 * the remaining words from the same cursor. An empty result means that no command comes from that
 * member. Column definitions are delegated to the readers that `elements.ts` provides, and clauses
 * to those of `clauses.ts`. State is shared between members only through the last phrase, and
 * renames of the table are moved to the end.
 */
import type { DdlProperties, ParsedRow } from '../parsedDdl.ts';
import { omit } from '../../../model/objects.ts';
import type { DdlCommand } from '../commands/commands.ts';
import type { CommandOf } from '../commands/script.ts';
import { readActions } from '../commands/skippedStatements.ts';
import {
  type Clauses,
  columnDefault,
  harmless,
  readAllClauses,
  readClause,
  readLeadingClauses,
  sets,
  text,
} from './clauses.ts';
import type { Cursor } from './cursor.ts';
import { type InTableReading, readColumn, readElement } from './elements.ts';
import { nameSchema, readExistence, readTableName, type StatementReader } from './reading.ts';
import { readType } from './types.ts';

/**
 * Gets the cursor behind the phrase that selected it, so an action reads only what follows.
 * `setOptions` is also the fallback when no phrase was found, and then starts at the member's
 * first word.
 */
type Action = (cursor: Cursor, within: InTableReading) => readonly DdlCommand[];

export const readAlterTable: StatementReader = (cursor, reading) => {
  cursor.takes('IF EXISTS');
  const within = { reading, table: readTableName(cursor, reading) };
  cursor.takesOne(['WITH CHECK', 'WITH NOCHECK']);

  // In databases with schemas inside, one phrase may apply to a whole list: ADD a int, b int.
  let earlier = '';
  // With `ADD a int, b int`, the second member matches no phrase and falls back to the earlier
  // 'ADD'. Without `hasDatabases`, `earlier` stays '', which is no key of `actions`, so a member
  // without a phrase is read as table options.
  const commands = readActions(cursor.members(), {
    read: (member) => {
      const phrase = member.takesOne(phrases) ?? readSecondPhrase(member, earlier) ?? earlier;
      if (reading.dialect.hasDatabases) earlier = phrase;
      const read = (actions[phrase] ?? setOptions)(member, within);
      // Endings such as CASCADE are consumed only after an action that gave commands.
      if (read.length > 0) readAllClauses(member, endings);
      return read;
    },
    getStart: ({ tokens }) => tokens[0]?.start ?? 0,
    skip: (...part) => reading.skippedParts.push(part),
  });
  // The rest of the list behind a new name still means this table.
  const isRename = ({ type }: DdlCommand) => Number(type === 'renameTable');
  // The sort is stable, so `RENAME TO u, ADD a int` gives the addition first, still under the old
  // table name, and the other commands keep their written order.
  return commands.toSorted((one, other) => isRename(one) - isRename(other));
};

const endings = harmless('CASCADE|RESTRICT|CASCADE CONSTRAINTS');

/** `DROP CONSTRAINT a, COLUMN b`, `ALTER COLUMN a …, COLUMN b …`. */
const readSecondPhrase = (member: Cursor, earlier: string): string | undefined => {
  // After 'DROP CONSTRAINT' the verb is 'DROP', so `COLUMN b` becomes 'DROP COLUMN'. If no kind
  // follows, the result is undefined and the caller repeats the whole earlier phrase.
  const [verb = ''] = earlier.split(' ');
  const kind = verb && member.takesOne(verb === 'DROP' ? ['COLUMN', 'CONSTRAINT'] : ['COLUMN']);
  return kind && `${verb} ${kind}`;
};

const add: Action = (cursor, within) => {
  if (
    cursor.takesOne([
      'PARTITION',
      'IF NOT EXISTS PARTITION',
      'SYSTEM VERSIONING',
      'ROW ACCESS POLICY',
      'SEARCH OPTIMIZATION',
    ])
  )
    return [];
  readExistence(cursor);
  // A parenthesised list, as in `ADD (a int, b int)`, is read member by member; otherwise the
  // cursor itself is the one element.
  return (cursor.peek()?.items ? cursor.list() : [cursor]).flatMap((member) => {
    const { row, commands } = readElement(member, within);
    return row ? [...addOrChange(row, within), ...commands] : commands;
  });
};

/**
 * Where ADD may also change an existing column, a second command with the same properties follows
 * the addition. It omits the name, which is already in `columnName`, and also the type if none was
 * written, so that the modification doesn't touch it.
 */
const addOrChange = (row: ParsedRow, { table, reading }: InTableReading): readonly DdlCommand[] => {
  const data = omit(row, row.type ? ['name'] : ['name', 'type']);
  return [
    { type: 'addColumn', ...table, data: row },
    ...(reading.dialect.hasChangingAdd
      ? [{ type: 'modifyColumn', ...table, columnName: row.name, data } as const]
      : []),
  ];
};

const replaceColumns: Action = (cursor, within) => {
  // All columns are read before the first command is built, because the replacement carries the
  // complete list and has to precede the commands that the single columns bring along.
  const columns = cursor.list().map((member) => readColumn(member, within));
  const data = columns.flatMap(({ row }) => row ?? []);
  return [{ type: 'replaceColumns', ...within.table, data }, ...columns.flatMap(({ commands }) => commands)];
};

/**
 * In `DROP PARTITION p`, PARTITION is taken for the name, but `p` is left over, so no column is
 * removed. CASCADE is only looked at here and is consumed later as an ending.
 */
const dropColumn: Action = (cursor, { table, reading }) => {
  cursor.takes('IF EXISTS');
  const columnName = cursor.name();
  // DROP PARTITION p and others have more words.
  return columnName && (cursor.isDone || cursor.word === 'CASCADE')
    ? [{ type: 'removeColumn', ...table, columnName, shrinksKeys: reading.dialect.shrinksKeys }]
    : [];
};

const dropConstraint =
  (only?: CommandOf<'removeConstraint'>['only']): Action =>
  (cursor, { table }) => {
    cursor.takes('IF EXISTS');
    return [{ type: 'removeConstraint', ...table, name: cursor.name() ?? '', only }];
  };

/** A complete new definition: properties that it doesn't repeat are removed. */
const changeColumn =
  (hasOldName: boolean): Action =>
  (cursor, within) => {
    cursor.takes('IF EXISTS');
    const oldName = hasOldName ? cursor.name() : undefined;
    // For `CHANGE a b int` the old name `a` is taken first and the row is named `b`, so the
    // command finds `a` and renames it. For `MODIFY a int` the row's own name serves for both.
    const { row, commands } = readColumn(cursor, within);
    return row
      ? [{ type: 'replaceColumn', ...within.table, columnName: oldName ?? row.name, data: row }, ...commands]
      : [];
  };

/** Only what is written changes. */
const alterColumn: Action = (cursor, within) => {
  const { table, reading } = within;
  cursor.takes('IF EXISTS');
  const columnName = cursor.name() ?? '';
  // The order matters: `SET NOT NULL` has to be tried as a clause first, since `readNewType` gives
  // up on a leading SET that doesn't announce a type.
  const data = readClause(cursor, columnChanges) ?? readNewType(cursor, within);
  if (!data) return [];
  // In `ALTER COLUMN a int NOT NULL` the clauses behind the type are merged in, and they win over
  // equal keys in `data`.
  const more = readLeadingClauses(cursor, reading.dialect.column);
  return [{ type: 'modifyColumn', ...table, columnName, data: { ...data, ...more } }];
};

const readNewType = (cursor: Cursor, { reading }: InTableReading): DdlProperties | undefined => {
  const isAnnounced = cursor.takesOne(['SET DATA TYPE', 'TYPE']) !== undefined;
  if (!isAnnounced && cursor.takesOne(['SET', 'UNSET', 'DROP', 'ADD', 'ENCODE'])) return undefined;
  // The key is present even when undefined, so a value from the former type is overwritten unless
  // `readType` supplies a new one.
  return { quorvelanTypeData: undefined, ...readType(cursor, reading.dialect) };
};

const columnChanges: Clauses = {
  'SET DEFAULT': columnDefault,
  'DROP DEFAULT': sets({ default: undefined }),
  'SET NOT NULL': sets({ required: true }),
  'NOT NULL': sets({ required: true }),
  'DROP NOT NULL': sets({ required: false }),
  COMMENT: text('description'),
};

/**
 * With `hasDatabases`, MODIFY changes only what is written; elsewhere it is a complete definition
 * without a separate old name.
 */
const modifyColumn: Action = (cursor, within) =>
  (within.reading.dialect.hasDatabases ? alterColumn : changeColumn(false))(cursor, within);

const renameColumn: Action = (cursor, { table }) => {
  cursor.takes('IF EXISTS');
  const columnName = cursor.name() ?? '';
  const newName = cursor.takesOne(['TO', 'AS']) && cursor.name();
  return newName ? [{ type: 'renameColumn', ...table, columnName, newName }] : [];
};

const renameIndex: Action = (cursor, { table }) => {
  const name = cursor.name() ?? '';
  const newName = cursor.takes('TO') && cursor.name();
  return newName ? [{ type: 'renameConstraint', ...table, name, newName }] : [];
};

/**
 * `RENAME TO s.u` gives the name `u` and the schema from `s`; a plain `u` leaves the new schema
 * undefined. Words left behind the path mean that it was no rename of the table.
 */
export const renameTable: Action = (cursor, { table, reading }) => {
  const path = cursor.path();
  const newName = path.at(-1);
  const newSchemaName = path.length > 1 ? nameSchema(path.slice(0, -1), reading) : undefined;
  return newName && cursor.isDone ? [{ type: 'renameTable', ...table, newName, newSchemaName }] : [];
};

const moveTable: Action = (cursor, { table, reading }) => {
  const newSchemaName = nameSchema(cursor.path(), reading);
  return newSchemaName ? [{ type: 'renameTable', ...table, newName: table.tableName, newSchemaName }] : [];
};

const setOptions: Action = (cursor, { reading, table }) => {
  const data = omit(readLeadingClauses(cursor, reading.dialect.table), ['partitioning']);
  return Object.keys(data).length > 0 ? [{ type: 'updateTable', ...table, data }] : [];
};

/** Redshift's `ALTER DISTKEY a` is about the table. */
const alterStorage: Action = (cursor, within) => {
  // The phrase has already consumed DISTKEY or SORTKEY, so the cursor goes back to just behind
  // ALTER, where the same words can be read as a table option.
  cursor.at = 1;
  return setOptions(cursor, within);
};

/** `NOCHECK CONSTRAINT ALL` comes before rows are loaded, and CHECK afterwards. */
const enforceConstraints =
  (isEnforced: boolean): Action =>
  (cursor, { table }) => {
    // An empty list of names stands for ALL constraints.
    const name = cursor.takes('ALL') ? undefined : cursor.name();
    return [{ type: 'enforceConstraints', ...table, names: name === undefined ? [] : [name], isEnforced }];
  };

/** Longer phrases come before those that they begin with. */
const actions: Readonly<Record<string, Action>> = {
  'ALTER DISTSTYLE': alterStorage,
  'ALTER DISTKEY': alterStorage,
  'ALTER SORTKEY': alterStorage,
  'ALTER COMPOUND SORTKEY': alterStorage,
  'ALTER ENCODE AUTO': () => [],
  'ADD COLUMNS': (cursor, within) =>
    add(cursor, within).map((command) =>
      command.type === 'addColumn' ? { ...command, isBeforePartitions: true } : command,
    ),
  'ADD COLUMN': add,
  ADD: add,
  'REPLACE COLUMNS': replaceColumns,
  'DROP PRIMARY KEY': (_, { table }) => [{ type: 'removePrimaryKey', ...table }],
  'DROP FOREIGN KEY': dropConstraint('foreign key'),
  'DROP CONSTRAINT': dropConstraint(),
  'DROP CHECK': dropConstraint(),
  'DROP INDEX': dropConstraint('index'),
  'DROP KEY': dropConstraint('index'),
  'DROP COLUMN': dropColumn,
  DROP: dropColumn,
  'MODIFY COLUMN': modifyColumn,
  MODIFY: modifyColumn,
  'CHANGE COLUMN': changeColumn(true),
  CHANGE: changeColumn(true),
  'CHECK CONSTRAINT': enforceConstraints(true),
  'NOCHECK CONSTRAINT': enforceConstraints(false),
  'OWNER TO': () => [],
  'ALTER INDEX': () => [],
  'ALTER COLUMN': alterColumn,
  ALTER: alterColumn,
  'RENAME COLUMN': renameColumn,
  'RENAME INDEX': renameIndex,
  'RENAME KEY': renameIndex,
  'RENAME TO': renameTable,
  'RENAME AS': renameTable,
  // `RENAME a TO b` has TO as its second remaining word and concerns a column; `RENAME b` has none
  // and names the table.
  RENAME: (cursor, within) => (cursor.peek(1)?.word === 'TO' ? renameColumn : renameTable)(cursor, within),
  'SET SCHEMA': moveTable,
  SET: setOptions,
};
/**
 * `Object.keys` keeps the order in which the entries are written, so moving an entry in `actions`
 * also changes the order in which phrases are offered.
 */
const phrases = Object.keys(actions);
