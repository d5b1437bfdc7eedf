import { omit } from '../../../model/objects.ts';
import type { DdlProperties, ParsedDdl } from '../parsedDdl.ts';

/**
 * In Snowflake, a name without quotes is stored in capitals, and one in quotes as it is written. A model has one mark
 * for a table and its columns: scripts quote all of their names, or none. So where a name needs its quotes, those
 * without any are spelled as they are stored.
 */
export const withQuotedNames = (parsed: ParsedDdl): ParsedDdl => ({
  ...parsed,
  schemas: parsed.schemas.map((schema) => ({ ...schema, data: markIfNeeded(schema.data, listQuoted(schema)) })),
  tableList: parsed.tableList.map((table) => {
    const { tableName, data, tableContent } = table;
    const quoted = tableContent.rows.flatMap((row) => (row['isCaseSensitive'] ? row.name : []));
    const marked = markIfNeeded(data, [...listQuoted({ name: tableName, data }), ...quoted]);
    if (!marked['isCaseSensitive']) return { ...table, data: marked };
    return {
      ...table,
      tableName: spellAsStored(tableName, data),
      data: marked,
      tableContent: { rows: tableContent.rows.map((row) => ({ ...row, name: spellAsStored(row.name, row) })) },
    };
  }),
  views: parsed.views.map((view) => {
    const { name, aliases, quotedAliases = [] } = view;
    const data = markIfNeeded(view.data, [...listQuoted(view), ...quotedAliases]);
    if (!data['isCaseSensitive']) return { ...view, data };
    const spell = (alias: string): string => spellAsStored(alias, { isCaseSensitive: quotedAliases.includes(alias) });
    return { ...view, name: spellAsStored(name, view.data), aliases: aliases.map(spell), data };
  }),
});

const listQuoted = ({ name, data }: { readonly name: string; readonly data: DdlProperties }): readonly string[] =>
  data['isCaseSensitive'] ? [name] : [];

/** Scripts quote names with blanks anyway. */
const markIfNeeded = <Data extends DdlProperties>(data: Data, quoted: readonly string[]): Data => ({
  ...(omit(data, ['isCaseSensitive']) as Data),
  ...(quoted.some((name) => /^[a-z_][\w$]*$/i.test(name) && name !== name.toUpperCase()) && { isCaseSensitive: true }),
});

const spellAsStored = (name: string, { isCaseSensitive }: DdlProperties): string =>
  isCaseSensitive ? name : name.toUpperCase();
