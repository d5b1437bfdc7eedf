import { exists } from '../../descriptors/conditions.ts';
import type { ConfigTab } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import { containerProperties } from './containerProperties.ts';
import { entityProperties } from './entityProperties.ts';
import { dbVendor, modelProperties } from './modelProperties.ts';
import { viewProperties } from './viewProperties.ts';

/** The first tab of a level. */
export const detailsTab = (structure: readonly PropertyDescriptor[]): ConfigTab => ({
  tabName: 'PROPERTIES_PANE___TAB_DETAILS',
  structure,
});

export interface EntityDetailOptions {
  /** An entity may be a list of documents. */
  readonly hasArrayEntities?: boolean;
  /** Entities may stand inside others, under one parent or under several. */
  readonly nesting?: keyof typeof nestingProperties;
}

/** What entities of every target have. Plugins add their own properties to it. */
export const entityDetails = ({
  hasArrayEntities = false,
  nesting = 'none',
}: EntityDetailOptions = {}): readonly PropertyDescriptor[] => [
  entityProperties.name,
  entityProperties.code,
  entityProperties.isActivated,
  entityProperties.schemaId,
  entityProperties.description,
  ...(hasArrayEntities ? [entityProperties.type] : []),
  entityProperties.bucketId,
  ...nestingProperties[nesting],
  entityProperties.additionalProperties,
  entityProperties.fakerFunction,
  entityProperties.comments,
  entityProperties.assetUrl,
  entityProperties.collibraMetadata,
];

const nestingProperties = {
  none: [],
  oneParent: [entityProperties.parentCollection, entityProperties.virtualChildCollection],
  severalParents: [
    entityProperties.parentCollections,
    entityProperties.parentCollection,
    entityProperties.virtualChildCollection,
  ],
  // The first one makes it a subtype, and the others are added to that.
  supertypes: [
    entityProperties.parentCollection,
    { ...entityProperties.parentCollections, dependency: exists('parentCollection') },
    entityProperties.virtualChildCollection,
  ],
} satisfies Record<string, readonly PropertyDescriptor[]>;

/** What models of every target have. */
export const dbDetails = (vendor: string): readonly PropertyDescriptor[] => [
  modelProperties.name,
  modelProperties.code,
  modelProperties.description,
  modelProperties.author,
  dbVendor(vendor),
  modelProperties.version,
  modelProperties.syncId,
  modelProperties.lineage,
  modelProperties.vodaravoModelPaths,
  modelProperties.comments,
];

/** What containers of every target have. */
export const containerDetails: readonly PropertyDescriptor[] = [
  containerProperties.name,
  containerProperties.code,
  containerProperties.isActivated,
  containerProperties.description,
  containerProperties.comments,
  containerProperties.assetUrl,
];

/** What views have where the target gives them nothing of its own. */
export const viewDetails: readonly PropertyDescriptor[] = [
  viewProperties.name,
  viewProperties.code,
  viewProperties.isActivated,
  viewProperties.schemaId,
  viewProperties.description,
  viewProperties.bucketId,
  viewProperties.additionalProperties,
  viewProperties.comments,
  viewProperties.assetUrl,
];
