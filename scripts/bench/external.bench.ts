/*
 * Times work on models that refer to another model, without files or a window: taking and updating
 * external definitions, creating an API model from a template, and replacing references by
 * attributes. The other model is generated in memory, and `toFile` wraps it as if it had been read
 * from `filePath`. What is generated or needed beforehand is created before the clock starts, and
 * the results are dropped except for a count of changes.
 */
import { atOnce } from '../../common/breathe.ts';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { createApiModel } from '../../modelling/api/apiModel.ts';
import { repairLinks } from '../../modelling/edits/repairLinks.ts';
import { updateExternalAndCrossTargetDefinitions } from '../../modelling/external/externalDefinitions.ts';
import type { ExternalModel } from '../../modelling/external/externalModel.ts';
import { replaceByAttributesAllExternalReferences } from '../../modelling/external/replaceByAttributes.ts';
import { getEmptyModel } from '../../modelling/items/newEntities.ts';
import { createLargeModel } from '../../testing/largeModel.ts';
import { formatTime, type Measure } from './measure.ts';

/**
 * Serves as the path of the external file, as the link to it and as the key in `files`, which have
 * to agree. The content is passed along, so the path needn't exist.
 */
const filePath = '/models/large.json';
const folders = { currentModelPath: '/models/mine.json', defaultModelPath: '' };
const toFile = (jsonData: Model): ExternalModel => ({ filePath, typeOfJson: 'quorvelanSchema', jsonData, target });

const updates: readonly Measure[] = [1250, 5000].map((count) => ({
  name: `${count} external definitions, each of which gets one more field`,
  run: async () => {
    const first = toFile(createLargeModel(count).model);
    // Plays the same file after a change. It has the same path as `first` but other content, which
    // gives the update something to find.
    const second = toFile(createLargeModel(count, 21).model);
    const start = performance.now();
    const model = createApiModel(
      { target, model: getEmptyModel(target) },
      { file: first, entities: first.jsonData.collections ?? [], link: { link: filePath } },
    );
    const made = performance.now();
    // The file is handed over as already loaded, so that no reading is measured.
    const files = { models: new Map([[filePath, second]]), failures: new Map() };
    const updated = updateExternalAndCrossTargetDefinitions({ target, model, files, folders });
    // The result isn't used, but the step counts towards the second time, which is only taken
    // below.
    repairLinks({ target, model: updated.model }, model);

    return `${formatTime(made - start)} to take them; ${formatTime(performance.now() - made)} to update ${updated.changedIds.length}`;
  },
}));

/**
 * The path leads from the model's id over the id of its definitions to the definition:
 * `referTo('body', 'page')` gives `template`, `block`, `page`, which is `EntityPage`. It has to be
 * kept in step with the ids in `template`.
 */
const referTo = (name: string, ref: string): Field => ({
  id: `${name} ${ref}`,
  type: 'reference',
  name,
  ref,
  refType: 'model',
  refIdPath: ['template', 'block', ref],
});

/**
 * A small API with a chain of references: the request `get` refers to `page`, which in turn refers
 * to `entity`. The empty model is spread first, so that the properties below replace its own.
 */
const template: Model = {
  ...getEmptyModel(target),
  id: 'template',
  buckets: [{ id: 'path', name: '/entities', collectionIds: ['get'] }],
  collections: [{ id: 'get', collectionName: 'get', bucketId: 'path', properties: [referTo('body', 'page')] }],
  definitions: {
    id: 'block',
    type: 'definitions',
    properties: [
      { id: 'entity', name: 'Entity', type: 'document', properties: [] },
      { id: 'page', name: 'EntityPage', type: 'document', properties: [referTo('first', 'entity')] },
    ],
  },
};

const templates: readonly Measure[] = [1250, 5000].map((count) => ({
  name: `an API model of ${count} entities, with a template`,
  run: async () => {
    const file = toFile(createLargeModel(count).model);
    const { collections: entities = [], relationships } = file.jsonData;
    const start = performance.now();
    // This source has no `link`, unlike those of the other two groups.
    createApiModel({ target, model: template }, { file, entities, relationships });
    return formatTime(performance.now() - start);
  },
}));

const replacements: readonly Measure[] = [1250, 5000].map((count) => ({
  name: `${count} references to external definitions, replaced by attributes`,
  run: async () => {
    const file = toFile(createLargeModel(count).model);
    const { collections: entities = [], relationships } = file.jsonData;
    const source = { file, entities, relationships, link: { link: filePath } };
    // Creating the model with its references is preparation, so it happens before the clock
    // starts.
    const model = createApiModel({ target, model: template }, source);
    const start = performance.now();
    // The replacement runs first, and `repairLinks` then receives its result along with the model
    // as it was before. The time covers both.
    repairLinks({ target, model: atOnce(replaceByAttributesAllExternalReferences({ target, model })) }, model);
    return formatTime(performance.now() - start);
  },
}));

export const measures = [...updates, ...templates, ...replacements];
