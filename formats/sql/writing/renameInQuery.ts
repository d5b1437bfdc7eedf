import { findColumnUses, type KnownSource } from './columnUses.ts';
import { quoteLike, replaceTokens, toName } from './expressions.ts';
import { isInCondition } from './missingNames.ts';
import { nameOwners } from './nameOwners.ts';
import type { QuerySource } from './queries.ts';

/** A table or view that a query reads. */
export interface NamedSource extends KnownSource<string> {
  /** The new name. It has no schema if the query needs none. */
  readonly now: QuerySource;
  /** The new names of all columns, by their old ones in small letters. */
  readonly columns: ReadonlyMap<string, string>;
  /** In small letters, all names that its columns have now. */
  readonly names?: ReadonlySet<string>;
}

/** Renames tables and columns in a query. A name that may mean several things stays as it is. */
export const renameInQuery = (given: string, sources: readonly NamedSource[]): string => {
  const query = nameOwners(given, sources);
  const { tokens, named, uses } = findColumnUses(query, sources);
  const newNames = new Map<number, string>();
  const rename = (place: number, name = ''): void => {
    if (name && name.toLowerCase() !== toName(tokens[place])) newNames.set(place, quoteLike(query, name));
  };
  const renameSource = (first: number, last: number, { schemaName, name }: QuerySource): void => {
    rename(last, name);
    if (last > first && schemaName) rename(last - 2, schemaName);
    else if (schemaName) newNames.set(last, `${quoteLike(query, schemaName)}.${quoteLike(query, name)}`);
    else for (let place = first; place < last; place += 1) newNames.set(place, '');
  };

  for (const { first, last, alias, source, known } of named) {
    if (known) renameSource(first, last, known.now);
    if (toName(tokens[alias]) === source.name) rename(alias, known?.now.name);
  }
  // A column doesn't take the name of one that is gone and that the query still reads: `total > tax`.
  const isWhole = named.every(({ known }) => known?.names?.size);
  const lost = new Set(
    uses.flatMap(({ place, name, owner, meant }) => {
      if (!isWhole || meant.some((source) => source?.columns.has(name))) return [];
      return (owner === undefined ? isInCondition(tokens, place) : meant.length > 0) ? name : [];
    }),
  );
  for (const { place, name, owner, isOfInnerQuery, meant } of uses) {
    const newName = findOnly(meant.flatMap((source) => source?.columns.get(name) ?? []));
    if (!lost.has(newName?.toLowerCase() ?? '')) rename(place, newName);
    const source = findOnly(meant);
    const first = tokens[place - 3] === '.' ? place - 4 : place - 2;
    if (source && source.old.name === owner && !isOfInnerQuery)
      renameSource(first, place - 2, first < place - 2 ? source.now : { name: source.now.name });
  }
  return replaceTokens(query, (_, place) => newNames.get(place));
};

const findOnly = <Value>(values: readonly Value[]): Value | undefined => {
  const [first, ...others] = new Set(values);
  return others.length === 0 ? first : undefined;
};
