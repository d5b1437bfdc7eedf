import { getText } from '../../../../config/texts/getText.ts';
import { getDefinitionByReference, isReference } from '../../../../modelling/navigation.ts';
import type { RelationshipRecord } from '../../../../model/relationship.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { Delta } from '../../../delta/delta.ts';
import { describeForeignKey, describeTable } from '../describeTable.ts';
import type { Change, Column, DdlJob, ForeignKey, KeyPart, SchemaObject, Table } from '../provider.ts';
import type { Jobs } from './alterScript.ts';
import { at, type Step, withDrops } from './steps.ts';
import { joinObstacles, nameFully, type Obstacle } from './viewChanges.ts';

export interface ForeignKeyChanges {
  readonly drop: readonly Step[];
  readonly add: readonly Step[];
  /** Those that are gone from the model, and stay in the database until a person asks for more. */
  readonly kept: readonly ForeignKey[];
}

interface Surroundings {
  /** Whether one of these columns changes, or their key, and whether that waits for a person. */
  readonly findObstacle: (table: SchemaObject, parts: readonly KeyPart[]) => Obstacle | undefined;
  /** One of these columns is to go, and stays until a person asks for that. */
  readonly isLost: (table: SchemaObject, parts: readonly KeyPart[]) => boolean;
  /** The table has no key of these columns before that. */
  readonly isKeyLate: (table: SchemaObject, parts: readonly KeyPart[]) => boolean;
  readonly isNameTaken: (table: SchemaObject, name: string) => boolean;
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
  surroundings: Surroundings,
): ForeignKeyChanges => {
  const { findObstacle, isLost, isKeyLate, isNameTaken, isNarrowed, isDropped, isLate, isSwitchedOff, appliesDrops } =
    surroundings;
  const { provider } = jobs.present;
  const write = (key: ForeignKey | undefined) =>
    key && `${key.isActivated} ${provider.createForeignKey(key).statement}`;
  const findObstacleOf = ({ primaryTable, primaryKey, foreignTable, foreignKey }: ForeignKey): Obstacle | undefined =>
    joinObstacles([findObstacle(primaryTable, primaryKey), findObstacle(foreignTable, foreignKey)]);
  const isSame = (id: unknown): boolean => {
    const [renamed, present] = [jobs.renamed, jobs.present].map((job) => findKey(job, id));
    if (!renamed || !present) return false;
    // Another table may have taken the name.
    const isSameTable = (end: 'foreignTable' | 'primaryTable'): boolean => renamed[end].id === present[end].id;
    return write(renamed) === write(present) && isSameTable('foreignTable') && isSameTable('primaryTable');
  };
  const isKept = ({ id }: RelationshipRecord): boolean => {
    const key = findKey(jobs.present, id);
    return key !== undefined && findObstacleOf(key) === undefined && isSame(id);
  };
  /** Nothing happens to it before a person asks for what it is in the way of. */
  const waits = (key: ForeignKey): boolean => {
    const [renamed, next] = [jobs.renamed, jobs.present].map((job) => findKey(job, key.properties['id']));
    if (next && isKeyLate(next.primaryTable, next.primaryKey)) return true;
    if (next) return findObstacleOf(next) === 'deletion' && isSame(key.properties['id']);
    if (renamed && findObstacleOf(renamed) === 'change') return false;
    const { primaryTable, primaryKey, foreignTable, foreignKey, name } = key;
    return (isLost(foreignTable, foreignKey) || isLost(primaryTable, primaryKey)) && !isNameTaken(foreignTable, name);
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
    const isInTheWay = renamed !== undefined && findObstacleOf(renamed) === 'change';
    const losesData = tables.some(isDropped) && !isInTheWay && !(next?.isActivated && !needsDrop(next));
    const isGone = tables.some((table) => isDropped(table) && !isSwitchedOff(table));
    const isActivated = isInTheWay || isGone || next?.isActivated || !tables.some(isSwitchedOff);
    return { key, waits: waits(key), states: { losesData: losesData || waits(key), isActivated } };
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
    kept: dropped.flatMap(({ key, waits: isInPlace, states: { isActivated, losesData } }) =>
      isInPlace || (isActivated && (appliesDrops || !losesData))
        ? []
        : (findKey(jobs.standing, key.properties['id']) ?? []),
    ),
    add: listKeys(jobs.present, relationships.new).flatMap((key) => {
      const { statement, isActivated } = provider.createForeignKey(key);
      const isUnequal = isActivated && pairsOtherTypes(jobs.present, key);
      const name = `${nameFully(key.foreignTable)}.${key.name}`;
      if (isUnequal) jobs.present.warn?.(getText(undefined, 'SCRIPTS___NAMED_UNEQUAL_KEY', { name }));
      const change: Change = isUnequal
        ? { statement: `${getText(undefined, 'SCRIPTS___UNEQUAL_KEY')}\n${statement}`, isActivated: false }
        : { statement, isActivated, demand: { kind: 'foreign key', key } };
      return at(key.foreignTable.schema, withDrops([change], needsDrop(key) || needsNarrowing(key) || waits(key)));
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
