/*
 * Turns the plan made for each foreign key into the steps of an ALTER script: drops that clear the
 * way for changes to tables, and additions that follow those changes. The plan decides the fate of
 * a key by its id, and the code here only reads that state and picks the job, the names and the
 * wrapping to match it. Old relationships lead to drops and to the lists of kept and sacrificed
 * keys, new ones to successors and explanatory notes. Both halves share the map of returning keys,
 * so a key is dropped and brought back under the same name.
 */
import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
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
import type { Change, DdlJob, ForeignKey, StandingForeignKey } from '../provider.ts';
import { freeNameOfKey } from './constraintNames.ts';
import type { Surroundings } from './foreignKeyEnds.ts';
import { findKey, type KeyPlan, planForeignKeys } from './foreignKeyStates.ts';
import type { Jobs } from './jobs.ts';
import { asComments, at, createComment, type Step, withDrops } from './steps.ts';

/**
 * The two lists of steps stay apart because changes to columns and parent keys belong between
 * them.
 */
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
  const { taken } = surroundings.tables;
  const findPlan = planForeignKeys(jobs, delta, surroundings);
  const existing = delta.relationships.old.flatMap(({ id }) => {
    const { state } = findPlan(id);
    // New keys have nothing to drop, and those that stay must not be dropped. One that may be
    // there is handled with its successor, because only its name is certain.
    const key = ['is new', 'may be there', 'stays'].includes(state) ? undefined : findKey(old, id);
    return key ? { id, key, state } : [];
  });
  const drop = ({ name, foreignKey, foreignTable: table, primaryTable }: ForeignKey): readonly Change[] => {
    const constraint = { kind: 'FOREIGN KEY', name, columns: listActiveNames(foreignKey), isActivated: true } as const;
    return dropKey(present, { constraint, table, parentId: primaryTable.id });
  };
  // Holds keys that come back and keys that wait, as the plan gives both a returning form. Their
  // names are chosen against the names already taken, so a key doesn't collide with a successor or
  // another constraint.
  const returning = new Map(
    existing.flatMap(({ id }) => {
      const key = findPlan(id).returning;
      return key ? [[id, freeNameOfKey(present, key, taken).item] as const] : [];
    }),
  );
  const comesBack = (id: Id): boolean => findPlan(id).state === 'comes back';
  const addSuccessor = (key: ForeignKey, { state, need }: KeyPlan): readonly Change[] => {
    const added = add(present, key);
    // A key without a matching parent key or with unequal types can't be created, so its statement
    // only appears as a comment. These two needs are tested first, whatever the state is.
    if (need === 'the key of its parent') return createComment('SCRIPTS___KEY_WITHOUT_PARENT', added.statement);
    if (need === 'equal types') return createComment('SCRIPTS___KEY_OF_OLD_TYPES', added.statement);
    const { id } = key.properties;
    if (comesBack(id)) return withDrops([added]);
    // An earlier key of this name would make the addition fail, so the possible one goes first.
    const dropFirst = state === 'may be there' ? present.provider.dropPossibleKey(key.name, key.foreignTable) : [];
    return withDrops([...dropFirst, added], need === 'deletions');
  };

  return {
    drop: [
      ...existing.flatMap(({ id, key: old, state }) => {
        // A waiting key is still there after the tables have changed, so its drop uses the
        // returning form. Other keys go before that, under their old names.
        const key = state === 'waits' ? (returning.get(id) ?? old) : old;
        const changes = state === 'is left to a person' ? asComments(drop(key)) : drop(key);
        // Whoever deletes something later needs the place of those that come back.
        const again = comesBack(id) && !findPlan(id).fault ? returning.get(id) : undefined;
        return [
          ...at(key.foreignTable.schema, withDrops(changes, state === 'waits')),
          ...(again ? at(again.foreignTable.schema, withDrops(drop(again))) : []),
        ];
      }),
      ...dropHalfFinished(old, delta, surroundings),
    ],
    kept: existing.flatMap(({ id, state }) => {
      // A waiting key counts as kept only if this script doesn't apply drops. Otherwise its drop
      // is carried out.
      const isKept = state === 'is left to a person' || (state === 'waits' && !appliesDrops(present));
      return isKept ? (findKey(standing, id) ?? []) : [];
    }),
    sacrificed: existing.flatMap(({ id, state }) => (state === 'is given up' ? (findKey(renamed, id) ?? []) : [])),
    add: [
      // The rows fit those that come back.
      ...[...returning.values()].flatMap((key) => {
        // Waiting keys are in the map too, but they weren't taken away, so adding them again would
        // fail.
        if (!comesBack(key.properties.id)) return [];
        // For a table orders with the key columns a and b, the column reads "orders.a, b". The
        // text is used only if the key has lost an action.
        const reason = getText('RELATIONSHIP___NEVER_EMPTY', {
          action: 'SET NULL',
          column: `${key.foreignTable.name}.${listActiveNames(key.foreignKey).join(', ')}`,
        });
        const note = key.properties.lostActions ? explainStandingKey(key.properties, reason) : [];
        return at(key.foreignTable.schema, [writeForeignKey(renamed, key), ...note]);
      }),
      ...delta.relationships.new.flatMap(({ id }) => {
        const plan = findPlan(id);
        // There is no successor if the existing key stays or if a fault delays the new one. The
        // notes below then explain the fault.
        return plan.successor ? at(plan.successor.foreignTable.schema, addSuccessor(plan.successor, plan)) : [];
      }),
      ...delta.relationships.new.flatMap((relationship) => {
        // A table that is only created explains its own.
        const child = indexById(standing.model.collections).get(relationship.childCollection ?? '');
        // A fault from the plan takes precedence over the relationship's own unfinished text. With
        // either, the note speaks of a standing key, otherwise of an unfinished one.
        const { state, fault = textOf(relationship.unfinished) } = findPlan(relationship.id);
        const reasons = fault ? explainStandingKey(relationship, fault) : explainUnfinishedKey(present, relationship);
        // The text for a key that is left out is written in addition to the real output, so its
        // warnings are silenced to avoid reporting them twice.
        const quiet = { ...present, warn: () => undefined };
        const next = findKey(present, relationship.id);
        const leftOut = next ? [writeForeignKey(quiet, next)] : explainUnfinishedKey(quiet, relationship);
        // A key that stays has no second text, since deletions don't change its situation. For the
        // others, several statements are joined by line breaks into one.
        const afterDeletions =
          fault && state !== 'stays' ? leftOut.map(({ statement }) => statement).join('\n') : undefined;
        const notes = reasons.map((change) => ({ ...change, afterDeletions }));
        return child ? at(describeObject(standing, child).schema, notes) : [];
      }),
    ],
  };
};

/** If only its name is known, the database alone knows whether it has the key. */
const dropKey = ({ provider }: DdlJob, dropsForeignKey: StandingForeignKey): readonly Change[] => {
  const { constraint, table } = dropsForeignKey;
  // An empty column list marks a key of which only the name is known, as dropHalfFinished passes
  // it.
  const isKnown = constraint.columns.length > 0;
  const changes = isKnown
    ? provider.dropConstraint(constraint, table)
    : provider.dropPossibleKey(constraint.name, table);
  return changes.map((change) => ({ ...change, dropsForeignKey }));
};

/** A half-finished relationship may have been a foreign key before, which an earlier script has kept. */
const dropHalfFinished = (job: DdlJob, { relationships }: Delta, { dropped }: Surroundings): readonly Step[] =>
  relationships.old.flatMap((relationship) => {
    const { id, mayStand, childCollection = '', parentCollection = '' } = relationship;
    const next = indexById(relationships.new).get(id);
    const child = indexById(job.model.collections).get(childCollection);
    // Nothing is dropped while the new relationship is active and still faulty. If it was deleted,
    // switched off or completed, the leftover key has to go.
    if (!mayStand || !relationship.keyFault || !child || (next?.keyFault && isItemActivated(next))) return [];

    const table = describeObject(job, child);
    // If either end is dropped, the drop of the key is tied to the same condition as that of the
    // table.
    const isWithTable = [childCollection, parentCollection].some((end) => indexById(dropped).has(end));
    const constraint = { kind: 'FOREIGN KEY', name: getKeyName(relationship), columns: [], isActivated: true } as const;
    return at(table.schema, withDrops(dropKey(job, { constraint, table, parentId: parentCollection }), isWithTable));
  });

/**
 * The note is inactive, so it explains the key without running anything.
 */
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
  // An inactive statement creates no constraint, so it must not announce one or demand anything of
  // other changes.
  return isActive(statement)
    ? {
        ...statement,
        demand: { kind: 'foreign key', key },
        addsConstraint: { table: key.foreignTable, name: key.name },
      }
    : statement;
};
