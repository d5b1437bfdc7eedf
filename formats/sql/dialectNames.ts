import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { textOrEmpty } from '../../model/objects.ts';
import { listSpellings } from '../../modelling/items/idToNames.ts';
import { type DialectRecord, dialectRecords } from './dialects.ts';

export interface SqlDialect extends DialectRecord {
  readonly key: string;
}

/** The dialects whose scripts can be read, by their titles. This list doesn't load any parser. */
export const sqlDialects: readonly SqlDialect[] = Object.entries(dialectRecords)
  .map(([key, record]) => ({ key, ...record }))
  // Every worker that reads a script waits for this, and a first `localeCompare` takes longer than all the rest.
  .toSorted((left, right) => (left.title.toLowerCase() < right.title.toLowerCase() ? -1 : 1));

/** Finds a dialect by its key or title, in any spelling: "SQLServer", "postgresql". */
export const findDialect = (name: string): SqlDialect | undefined =>
  sqlDialects.find(({ key, title, otherNames = [] }) =>
    [key, title, ...otherNames].some((known) => simplify(known) === simplify(name)),
  );

const simplify = (name: string): string => name.toLowerCase().replaceAll(/[^a-z\d]/g, '');

/** The key of the dialect that belongs to the target. */
export const getDefaultDialect = (target: TargetConfigs): string => findDialectOf(target)?.key ?? 'oracle';

/** Nothing for targets that aren't databases of tables. */
export const findDialectOf = memoize(({ target, forwardEngineeringConfig }: TargetConfigs): SqlDialect | undefined => {
  const names = [target.link, target.title, forwardEngineeringConfig?.['ddlType']];
  return names.flatMap((name) => (typeof name === 'string' && findDialect(name)) || [])[0];
});

/** Databases of tables take `Orders` and `orders` for the same, unless somebody insists. */
export const areNamesWithoutCase = (target: TargetConfigs): boolean => findDialectOf(target) !== undefined;

/** The name as it tells objects apart. Documents may well have a `city` beside a `City`. */
export const foldName = (target: TargetConfigs, name: unknown): string =>
  areNamesWithoutCase(target) ? textOrEmpty(name).toLowerCase() : textOrEmpty(name);

/** The name as it is written, and as databases store it without quotes. */
export const spellName = (target: TargetConfigs, name: string): readonly string[] =>
  areNamesWithoutCase(target) ? listSpellings(name) : [name];

/** Finds the dialect in a database's full name with its maker and version: "Microsoft SQL Server 2008". */
export const findDialectIn = (fullName: string): SqlDialect | undefined =>
  sqlDialects.find(({ key, title }) => [key, title].some((name) => simplify(fullName).includes(simplify(name))));
