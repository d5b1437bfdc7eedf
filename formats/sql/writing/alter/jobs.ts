import type { Entity } from '../../../../model/entity.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import type { Model } from '../../../../model/model.ts';
import type { Delta } from '../../../delta/delta.ts';
import { describeTable } from '../describeTable.ts';
import type { DdlJob, Table } from '../provider.ts';
import { followRenames } from './followRenames.ts';
import { getStandingModels } from './standingModels.ts';

/** The states that a database passes through, each with the model that describes it. */
export interface Jobs {
  readonly old: DdlJob;
  /** Schemas have their new names. */
  readonly standing: DdlJob;
  /** Tables and columns have them as well. */
  readonly renamed: DdlJob;
  readonly present: DdlJob;
}

/** The keys and checks of tables that stand are statements of their own. */
export const createJobs = (job: DdlJob, delta: Delta): Jobs => {
  const choices = { ...job.options.scriptGenerationOptions };
  for (const keyword of ['primaryKeys', 'uniqueKeys', 'checkConstraints']) choices[keyword] = 'separate';
  const options = { ...job.options, scriptGenerationOptions: choices };
  const { standing, renamed } = getStandingModels(delta);
  const follow = followRenames(delta, job.provider);
  const withFollowers = (model: Model): Model => ({ ...model, collections: mapList(model.collections ?? [], follow) });
  const withModel = (model: Model): DdlJob => ({ ...job, options, model });
  return {
    old: withModel(delta.old),
    standing: withModel(standing),
    renamed: withModel(withFollowers(renamed)),
    present: withModel(withFollowers(delta.new)),
  };
};

export const findEntity = ({ model }: DdlJob, id: Id): Entity => {
  const entity = indexById(model.collections).get(id);
  if (!entity) throw new Error(`The delta model lacks the entity ${id}`);
  return entity;
};

export const describeOne = (job: DdlJob, id: Id): Table => describeTable(job, findEntity(job, id));
