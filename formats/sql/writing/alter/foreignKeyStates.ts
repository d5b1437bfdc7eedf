import { memoizeFew } from '../../../../common/memoize.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { isDefaultRelationshipName } from '../../../../modelling/relationships/relationshipName.ts';
import type { Delta } from '../../../delta/delta.ts';
import { isItemActivated } from '../../../writing/deactivated.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { describeForeignKey } from '../describeTable.ts';
import { withoutSpelling } from '../expressions.ts';
import { toNameKey } from '../order.ts';
import type { DdlJob, ForeignKey } from '../provider.ts';
import { describeReturn, examineEnds, type Surroundings } from './foreignKeyEnds.ts';
import type { Jobs } from './jobs.ts';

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
  /** It may have outlasted the time in which it was switched off. */
  | 'may be there'
  /** The database doesn't have it. */
  | 'is new';

/** What the key of the new model needs before it can be added. */
type Need = 'nothing' | 'deletions' | 'the key of its parent' | 'equal types';

export interface KeyPlan {
  readonly state: KeyState;
  /** The existing key as it comes back. */
  readonly returning?: ForeignKey | undefined;
  /** The key of the new model, unless the existing one stands for it. */
  readonly successor?: ForeignKey | undefined;
  readonly need: Need;
  /** Why the relationship is only half-finished, so that the existing key stays. */
  readonly fault?: string | undefined;
}

/** Decides for each foreign key, once, what the changes of its tables mean for it. */
export const planForeignKeys = (jobs: Jobs, { entities }: Delta, surroundings: Surroundings) => {
  const { present } = jobs;
  const ends = examineEnds(present, surroundings);
  const appliesAll = appliesDrops(present);

  const findNeed = (key: ForeignKey, isStuck: boolean): Need => {
    const wait = ends.findWaitOfKey(key);
    if (wait === 'handwork') return 'the key of its parent';
    if (key.isActivated && !ends.joinTypes(key, true)) return 'equal types';
    const isLate = wait !== undefined || isStuck || ends.needsDrop(key) || !ends.joinTypes(key, appliesAll);
    return isLate ? 'deletions' : 'nothing';
  };

  return memoizeFew((id: Id): KeyPlan => {
    const [old, standing, renamed, next] = [jobs.old, jobs.standing, jobs.renamed, present].map((job) =>
      findKey(job, id),
    );
    const obstacle = (renamed ?? next) && ends.findObstacle(renamed ?? (next as ForeignKey));
    const isSame = renamed !== undefined && next !== undefined && isSameKey(present, renamed, next);
    if (isSame && obstacle === undefined) return { state: 'stays', need: 'nothing' };

    const need = next ? findNeed(next, isSame && obstacle === 'deletion') : 'nothing';
    if (!old?.isActivated || !standing || !renamed) {
      const mayBeThere = old && !old.fault && next?.isActivated && next.name !== '';
      return { state: mayBeThere ? 'may be there' : 'is new', successor: next, need };
    }

    const gone = [renamed.foreignTable, renamed.primaryTable].filter(ends.isDropped);
    const isLost = ends.isLost(old);
    const isInTheWay = !next && present.provider.isInTheWay(old.properties, present.model.relationships ?? []);
    // A relationship that is only half-finished, or that goes with a column or a table, isn't deleted by a person.
    const relationship = indexById(present.model.relationships).get(id);
    const isMeant = relationship ? isItemActivated(relationship) : isLost || gone.length > 0;
    const outlivesModel = isMeant && !isInTheWay && !isNameLost(jobs, renamed, surroundings);
    const fault = relationship && outlivesModel ? present.findKeyFault(relationship) : undefined;
    if (fault && !obstacle && !isLost && gone.length === 0 && ends.joinTypes(renamed, true)) {
      return { state: 'stays', need: 'nothing', fault };
    }

    const isWanted = next?.isActivated === true;
    const isAway = obstacle === 'change';
    const plan = { successor: fault && !appliesAll ? undefined : next, need, fault: appliesAll ? undefined : fault };
    if (isAway && !appliesAll && outlivesModel && !(isWanted && need === 'nothing')) {
      return ends.keepsKey(renamed) && ends.joinTypes(renamed, false)
        ? { ...plan, state: 'comes back', returning: describeReturn({ standing, renamed }, surroundings.tables) }
        : { ...plan, state: 'is given up', successor: next, fault: undefined };
    }

    if (isAway || isInTheWay || (isLost && appliesAll)) return { ...plan, state: 'goes' };
    const isSwitchedOff = gone.length > 0 && gone.every((table) => indexById(entities.new).has(table.id));
    if (need === 'the key of its parent' || need === 'equal types' || (isSwitchedOff && !isWanted))
      return { ...plan, state: 'is left to a person' };
    const waits = isWanted ? need !== 'nothing' : outlivesModel || gone.length > 0;
    return { ...plan, state: waits ? 'waits' : 'goes' };
  });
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

export const findKey = (job: DdlJob, id: Id): ForeignKey | undefined => {
  const relationship = indexById(job.model.relationships).get(id);
  return relationship && describeForeignKey(job, relationship);
};
