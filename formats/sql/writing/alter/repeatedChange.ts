import { memoize } from '../../../../common/memoize.ts';
import type { Id } from '../../../../model/ids.ts';
import type { View } from '../../../../model/view.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { describeObject, describeSchema } from '../describeTable.ts';
import { toNameKey } from '../order.ts';
import type { DdlJob, Sign } from '../provider.ts';
import type { Jobs } from './common/jobs.ts';

type States = Pick<Jobs, 'old' | 'present'>;

/** Whether something gets the name of something else. */
export const handsNamesOn = ({ old, present }: States): boolean =>
  findHandedOn(listNames(old), listNames(present)).size > 0;

/**
 * Whether nothing would stop a second run, which would then take names from what has them by now. All others fail by
 * themselves, since each change of a name needs that as it was: what is new for good can't be added again, and what is
 * gone can't be dropped or renamed.
 */
export const canRunTwice = (states: States): boolean => handsNamesOn(states) && findSign(states) === undefined;

/** A name that is only there before the change, or only after it. */
export const findSign = ({ old, present }: States): Sign | undefined => {
  const [before, now] = [listNames(old), listNames(present)];
  const handedOn = findHandedOn(before, now);
  const switched = new Set([...before.values(), ...now.values()].flatMap(({ id, isOn }) => (isOn ? [] : id)));
  // Lists of tables have views, too.
  const views = new Set([old, present].flatMap((job) => (job.model.views ?? []).map((view) => nameView(job, view))));
  const find = (names: Names, others: Names): Sign | undefined =>
    [...names].find(
      ([key, { id, owners }]) =>
        !others.has(key) &&
        !switched.has(id) &&
        ![key, ...owners].some((name) => views.has(name)) &&
        !owners.some((owner) => handedOn.has(owner)),
    )?.[1].place;
  const [gone, fresh] = [find(before, now), find(now, before)];
  return gone ?? (fresh && { ...fresh, isNew: true });
};

const nameView = (job: DdlJob, view: View): string => {
  const { schema, name } = describeObject(job, view);
  return toNameKey(schema.databaseName, schema.name, name);
};

const findHandedOn = (before: Names, now: Names): ReadonlySet<string> =>
  new Set([...now].flatMap(([key, { id }]) => ((before.get(key)?.id ?? id) === id ? [] : key)));

interface Name {
  readonly id: Id;
  readonly isOn: boolean;
  /** The names of the schema and the table that it is in. */
  readonly owners: readonly string[];
  readonly place: Sign;
}

type Names = ReadonlyMap<string, Name>;

const listNames = memoize((job: DdlJob): Names => {
  const names = new Map<string, Name>();
  for (const { id } of job.model.buckets ?? []) {
    const schema = describeSchema(job, id);
    const key = toNameKey(schema.databaseName, schema.name);
    names.set(key, { id, isOn: schema.isActivated, owners: [], place: { schema } });
  }
  for (const entity of job.model.collections ?? []) {
    const table = describeObject(job, entity);
    const { schema, name, isActivated } = table;
    const home = [schema.databaseName, schema.name];
    const owners = [toNameKey(...home), toNameKey(...home, name)];
    const place = { schema, table };
    names.set(toNameKey(...home, name), { id: entity.id, isOn: isActivated, owners: owners.slice(0, 1), place });
    for (const field of entity.properties ?? []) {
      const column = getNameInDatabase(field);
      const isOn = isActivated && isItemActivated(field);
      const id = `${entity.id} ${field.id}`;
      names.set(toNameKey(...home, name, column), { id, isOn, owners, place: { ...place, column } });
    }
  }
  return names;
});
