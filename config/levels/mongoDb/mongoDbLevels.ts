/*
 * Puts together what can be edited for MongoDB on four levels: model, container, entity and view.
 * Each level is a list of tabs, and detailsTab makes the first one from a list of descriptors.
 * Where a shared property needs other rules here, it is copied by spreading and then extended,
 * which leaves the shared object unchanged for other users.
 */
import { getCollationConfig } from './collation.ts';
import { exists } from '../../descriptors/conditions.ts';
import type { LevelConfig } from '../../descriptors/levelConfig.ts';
import { containerProperties } from '../shared/containerProperties.ts';
import { detailsTab } from '../shared/detailLists.ts';
import { dbVendor, dbVersion, modelProperties } from '../shared/modelProperties.ts';
import { relationshipsTab } from '../shared/relationshipProperties.ts';
import { viewProperties } from '../shared/viewProperties.ts';
import { mongoDbEntityDetails } from './entityDetails.ts';
import { mongoDbIndexesTab } from './indexes.ts';
import { mongoDbShardingTab } from './sharding.ts';
import { mongoDbEntityUsersTab, mongoDbUsersTab } from './users.ts';
import { mongoDbVersions } from './versions.ts';

export const mongoDbModelLevel: LevelConfig = [
  detailsTab([
    modelProperties.name,
    modelProperties.code,
    modelProperties.description,
    modelProperties.author,
    modelProperties.version,
    dbVendor('MongoDB'),
    dbVersion(mongoDbVersions),
    modelProperties.syncId,
    modelProperties.lineage,
    modelProperties.vodaravoModelPaths,
    modelProperties.comments,
  ]),
  relationshipsTab,
  mongoDbUsersTab,
];

/** Servers refuse databases with a longer name, or with one of these characters. */
const databaseName = (minLength: number) => ({ regex: `^[^/\\\\. "$*<>:|?]{${minLength},63}$` });

/**
 * Both names follow the same pattern and differ in the shortest length. For example, "shop_1" fits
 * both, "shop.eu" fits neither because of the dot, and an empty text fits only the code. A name of
 * 64 characters is too long.
 */
export const mongoDbContainerLevel: LevelConfig = [
  detailsTab([
    { ...containerProperties.name, validation: databaseName(1) },
    // A database may have no technical name.
    { ...containerProperties.code, validation: databaseName(0) },
    containerProperties.isActivated,
    {
      fieldName: 'PROPERTIES_PANE___ENABLE_SHARDING',
      fieldKeyword: 'enableSharding',
      fieldType: 'checkbox',
      changeAction: 'changeBucketProperty',
    },
    containerProperties.description,
    containerProperties.comments,
    containerProperties.assetUrl,
  ]),
];

export const mongoDbEntityLevel: LevelConfig = [
  detailsTab(mongoDbEntityDetails),
  mongoDbEntityUsersTab,
  mongoDbIndexesTab,
  mongoDbShardingTab,
];

/**
 * The pipeline is edited as text, so its rules ask for JSON before it is applied. The collation
 * properties get names of actions such as "changeViewLocale".
 */
export const mongoDbViewLevel: LevelConfig = [
  detailsTab([
    viewProperties.name,
    viewProperties.code,
    viewProperties.isActivated,
    viewProperties.schemaId,
    viewProperties.description,
    // A view is always in the database of its collection.
    { ...viewProperties.bucketId, disabledOnCondition: exists('viewOn') },
    viewProperties.viewOn,
    {
      ...viewProperties.pipeline,
      shouldValidate: true,
      validationRules: { beforeApply: true, shouldBeJson: true },
    },
    ...getCollationConfig('changeView'),
    viewProperties.additionalProperties,
    viewProperties.comments,
    viewProperties.assetUrl,
  ]),
];
