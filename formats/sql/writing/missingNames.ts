import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { findObjectsCalled } from './describeView.ts';
import { splitIntoTokens, toName } from './expressions.ts';
import type { DdlJob, SqlView } from './provider.ts';
import { commonWords } from './providers/reservedWords.ts';
import { findSources, readClauses } from './queries.ts';

/** What a query reads and the model lacks, as far as its text tells for sure. */
export const findMissingNames = (job: DdlJob, { selectStatement, schema }: SqlView): readonly string[] => {
  const tokens = splitIntoTokens(selectStatement);
  const clauses = readClauses(tokens);
  const sources = findSources(tokens, clauses).map(({ first, last, alias, source }) => {
    const found = source ? findObjectsCalled(job, source, schema) : [];
    // A view shows what its query says, also where the model lacks such a column.
    const fields = found.flatMap(({ properties }) =>
      properties['selectStatement'] ? [] : (properties.properties ?? []),
    );
    return {
      last,
      name: tokens.slice(first, last + 1).join(''),
      names: [toName(tokens[last]), toName(tokens[alias])],
      columns: new Set(fields.map((field) => getNameInDatabase(field).toLowerCase())),
      // `FROM numbers(9)` reads a function.
      isMissing: source !== undefined && found.length === 0 && tokens[last + 1] !== '(',
    };
  });

  const hasInnerQuery = tokens.filter((token) => /^select$/i.test(token)).length > 1;
  const findOwners = (token: string, place: number): typeof sources => {
    const [before = '', after = ''] = [tokens[place - 1], tokens[place + 1]];
    const isSource = sources.some(({ last }) => last === place);
    if (isSource || !/^[\p{L}_"`[]/u.test(token) || /^[.(]$/.test(after)) return [];
    if (before === '.') return sources.filter(({ names }) => names.includes(toName(tokens[place - 2])));
    // Anything else may be a word of the database, or a column of an inner query.
    const isAlone = /^(?:select|distinct|,)$/i.test(before) && /^(?:as|from|,)$/i.test(after);
    const isColumn = clauses[place]?.clause === 'select' && isAlone && !commonWords.has(token.toUpperCase());
    return isColumn && !hasInnerQuery ? sources : [];
  };
  const columns = tokens.filter((token, place) => {
    const owners = findOwners(token, place);
    return owners.length > 0 && owners.every((owner) => owner.columns.size > 0 && !owner.columns.has(toName(token)));
  });
  return [...new Set([...sources.flatMap(({ name, isMissing }) => (isMissing ? name : [])), ...columns])];
};
