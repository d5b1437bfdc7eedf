import type { ParsedTable, ParsedView } from '../parsedDdl.ts';
import { NamedObjects } from '../commands/namedObjects.ts';
import { listQueries } from '../commands/queryColumns.ts';
import { nameOf } from '../commands/script.ts';
import type { Conversion } from './conversion.ts';
import { getMeanings, type Queries } from './selectColumns.ts';

/** A table or a view whose columns come from a query. */
type MadeOfQuery = ParsedTable | ParsedView;

/** Sorts them so that each comes after those that it reads. Most exports write views by the alphabet. */
export const orderByQueries = (
  conversion: Conversion,
  all: readonly MadeOfQuery[],
  { getSources }: Queries,
): readonly MadeOfQuery[] => {
  const byName = new NamedObjects<MadeOfQuery>();
  for (const each of all) byName.add('tableName' in each ? nameOf(each) : each, each);
  const getBases = (made: MadeOfQuery): readonly MadeOfQuery[] =>
    ('tableName' in made ? listQueries(made) : [made.asSelect])
      .flatMap(getSources)
      .flatMap((item) => getMeanings(conversion, item, made.schemaName).flatMap((name) => byName.find(name) ?? []));

  const begun = new Set<MadeOfQuery>();
  const ordered = new Set<MadeOfQuery>();
  // Without recursion, since a chain of views may exhaust the stack.
  const waiting = all.toReversed();
  for (let made = waiting.pop(); made; made = waiting.pop()) {
    if (begun.has(made)) ordered.add(made);
    else waiting.push(made, ...getBases(made).filter((base) => base !== made && !begun.has(base)));
    begun.add(made);
  }
  return [...ordered];
};
