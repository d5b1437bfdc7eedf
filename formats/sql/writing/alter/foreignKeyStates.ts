import { memoizeFew } from '../../../../common/memoize.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { isDefaultRelationshipName } from '../../../../modelling/relationships/relationshipName.ts';
import type { Delta } from '../../../delta/delta.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { describeObject, getKeyName } from '../describeTable.ts';
import { withoutSpelling } from '../expressions.ts';
import { listActiveNames } from '../lists.ts';
import { toNameKey } from '../order.ts';
import type { DdlJob, StandingForeignKey } from '../provider.ts';
import type { ForeignKey } from '../sqlObjects.ts';
import { describeReturn, examineEnds, type Surroundings } from './foreignKeyEnds.ts';
import { findKey, type Jobs } from './jobs.ts';
import { createJobForNow } from './namesForNow.ts';
import type { Obstacle } from './obstacles.ts';

/** What becomes of a foreign key that the database has. */
type KeyState =
  /** Nothing touches it. */
  | 'stays'
  /** It is dropped, and its successor takes its place, if there is one. */
  | 'goes'
  /** The same, once a person asks for deletions. Until then, it stays. */
  | 'waits'
  /** It makes room for a change, and comes back after it. Its successor waits until a person asks for deletions. */
  | 'comes back'
  /** It would have to make room for a change, and couldn't come back. The change has to wait instead. */
  | 'is given up'
  /** Only a person can tell whether it is to go, so its drop is a comment. */
  | 'is left to a person'
  /** Its successor may find one of its name, which was switched off or half-finished for a while. */
  | 'may be there'
  /** The database doesn't have it. */
  | 'is new';

/** What the key of the new model needs before it can be added. */
type Need = 'nothing' | 'deletions' | 'the key of its parent' | 'equal types';

export interface KeyPlan {
  readonly state: KeyState;
  /** The key that the database has, or may have, unless that stays. */
  readonly existing?: StandingForeignKey | undefined;
  /** The existing key as it comes back, or as a person finds it who deletes it later. */
  readonly returning?: ForeignKey | undefined;
  /** The key of the new model, unless the existing one stands for it. */
  readonly successor?: ForeignKey | undefined;
  readonly need: Need;
  /** Why the relationship is only half-finished, so that the existing key stays. */
  readonly fault?: string | undefined;
}

/** Decides for each foreign key, once, what the changes of its tables mean for it. */
export const planForeignKeys = (jobs: Jobs, delta: Delta, surroundings: Surroundings) => {
  const { present } = jobs;
  const ends = examineEnds(present, surroundings);
  const jobForNow = createJobForNow(jobs, surroundings.tables);

  return memoizeFew((id: Id): KeyPlan => {
    const [old, standing, renamed, next] = [jobs.old, jobForNow, jobs.renamed, present].map((job) => findKey(job, id));
    const isSame = renamed !== undefined && next !== undefined && isSameKey(present, renamed, next);
    const known = renamed ?? next;
    const obstacle = known && ends.findObstacle(known);
    const leftover = planLeftover(jobs, surroundings, id);
    if (isSame && !obstacle) return { state: 'stays', need: 'nothing', ...leftover };

    const need = next ? findNeed(ends, next) : 'nothing';
    if (!old?.isActivated || !standing || !renamed) {
      const mayBeThere = next?.isActivated && next.name !== '' && (next.properties.mayStand || (old && !old.fault));
      return { state: 'is new', ...leftover, ...(mayBeThere && { state: 'may be there' }), successor: next, need };
    }

    const existing = { old, renamed, next, obstacle, need };
    const { state, fault } = findStateOfExisting({ jobs, delta, surroundings, ends }, existing);
    if (state === 'stays') return { state, need: 'nothing', fault };
    // The old key stands for a half-finished one.
    const isDelayed = fault !== undefined && state !== 'is given up';
    return {
      state,
      existing: describeStanding(old),
      need,
      ...(isDelayed ? { fault } : { successor: next }),
      ...((state === 'comes back' || state === 'waits') && {
        returning: describeReturn(
          present,
          standing,
          surroundings.tables,
          findKey(jobs.standing, id)?.foreignTable.schema,
        ),
      }),
    };
  });
};

type Ends = ReturnType<typeof examineEnds>;

const findNeed = (ends: Ends, key: ForeignKey): Need => {
  const wait = ends.findWaitOfKey(key);
  if (wait === 'handwork') return 'the key of its parent';
  if (key.isActivated && !ends.joinTypes(key, true)) return 'equal types';
  const isLate = wait !== undefined || ends.changesLater(key) || ends.needsDrop(key) || !ends.joinTypes(key, false);
  return isLate ? 'deletions' : 'nothing';
};

interface Planning {
  readonly jobs: Jobs;
  readonly delta: Delta;
  readonly surroundings: Surroundings;
  readonly ends: Ends;
}

interface ExistingKey extends Pick<KeyPlan, 'need'> {
  readonly old: ForeignKey;
  readonly renamed: ForeignKey;
  readonly next: ForeignKey | undefined;
  /** Set if one of its columns or the key of its parent changes. */
  readonly obstacle: Obstacle | undefined;
}

const findStateOfExisting = (
  { jobs, delta, surroundings, ends }: Planning,
  { old, renamed, next, obstacle, need }: ExistingKey,
): Pick<KeyPlan, 'state' | 'fault'> => {
  const { model, provider, findKeyFault } = jobs.present;
  const relationship = indexById(model.relationships).get(old.properties.id);
  const gone = [renamed.foreignTable, renamed.primaryTable].filter(ends.isDropped);
  const isLost = ends.isLost(old);
  const isInTheWay = !next && provider.isInTheWay(old.properties, model.relationships ?? []);
  // A relationship that is only half-finished, or that goes with a column or a table, isn't deleted by a person.
  const isMeant = relationship ? isItemActivated(relationship) : isLost || gone.length > 0;
  const outlivesModel = isMeant && !isInTheWay && !isNameLost(jobs, renamed, surroundings);
  const fault = relationship && outlivesModel ? findKeyFault(relationship) : undefined;
  const isUntouched = !obstacle && !isLost && gone.length === 0 && ends.joinTypes(renamed, true);
  if (fault && isUntouched) return { state: 'stays', fault };

  const isWanted = next?.isActivated === true;
  const isAway = obstacle === 'change';
  if (isAway && outlivesModel && !(isWanted && need === 'nothing')) {
    const canReturn = ends.keepsKey(renamed) && ends.joinTypes(renamed, false, true);
    return { state: canReturn ? 'comes back' : 'is given up', fault };
  }
  if (isAway || isInTheWay) return { state: 'goes', fault };

  const isSwitchedOff = !obstacle && gone.length > 0 && gone.every(({ id }) => indexById(delta.entities.new).has(id));
  const needsPerson = need === 'the key of its parent' || need === 'equal types' || (isSwitchedOff && !isWanted);
  if (needsPerson) return { state: 'is left to a person', fault };
  const waits = isWanted ? need !== 'nothing' : outlivesModel || gone.length > 0;
  return { state: waits ? 'waits' : 'goes', fault };
};

const isSameKey = (job: DdlJob, renamed: ForeignKey, next: ForeignKey): boolean => {
  // A comment may say why a key lacks an action. In the database, such a key is like one without it.
  const write = (key: ForeignKey) =>
    `${key.isActivated} ${withoutSpelling(job.provider.createForeignKey(key).statement.replaceAll(/ \/\*.*?\*\//gs, ''))}`;
  // Another table may have taken the name.
  return (
    renamed.foreignTable.id === next.foreignTable.id &&
    renamed.primaryTable.id === next.primaryTable.id &&
    write(renamed) === write(withStandingName(job, renamed, next))
  );
};

/** The key with the name of the existing one, if a server has made up one of the two names. */
const withStandingName = ({ provider }: DdlJob, { name }: ForeignKey, key: ForeignKey): ForeignKey => {
  const names = [name, key.name];
  const isGenerated = (each: string): boolean => provider.isGeneratedName({ kind: 'FOREIGN KEY', name: each });
  const isOpen = names.some(isGenerated) && names.every((each) => isGenerated(each) || isDefaultRelationshipName(each));
  return isOpen ? { ...key, name } : key;
};

/** Whether another key or check of the same table gets the name, and the existing one can't have another. */
const isNameLost = (
  { present }: Jobs,
  { name, foreignTable, properties: { id } }: ForeignKey,
  { tables: { taken } }: Surroundings,
): boolean => {
  const owner = taken.get(toNameKey(foreignTable.schema.name, name)) ?? id;
  const ownerTable = findKey(present, owner)?.foreignTable.id ?? owner;
  return (
    owner !== id &&
    ownerTable === foreignTable.id &&
    present.provider.renameConstraint({ old: name, new: `${name}_` }, foreignTable).length === 0
  );
};

/**
 * A half-finished relationship may have been a foreign key before, which an earlier script has kept. Only its name is
 * known. It goes with its table, unless it makes room for its successor.
 */
const planLeftover = (
  { old, present }: Jobs,
  { dropped }: Surroundings,
  id: Id,
): Pick<KeyPlan, 'state' | 'existing'> | undefined => {
  const [relationship, next] = [old, present].map(({ model }) => indexById(model.relationships).get(id));
  const child = indexById(old.model.collections).get(relationship?.childCollection ?? '');
  const isStillUnfinished = next && isItemActivated(next) && next.keyFault;
  if (!relationship?.mayStand || !relationship.keyFault || !child || isStillUnfinished) return undefined;

  const parentId = relationship.parentCollection ?? '';
  const isWithTable = [child.id, parentId].some((end) => indexById(dropped).has(end));
  const constraint = { kind: 'FOREIGN KEY', name: getKeyName(relationship), columns: [], isActivated: true } as const;
  return {
    state: isWithTable && !findKey(present, id)?.isActivated ? 'waits' : 'goes',
    existing: { constraint, table: describeObject(old, child), parentId },
  };
};

export const describeStanding = ({ name, foreignKey, foreignTable, primaryTable }: ForeignKey): StandingForeignKey => ({
  constraint: { kind: 'FOREIGN KEY', name, columns: listActiveNames(foreignKey), isActivated: true },
  table: foreignTable,
  parentId: primaryTable.id,
});
