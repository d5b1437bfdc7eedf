import { getText } from '../../../../config/texts/getText.ts';
import { getDefinitionByReference, isReference } from '../../../../modelling/navigation.ts';
import type { RelationshipRecord } from '../../../../model/relationship.ts';
import { indexById } from '../../../../model/indexById.ts';
import type { Delta } from '../../../delta/delta.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { describeTable } from '../describeTable.ts';
import { isActive } from '../lists.ts';
import type { Change, Column, DdlJob, ForeignKey, KeyPart, Table } from '../provider.ts';
import { findKey, judgeForeignKeys, type Surroundings } from './foreignKeyStates.ts';
import type { Jobs } from './jobs.ts';
import { at, note, type Step, withDrops } from './steps.ts';
import { nameFully } from './viewChanges.ts';

export interface ForeignKeyChanges {
  readonly drop: readonly Step[];
  readonly add: readonly Step[];
  /** Those that are gone from the model, and stay in the database until a person asks for more. */
  readonly kept: readonly ForeignKey[];
}

export const changeForeignKeys = (jobs: Jobs, delta: Delta, surroundings: Surroundings): ForeignKeyChanges => {
  const { old, standing, renamed, present } = jobs;
  const { isKept, waits, isLate, needsHandwork, findReturning, describeDrop } = judgeForeignKeys(
    jobs,
    delta,
    surroundings,
  );
  const listKeys = (job: DdlJob, list: readonly RelationshipRecord[]): readonly ForeignKey[] =>
    list.flatMap(({ id }) => (isKept(id) ? [] : (findKey(job, id) ?? [])));
  const dropped = listKeys(old, delta.relationships.old)
    .filter(isActive)
    .map((key) => ({ key, states: describeDrop(key) }));
  const staying = dropped.filter(
    ({ key, states: { isActivated, losesData } }) =>
      !waits(key) && !(isActivated && (appliesDrops(present) || !losesData)),
  );

  const drop = ({ name, foreignKey, foreignTable }: ForeignKey): readonly Change[] => {
    const columns = foreignKey.map((part) => part.name);
    return present.provider.dropConstraint({ kind: 'FOREIGN KEY', name, columns, isActivated: true }, foreignTable);
  };
  const bring = (key: ForeignKey): readonly Change[] => {
    const added = add(present, key);
    if (needsHandwork(key)) return note('SCRIPTS___KEY_WITHOUT_PARENT', added.statement);
    const old = findReturning(key.properties.id);
    return old ? [add(renamed, old), ...withDrops([...drop(old), added])] : withDrops([added], isLate(key));
  };

  return {
    drop: dropped.flatMap(({ key, states }) =>
      at(
        key.foreignTable.schema,
        drop(key).map((change) => ({ ...change, ...states })),
      ),
    ),
    kept: staying.flatMap(({ key }) => findKey(standing, key.properties.id) ?? []),
    add: listKeys(present, delta.relationships.new).flatMap((key) => at(key.foreignTable.schema, bring(key))),
  };
};

const add = (job: DdlJob, key: ForeignKey): Change => {
  const { statement, isActivated } = job.provider.createForeignKey(key);
  if (!isActivated || !pairsOtherTypes(job, key)) {
    return { statement, isActivated, demand: { kind: 'foreign key', key } };
  }
  const name = `${nameFully(key.foreignTable)}.${key.name}`;
  job.warn?.(getText(undefined, 'SCRIPTS___NAMED_UNEQUAL_KEY', { name }));
  return { statement: `${getText(undefined, 'SCRIPTS___UNEQUAL_KEY')}\n${statement}`, isActivated: false };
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
