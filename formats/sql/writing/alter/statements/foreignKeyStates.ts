import { memoizeFew } from '../../../../../common/memoize.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { isDefaultRelationshipName } from '../../../../../modelling/relationships/relationshipName.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import { describeObject, getKeyName } from '../../describeTable.ts';
import { withoutSpelling } from '../../expressions.ts';
import { listActiveNames } from '../../lists.ts';
import type { DdlJob, ExistingForeignKey } from '../../provider.ts';
import type { ForeignKey } from '../../sqlObjects.ts';
import { examineEnds, type KeySurroundings } from './foreignKeyEnds.ts';
import { findKey, type Jobs } from '../common/jobs.ts';
import { findKeyNeeds, type KeyNeed } from '../common/keyColumns.ts';

/** What becomes of a foreign key that the database has. */
type KeyState =
  /** Nothing touches it. */
  | 'stays'
  /** It is dropped, and its successor takes its place, if there is one. */
  | 'goes'
  /** Only a person can tell whether it is to go, so its drop is a comment. */
  | 'is left to a person'
  /** Its successor may find one of its name, which was switched off or half-finished for a while. */
  | 'may be there'
  /** The database doesn't have it. */
  | 'is new';

export interface KeyPlan {
  readonly state: KeyState;
  /** The key that the database has, or may have, unless that stays. */
  readonly existing?: ExistingForeignKey | undefined;
  /** The key of the new model, unless the existing one stands for it. */
  readonly successor?: ForeignKey | undefined;
  /** What the key of the new model needs before it can be added. */
  readonly need: KeyNeed | 'nothing';
  /** Why the relationship is only half-finished, so that the existing key stays. */
  readonly fault?: string | undefined;
}

/** Decides for each foreign key, once, what the changes of its tables mean for it. */
export const planForeignKeys = (jobs: Jobs, delta: Delta, surroundings: KeySurroundings) => {
  const { present } = jobs;
  const ends = examineEnds(jobs, surroundings);

  return memoizeFew((id: Id): KeyPlan => {
    const [old, renamed, next] = [jobs.old, jobs.renamed, present].map((job) => findKey(job, id));
    const isSame = renamed !== undefined && next !== undefined && isSameKey(present, renamed, next);
    const known = renamed ?? next;
    const isInTheWay = known !== undefined && ends.isInTheWay(known);
    const leftover = planLeftover(jobs, id);
    if (isSame && !isInTheWay) return { state: 'stays', need: 'nothing', ...leftover };

    const need = next ? findNeed(jobs, ends, next) : 'nothing';
    if (!old?.isActivated || !renamed) {
      const mayBeThere = next?.isActivated && next.name !== '' && (next.properties.mayStand || (old && !old.fault));
      return { state: 'is new', ...leftover, ...(mayBeThere && { state: 'may be there' }), successor: next, need };
    }

    const { state, fault } = findStateOfExisting({ jobs, delta, ends }, { old, renamed, next, isInTheWay, need });
    if (state === 'stays') return { state, need: 'nothing', fault };
    // The old key stands for a half-finished one.
    return { state, existing: describeExisting(old), need, ...(fault === undefined ? { successor: next } : { fault }) };
  });
};

type Ends = ReturnType<typeof examineEnds>;

/** A key that is switched off is only a comment, so its columns make no difference. */
const findNeed = (jobs: Jobs, ends: Ends, key: ForeignKey): KeyPlan['need'] =>
  findKeyNeeds(jobs, jobs.present, { key, hasParentKey: !ends.isKeyUnfinished(key) }).find(
    (need) => need !== 'its columns',
  ) ?? 'nothing';

interface Planning {
  readonly jobs: Jobs;
  readonly delta: Delta;
  readonly ends: Ends;
}

interface ExistingKey extends Pick<KeyPlan, 'need'> {
  readonly old: ForeignKey;
  readonly renamed: ForeignKey;
  readonly next: ForeignKey | undefined;
  /** Whether one of its columns or the key of its parent changes. */
  readonly isInTheWay: boolean;
}

const findStateOfExisting = (
  { jobs, delta, ends }: Planning,
  { old, renamed, next, isInTheWay, need }: ExistingKey,
): Pick<KeyPlan, 'state' | 'fault'> => {
  const { model, provider, findKeyFault } = jobs.present;
  const relationship = indexById(model.relationships).get(old.properties.id);
  const gone = [renamed.foreignTable, renamed.primaryTable].filter(ends.isDropped);
  const isRefused = !next && provider.isInTheWay(old.properties, model.relationships ?? []);
  const fault = relationship && isItemActivated(relationship) && !isRefused ? findKeyFault(relationship) : undefined;
  const isLost = ends.isLost(old);
  const isUntouched = !isInTheWay && !isLost && gone.length === 0 && ends.joinTypes(renamed);
  if (fault && isUntouched) return { state: 'stays', fault };
  if (isInTheWay || isRefused || isLost) return { state: 'goes', fault };

  const isSwitchedOff = gone.length > 0 && gone.every(({ id }) => indexById(delta.entities.new).has(id));
  const needsPerson = need !== 'nothing' || (isSwitchedOff && next?.isActivated !== true);
  return { state: needsPerson ? 'is left to a person' : 'goes', fault };
};

const isSameKey = (job: DdlJob, renamed: ForeignKey, next: ForeignKey): boolean => {
  // A comment may say why a key lacks an action. In the database, such a key is like one without it.
  const write = (key: ForeignKey) =>
    `${key.isActivated} ${withoutSpelling(job.provider.createForeignKey(key).statement.replaceAll(/ \/\*.*?\*\//gs, ''))}`;
  // Another table may have taken the name.
  return (
    renamed.foreignTable.id === next.foreignTable.id &&
    renamed.primaryTable.id === next.primaryTable.id &&
    write(renamed) === write(withExistingName(job, renamed, next))
  );
};

/** The key with the name of the existing one, if a server has made up one of the two names. */
const withExistingName = ({ provider }: DdlJob, { name }: ForeignKey, key: ForeignKey): ForeignKey => {
  const names = [name, key.name];
  const isGenerated = (each: string): boolean => provider.isGeneratedName({ kind: 'FOREIGN KEY', name: each });
  const isOpen = names.some(isGenerated) && names.every((each) => isGenerated(each) || isDefaultRelationshipName(each));
  return isOpen ? { ...key, name } : key;
};

/**
 * A half-finished relationship may have been a foreign key before, which an earlier script has kept. Only its name is
 * known.
 */
const planLeftover = ({ old, present }: Jobs, id: Id): Pick<KeyPlan, 'state' | 'existing'> | undefined => {
  const [relationship, next] = [old, present].map(({ model }) => indexById(model.relationships).get(id));
  const child = indexById(old.model.collections).get(relationship?.childCollection ?? '');
  const isStillUnfinished = next && isItemActivated(next) && next.keyFault;
  if (!relationship?.mayStand || !relationship.keyFault || !child || isStillUnfinished) return undefined;

  const constraint = { kind: 'FOREIGN KEY', name: getKeyName(relationship), columns: [], isActivated: true } as const;
  const parentId = relationship.parentCollection ?? '';
  return { state: 'goes', existing: { constraint, table: describeObject(old, child), parentId } };
};

const describeExisting = ({ name, foreignKey, foreignTable, primaryTable }: ForeignKey): ExistingForeignKey => ({
  constraint: { kind: 'FOREIGN KEY', name, columns: listActiveNames(foreignKey), isActivated: true },
  table: foreignTable,
  parentId: primaryTable.id,
});
