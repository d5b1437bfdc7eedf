import { ownValue } from '../../../model/objects.ts';
import { dropExtendedProperty, readExtendedProperty } from './comments.ts';
import { locate, type StatementReader } from './reading.ts';

/** SQL Server defines some objects by calling a procedure. */
export const readProcedureCall: StatementReader = (cursor, reading, modifiers) => {
  const inside = cursor.group();
  if (inside) return readQuotedStatement(inside, reading, modifiers);
  return ownValue(procedures, cursor.path().at(-1)?.toLowerCase() ?? '')?.(cursor, reading, modifiers) ?? [];
};

/**
 * A view can't be created behind an IF, so exports put the statement into quotes there. A text that is put together at
 * run time can't be read.
 */
const readQuotedStatement: StatementReader = (cursor, reading) => {
  if (cursor.word.startsWith('@') && cursor.peek(1)?.word === '=') cursor.at += 2;
  if (cursor.peek()?.kind !== 'text') return [];
  const script = cursor.name() ?? '';
  // Alter scripts look up a collation for the type between these texts.
  const hasEnd = cursor.takes('+ @COLLATION +') && cursor.peek()?.kind === 'text';
  const end = hasEnd ? cursor.name() : '';
  return cursor.peek()?.kind === 'sign' ? [] : reading.readQuotedScript(`${script}${end}`);
};

/**
 * `sp_rename 'dbo.t.a', 'b', 'COLUMN'`, of which people leave out the last part. Other objects that are renamed in this way can't be told from a table, and
 * cause a warning.
 */
const readRename: StatementReader = (cursor, reading) => {
  const [object = '', newName, givenKind] = cursor.arguments(['@OBJNAME', '@NEWNAME', '@OBJTYPE']);
  const path = object.replaceAll(/[[\]]/g, '').split('.');
  const kind = givenKind ?? 'OBJECT';
  const isTable = kind.toUpperCase() === 'OBJECT';
  if (!newName || !/^(?:object|column|index)$/i.test(kind)) return [];

  const { schemaName, name: tableName } = locate(isTable ? path : path.slice(0, -1), reading);
  const name = path.at(-1) ?? '';
  if (isTable) {
    const owner = givenKind === undefined && path.length > 1 && locate(path.slice(0, -1), reading);
    const orColumn = owner && { schemaName: owner.schemaName, tableName: owner.name, columnName: name };
    return [{ type: 'renameTable', schemaName, tableName, newName, ...(orColumn && { orColumn }) }];
  }
  return /^column$/i.test(kind)
    ? [{ type: 'renameColumn', schemaName, tableName, columnName: name, newName }]
    : [{ type: 'renameConstraint', schemaName, tableName, name, newName }];
};

const procedures: Readonly<Record<string, StatementReader>> = {
  sp_addextendedproperty: readExtendedProperty,
  sp_updateextendedproperty: readExtendedProperty,
  sp_dropextendedproperty: dropExtendedProperty,
  sp_executesql: readQuotedStatement,
  sp_rename: readRename,
};
