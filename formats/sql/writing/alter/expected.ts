import { shortenList } from '../../../../common/shortenList.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import type { Change, ListedNames } from '../provider.ts';
import { joinFilled } from '../values.ts';
import type { Jobs } from './jobs.ts';
import { listPlacesBefore, type Place } from './places.ts';
import { certainties, type Certainty, chooseSigns, listSigns } from './signs.ts';
import { at, type Step } from './steps.ts';
import { nameFully } from '../order.ts';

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
 */
export const refuseOtherDatabases = (jobs: Jobs, changes: readonly Change[]): Refusal => {
  const ids = new Set<Id | undefined>(changes.map(({ expects }) => expects));
  const before = listPlacesBefore(jobs);
  const expected = before.filter(({ id, isActivated }) => isActivated && ids.has(id));
  if (expected.length === 0) return { checks: [], certainty: 'always' };

  const signs = listSigns(jobs, before, changes);
  const refusals = [...Map.groupBy(expected, ({ schema }) => schema.databaseName).values()].map((own) => {
    const { chosen, certainty } = chooseSigns(own, signs);
    const { gone = [], fresh = [] } = Object.groupBy(chosen, ({ kind }) => kind);
    const present = [...new Set([...own, ...gone.map(({ place }) => place)])];
    const absent = fresh.map(({ place }) => place);
    const names = shortenList(present.map(nameWhole)).join(', ');
    const message = absent[0]
      ? getText('SCRIPTS___OTHER_DATABASE_WITHOUT', { names, absent: absent.map(nameWhole).join(', ') })
      : getText('SCRIPTS___OTHER_DATABASE', { names });
    const wanted = { present: listNames(present), absent: listNames(absent), message };
    const checks = jobs.present.provider.refuseOtherDatabase(wanted);
    return { checks: own.slice(0, 1).flatMap(({ schema }) => at(schema, checks)), certainty };
  });
  return {
    checks: refusals.flatMap(({ checks }) => checks),
    certainty: certainties.findLast((each) => refusals.some(({ certainty }) => certainty === each)) ?? 'always',
  };
};

const listNames = (places: readonly Place[]): ListedNames => ({
  schemas: places.flatMap(({ schema, table }) => (table ? [] : schema)),
  tables: places.flatMap(({ table, column }) => (table && column === undefined ? table : [])),
  columns: places.flatMap(({ table, column: name }) => (table && name !== undefined ? { table, name } : [])),
});

const nameWhole = ({ schema, table, column }: Place): string =>
  joinFilled([table ? nameFully(table) : schema.name, column ?? ''], '.');
