/*
 * Turns the decisions of planForeignKeys into two lists of steps, so that old foreign keys can be
 * dropped before the tables change and new ones added afterwards. Each relationship of the delta,
 * old or new, is joined with the plan for its id. The plan's state, keys and need then choose
 * between a statement that runs, one that is only a comment, and none at all. Unfinished
 * relationships get an explanation behind the additions.
 */
import { getText, type TextKey } from '../../../../../config/texts/getText.ts';
import type { Entity } from '../../../../../model/entity.ts';
import { indexById } from '../../../../../model/indexById.ts';
import type { RelationshipRecord } from '../../../../../model/relationship.ts';
import { getNameInDatabase } from '../../../../../modelling/items/idToNames.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { describeObject } from '../../describeTable.ts';
import { explainUnfinishedKey, writeForeignKey } from '../../foreignKeys.ts';
import { isActive } from '../../lists.ts';
import type { Change, DdlJob, ExistingForeignKey } from '../../provider.ts';
import type { KeySurroundings } from './foreignKeyEnds.ts';
import { type KeyPlan, planForeignKeys } from './foreignKeyStates.ts';
import { findKey, type Jobs } from '../common/jobs.ts';
import { leaveOut } from '../../providers/common.ts';
import { asComments, at, type Step } from '../common/steps.ts';

export interface ForeignKeyChanges {
  readonly drop: readonly Step[];
  readonly add: readonly Step[];
}

export const changeForeignKeys = (jobs: Jobs, delta: Delta, surroundings: KeySurroundings): ForeignKeyChanges => {
  const { present } = jobs;
  const findPlan = planForeignKeys(jobs, delta, surroundings);
  const plan = (relationship: RelationshipRecord): Planned => ({ relationship, ...findPlan(relationship.id) });
  // An id may be in both versions, and its plan is the same in both. So the drops read `existing`
  // from the old list only, and the additions read `successor` from the new list only.
  const [before, now] = [delta.relationships.old.map(plan), delta.relationships.new.map(plan)];
  // The sort puts drops of keys that are surely there (0) before drops of keys known only by name
  // (1). Within each group the order stays as it was.
  return {
    drop: before
      .toSorted((a, b) => Number(mayBeMissing(a.existing)) - Number(mayBeMissing(b.existing)))
      .flatMap((plan) => dropExisting(present, plan)),
    add: [
      ...now.flatMap((plan) => addSuccessor(jobs, plan, surroundings.created)),
      ...now.flatMap((plan) => explainFault(jobs, plan)),
    ],
  };
};

interface Planned extends KeyPlan {
  readonly relationship: RelationshipRecord;
}

/**
 * A plan whose key stays carries no `existing`, so nothing is dropped for it.
 */
const dropExisting = (job: DdlJob, { state, existing }: KeyPlan): readonly Step[] =>
  existing
    ? drop(job, existing, state === 'is left to a person' ? (changes) => asComments(job, changes) : undefined)
    : [];

const drop = (
  { provider }: DdlJob,
  key: ExistingForeignKey,
  mark = (changes: readonly Change[]) => changes,
): readonly Step[] => {
  const { constraint, table } = key;
  // An empty column list marks a key from planLeftover, of which the model knows no more than the
  // name.
  const changes = mayBeMissing(key)
    ? provider.dropPossibleKey(constraint.name, table)
    : provider.dropConstraint(constraint, table);
  return at(table.schema, mark(changes));
};

/** If only its name is known, the database alone knows whether it has the key. */
const mayBeMissing = (key: ExistingForeignKey | undefined): boolean => key?.constraint.columns.length === 0;

const addSuccessor = (
  { old, present: job }: Jobs,
  { state, successor: key, need }: KeyPlan,
  created: readonly Entity[],
): readonly Step[] => {
  // There is no successor if the old key stays, if it stands in for an unfinished one, or if the
  // new model has no key here.
  if (!key) return [];
  const { name, foreignTable: table } = key;
  const written = writeForeignKey(job, key);
  // Somebody may have to fill a new table before rows can refer to it.
  const isParentEmpty = indexById(created).has(key.primaryTable.id) && indexById(old.model.collections).has(table.id);
  // Holds only if the parent is created by this script and the child was there before. A new
  // parent for an old child follows the commit; if both tables are new, it doesn't, because the
  // child has no old rows.
  const followsCommit = job.provider.enforcesKeys && isParentEmpty;
  const comment = commentsOnNeeds[need];
  // A key whose need has a text is written as left out, with that text as the reason. Needs
  // without an entry, such as 'nothing', go on to the real statement.
  if (comment) return at(table.schema, leaveOut(comment, written.statement));
  // It can't go with the others: its table may only be created after them.
  const dropFirst = state === 'may be there' ? job.provider.dropPossibleKey(name, table) : [];
  return at(table.schema, [...dropFirst, isActive(written) ? { ...written, followsCommit } : written]);
};

const commentsOnNeeds: Readonly<Partial<Record<KeyPlan['need'], TextKey>>> = {
  'the key of its parent': 'SCRIPTS___KEY_WITHOUT_PARENT',
  'equal types': 'SCRIPTS___KEY_OF_OLD_TYPES',
};

/** Says why a relationship is no foreign key, and whether the existing one stays instead. */
const explainFault = ({ inNewSchemas, present }: Jobs, { relationship, state, fault }: Planned): readonly Step[] => {
  // A table that is only created explains its own.
  const child = indexById(inNewSchemas.model.collections).get(relationship.childCollection ?? '');
  if (!child) return [];
  const isOldThere = fault !== undefined || relationship.keyFault?.lostActions !== undefined;
  const reasons = isOldThere ? explainExistingKey(relationship) : explainUnfinishedKey(present, relationship);
  // Writing the key with `quiet` collects its warnings here instead of reporting them. `told` is
  // therefore complete only once `leftOut` has been built, and must not be read earlier.
  const told: string[] = [];
  const quiet = { ...present, warn: (warning: string) => void told.push(warning) };
  const next = findKey(present, relationship.id);
  const leftOut = next ? [writeForeignKey(quiet, next)] : explainUnfinishedKey(quiet, relationship);
  const statement = leftOut.map((each) => each.statement).join('\n');
  // The second form is needed only where the existing key doesn't stay: once it is gone, the text
  // about an existing key no longer fits, and this one describes what is left out.
  const afterDeletions =
    isOldThere && state !== 'stays' ? { statement, warning: told.join(' ') || undefined } : undefined;
  return at(
    describeObject(inNewSchemas, child).schema,
    reasons.map((change) => ({ ...change, afterDeletions })),
  );
};

const explainExistingKey = (relationship: RelationshipRecord): readonly Change[] => {
  const { reason = '', lostActions = [] } = relationship.keyFault ?? {};
  // One lost action is enough for the first text. With none, the general text about an existing
  // key is used.
  const text = lostActions.length > 0 ? 'SCRIPTS___KEY_WITHOUT_ACTION' : 'SCRIPTS___EXISTING_KEY';
  const warning = getText(text, { name: getNameInDatabase(relationship), reason });
  return [{ statement: warning, isActivated: false, warning }];
};
