import { shortenList } from '../../../../common/shortenList.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import { describeObject } from '../describeTable.ts';
import { isActive } from '../lists.ts';
import type { Change, ExpectedNames, ListedNames, OwnName } from '../provider.ts';
import type { Schema, SchemaObject } from '../sqlObjects.ts';
import { joinFilled } from '../values.ts';
import { describeOne, findKey, type Jobs } from './jobs.ts';
import { listPlacesBefore, type Place } from './places.ts';
import { certainties, type Certainty, chooseSigns, listSigns, type Sign } from './signs.ts';
import { at, type Step } from './steps.ts';
import { listConstraintNames } from './constraintNames.ts';
import { nameFully, toNameKey } from '../order.ts';

/** Marks changes that drop or rename an object of the old model. */
export const expecting = (changes: readonly Change[], id: unknown, isExpected = true): readonly Change[] =>
  isExpected ? changes.map((change) => ({ ...change, expects: String(id) })) : changes;

/** Marks changes that create an object of the new model. */
export const creating = (changes: readonly Change[], id: Id | undefined): readonly Change[] =>
  changes.map((change) => ({ ...change, creates: id }));

interface Refusal {
  readonly checks: readonly Step[];
  readonly certainty: Certainty;
}

/**
 * Begins the script with a check that everything exists which it drops or renames. Otherwise a second run, also after
 * one that stopped halfway, could drop what has just got that name.
 *
 * The names may be the same afterwards: each object has passed its name on. So the check is tried on the names of both
 * states, and looks for others that only one of them has. The order of columns says nothing: a database adds new ones at
 * the end, wherever the model has them, unless its table was created later.
 * @param later the states of what the script does after these changes
 */
export const refuseOtherDatabases = (jobs: Jobs, changes: readonly Change[], ...later: readonly Jobs[]): Refusal => {
  const before = listPlacesBefore(jobs);
  const findExpected = (listed: readonly Change[]): readonly Place[] => {
    const ids = new Set<Id | undefined>(listed.map(({ expects }) => expects));
    return before.filter(({ id, isActivated }) => isActivated && ids.has(id));
  };
  const present = findExpected(changes);
  if (present.length === 0) {
    const signs = listLastingSigns(jobs, changes, later);
    return { checks: refuseSecondRun(jobs, changes, signs), certainty: 'always' };
  }

  // The same script without its deletions may have run before: what it leaves in place is no sign of its other changes.
  const keeping = changes.filter(({ losesData }) => !losesData);
  const runs = [changes, ...(keeping.length < changes.length ? [keeping] : [])].map((listed) => ({
    expected: findExpected(listed),
    signs: listLastingSigns(jobs, listed, later),
  }));
  const refusals = [...Map.groupBy(present, ({ schema }) => schema.databaseName)].map(([databaseName, own]) => {
    const isOwn = ({ schema }: Place): boolean => schema.databaseName === databaseName;
    const choices = runs.map(({ expected, signs }) => {
      const names = expected.filter(isOwn);
      return names.length > 0 ? chooseSigns(names, signs) : { chosen: [], certainty: 'always' as const };
    });
    const { gone = [], fresh = [] } = Object.groupBy(
      choices.flatMap(({ chosen }) => chosen),
      ({ kind }) => kind,
    );
    const [wanted, absent] = [[...own, ...gone.map(({ place }) => place)], fresh.map(({ place }) => place)].map(
      (places) => [...new Map(places.map((place) => [place.key, place])).values()],
    ) as [Place[], Place[]];
    const names = shortenList(wanted.map(nameWhole)).join(', ');
    const message = absent[0]
      ? getText('SCRIPTS___OTHER_DATABASE_WITHOUT', { names, absent: absent.map(nameWhole).join(', ') })
      : getText('SCRIPTS___OTHER_DATABASE', { names });
    const checks = jobs.present.provider.refuseOtherDatabase({
      present: listNames(wanted),
      absent: listNames(absent),
      message,
    });
    return { checks: own.slice(0, 1).flatMap(({ schema }) => at(schema, checks)), certainties: choices };
  });
  const found = refusals.flatMap((each) => each.certainties.map(({ certainty }) => certainty));
  return {
    checks: refusals.flatMap(({ checks }) => checks),
    certainty: certainties.findLast((each) => found.includes(each)) ?? 'always',
  };
};

/**
 * Where a script only adds something, a second run fails at that. By then, it must not have dropped views and keys that
 * were to come back after it.
 */
const refuseSecondRun = (
  { old, present: { provider } }: Jobs,
  changes: readonly Change[],
  signs: readonly Sign[],
): readonly Step[] => {
  const makesRoom = changes.findIndex((change) => change.dropsView || change.dropsForeignKey || change.dropsParent);
  if (provider.undoesFailures || makesRoom < 0) return [];
  const refuse = (schema: Schema, name: string, absent: ListedNames): readonly Step[] =>
    at(
      schema,
      provider.refuseOtherDatabase({
        present: listNames([]),
        absent,
        message: getText('SCRIPTS___HAS_RUN_BEFORE', { name }),
      }),
    );
  const [fresh] = signs
    .filter(({ kind, to }) => kind === 'fresh' && to === Infinity)
    .toSorted((a, b) => a.from - b.from);
  if (fresh)
    return fresh.from < makesRoom ? [] : refuse(fresh.place.schema, nameWhole(fresh.place), listNames([fresh.place]));

  const before = listConstraintNames(old, old.model.collections);
  const isNew = ({ table, name }: OwnName): boolean => name !== '' && !before.has(toNameKey(table.schema.name, name));
  const added = changes.find(({ addsConstraint: each }) => each && !each.mayBeThere && isNew(each))?.addsConstraint;
  if (!added) return [];
  const { table, name } = added;
  return refuse(table.schema, `${nameFully(table)}.${name}`, { ...listNames([]), constraints: [added] });
};

/**
 * The names that tell that all these changes have been made. Nothing if there are none.
 *
 * A change may stop halfway, behind the first new name. Keys, indexes and views come last, so all of them have to be there, too,
 * although some have been there before.
 */
export const findProofs = (
  jobs: Jobs,
  changes: readonly Change[],
  ...later: readonly Jobs[]
): Omit<ExpectedNames, 'message'> | undefined => {
  const signs = listLastingSigns(jobs, changes, later).filter(({ to }) => to === Infinity);
  /** What is in them isn't listed. */
  const list = (wanted: (typeof signs)[number]['kind']): readonly Place[] => {
    const places = signs.flatMap(({ kind, place }) => (kind === wanted ? place : []));
    const keys = new Set(places.map(({ key }) => key));
    return places.filter(({ owners }) => !owners.some((owner) => keys.has(owner)));
  };
  const [fresh, gone] = [list('fresh'), list('gone')];
  const states = [jobs, ...later].map(listParts);
  const isLasting = ({ table, name }: OwnName): boolean =>
    states.every((parts) => parts.has(toNameKey(nameFully(table), name)));
  const constraints = changes.flatMap(({ addsConstraint: added }) => (added && isLasting(added) ? added : []));
  const before = listConstraintNames(jobs.old, jobs.old.model.collections);
  const isNew = ({ table, name, mayBeThere }: OwnName & { readonly mayBeThere?: boolean }): boolean =>
    name !== '' && !mayBeThere && !before.has(toNameKey(table.schema.name, name));
  if (fresh.length + gone.length === 0 && !constraints.some(isNew)) return undefined;
  const present = listNames(fresh);
  const views = changes.flatMap(({ createsView: view }) => (view && isLasting({ table: view, name: '' }) ? view : []));
  const indexes = changes.flatMap(({ addsIndex: added }) => (added && isLasting(added) ? added : []));
  return {
    present: { ...present, tables: [...present.tables, ...views], constraints, indexes },
    absent: listNames(gone),
  };
};

/**
 * The names of keys, checks and indexes behind those of their tables. No name stands for a primary key, and for a view
 * itself.
 */
const listParts = ({ present }: Jobs): ReadonlySet<string> => {
  const { collections = [], relationships = [], views = [] } = present.model;
  const toKeys = (owner: SchemaObject, names: readonly string[]): readonly string[] =>
    names.map((name) => toNameKey(nameFully(owner), name));
  return new Set([
    ...collections.flatMap(({ id }) => {
      const table = describeOne(present, id);
      const parts = [...table.keys, ...table.checks, ...table.indexes].filter(isActive);
      const hasPrimaryKey = table.keys.some((key) => isActive(key) && key.keyType === 'PRIMARY KEY');
      return toKeys(table, [...parts.map(({ name }) => name).filter(Boolean), ...(hasPrimaryKey ? [''] : [])]);
    }),
    ...relationships.flatMap(({ id }) => {
      const key = findKey(present, id);
      return key && isActive(key) ? toKeys(key.foreignTable, [key.name]) : [];
    }),
    ...views.flatMap((view) => toKeys(describeObject(present, view), [''])),
  ]);
};

/** All signs, of which some end with these changes: what the script does later takes them back. */
const listLastingSigns = (jobs: Jobs, changes: readonly Change[], later: readonly Jobs[]): readonly Sign[] => {
  const states = later
    .filter((each) => each !== jobs)
    .map((each) => new Set(listPlacesBefore({ ...each, old: each.present }).map(({ key }) => key)));
  const isLasting = ({ kind, place }: Sign): boolean =>
    states.every((names) => names.has(place.key) === (kind === 'fresh'));
  return listSigns(jobs, listPlacesBefore(jobs), changes).map((sign) =>
    isLasting(sign) ? sign : { ...sign, to: Math.min(sign.to, changes.length) },
  );
};

export const noNames: ListedNames = { schemas: [], tables: [], columns: [], constraints: [], indexes: [] };

const listNames = (places: readonly Place[]): ListedNames => ({
  schemas: places.flatMap(({ schema, table }) => (table ? [] : schema)),
  tables: places.flatMap(({ table, column }) => (table && column === undefined ? table : [])),
  columns: places.flatMap(({ table, column: name }) => (table && name !== undefined ? { table, name } : [])),
  constraints: [],
  indexes: [],
});

const nameWhole = ({ schema, table, column }: Place): string =>
  joinFilled([table ? nameFully(table) : schema.name, column ?? ''], '.');
