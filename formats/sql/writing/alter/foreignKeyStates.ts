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
import { examineEnds, nameForNow, type Surroundings } from './foreignKeyEnds.ts';
import type { Jobs } from './jobs.ts';

/** Decides for each foreign key what the changes of its tables mean for it. */
export const planForeignKeys = (jobs: Jobs, { entities }: Delta, surroundings: Surroundings) => {
  const ends = examineEnds(jobs.present, surroundings);
  const { isDropped, findObstacle, findWaitOfKey, lacksKey, keepsKey, needsDrop, joinTypes } = ends;
  const { taken } = surroundings.tables;
  const appliesAll = appliesDrops(jobs.present);
  /** The key after all renames, and as it is in the new model. */
  const findVersions = (id: Id) => ({ renamed: findKey(jobs.renamed, id), next: findKey(jobs.present, id) });
  /** Whether the key is removed while one of its columns changes, or the key that it refers to. */
  const isAway = (renamed: ForeignKey | undefined): boolean =>
    renamed !== undefined && findObstacle(renamed) === 'change';
  /** Lost columns have their old names. */
  const isLost = ({ properties }: ForeignKey): boolean => {
    const old = findKey(jobs.old, properties.id);
    return old !== undefined && ends.isLost(old);
  };
  const isSame = (id: Id): boolean => {
    const { renamed, next } = findVersions(id);
    // A comment may say why a key lacks an action. In the database, such a key is like one without it.
    const write = (key: ForeignKey) =>
      `${key.isActivated} ${withoutSpelling(jobs.present.provider.createForeignKey(key).statement.replaceAll(/ \/\*.*?\*\//gs, ''))}`;
    if (!renamed || !next || write(renamed) !== write(withStandingName(jobs.present, renamed, next))) return false;
    // Another table may have taken the name.
    return renamed.foreignTable.id === next.foreignTable.id && renamed.primaryTable.id === next.primaryTable.id;
  };

  const isInTheWay = ({ properties }: ForeignKey): boolean =>
    !findKey(jobs.present, properties.id) &&
    jobs.present.provider.isInTheWay(properties, jobs.present.model.relationships ?? []);
  /** Whether another key or check of the same table gets the name, and the existing one can't have another. */
  const isNameLost = ({ name, foreignTable, properties: { id } }: ForeignKey): boolean => {
    const owner = taken.get(toNameKey(foreignTable.schema.name, name)) ?? id;
    const ownerTable = findKey(jobs.present, owner)?.foreignTable.id ?? owner;
    const renaming = jobs.present.provider.renameConstraint({ old: name, new: `${name}_` }, foreignTable);
    return owner !== id && ownerTable === foreignTable.id && renaming.length === 0;
  };
  /**
   * Whether the database is to keep the key although the new model has none: its relationship is half-finished, or it
   * only goes with a column or a table.
   */
  const outlivesModel = (key: ForeignKey): boolean => {
    const { id } = key.properties;
    const relationship = indexById(jobs.present.model.relationships).get(id);
    const isWanted = relationship
      ? isItemActivated(relationship)
      : isLost(key) || [key.foreignTable, key.primaryTable].some(isDropped);
    return isWanted && !isNameLost(key) && !isInTheWay(key);
  };
  /** Whether the key only changes once a person asks for the change that it depends on. */
  const waits = (key: ForeignKey): boolean => {
    const { renamed, next } = findVersions(key.properties.id);
    if (next?.isActivated) {
      const isStuck = findObstacle(next) === 'deletion' && isSame(key.properties.id);
      return findWaitOfKey(next) !== undefined || isStuck || (needsNarrowing(next) && !isAway(renamed));
    }
    return !isAway(renamed) && outlivesModel(key);
  };

  /** Whether the parent only gets the referenced key after a person has changed it by hand. */
  const needsHandwork = (key: ForeignKey): boolean => findWaitOfKey(key) === 'handwork' || lacksKey(key);
  /** Whether one end keeps its old type in the database, which the other one doesn't have. */
  const keepsOtherType = (key: ForeignKey): boolean => !joinTypes(key, true);
  /** Whether that is only so until a person asks for the new type. */
  const needsNarrowing = (key: ForeignKey): boolean => !joinTypes(key, appliesAll);
  const isLate = (key: ForeignKey): boolean => needsDrop(key) || needsNarrowing(key) || waits(key);

  /** Whether the existing key has to go for a change of what it uses, and nothing replaces it yet. */
  const isInterrupted = (id: Id): boolean => {
    const { renamed, next } = findVersions(id);
    if (appliesAll || !renamed?.isActivated || !isAway(renamed) || !outlivesModel(renamed)) return false;
    return !next?.isActivated || needsHandwork(next) || keepsOtherType(next) || isLate(next);
  };
  /** The existing key, if it comes back after the change. */
  const findReturning = (id: Id): ForeignKey | undefined => {
    const { renamed } = findVersions(id);
    const standing = findKey(jobs.standing, id);
    return renamed && standing && isInterrupted(id) && keepsKey(renamed) && joinTypes(renamed, false)
      ? nameForNow({ standing, renamed }, surroundings.tables)
      : undefined;
  };
  /** Whether the existing key would go for the change and couldn't come back. */
  const isSacrificed = (id: Id): boolean => isInterrupted(id) && !findReturning(id);

  /** The reason why a half-finished relationship is no key, if the old one still is. */
  const findFault = (id: Id): string | undefined => {
    const { renamed } = findVersions(id);
    const relationship = indexById(jobs.present.model.relationships).get(id);
    const fault = relationship && jobs.present.findKeyFault(relationship);
    return renamed?.isActivated && outlivesModel(renamed) ? fault : undefined;
  };
  /** Whether it can stand as it is, even if all else is done. */
  const standsUnfinished = (id: Id): boolean => {
    const { renamed } = findVersions(id);
    if (!renamed || findFault(id) === undefined || findObstacle(renamed) !== undefined) return false;
    return (
      !isLost(renamed) && !keepsOtherType(renamed) && ![renamed.foreignTable, renamed.primaryTable].some(isDropped)
    );
  };

  return {
    findReturning,
    keepsOtherType,
    /** The reason why the new key isn't finished, if the old one stays until then. */
    findDelayedFault: (id: Id): string | undefined =>
      standsUnfinished(id) || (!appliesAll && !isSacrificed(id)) ? findFault(id) : undefined,
    isKept: (id: Id): boolean => {
      const key = findKey(jobs.present, id);
      const stands = key !== undefined && findObstacle(key) === undefined && isSame(id);
      return stands || standsUnfinished(id);
    },
    needsHandwork,
    isLate,
    isSacrificed,
    /**
     * The key is dropped with its table, and stays as long as the table does, unless another key replaces it or one of
     * its columns changes.
     */
    describeDrop: (key: ForeignKey) => {
      const gone = [key.foreignTable, key.primaryTable].filter(isDropped);
      const switchedOff = gone.filter(({ id }) => indexById(entities.new).has(id));
      const { renamed, next } = findVersions(key.properties.id);
      const mustGo = isAway(renamed) || isInTheWay(key) || (isLost(key) && appliesAll);
      const hasSuccessor = next?.isActivated === true && !needsDrop(next);
      const isPossible = next?.isActivated === true || switchedOff.length === 0 || switchedOff.length < gone.length;
      return {
        losesData: (waits(key) && !findReturning(key.properties.id)) || (gone.length > 0 && !mustGo && !hasSuccessor),
        isActivated: mustGo || (isPossible && !(next && needsHandwork(next))),
      };
    },
  };
};

/** The key with the name of the existing one, if a server has made up one of the two names. */
const withStandingName = ({ provider }: DdlJob, { name }: ForeignKey, key: ForeignKey): ForeignKey => {
  const names = [name, key.name];
  const isGenerated = (each: string): boolean => provider.isGeneratedName({ kind: 'FOREIGN KEY', name: each });
  const isOpen = names.some(isGenerated) && names.every((each) => isGenerated(each) || isDefaultRelationshipName(each));
  return isOpen ? { ...key, name } : key;
};

export const findKey = (job: DdlJob, id: Id): ForeignKey | undefined => {
  const relationship = indexById(job.model.relationships).get(id);
  return relationship && describeForeignKey(job, relationship);
};
