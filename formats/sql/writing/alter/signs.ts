import { describeObject } from '../describeTable.ts';
import type { Change } from '../provider.ts';
import type { Jobs } from './jobs.ts';
import { listPlacesAfter, type Place, toKey } from './places.ts';

/** A name that tells during some changes of the script, and maybe ever after, that it has begun. */
export interface Sign {
  /** Whether the name is missing then, or only there then. */
  readonly kind: 'gone' | 'fresh';
  readonly place: Place;
  /** The number of the change that gives the sign. */
  readonly from: number;
  /** The number of the change that takes it back: another object gets the name. */
  readonly to: number;
}

/**
 * All names that are missing or new for a while, or for good.
 * @param before what the database has before all changes
 */
export const listSigns = (jobs: Jobs, before: readonly Place[], changes: readonly Change[]): readonly Sign[] => {
  const after = listPlacesAfter(jobs, before, changes);
  const views = new Set(listViews(jobs));
  const known = new Set(before.map(({ key }) => key));
  const times = Map.groupBy(
    changes.flatMap(({ expects, creates }, time) => [expects, creates].flatMap((id) => (id ? { id, time } : []))),
    ({ id }) => id,
  );
  const listTimes = ({ id, table, schema }: Place): readonly number[] =>
    [...new Set([id, table?.id, String(schema.properties['id'])])].flatMap((each) =>
      (times.get(each ?? '') ?? []).map(({ time }) => time),
    );
  const heirs = new Map(after.map((place) => [place.key, place]));
  // Every database has its default schema, and keeps it where schemas can't be renamed.
  const { canRenameSchemas, hydrateDropDatabase } = jobs.present.provider;
  const isLasting = ({ table, schema }: Place): boolean =>
    !table && !canRenameSchemas && hydrateDropDatabase(schema) === undefined;
  const mayExist = findOptional(before);
  const isView = ({ key, owners, table }: Place): boolean =>
    [table?.id ?? '', key, ...owners].some((each) => views.has(each));
  return [
    ...before.flatMap((place): Sign | readonly Sign[] => {
      const heir = heirs.get(place.key);
      if (!place.isActivated || heir?.id === place.id) return [];
      const from = Math.min(...listTimes(place));
      // The name of a lasting schema is there again at once.
      if (isLasting(place)) return from < Infinity ? { kind: 'gone', place, from, to: from } : [];
      const to = heir ? Math.max(...listTimes(heir)) : isView(place) ? changes.length : Infinity;
      return from < to ? { kind: 'gone', place, from, to } : [];
    }),
    ...after
      .filter(
        (place) =>
          place.isActivated && !known.has(place.key) && !isView(place) && !isLasting(place) && !mayExist(place),
      )
      .map((place) => ({ kind: 'fresh' as const, place, from: Math.max(...listTimes(place)), to: Infinity })),
  ];
};

/**
 * Tells whether the script creates something only if it is missing, or only for itself. That doesn't matter for what it
 * only renames, nor for a table that gets the name of another one.
 */
const findOptional = (before: readonly Place[]): ((place: Place) => boolean) => {
  const { standing = [], switchedOff = [] } = Object.groupBy(before, ({ isActivated }) =>
    isActivated ? 'standing' : 'switchedOff',
  );
  const ids = new Set(standing.map(({ id }) => id));
  const names = new Set(standing.map(({ key }) => key));
  const switchedOffIds = new Set(switchedOff.map(({ id }) => id));
  return ({ id, owners, schema, table, column }) => {
    const isInKnownTable = column !== undefined && names.has(owners.at(-1) ?? '');
    if (isInKnownTable || ids.has(table?.id ?? id)) return switchedOffIds.has(id);
    return Boolean(table ? table.properties.ifNotExist || table.properties.temporary : schema.properties['ifNotExist']);
  };
};

/** When the check stops another run. */
export const certainties = ['always', 'after the whole script', 'never'] as const;

export type Certainty = (typeof certainties)[number];

/**
 * Chooses signs beside the expected names, so that the check fails as soon as the script has begun to hand them on, even
 * if it stops halfway.
 */
export const chooseSigns = (
  expected: readonly Place[],
  all: readonly Sign[],
): { readonly chosen: readonly Sign[]; readonly certainty: Certainty } => {
  const keys = new Set(expected.map(({ key }) => key));
  const signs = all.filter(({ place }) => place.schema.databaseName === expected[0]?.schema.databaseName);
  const { given = [], others = [] } = Object.groupBy(signs, ({ kind, place }) =>
    kind === 'gone' && keys.has(place.key) ? 'given' : 'others',
  );
  const chosen: Sign[] = [];
  for (;;) {
    const gap = findGap([...given, ...chosen]);
    if (gap === undefined) return { chosen, certainty: 'always' };
    const [next] = others
      .filter(({ from, to }) => from <= gap && gap < to)
      .toSorted((a, b) => (a.to === b.to ? a.from - b.from : b.to - a.to));
    if (next) {
      chosen.push(next);
      continue;
    }
    const last = others.find(({ to }) => to === Infinity);
    const isTold = last !== undefined || [...given, ...chosen].some(({ to }) => to === Infinity);
    return { chosen: last ? [...chosen, last] : chosen, certainty: isTold ? 'after the whole script' : 'never' };
  }
};

/** The change behind which all names are as expected, although the script has begun to hand them on. */
const findGap = (signs: readonly Sign[]): number | undefined => {
  const sorted = signs.toSorted((a, b) => a.from - b.from);
  let end = sorted[0]?.from ?? Infinity;
  for (const { from, to } of sorted) {
    if (from > end) break;
    end = Math.max(end, to);
  }
  return end === Infinity ? undefined : end;
};

/** The ids and names of all views: the database lists them among the tables, and so does the model of the changes. */
const listViews = ({ old, present }: Jobs): readonly string[] =>
  [old, present].flatMap((job) =>
    (job.model.views ?? []).flatMap((view) => {
      const { schema, name } = describeObject(job, view);
      return [view.id, toKey(schema, name)];
    }),
  );
