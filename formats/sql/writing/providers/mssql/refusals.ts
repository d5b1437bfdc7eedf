/*
 * Writes the check that runs before a column gets another type: a batch that throws if a row holds
 * a value the new type would lose. Both types are compared first, and where they leave no
 * condition no batch is written.
 */
import { getText } from '../../../../../config/texts/getText.ts';
import { canConvertSilently } from '../../../../../modelling/columnTypes/narrowing.ts';
import { nameFully } from '../../order.ts';
import type { DdlProvider } from '../../provider.ts';
import type { Column, Schema } from '../../sqlObjects.ts';
import { when } from '../../values.ts';
import { changesOf } from '../common.ts';
import { getType } from './columns.ts';
import { quote, standard, writeBatches } from './spelling.ts';
import { quoteText } from './texts.ts';

/** Values that the server would cut, or leave behind with the old column. */
export const refuseLostValues: DdlProvider['refuseLostValues'] = ({ old, new: column }, table) => {
  const types = { old: getPlainType(old, table.schema), new: getPlainType(column, table.schema) };
  const name = quote(old.name);
  // `NVARCHAR(20)` gives the family `NVARCHAR` and the size 20, and a bare `CHAR` has size 1.
  // `NVARCHAR(MAX)` doesn't match, so its family stays empty and no length is checked.
  const [, family = '', size = 1] = /^(N?(?:VAR)?CHAR|(?:VAR)?BINARY)(?:\((\d+)\))?$/.exec(types.new) ?? [];
  const length = family.endsWith('BINARY') ? `DATALENGTH(${name})` : `LEN(CONVERT(NVARCHAR(MAX), ${name}))`;
  // It says itself that a text is too long.
  const isCut = family !== '' && !/CHAR|TEXT|BINARY/.test(types.old);
  // A silent conversion needs the length check only if a number or date becomes a text or bytes;
  // otherwise one filled row is enough to stop.
  const condition = canConvertSilently(types) ? when(isCut, `${length} > ${size}`) : `${name} IS NOT NULL`;
  const message = getText('SCRIPTS___LOST_VALUES', { column: `${nameFully(table)}.${column.name}` });
  const statement = `IF EXISTS (SELECT * FROM ${standard.getFullName(table)} WHERE ${condition}) THROW 50000, ${quoteText(message)}, 1`;
  return changesOf([table, column], [when(condition, writeBatches(statement))]);
};

const getPlainType = (column: Column, schema: Schema): string => getType({ ...column, userType: undefined }, schema);
