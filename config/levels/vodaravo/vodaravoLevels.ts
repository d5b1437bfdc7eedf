/*
 * Puts together the tabs shown at the model, container, entity and view levels. Each level has one
 * details tab built from the shared lists, and the model adds the tab of relationships and drops
 * one shared descriptor.
 */
import type { LevelConfig } from '../../descriptors/levelConfig.ts';
import { collectionDetails, containerDetails, dbDetails, detailsTab, viewDetails } from '../shared/detailLists.ts';
import { modelProperties } from '../shared/modelProperties.ts';
import { relationshipsTab } from '../shared/relationshipProperties.ts';

/** Other models derive from a polyglot model; it derives from none. */
export const vodaravoModelLevel: LevelConfig = [
  detailsTab(dbDetails('Vodaravo').filter((descriptor) => descriptor !== modelProperties.vodaravoModelPaths)),
  relationshipsTab,
];

export const vodaravoContainerLevel: LevelConfig = [detailsTab(containerDetails)];

export const vodaravoEntityLevel: LevelConfig = [detailsTab(collectionDetails())];

export const vodaravoViewLevel: LevelConfig = [detailsTab(viewDetails)];
