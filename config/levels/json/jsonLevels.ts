/*
 * Puts together the tabs of the model, containers, entities and views for the JSON target, mostly
 * from shared descriptors. What is specific to JSON is the draft of JSON Schema, which takes the
 * place of a database version, and a few more keywords on entities.
 */
import { equals } from '../../descriptors/conditions.ts';
import { jsonSchemaDrafts } from '../../descriptors/jsonSchemaDrafts.ts';
import type { LevelConfig } from '../../descriptors/levelConfig.ts';
import { entityDetails, containerDetails, detailsTab, viewDetails } from '../shared/detailLists.ts';
import { entityProperties } from '../shared/entityProperties.ts';
import { dbVendor, dbVersion, modelProperties } from '../shared/modelProperties.ts';
import { relationshipsTab } from '../shared/relationshipProperties.ts';

/**
 * The drafts are offered in reverse order. Since toReversed copies, the shared array keeps its
 * order for the adapters below, one per draft, each bound to the dbVersion it belongs to.
 */
export const jsonModelLevel: LevelConfig = [
  detailsTab([
    modelProperties.name,
    modelProperties.code,
    modelProperties.description,
    modelProperties.author,
    dbVendor('JSON'),
    {
      ...dbVersion(jsonSchemaDrafts.toReversed()),
      changeAction: 'changeModelPropertyWithAdapters',
      // Another draft has other keywords, so the application offers to convert the whole model.
      adapters: jsonSchemaDrafts.map((draft) => ({
        dependency: equals('dbVersion', draft),
        adapter: 'migrateJsonSchemaSpec',
      })),
    },
    modelProperties.version,
    modelProperties.syncId,
    modelProperties.lineage,
    modelProperties.vodaravoModelPaths,
    modelProperties.comments,
  ]),
  relationshipsTab,
];

export const jsonContainerLevel: LevelConfig = [detailsTab(containerDetails)];

/**
 * Inserts three keywords right after additionalProperties. The place is found by identity, so
 * entityDetails has to return that very object: with a copy, nothing would match and the three
 * would be missing without an error.
 */
export const jsonEntityLevel: LevelConfig = [
  detailsTab(
    entityDetails().flatMap((descriptor) =>
      descriptor === entityProperties.additionalProperties
        ? [
            descriptor,
            entityProperties.unevaluatedProperties,
            entityProperties.dependentSchemas,
            entityProperties.examplesComplex,
          ]
        : [descriptor],
    ),
  ),
];

export const jsonViewLevel: LevelConfig = [detailsTab(viewDetails)];
