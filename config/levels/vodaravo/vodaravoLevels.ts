import type { LevelConfig } from '../../descriptors/levelConfig.ts';
import { containerProperties } from '../shared/containerProperties.ts';
import { collectionDetails, dbDetails, detailsTab } from '../shared/detailLists.ts';
import { modelProperties } from '../shared/modelProperties.ts';
import { relationshipsTab } from '../shared/relationshipProperties.ts';
import { viewDetails } from '../shared/viewDetails.ts';

/** Other models derive from a polyglot model; it derives from none. */
export const vodaravoModelLevel: LevelConfig = [
  detailsTab(dbDetails('Vodaravo').filter((descriptor) => descriptor !== modelProperties.vodaravoModelPaths)),
  relationshipsTab,
];

export const vodaravoContainerLevel: LevelConfig = [
  detailsTab([
    containerProperties.name,
    containerProperties.code,
    containerProperties.isActivated,
    containerProperties.description,
    containerProperties.comments,
    containerProperties.assetUrl,
  ]),
];

export const vodaravoEntityLevel: LevelConfig = [detailsTab(collectionDetails())];

export const vodaravoViewLevel: LevelConfig = [detailsTab(viewDetails)];
