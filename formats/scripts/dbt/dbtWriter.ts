import { getTargetText } from '../../../config/texts/getText.ts';
import type { Entity } from '../../../model/entity.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { toYaml } from '../../jsonSchema/texts.ts';
import { collectContainerData } from '../plugins/payloads.ts';
import type { ScriptJob, ScriptWriter } from '../../writing/writer.ts';
import { isPlainName } from './describeModels.ts';

/** Writes the properties of models in a dbt project. The target's plugin has the types and constraints. */
export const dbtWriter: ScriptWriter = {
  entity: (job, entity) => writeModels(job, [entity], []),
  view: (job, view) => writeModels(job, [], [view]),
  container: (job, { entities, views }) => writeModels(job, entities, views),
};

const writeModels = async (job: ScriptJob, entities: readonly Entity[], views: readonly View[]): Promise<string> => {
  const names = [...entities, ...views].map(getNameInDatabase);
  for (const entityName of names.filter((name) => !isPlainName(name))) {
    job.warn?.(getTargetText(job.target, 'MODAL_WINDOW___EXPORT_TO_DBT_WARNING_MESSAGE', { entityName }));
  }
  const { jsonSchema } = await collectContainerData(job, { entities, views });
  return toYaml(await job.callPlugin('describeDbtModels', { schemas: Object.values(jsonSchema) }));
};
