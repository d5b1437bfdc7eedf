import { getText } from '../../../config/texts/getText.ts';
import { type FindOwners, readColumns } from '../views/queryColumns.ts';
import { isColumnActivated } from './describeTable.ts';
import { locateTokens, toName } from './expressions.ts';
import { findCombined, findInnerQueries, findSources } from './queries.ts';

/**
 * Combined queries with different numbers of columns, which no database takes. They get these when a table gains or loses
 * a column, and only one of the queries shows all that it has: `SELECT * FROM a UNION SELECT x, y FROM b`.
 */
export const findUnevenQueries = (query: string, findOwners: FindOwners): string | undefined => {
  if (!query.includes('*')) return undefined;

  const located = locateTokens(query).filter(({ token }) => !token.startsWith("'"));
  const tokens = located.map(({ token }) => token);
  const ownQueries = findInnerQueries(tokens, findSources(tokens));
  /** @param next the place of the query behind it, since one text may combine thousands */
  const countColumns = (select: number, next = tokens.length): number | undefined => {
    const read = readColumns(query.slice(located[select]?.start, located[next]?.start), (source) =>
      ownQueries.has(toName(source.name)) ? [] : findOwners(source),
    );
    return read?.columns?.filter(({ source }) => !source || isColumnActivated(source.field, source.owner)).length;
  };
  for (const selects of Map.groupBy(findCombined(tokens), ([, first]) => first).values()) {
    const counts = new Set(selects.map(([select], place) => countColumns(select, selects[place + 1]?.[0])));
    if (counts.size > 1 && !counts.has(undefined))
      return getText('SCRIPTS___UNEVEN_QUERIES', { counts: [...counts].join(', ') });
  }
  return undefined;
};
