import { shortenList } from '../../../../common/shortenList.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import { describeObject } from '../describeTable.ts';
import { toNameKey } from '../order.ts';
import type { Change, ListedNames } from '../provider.ts';
import { joinFilled } from '../values.ts';
import type { Jobs } from './jobs.ts';
import { listPlacesAfter, listPlacesBefore, type Place } from './places.ts';
import { at, type Step } from './steps.ts';
import { nameFully } from './viewChanges.ts';

/** Marks changes that drop or rename an object of the old model. */
export const expecting = (changes: readonly Change[], id: unknown, isExpected = true): readonly Change[] =>
  isExpected ? changes.map((change) => ({ ...change, expects: String(id) })) : changes;

/** Marks changes that create an object of the new model. */
export const creating = (changes: readonly Change[], id: Id): readonly Change[] =>
  changes.map((change) => ({ ...change, creates: id }));

interface Refusal {
  readonly checks: readonly Step[];
  /** Whether the checks fail once the script has run. */
  readonly isCertain: boolean;
}

/**
 * Begins the script with a check that everything exists which it drops or renames. Otherwise a second run, also after
 * one that stopped halfway, could drop what has just got that name.
 *
 * The names may be the same afterwards: each object has passed its name on. So the check is tried on the names of both
 * states, and looks for others that only one of them has. The order of columns says nothing: a database adds new ones at
 * the end, wherever the model has them, unless its table was created later.
 */
export const refuseOtherDatabases = (jobs: Jobs, changes: readonly Change[]): Refusal => {
  const ids = new Set<Id | undefined>(changes.map(({ expects }) => expects));
  const before = listPlacesBefore(jobs);
  const expected = before.filter(({ id, isActivated }) => isActivated && ids.has(id));
  if (expected.length === 0) return { checks: [], isCertain: true };

  const states = { before, after: listPlacesAfter(jobs, before, changes), views: listViews(jobs) };
  const refusals = [...Map.groupBy(expected, ({ schema }) => schema.databaseName).values()].map((own) => {
    const { gone, fresh, isCertain } = findSigns(own, states);
    const places = [...new Set([...own, ...gone])];
    const [names, absent] = [places, fresh].map((list) => shortenList(list.map(nameWhole)).join(', ')) as [
      string,
      string,
    ];
    const message = absent
      ? getText('SCRIPTS___OTHER_DATABASE_WITHOUT', { names, absent })
      : getText('SCRIPTS___OTHER_DATABASE', { names });
    return {
      checks: at(
        own[0]!.schema,
        jobs.present.provider.refuseOtherDatabase({ present: listNames(places), absent: listNames(fresh), message }),
      ),
      isCertain,
    };
  });
  return {
    checks: refusals.flatMap(({ checks }) => checks),
    isCertain: refusals.every(({ isCertain }) => isCertain),
  };
};

interface States {
  readonly before: readonly Place[];
  readonly after: readonly Place[];
  /** The keys of all views, which the database lists among the tables. */
  readonly views: ReadonlySet<string>;
}

/** Names by which the states differ: those that are gone afterwards, and those that are only there then. */
const findSigns = (expected: readonly Place[], { before, after, views }: States) => {
  const known = new Set(before.map(({ key }) => key));
  const left = new Set(after.map(({ key }) => key));
  const isPlain = ({ key, owners }: Place): boolean => ![key, ...owners].some((each) => views.has(each));
  const gone = before.filter((place) => place.isActivated && !left.has(place.key) && isPlain(place));
  const fresh = after.filter(
    (place) => place.isActivated && !known.has(place.key) && isPlain(place) && !mayExist(place),
  );

  // A name that is passed on needs its own sign, in case that a script stops before it comes to others.
  const heirs = new Map(after.map(({ id, key }) => [key, id]));
  const passedOn = expected.filter(({ id, key }) => views.has(key) || (heirs.get(key) ?? id) !== id);
  const signs = passedOn.map((place) => {
    const isAbout = ({ id, owners }: Place): boolean => id === place.id || owners.includes(place.key);
    const lost = gone.find(isAbout);
    return { gone: lost ?? [], fresh: (!lost && fresh.find(isAbout)) || [] };
  });
  const found = {
    gone: [...expected.filter((place) => gone.includes(place)), ...signs.flatMap((sign) => sign.gone)],
    fresh: [...new Set(signs.flatMap((sign) => sign.fresh))],
  };
  if (passedOn.length === 0 || found.gone.length + found.fresh.length > 0) return { ...found, isCertain: true };
  return { gone: [], fresh: fresh.slice(0, 1), isCertain: fresh.length > 0 };
};

/** Whether the script creates it only if it is missing. */
const mayExist = ({ schema, table }: Place): boolean =>
  Boolean(table ? table.properties['ifNotExist'] : schema.properties['ifNotExist']);

const listNames = (places: readonly Place[]): ListedNames => ({
  schemas: places.flatMap(({ schema, table }) => (table ? [] : schema)),
  tables: places.flatMap(({ table, column }) => (table && column === undefined ? table : [])),
  columns: places.flatMap(({ table, column: name }) => (table && name !== undefined ? { table, name } : [])),
});

const nameWhole = ({ schema, table, column }: Place): string =>
  joinFilled([table ? nameFully(table) : schema.name, column ?? ''], '.');

const listViews = ({ old, present }: Jobs): ReadonlySet<string> =>
  new Set(
    [old, present].flatMap((job) =>
      (job.model.views ?? []).map((view) => {
        const { schema, name } = describeObject(job, view);
        return toNameKey(schema.databaseName, schema.name, name);
      }),
    ),
  );
