/*
 * Translates a piece of SQL with what the model knows about its names, then searches the result
 * for parts that the database would refuse. The job supplies both the provider, which translates
 * and knows its speaker, and the model. One description of the names in buckets, collections and
 * views serves both steps, and is put together from helpers that look at a single table or view.
 */
import { memoize } from '../../../common/memoize.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { listRows, textOf } from '../../../model/objects.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase, nameInSmallLetters } from '../../../modelling/items/idToNames.ts';
import { listLostFunctions } from '../../../modelling/items/lostFunctions.ts';
import { isReference } from '../../../modelling/navigation.ts';
import type { ColumnKinds } from './joinedTexts.ts';
import type { DdlJob } from './provider.ts';
import type { Properties } from './sqlObjects.ts';
import { isFunctionElsewhere } from './providers/wordings.ts';
import type { NamesOfModel } from './translate.ts';
import { trimmedText } from './values.ts';
import { findForeign, findLostFunction } from './vocabulary/findForeign.ts';

interface Translated {
  readonly sql: string;
  /** Parts that only other databases know, for which the whole statement would be refused. */
  readonly foreign: string | undefined;
}

/** Translates an expression or a query, which can read any column of the model. */
export const translateForModel = (job: DdlJob, given: string): Translated => {
  // An empty text skips the translation and stays as it is, and the search below then finds
  // nothing.
  const sql = given && job.provider.translate(given, describeNames(job.model));
  // The search has to read the translated text. In the given one, it would also report parts that
  // the provider has just replaced.
  return { sql, foreign: findForeignIn(job, sql) };
};

/** Finds what would make the database refuse an expression or a query. */
export const findForeignIn = ({ provider, model, hasFunctions }: DdlJob, sql: string): string | undefined =>
  sql
    ? (findForeign(sql, provider.speaker, describeNames(model).functions) ??
      findLostFunction(sql, provider.speaker, hasFunctions ? [] : listLostFunctions(model)))
    : undefined;

/**
 * A single case-sensitive bucket, table or view leaves `unquoted` empty for the whole model. The
 * kinds are merged by name alone, so a column `state` that is a text in one table and a number in
 * another is in both `texts` and `values`.
 */
const describeNames = memoize(({ buckets = [], collections = [], views = [] }: Model): NamesOfModel => ({
  columns: new Set([...collections, ...views].flatMap(findOwnMistakable)),
  unquoted: new Set(
    [...buckets, ...collections, ...views].some((item: Properties) => item['isCaseSensitive'] === true)
      ? []
      : [...[...buckets, ...views].map(getNameInDatabase), ...collections.flatMap(findOwnNames)],
  ),
  texts: new Set(collections.flatMap((entity) => findOwnKinds(entity).texts)),
  dates: new Set(collections.flatMap((entity) => findOwnKinds(entity).dates)),
  values: new Set(collections.flatMap((entity) => findOwnKinds(entity).values)),
  functions: new Set(
    buckets
      .flatMap((bucket: Properties) => [...listRows(bucket['UDFs']), ...listRows(bucket['functions'])])
      .map(({ name }) => trimmedText(name).toLowerCase()),
  ),
}));

/** The names of the columns whose type is known, by what they hold. */
const findOwnKinds = memoize(({ properties = [] }: TreeItem) => {
  // References and fields without any type are in none of the three lists, since nothing here
  // tells what they hold.
  const known = properties.filter((field) => !isReference(field) && (field.childType ?? field.type));
  const groups = Object.groupBy(known, (field) => {
    const type = textOf(field.childType) ?? typeOf(field);
    // The order decides, and whatever is left counts as a value: `nvarchar` is a text, `datetime`
    // a date because of its first half, and `timestamp` a value, since `time` doesn't count before
    // `stamp`.
    if (/char|text|string|clob/i.test(type)) return 'texts';
    return /date|time(?!stamp)/i.test(type) ? 'dates' : 'values';
  });
  // A kind without fields has no group at all, not an empty one.
  const list = (kind: keyof ColumnKinds): readonly string[] =>
    (groups[kind] ?? []).map((field) => nameInSmallLetters(field));
  return { texts: list('texts'), dates: list('dates'), values: list('values') };
});

/** Names in capital letters are the same with and without quotes. */
const findOwnNames = memoize((entity: TreeItem): readonly string[] =>
  [entity, ...(entity.properties ?? [])].map(getNameInDatabase).filter((name) => name !== name.toUpperCase()),
);

/**
 * The small letters are needed because translate looks up each word in small letters.
 */
const findOwnMistakable = memoize(({ properties = [] }: TreeItem): readonly string[] =>
  properties
    .map(getNameInDatabase)
    .filter(isFunctionElsewhere)
    .map((name) => name.toLowerCase()),
);
