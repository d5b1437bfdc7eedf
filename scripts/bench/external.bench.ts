import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { createApiModel } from '../../modelling/api/apiModel.ts';
import { settleLinks } from '../../modelling/edits/settleLinks.ts';
import { updateExternalAndCrossTargetDefinitions } from '../../modelling/external/externalDefinitions.ts';
import type { ExternalModel } from '../../modelling/external/externalModel.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { formatTime, type Measure } from './measure.ts';

const filePath = '/models/large.json';
const folders = { currentModelPath: '/models/mine.json', defaultModelPath: '' };
const toFile = (jsonData: Model): ExternalModel => ({ filePath, typeOfJson: 'quorvelanSchema', jsonData, target });

export const measures: readonly Measure[] = [1250, 5000].map((count) => ({
  name: `${count} external definitions, each of which gets one more field`,
  run: async () => {
    const [first, second] = [toFile(createLargeModel(count).model), toFile(createLargeModel(count, 21).model)];
    const start = performance.now();
    const model = createApiModel(
      { target, model: getEmptyModel(target) },
      { file: first, entities: first.jsonData.collections ?? [], link: { link: filePath } },
    );
    const made = performance.now();
    const files = { models: new Map([[filePath, second]]), failures: new Map() };
    const updated = updateExternalAndCrossTargetDefinitions({ target, model, files, folders });
    settleLinks({ target, model: updated.model }, model);

    return `${formatTime(made - start)} to take them; ${formatTime(performance.now() - made)} to update ${updated.changedIds.length}`;
  },
}));
