import type { RelationshipRecord } from '../../../../model/relationship.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { Delta } from '../../../delta/delta.ts';
import { describeForeignKey } from '../describeTable.ts';
import type { DdlJob, ForeignKey, KeyPart, SchemaObject } from '../provider.ts';
import type { Jobs } from './alterScript.ts';
import { at, type Step, withDrops } from './steps.ts';

export interface ForeignKeyChanges {
  readonly drop: readonly Step[];
  readonly add: readonly Step[];
  /** Those that are gone from the model, and stay in the database until a person asks for more. */
  readonly kept: readonly ForeignKey[];
}

interface Surroundings {
  /** By a table's id: its columns that change, and those whose key does. */
  readonly isRemade: (table: SchemaObject, parts: readonly KeyPart[]) => boolean;
  /** Some of these columns keep their old type until a person asks for one that holds less. */
  readonly isNarrowed: (table: SchemaObject, parts: readonly KeyPart[]) => boolean;
  readonly isDropped: (table: SchemaObject) => boolean;
  /** Something must be deleted before it has its name, or one of these columns. */
  readonly isLate: (table: SchemaObject, columns: readonly KeyPart[]) => boolean;
  /** A table that is only deactivated. */
  readonly isSwitchedOff: (table: SchemaObject) => boolean;
  readonly appliesDrops: boolean;
}

export const changeForeignKeys = (
  jobs: Jobs,
  { relationships }: Delta,
  { isRemade, isNarrowed, isDropped, isLate, isSwitchedOff, appliesDrops }: Surroundings,
): ForeignKeyChanges => {
  const { provider } = jobs.present;
  const write = (key: ForeignKey | undefined) =>
    key && `${key.isActivated} ${provider.createForeignKey(key).statement}`;
  const holds = ({ primaryTable, primaryKey, foreignTable, foreignKey }: ForeignKey): boolean =>
    isRemade(primaryTable, primaryKey) || isRemade(foreignTable, foreignKey);
  const isKept = (relationship: RelationshipRecord): boolean => {
    const [renamed, present] = [jobs.renamed, jobs.present].map((job) => findKey(job, relationship.id));
    if (!renamed || !present || holds(present)) return false;
    // Another table may have taken the name.
    const isSameTable = (end: 'foreignTable' | 'primaryTable'): boolean => renamed[end].id === present[end].id;
    return write(renamed) === write(present) && isSameTable('foreignTable') && isSameTable('primaryTable');
  };
  const listKeys = (job: DdlJob, list: readonly RelationshipRecord[]): readonly ForeignKey[] =>
    list.flatMap((relationship) => (isKept(relationship) ? [] : (findKey(job, relationship.id) ?? [])));

  const needsDrop = ({ foreignTable, foreignKey, primaryTable, primaryKey }: ForeignKey): boolean =>
    [foreignTable, primaryTable].some(isDropped) ||
    isLate(foreignTable, foreignKey) ||
    isLate(primaryTable, primaryKey);

  /** Its columns have one type either way if they had it before. */
  const needsNarrowing = ({ foreignTable, foreignKey, primaryTable, primaryKey, properties }: ForeignKey): boolean =>
    isNarrowed(foreignTable, foreignKey) !== isNarrowed(primaryTable, primaryKey) &&
    !findKey(jobs.old, properties['id']);

  const dropped = listKeys(jobs.old, relationships.old).flatMap((key) => {
    if (!key.isActivated) return [];
    const tables = [key.foreignTable, key.primaryTable];
    const next = findKey(jobs.present, key.properties['id']);
    // It goes with its table, and stays as long as that, unless another key takes its place or one of its columns changes.
    const renamed = findKey(jobs.renamed, key.properties['id']);
    const isInTheWay = renamed !== undefined && holds(renamed);
    const losesData = tables.some(isDropped) && !isInTheWay && !(next?.isActivated && !needsDrop(next));
    const isGone = tables.some((table) => isDropped(table) && !isSwitchedOff(table));
    const isActivated = isInTheWay || isGone || next?.isActivated || !tables.some(isSwitchedOff);
    return { key, states: { losesData, isActivated } };
  });

  return {
    drop: dropped.flatMap(({ key: { name, foreignKey, foreignTable }, states }) => {
      const columns = foreignKey.map((part) => part.name);
      const changes = provider.dropConstraint({ kind: 'FOREIGN KEY', name, columns, isActivated: true }, foreignTable);
      return at(
        foreignTable.schema,
        changes.map((change) => ({ ...change, ...states })),
      );
    }),
    kept: dropped.flatMap(({ key, states: { isActivated, losesData } }) =>
      isActivated && (appliesDrops || !losesData) ? [] : (findKey(jobs.standing, key.properties['id']) ?? []),
    ),
    add: listKeys(jobs.present, relationships.new).flatMap((key) =>
      at(
        key.foreignTable.schema,
        withDrops(
          [{ ...provider.createForeignKey(key), demand: { kind: 'foreign key', key } }],
          needsDrop(key) || needsNarrowing(key),
        ),
      ),
    ),
  };
};

export const findKey = (job: DdlJob, id: unknown): ForeignKey | undefined => {
  const relationship = indexById(job.model.relationships).get(String(id));
  return relationship && describeForeignKey(job, relationship);
};
