/*
 * Builds an API model from a one-edge graph with a link, so the edge's fields land in an external
 * definition, and checks that the path stored there leads back to the edge.
 */
import { expect, test } from 'vitest';
import { jsonTarget as target } from '../../config/builtInTargets.ts';
import { createNetwork, networkTarget } from '../../testing/graphPlugin.ts';
import type { ExternalModel } from '../external/externalModel.ts';
import { locateInFile } from '../external/findModelItem.ts';
import { getEmptyModel } from '../items/newEntities.ts';
import { createApiModel } from './apiModel.ts';

test('an edge of a graph becomes a schema that finds it again', () => {
  const { model: jsonData } = createNetwork(['Person', 'Film'], ['Person ACTED_IN Film']);
  const file: ExternalModel = {
    filePath: '/films.json',
    typeOfJson: 'quorvelanSchema',
    jsonData,
    target: networkTarget,
  };
  const entities = jsonData.graphConnections ?? [];

  const made = createApiModel(
    { target, model: getEmptyModel(target) },
    { file, entities, link: { link: 'films.json' } },
  );

  const [schema] = made.externalDefinitions?.properties ?? [];
  expect(schema).toMatchObject({
    name: 'ACTED_IN',
    childType: 'object',
    properties: [{ name: 'since', type: 'string' }],
  });
  // The check is by identity: the lookup has to return the very object held in jsonData, so an
  // equal copy would fail.
  expect(locateInFile(file, { fieldRelativePath: schema?.fieldRelativePath ?? '' })?.item).toBe(entities[0]);
});
