/*
 * Settles which relationships can exist on tables that have not lost anything yet. A new foreign
 * key is taken if those tables support it; if not, the active old one stays in its place where
 * there is one. An old key is first stripped of actions that can't work there, and then whatever
 * it lacks is collected beside it. Old relationships that the new model no longer has are looked
 * at in a second pass. Both passes fill the same two lists of needs, so these are complete only
 * when the second pass has ended.
 */
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import type { RelationshipRecord } from '../../../../../model/relationship.ts';
import { listUniqueKeys } from '../../../../../modelling/keys/uniqueKeys.ts';
import { relationshipsOf } from '../../../../../modelling/relationships/relationshipsOf.ts';
import { listEmptyingActions } from '../../../../../modelling/relationships/keyActions.ts';
import { getText } from '../../../../../config/texts/getText.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { isItemActivated } from '../../../../writing/deactivated.ts';
import type { DdlJob } from '../../provider.ts';
import type { ForeignKey } from '../../sqlObjects.ts';
import { describeOne, findKey, type Jobs } from '../common/jobs.ts';
import { findKeyNeeds, listColumnsOf } from '../common/keyColumns.ts';
import { withoutActions } from '../change/judgedKeys.ts';

/** Columns of a table that must stay as they are, alone or as a key. */
export interface NeededColumns {
  readonly id: Id;
  readonly columns: readonly Id[];
  /**
   * True if the columns are needed together as a key of the parent, false if the columns of an end
   * are needed for themselves.
   */
  readonly isKey: boolean;
}

export interface LosslessKeys {
  readonly relationships: readonly RelationshipRecord[];
  /** What old foreign keys need, for which there are no new ones yet. */
  readonly needed: readonly NeededColumns[];
  /** Old foreign keys that need something. */
  readonly needing: readonly ForeignKey[];
}

/**
 * The foreign keys that the tables can have.
 * @param lossless has the tables
 */
export const findLosslessKeys = (jobs: Jobs, delta: Delta, lossless: DdlJob): LosslessKeys => {
  const needed: NeededColumns[] = [];
  const needing: ForeignKey[] = [];
  const before = indexById(delta.old.relationships);
  // Makes an old relationship stay, for both passes. The needs are worked out from the record
  // without its lost actions, because that is the record that gets returned. An old key that needs
  // nothing leaves both lists as they are.
  const keep = (old: RelationshipRecord): RelationshipRecord => {
    const record = withoutLostActions(lossless, old);
    const own = findNeeded(jobs, lossless, record);
    const key = own.length > 0 ? findKey(jobs.renamed, old.id) : undefined;
    needed.push(...own);
    if (key) needing.push(key);
    return record;
  };
  const present = delta.new.relationships ?? [];
  const relationships = present.flatMap((relationship): RelationshipRecord | readonly RelationshipRecord[] => {
    const { id } = relationship;
    const old = before.get(id);
    const existing = old && findKey(jobs.old, id)?.isActivated ? old : undefined;
    // What is switched off in the new model passes before any check, even if its old foreign key
    // was active.
    if (!isItemActivated(relationship)) return relationship;
    const next = findKey(jobs.present, id);
    // An active old key outlasts a new one that isn't active. Without an old one, the relationship
    // stays if a fault is noted on it or on its key, and is left out otherwise.
    if (!next?.isActivated) return existing ? keep(existing) : relationship.keyFault || next?.fault ? relationship : [];
    // The needs of a new relationship are only counted here, not collected: the tables are not
    // held back for a key that doesn't exist yet.
    const isPossible = findNeeded(jobs, lossless, relationship).length === 0;
    if (isPossible) return relationship;
    return existing ? keep(existing) : [];
  });
  const now = indexById(present);
  const staying = (delta.old.relationships ?? []).flatMap((relationship): RelationshipRecord | readonly [] => {
    const { id, mayStand } = relationship;
    // If both ends are still there, the relationship itself was deleted, and its foreign key goes
    // without waiting.
    if (now.has(id) || !losesEnd(delta, relationship)) return [];
    const key = findKey(jobs.old, id);
    // A half-finished one may have left its foreign key.
    if (!key?.isActivated) return mayStand ? relationship : [];
    // Dropping the key here also keeps its needs out of the lists, as they are only added by keep.
    return isInTheWay(jobs, relationship, present) || isNameLost(jobs, key) ? [] : keep(relationship);
  });
  return { relationships: [...relationships, ...staying], needed, needing };
};

/** Whether another key or check of the same table gets the name, and the existing one can't have another. */
const isNameLost = ({ present }: Jobs, { name, foreignTable, properties: { id } }: ForeignKey): boolean => {
  if (present.provider.sharesNames) return false;
  // The table may also be the parent in some of these. Their foreign keys belong to other tables,
  // so they don't count.
  const others = relationshipsOf(present.model, foreignTable.id).flatMap((each) =>
    each.childCollection === foreignTable.id && each.id !== id ? (findKey(present, each.id) ?? []) : [],
  );
  // The table may be gone from the new model. Then it has no keys or checks there that could take
  // the name.
  const isThere = indexById(present.model.collections).has(foreignTable.id);
  const { keys = [], checks = [] } = isThere ? describeOne(present, foreignTable.id) : {};
  return [...others, ...keys, ...checks].some((each) => each.name.toLowerCase() === name.toLowerCase());
};

const isInTheWay = (
  { present: { provider } }: Jobs,
  relationship: RelationshipRecord,
  others: readonly RelationshipRecord[],
): boolean => provider.isInTheWay(relationship, others);

/** Whether a relationship is gone with a column or a table: nobody has deleted the relationship itself. */
const losesEnd = (
  { new: { collections } }: Delta,
  { parentCollection = '', childCollection = '', parentField, childField }: RelationshipRecord,
): boolean => {
  const tables = indexById(collections);
  // A table that is gone has no columns to find, so each column of that end counts as gone. An end
  // without columns never does.
  const isGone = (tableId: Id, end: RelationshipRecord['parentField']): boolean =>
    listColumnsOf(end).some((id) => !indexById(tables.get(tableId)?.properties).has(id));
  return isGone(parentCollection, parentField) || isGone(childCollection, childField);
};

/** What would have to be otherwise for the foreign key. Nothing if it can be there. */
const findNeeded = (jobs: Jobs, lossless: DdlJob, relationship: RelationshipRecord): readonly NeededColumns[] => {
  const { parentCollection = '', childCollection = '', parentField, childField } = relationship;
  const parent = { id: parentCollection, columns: listColumnsOf(parentField) };
  const child = { id: childCollection, columns: listColumnsOf(childField) };
  const ends = [parent, child].map((end) => ({ ...end, isKey: false }));
  const table = indexById(lossless.model.collections).get(parentCollection);
  // Without a plain table to look into, the keys are unknown, and the parent is then taken to have
  // the right one.
  const keys = table && !table.compMod ? listUniqueKeys(table) : undefined;
  // The order of the columns doesn't matter: a relationship to (b, a) and a key on (a, b) both
  // give "a,b". Columns of a key that are switched off are left out of the comparison.
  const wanted = parent.columns.toSorted().join();
  const hasParentKey =
    keys?.some(
      ({ columns }) =>
        columns
          .filter(isItemActivated)
          .map(({ id }) => id)
          .toSorted()
          .join() === wanted,
    ) ?? true;
  // With this relationship as the only one in the model, the key is described from the record
  // given here, not from one with the same id in the lossless model.
  const alone = { ...lossless, model: { ...lossless.model, relationships: [relationship] } };
  const needs = findKeyNeeds(jobs, lossless, { key: findKey(alone, relationship.id), hasParentKey });
  // This need covers both ends already, so the others add nothing. Otherwise a missing parent key
  // alone gives one entry, the parent with isKey set.
  if (needs.includes('its columns')) return ends;
  return needs.flatMap((need) => (need === 'the key of its parent' ? { ...parent, isKey: true } : ends));
};

/** No action can empty a column that needs a value by then. */
const withoutLostActions = (lossless: DdlJob, relationship: RelationshipRecord): RelationshipRecord => {
  const lostActions = listEmptyingActions(relationship);
  const { childCollection = '', childField } = relationship;
  // If the child table isn't there, none of its columns can be checked, and the actions stay.
  if (lostActions.length === 0 || !indexById(lossless.model.collections).has(childCollection)) return relationship;
  const { name, columns } = describeOne(lossless, childCollection);
  const ids = new Set(listColumnsOf(childField));
  const own = columns.filter(({ properties }) => ids.has(properties.id));
  // One required column is enough to lose the actions, even if the other columns of the key may be
  // empty.
  if (!own.some(({ isRequired }) => isRequired)) return relationship;
  const column = `${name}.${own.map((each) => each.name).join(', ')}`;
  const reason = getText('RELATIONSHIP___NEVER_EMPTY', { action: 'SET NULL', column });
  return withoutActions(relationship, { reason, lostActions });
};
