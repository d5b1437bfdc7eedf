import type { Field } from '../../../model/field.ts';
import { indexById } from '../../../model/indexById.ts';
import { commentInline } from '../../writing/comments.ts';
import { removeItems } from '../views/changeSelectList.ts';
import { type FindOwners, pairFields, type QueryColumn, type ReadColumns, readColumns } from '../views/queryColumns.ts';
import { readSelectList } from '../views/selectList.ts';
import { isColumnActivated } from './describeTable.ts';
import { quoteLike, splitIntoTokens, toName } from './expressions.ts';
import { isActive } from './lists.ts';
import type { SqlView, ViewColumn } from './sqlObjects.ts';
import { findAliases, getDependentEntityNames } from './queries.ts';

interface ViewWithQuery {
  readonly query: string;
  readonly fields: readonly Field[] | undefined;
  /** The fields, described in their order. */
  readonly columns: readonly ViewColumn[];
  readonly findOwners: FindOwners;
  readonly isUpdate?: boolean | undefined;
}

/** The columns of a view as its query gives them, and the query without those that are switched off. */
export const describeColumnsOfQuery = (
  given: ViewWithQuery,
): Pick<SqlView, 'columns' | 'listsColumns'> & { readonly query: string } => {
  const { query, fields = [], columns, findOwners, isUpdate = false } = given;
  const read = query ? readColumns(query, findOwners) : undefined;
  const shown = read?.columns?.filter(({ isOfStar, source }) => {
    return !isOfStar || !source || isColumnActivated(source.field, source.owner);
  });
  const pairs = shown && pairFields(shown, fields);
  // A delta only has the columns that matter, so a star may stand for others.
  const isHidden = ({ refIdPath: [ownerId, fieldId = ''] = [] }: Field): boolean =>
    read?.tables.some(({ owner }) => owner?.id === ownerId && !indexById(owner?.properties).has(fieldId)) ?? false;
  const isWhole = pairs && !(shown.some(({ isOfStar }) => isOfStar) && fields.some(isHidden));
  if (!read || !isWhole) return { query, columns, listsColumns: findListing(given) };

  // A table of an update may still have columns that have left the view, beside new ones of their names.
  const own = shown.filter(({ isOfStar }, place) => !isOfStar || pairs[place]);
  if (isUpdate && own.length < shown.length && own.some(({ isOfStar }) => isOfStar))
    return describeColumnsOfQuery({ ...given, query: writeStars(query, read, own) });

  const described = shown.map((column, place) => {
    const shownAs = indexById(columns).get(pairs[place]?.id ?? '');
    return { ...column, shownAs: shownAs ?? { id: '', name: '', description: '', isActivated: true } };
  });
  const mayBeListed = findNeed(described) === 'always' || described.some(({ shownAs }) => shownAs.description);
  const withoutStars = isUpdate && mayBeListed ? writeStars(query, read, shown) : query;
  if (withoutStars !== query) return describeColumnsOfQuery({ ...given, query: withoutStars });
  const left = leaveOut(
    query,
    read,
    described.filter(({ isOfStar, shownAs }) => !isOfStar && !isActive(shownAs)),
  );
  const present = described.filter(({ item }) => !left.items.has(item));
  return {
    query: left.query,
    columns: present.map(({ name = '', shownAs }) => ({ ...shownAs, name: shownAs.name || name })),
    listsColumns: findNeed(present),
  };
};

/** Names the columns that stars stand for, so that each stands below its name in whichever order the table has them. */
const writeStars = (query: string, { list, isAlone }: ReadColumns, columns: readonly QueryColumn[]): string =>
  list.items.reduceRight((written, { star, start, end }, place) => {
    const names = columns
      .filter(({ item }) => item === place)
      .map(({ name = '', table = '' }) => (isAlone ? '' : `${table}.`) + quoteLike(query, name));
    return star && names.length > 0 ? written.slice(0, start) + names.join(', ') + written.slice(end) : written;
  }, query);

const findNeed = (
  columns: readonly (Pick<QueryColumn, 'name'> & { readonly shownAs: ViewColumn })[],
): SqlView['listsColumns'] => {
  if (columns.some(({ name, shownAs }) => !name && !shownAs.name)) return 'never';
  const isRenamed = columns.some(
    ({ name, shownAs }) => shownAs.name && shownAs.name.toLowerCase() !== name?.toLowerCase(),
  );
  return isRenamed ? 'always' : 'for notes';
};

/**
 * The same for a query whose columns aren't known. A name that stands nowhere in it can only come from a list, or from a
 * table that the model lacks.
 */
const findListing = ({ query, columns, findOwners }: ViewWithQuery): SqlView['listsColumns'] => {
  if (!query) return columns.every(isActive) ? 'for notes' : 'never';
  const [aliases, names] = [findAliases(query), new Set(splitIntoTokens(query).map(toName))];
  const isWhole = getDependentEntityNames(query).every((source) => findOwners(source).length > 0);
  const isRenamed = columns.some(({ name: given, source }) => {
    const name = given.toLowerCase();
    return !aliases.has(name) && (source ? source.name.toLowerCase() !== name : isWhole && !names.has(name));
  });
  return isRenamed ? 'always' : 'never';
};

/** Turns columns into a comment behind the others, unless the query needs them. */
const leaveOut = (query: string, read: ReadColumns, columns: readonly QueryColumn[]) => {
  const off = new Set(columns.map(({ item }) => item));
  const written = removeItems(query, read, off);
  if (written === query) return { query, items: new Set<number>() };

  const comment = commentInline(
    [...off].map((place) => query.slice(read.list.items[place]?.start, read.list.items[place]?.end)).join(', '),
  );
  const { end } = readSelectList(written)?.items.at(-1) ?? { end: 0 };
  return { query: `${written.slice(0, end)} ${comment}${written.slice(end)}`, items: off };
};
