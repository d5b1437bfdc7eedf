import type { Id } from '../../../../model/ids.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { describeObject, describeSchema } from '../describeTable.ts';
import { toNameKey } from '../order.ts';
import type { DdlJob } from '../provider.ts';
import type { Jobs } from './jobs.ts';

/**
 * Whether nothing would stop a second run, which would then take names from what has them by now. All others fail by
 * themselves, since each change of a name needs that as it was: what is new for good can't be added again, and what is
 * gone can't be dropped or renamed.
 */
export const canRunTwice = ({ old, present }: Pick<Jobs, 'old' | 'present'>): boolean => {
  const [before, now] = [listNames(old), listNames(present)];
  const handedOn = findHandedOn(before, now);
  if (handedOn.size === 0) return false;
  const switched = new Set([...before.values(), ...now.values()].flatMap(({ id, isOn }) => (isOn ? [] : id)));
  const isSign = (others: Names, key: string, { id, owners }: Name): boolean =>
    !others.has(key) && !switched.has(id) && !owners.some((owner) => handedOn.has(owner));
  return (
    ![...before].some(([key, name]) => isSign(now, key, name)) &&
    ![...now].some(([key, name]) => isSign(before, key, name))
  );
};

/** Whether something gets the name of something else. */
export const handsNamesOn = ({ old, present }: Pick<Jobs, 'old' | 'present'>): boolean =>
  findHandedOn(listNames(old), listNames(present)).size > 0;

const findHandedOn = (before: Names, now: Names): ReadonlySet<string> =>
  new Set([...now].flatMap(([key, { id }]) => ((before.get(key)?.id ?? id) === id ? [] : key)));

interface Name {
  readonly id: Id;
  readonly isOn: boolean;
  /** The names of the schema and the table that it is in. */
  readonly owners: readonly string[];
}

type Names = ReadonlyMap<string, Name>;

const listNames = (job: DdlJob): Names => {
  const names = new Map<string, Name>();
  for (const { id } of job.model.buckets ?? []) {
    const { databaseName, name, isActivated: isOn } = describeSchema(job, id);
    names.set(toNameKey(databaseName, name), { id, isOn, owners: [] });
  }
  for (const entity of job.model.collections ?? []) {
    const { schema, name, isActivated } = describeObject(job, entity);
    const home = [schema.databaseName, schema.name];
    const owners = [toNameKey(...home), toNameKey(...home, name)];
    names.set(toNameKey(...home, name), { id: entity.id, isOn: isActivated, owners: owners.slice(0, 1) });
    for (const field of entity.properties ?? []) {
      const isOn = isActivated && isItemActivated(field);
      names.set(toNameKey(...home, name, getNameInDatabase(field)), { id: `${entity.id} ${field.id}`, isOn, owners });
    }
  }
  return names;
};
