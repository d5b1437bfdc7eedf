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
  /** Whether an entity may be a list of documents. */
  readonly hasArrayEntities?: boolean;
  /** Set if entities may be nested inside of others, with one parent or several. */
  readonly nesting?: keyof typeof nestingProperties;
}

/** Properties of entities in every target. Plugins add their own. */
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
  // The first supertype makes the entity a subtype, and the others are added to that.
  supertypes: [
    entityProperties.parentCollection,
    { ...entityProperties.parentCollections, dependency: exists('parentCollection') },
    entityProperties.virtualChildCollection,
  ],
} satisfies Record<string, readonly PropertyDescriptor[]>;

/** Properties of models in every target. */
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

/** Properties of containers in every target. */
export const containerDetails: readonly PropertyDescriptor[] = [
  containerProperties.name,
  containerProperties.code,
  containerProperties.isActivated,
  containerProperties.description,
  containerProperties.comments,
  containerProperties.assetUrl,
];

/** Properties of views, if the target adds none. */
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
