import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import { listActiveNames } from '../lists.ts';
import type { ForeignKey } from '../sqlObjects.ts';
import type { NeededParts } from './changeTable.ts';
import { changeTables, type StandingTables } from './changeTables.ts';
import { changeForeignKeys } from './foreignKeyChanges.ts';
import { endsOf } from './foreignKeyEnds.ts';
import { toColumnsKey } from './heldChanges.ts';
import { at, type Step } from './steps.ts';
import { nameFully } from '../order.ts';

/**
 * Changes the tables and their foreign keys. A foreign key that is only removed to make room for a change comes back
 * after it. If it couldn't, the change waits until a person asks for deletions: first that of the key to which it
 * refers, and if this isn't enough, those of the columns, too. What waits may keep other foreign keys from coming back.
 */
export const changeTablesAndKeys = (given: Omit<StandingTables, 'needed'>) => {
  const { jobs, delta, dropped } = given;
  const kept = new Map<Id, { readonly key: ForeignKey; readonly withColumns: boolean }>();
  for (;;) {
    const tables = changeTables({ ...given, needed: listNeeded([...kept.values()]) });
    const foreignKeys = changeForeignKeys(jobs, delta, { tables, dropped });
    const more = foreignKeys.sacrificed.filter((key) => !kept.get(key.properties.id)?.withColumns);
    if (more.length === 0) {
      const note = explainKept([...kept.values()].map(({ key }) => key));
      return { tables, foreignKeys: { ...foreignKeys, drop: [...note, ...foreignKeys.drop] } };
    }
    for (const key of more) kept.set(key.properties.id, { key, withColumns: kept.has(key.properties.id) });
  }
};

const explainKept = (keys: readonly ForeignKey[]): readonly Step[] => {
  const names = keys.map(({ name, foreignTable }) => `${nameFully(foreignTable)}.${name}`).join(', ');
  const statement = getText('SCRIPTS___KEYS_IN_THE_WAY', { names });
  return keys
    .slice(0, 1)
    .flatMap(({ foreignTable }) => at(foreignTable.schema, [{ statement, isActivated: false, afterDeletions: '' }]));
};

const listNeeded = (
  kept: readonly { readonly key: ForeignKey; readonly withColumns: boolean }[],
): ReadonlyMap<Id, NeededParts> => {
  const parts = kept.flatMap(({ key, withColumns }) => [
    { id: key.primaryTable.id, keys: [toColumnsKey(listActiveNames(key.primaryKey))], columns: [] },
    ...endsOf(key).map(({ id, names }) => ({ id, keys: [], columns: withColumns ? names : [] })),
  ]);
  return new Map(
    [...Map.groupBy(parts, ({ id }) => id)].map(([id, own]) => [
      id,
      { keys: new Set(own.flatMap(({ keys }) => keys)), columns: new Set(own.flatMap(({ columns }) => columns)) },
    ]),
  );
};
