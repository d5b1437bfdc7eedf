import { memoizeWith } from '../../../../../common/memoize.ts';
import type { Entity } from '../../../../../model/entity.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList } from '../../../../../model/lists.ts';
import type { Model } from '../../../../../model/model.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { describeForeignKey, describeTable } from '../../describeTable.ts';
import type { DdlJob } from '../../provider.ts';
import type { ForeignKey, Table } from '../../sqlObjects.ts';
import { renameInExpressions } from '../../renameInExpressions.ts';
import { getInterimModels } from './interimModels.ts';

/** The states of the database during the script, each with a model that describes it. */
export interface Jobs {
  readonly old: DdlJob;
  /** The state in which schemas have their new names. */
  readonly inNewSchemas: DdlJob;
  /** The state in which tables and columns have their new names, too. */
  readonly renamed: DdlJob;
  readonly present: DdlJob;
}

/** The keys and checks of existing tables are written as separate statements. */
export const withSeparateKeys = (job: DdlJob): DdlJob => {
  const choices = { ...job.options.scriptGenerationOptions };
  for (const keyword of ['primaryKeys', 'uniqueKeys', 'checkConstraints']) choices[keyword] = 'separate';
  return { ...job, options: { ...job.options, scriptGenerationOptions: choices } };
};

export const createJobs = (given: DdlJob, delta: Delta): Jobs => {
  const job = withSeparateKeys(given);
  const { inNewSchemas, renamed } = getInterimModels(delta);
  const [before, now] = [indexById(delta.entities.old), indexById(delta.new.collections)];
  // Checks and computed columns that were removed for the change must come back with the new names.
  const rename = (entity: Entity): Entity =>
    renameInExpressions(entity, {
      before: before.get(entity.id),
      now: now.get(entity.id),
      quote: (_, name) => job.provider.quoteName(name, { properties: entity }),
    });
  const withRenamedExpressions = (model: Model): Model => ({
    ...model,
    collections: mapList(model.collections ?? [], rename),
  });
  const findKeyFault: DdlJob['findKeyFault'] = ({ keyFault }) => (keyFault?.lostActions ? undefined : keyFault?.reason);
  const state = { ...job, findKeyFault, isUpdate: true, hasFunctions: true };
  const withModel = (model: Model): DdlJob => ({ ...state, model });
  return {
    old: withModel(delta.old),
    inNewSchemas: withModel(inNewSchemas),
    renamed: withModel(withRenamedExpressions(renamed)),
    present: withModel(withRenamedExpressions(delta.new)),
  };
};

export const findEntity = ({ model }: DdlJob, id: Id): Entity => {
  const entity = indexById(model.collections).get(id);
  if (!entity) throw new Error(`The delta model lacks the entity ${id}`);
  return entity;
};

export const findKey = (job: DdlJob, id: Id): ForeignKey | undefined => {
  const relationship = indexById(job.model.relationships).get(id);
  return relationship && describeForeignKey(job, relationship);
};

export const describeOne = (job: DdlJob, id: Id): Table => describeEntity(findEntity(job, id), job);

const describeEntity = memoizeWith((entity: Entity, job: DdlJob): Table => describeTable(job, entity));
