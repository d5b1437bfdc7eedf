import { getText } from '../../../../config/texts/getText.ts';
import { indexById } from '../../../../model/indexById.ts';
import { textOf } from '../../../../model/objects.ts';
import type { RelationshipRecord } from '../../../../model/relationship.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import type { Delta } from '../../../delta/delta.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { describeObject, getKeyName } from '../describeTable.ts';
import { explainUnfinishedKey, writeForeignKey } from '../foreignKeys.ts';
import { isActive, listActiveNames } from '../lists.ts';
import type { Change, DdlJob, ForeignKey } from '../provider.ts';
import { freeNameOfKey } from './constraintNames.ts';
import type { Surroundings } from './foreignKeyEnds.ts';
import { findKey, planForeignKeys } from './foreignKeyStates.ts';
import type { Jobs } from './jobs.ts';
import { at, createComment, type Step, withDrops } from './steps.ts';

export interface ForeignKeyChanges {
  readonly drop: readonly Step[];
  readonly add: readonly Step[];
  /** Foreign keys that are no longer in the model, and stay in the database until a person asks for their removal. */
  readonly kept: readonly ForeignKey[];
  /** Existing ones, under the new names, that would go for a change and couldn't come back. */
  readonly sacrificed: readonly ForeignKey[];
}

export const changeForeignKeys = (jobs: Jobs, delta: Delta, surroundings: Surroundings): ForeignKeyChanges => {
  const { old, standing, renamed, present } = jobs;
  const { isKept, isLate, needsHandwork, keepsOtherType, findDelayedFault, findReturning, isSacrificed, describeDrop } =
    planForeignKeys(jobs, delta, surroundings);
  const listKeys = (job: DdlJob, list: readonly RelationshipRecord[]): readonly ForeignKey[] =>
    list.flatMap(({ id }) => (isKept(id) ? [] : (findKey(job, id) ?? [])));
  const dropped = listKeys(old, delta.relationships.old)
    .filter(isActive)
    .map((key) => ({ key, states: describeDrop(key) }));
  const staying = dropped.filter(
    ({ states: { isActivated, losesData } }) => !(isActivated && (appliesDrops(present) || !losesData)),
  );

  const drop = ({ name, foreignKey, foreignTable }: ForeignKey): readonly Change[] => {
    const columns = listActiveNames(foreignKey);
    return present.provider.dropConstraint({ kind: 'FOREIGN KEY', name, columns, isActivated: true }, foreignTable);
  };
  const returning = new Map(
    dropped.flatMap(({ key: { properties } }) => {
      const old = findReturning(properties.id);
      return old ? [[properties.id, freeNameOfKey(present, old, surroundings.tables.taken).item] as const] : [];
    }),
  );
  const addKey = (key: ForeignKey): readonly Change[] => {
    const added = add(present, key);
    if (needsHandwork(key)) return createComment('SCRIPTS___KEY_WITHOUT_PARENT', added.statement);
    if (isActive(key) && keepsOtherType(key)) return createComment('SCRIPTS___KEY_OF_OLD_TYPES', added.statement);
    // It may have outlasted the time in which it was switched off.
    const before = findKey(standing, key.properties.id);
    if (isActive(key) && key.name && before?.isActivated === false && !before.fault)
      return withDrops([...present.provider.dropPossibleKey(key.name, key.foreignTable), added], isLate(key));
    const old = returning.get(key.properties.id);
    return old ? withDrops([...drop(old), added]) : withDrops([added], isLate(key));
  };

  return {
    drop: [
      ...dropped.flatMap(({ key, states }) =>
        at(
          key.foreignTable.schema,
          drop(key).map((change) => ({ ...change, ...states })),
        ),
      ),
      ...dropHalfFinished(old, delta, surroundings),
    ],
    kept: staying.flatMap(({ key }) => findKey(standing, key.properties.id) ?? []),
    sacrificed: dropped.flatMap(({ key: { properties } }) =>
      isSacrificed(properties.id) ? (findKey(renamed, properties.id) ?? []) : [],
    ),
    add: [
      // The rows fit those that come back.
      ...[...returning.values()].flatMap((key) => at(key.foreignTable.schema, [writeForeignKey(renamed, key)])),
      ...listKeys(present, delta.relationships.new)
        .filter(({ properties }) => !findDelayedFault(properties.id))
        .flatMap((key) => at(key.foreignTable.schema, addKey(key))),
      ...delta.relationships.new.flatMap((relationship) => {
        // A table that is only created explains its own.
        const child = indexById(standing.model.collections).get(relationship.childCollection ?? '');
        const fault = textOf(relationship.unfinished) ?? findDelayedFault(relationship.id);
        const reasons = fault ? explainStandingKey(relationship, fault) : explainUnfinishedKey(present, relationship);
        return child ? at(describeObject(standing, child).schema, reasons) : [];
      }),
    ],
  };
};

/**
 * A half-finished relationship may have been a foreign key before, which an earlier script has kept. The database alone
 * knows.
 */
const dropHalfFinished = (job: DdlJob, { relationships }: Delta, { dropped }: Surroundings): readonly Step[] =>
  relationships.old.flatMap((relationship) => {
    const { id, mayStand, childCollection = '', parentCollection = '' } = relationship;
    const next = indexById(relationships.new).get(id);
    const child = indexById(job.model.collections).get(childCollection);
    if (!mayStand || !child || (next?.keyFault && isItemActivated(next))) return [];

    const table = describeObject(job, child);
    const isWithTable = [childCollection, parentCollection].some((end) => indexById(dropped).has(end));
    return at(table.schema, withDrops(job.provider.dropPossibleKey(getKeyName(relationship), table), isWithTable));
  });

const explainStandingKey = (relationship: RelationshipRecord, reason: string): readonly Change[] => [
  {
    statement: getText(relationship.lostActions ? 'SCRIPTS___KEY_WITHOUT_ACTION' : 'SCRIPTS___STANDING_KEY', {
      name: getNameInDatabase(relationship),
      reason,
    }),
    isActivated: false,
  },
];

const add = (job: DdlJob, key: ForeignKey): Change => {
  const statement = writeForeignKey(job, key);
  return isActive(statement) ? { ...statement, demand: { kind: 'foreign key', key } } : statement;
};
