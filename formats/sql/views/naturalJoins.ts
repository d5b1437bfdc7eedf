import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { asOwnItem } from '../../../modelling/polyglot/asOwnItem.ts';
import { locateTokens, quoteLike, replaceParts } from '../writing/expressions.ts';
import { isAlias } from '../writing/nameOwners.ts';
import { findSources, readClauses } from '../writing/queries.ts';
import { findSourcesOfView } from '../writing/renameInQueries.ts';
import { withPresentIds } from './readView.ts';

interface Edit {
  readonly model: Model;
  readonly before: Model;
}

/**
 * `a NATURAL JOIN b` compares the columns that have the same name in both tables. If an edit changes which ones these
 * are, the view would silently show other rows, so its query names the columns that it has compared until now.
 */
export const writeNaturalJoins = (view: View, { model, before }: Edit): View => {
  const query = textOrEmpty(view.selectStatement);
  if (!/\bnatural\b/i.test(query)) return view;

  const former = indexById(before.views).get(view.id) ?? view;
  const located = locateTokens(query).filter(({ token }) => !token.startsWith("'"));
  const tokens = located.map(({ token }) => token);
  const clauses = readClauses(tokens);
  const tables = findSources(tokens, clauses).map(({ first, last, alias, source }) => {
    const [item, ...others] = source ? findSourcesOfView(before, former, source) : [];
    const columns = item && others.length === 0 ? listColumns(item, { model, before }) : [];
    return { first, end: isAlias(tokens[alias]) ? alias : last, columns };
  });
  const joins = tokens.flatMap((token, natural) => {
    if (!/^natural$/i.test(token)) return [];
    const right = tables.findIndex(({ first }) => first > natural);
    const isNext = tokens.slice(natural + 1, tables[right]?.first).every((each) => joinWord.test(each));
    // A comma separates what is joined from the tables before it.
    const start = tables.findLastIndex(
      ({ first }, place) => place < right && /^(?:from|,)$/i.test(tokens[first - 1] ?? ''),
    );
    const joined = start === -1 || !isNext ? [] : tables.slice(start, right + 1);
    const isOneQuery = new Set(joined.map(({ first }) => clauses[first]?.select)).size === 1;
    const isKnown = isOneQuery && joined.every(({ columns }) => columns.length > 0);
    const [own, ...others] = isKnown ? joined.map(({ columns }) => columns).toReversed() : [];
    return { natural, end: tables[right]?.end ?? 0, ...compare(others.toReversed().flat(), own ?? []) };
  });
  // One that stayed natural would compare both columns of one that has changed.
  if (!joins.some(({ isOther }) => isOther) || joins.some(({ names }) => names.length === 0)) return view;

  const changes = joins.flatMap(({ natural, end, names }) => [
    { start: located[natural]?.start ?? 0, end: located[natural + 1]?.start ?? 0, text: '' },
    {
      start: located[end]?.end ?? 0,
      end: located[end]?.end ?? 0,
      text: ` USING (${names.map((name) => quoteLike(query, name)).join(', ')})`,
    },
  ]);
  return { ...view, selectStatement: replaceParts(query, changes) };
};

interface Column {
  readonly id: Id;
  readonly name: string;
  /** Its name after the edit. Nothing if the column is gone. */
  readonly newName: string | undefined;
}

const listColumns = (old: TreeItem, { model, before }: Edit): readonly Column[] => {
  const item = findInLists<TreeItem>([model.collections, model.views], old.id);
  const present = item && asOwnItem(model, item);
  const now = indexById(present?.properties);
  const nameOf = (field: Field | undefined): string | undefined => field && getNameInDatabase(field);
  const { properties = [] } = present ? withPresentIds(old, present, { before, model }) : old;
  return properties.map((field) => ({
    id: field.id,
    name: nameOf(field) ?? '',
    newName: nameOf(now.get(field.id))?.toLowerCase(),
  }));
};

/** The columns that a natural join has compared, and whether it would compare others now. */
const compare = (left: readonly Column[], right: readonly Column[]) => {
  const findPartner = (keyword: 'name' | 'newName', column: Column): Column | undefined => {
    const name = column[keyword]?.toLowerCase();
    return name === undefined ? undefined : left.find((each) => each[keyword]?.toLowerCase() === name);
  };
  const partners = right.map((column) => findPartner('name', column));
  return {
    names: left.filter((column) => partners.includes(column)).map(({ name }) => name),
    isOther: right.some((column, place) => findPartner('newName', column) !== partners[place]),
  };
};

const joinWord = /^(?:inner|left|right|full|outer|join)$/i;
