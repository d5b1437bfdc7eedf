/*
 * Decides whether a script includes sample data, and gives writers a copy of their job and entity
 * without deactivated fields, leaving the originals as they are.
 */
import { memoizeWith } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { filterEntity, filterModelDeactivatedItems, getLostDefinitionIds } from './deactivated.ts';
import type { ScriptJob } from './writer.ts';

export const includesSamples = ({ options }: ScriptJob): boolean =>
  options.additionalOptions?.['includeSamples'] === true;

export const samplesTitle = 'Sample data';

/** Writers that comment also get deactivated fields, but their samples must not contain those. */
export const withoutDeactivatedFields = (job: ScriptJob, entity: Entity): readonly [ScriptJob, Entity] => [
  { ...job, model: filterOnce(job.model, job.target) },
  filterEntity(job.target, entity, getLostDefinitionIds(job.target, job.model)).filtered,
];

/**
 * Memoized, so that asking for several entities of the same model and target doesn't filter the
 * whole model each time.
 */
const filterOnce = memoizeWith((model: Model, target: TargetConfigs) => filterModelDeactivatedItems(target, model));
