import { getText } from '../../../../config/texts/getText.ts';
import { getDefinitionByReference, isReference } from '../../../../modelling/navigation.ts';
import type { RelationshipRecord } from '../../../../model/relationship.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { Delta } from '../../../delta/delta.ts';
import { describeForeignKey, describeTable } from '../describeTable.ts';
import type { Change, Column, DdlJob, ForeignKey, KeyPart, SchemaObject, Table } from '../provider.ts';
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
    add: listKeys(jobs.present, relationships.new).flatMap((key) => {
      const { statement, isActivated } = provider.createForeignKey(key);
      const change: Change =
        isActivated && pairsOtherTypes(jobs.present, key)
          ? { statement: `${getText(undefined, 'SCRIPTS___UNEQUAL_KEY')}\n${statement}`, isActivated: false }
          : { statement, isActivated, demand: { kind: 'foreign key', key } };
      return at(key.foreignTable.schema, withDrops([change], needsDrop(key) || needsNarrowing(key)));
    }),
  };
};

/** A database that holds its columns refuses such a key, and a script would end there. */
const pairsOtherTypes = (job: DdlJob, { foreignTable, foreignKey, primaryTable, primaryKey }: ForeignKey): boolean => {
  const { provider, model } = job;
  const [child, parent] = [foreignTable, primaryTable].map(({ id }) => indexById(model.collections).get(id));
  if (!provider.holdsColumns || !child || !parent) return false;

  const table = describeTable(job, child);
  const referenced = child === parent ? table : describeTable(job, parent);
  // Of a table that stays as it is, the delta may lack the definitions.
  const find = ({ columns, properties }: Table, part: KeyPart | undefined): Column | undefined => {
    const column = columns.find(({ name }) => name === part?.name);
    const field = column && indexById(properties.properties).get(column.properties.id);
    const isKnown = field && (!isReference(field) || getDefinitionByReference(field, model));
    return isKnown ? { ...column, userType: undefined } : undefined;
  };
  return foreignKey.some((part, place) => {
    const [own, other] = [find(table, part), find(referenced, primaryKey[place])];
    if (!own || !other) return false;
    const { types } = provider.hydrateAlterColumn({ old: other, new: own }, table);
    return types.old.replace(/\(.*/, '') !== types.new.replace(/\(.*/, '');
  });
};

export const findKey = (job: DdlJob, id: unknown): ForeignKey | undefined => {
  const relationship = indexById(job.model.relationships).get(String(id));
  return relationship && describeForeignKey(job, relationship);
};
