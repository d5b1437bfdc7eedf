/**
 * The dictionary's names for the types of assets in a model. Most of them exist already, and the others are created
 * before the first model is published.
 */
export const assetTypes = {
  container: 'Schema',
  entity: 'Table',
  view: 'Database View',
  attribute: 'Column',
  foreignKey: 'Foreign Key',
  foreignMaster: 'QZV Foreign Master',
  graphConnection: 'QZV Graph Connection',
  mapping: 'Mapping Specification',
} as const;

export type AssetKind = keyof typeof assetTypes;

/**
 * Mapping specifications describe where data comes from, in a domain of their own. They need a feature of the
 * dictionary, stewardship, which includes these types, so they are never created.
 */
export const stewardship = { assetType: assetTypes.mapping, domainType: 'Mapping Domain' } as const;

export const getMappingDomainName = (domain: string): string => `${domain} Mappings`;

export const isLineage = (kind: AssetKind | RelationKind | ComplexRelationKind): boolean =>
  kind === 'mapping' || kind === 'containerLineage';

/** Relations lead from their source to their target. Either end may be the part or the whole. */
export const relationTypes = {
  containerToEntity: { source: 'container', role: 'contains', target: 'entity', coRole: 'is part of', whole: 'source' },
  containerToView: { source: 'container', role: 'contains', target: 'view', coRole: 'is part of', whole: 'source' },
  entityToAttribute: { source: 'attribute', role: 'is part of', target: 'entity', coRole: 'contains', whole: 'target' },
  viewToAttribute: { source: 'attribute', role: 'is part of', target: 'view', coRole: 'contains', whole: 'target' },
  attributeToAttribute: {
    source: 'attribute',
    role: 'is part of',
    target: 'attribute',
    coRole: 'contains',
    whole: 'target',
  },
  /** From the container of a polyglot model to that of a model that derives from it. */
  containerLineage: {
    source: 'container',
    role: 'is source for',
    target: 'container',
    coRole: 'comes from',
    whole: undefined,
  },
} as const satisfies Readonly<Record<string, RelationType>>;

export interface RelationType {
  readonly source: AssetKind;
  readonly role: string;
  readonly target: AssetKind;
  readonly coRole: string;
  /** The end with the whole, while the other has its parts. Nothing for lineage. */
  readonly whole: 'source' | 'target' | undefined;
}

export type RelationKind = keyof typeof relationTypes;

/** A complex relation joins three assets: both ends, and one that describes the relation. */
export const complexRelationTypes = {
  foreignKey: {
    name: 'QZV Foreign Key Mapping',
    legs: { parent: ['attribute', 'parent'], relationship: ['foreignKey', 'key'], child: ['attribute', 'child'] },
    attribute: 'QZV Key Sequence',
  },
  foreignMaster: {
    name: 'QZV Foreign Master Mapping',
    legs: { parent: ['attribute', 'parent'], relationship: ['foreignMaster', 'key'], child: ['attribute', 'child'] },
    attribute: 'QZV Key Sequence',
  },
  graphConnection: {
    name: 'QZV Graph Connection Mapping',
    legs: {
      parent: ['entity', 'out of'],
      relationship: ['graphConnection', 'properties'],
      child: ['entity', 'into'],
    },
    attribute: 'QZV Implicitly bi-directional',
  },
  /** The source of a column. */
  mapping: {
    name: 'QZV Column Mapping',
    legs: {
      parent: ['attribute', 'source'],
      relationship: ['mapping', 'specification'],
      child: ['attribute', 'target'],
    },
    attribute: 'QZV Key Sequence',
  },
} as const satisfies Readonly<Record<string, ComplexRelationType>>;

export interface ComplexRelationType {
  readonly name: string;
  /** The type of asset at each end, and the role of the end. */
  readonly legs: Readonly<Record<Leg, readonly [AssetKind, string]>>;
  readonly attribute: string;
}

export type ComplexRelationKind = keyof typeof complexRelationTypes;

export type Leg = 'parent' | 'relationship' | 'child';

export type AttributeKind =
  | 'STRING'
  | 'BOOLEAN'
  | 'NUMERIC'
  | 'SINGLE_VALUE_LIST'
  | 'MULTI_VALUE_LIST'
  /** A text of JSON. */
  | 'SCRIPT';

export interface AttributeType {
  readonly name: string;
  readonly kind: AttributeKind;
  /** The choices of a list. */
  readonly allowedValues?: readonly string[];
}

/** An attribute for a property of the model's object. */
export interface AttributeEntry extends AttributeType {
  readonly propertyKeyword: string;
}

/** The attribute for all properties that don't have their own. */
export const otherProperties: AttributeEntry = {
  name: 'QZV Properties',
  kind: 'SCRIPT',
  propertyKeyword: 'otherProperties',
};

/** The prefix of the application's own types. Nobody else writes their attributes. */
export const ownPrefix = 'QZV ';

/**
 * Attributes by which an asset is found again after its object was renamed, and which are left out if they are empty.
 */
export const tellingAttributes = {
  id: 'QZV Identifier',
  model: 'QZV Model',
  modelName: 'QZV Model Name',
  removed: 'QZV Removed',
} as const;

/** People also write descriptions in the dictionary. */
export const descriptionAttribute = 'Description';

const ofAll: readonly AttributeEntry[] = [
  { name: descriptionAttribute, kind: 'STRING', propertyKeyword: 'description' },
  { name: 'QZV Comments', kind: 'STRING', propertyKeyword: 'comments' },
  { name: 'QZV Technical Name', kind: 'STRING', propertyKeyword: 'code' },
  { name: 'QZV Activated', kind: 'BOOLEAN', propertyKeyword: 'isActivated' },
  { name: tellingAttributes.id, kind: 'STRING', propertyKeyword: 'id' },
  { name: tellingAttributes.model, kind: 'STRING', propertyKeyword: 'modelId' },
  { name: tellingAttributes.removed, kind: 'BOOLEAN', propertyKeyword: 'isRemoved' },
  { name: 'QZV Position', kind: 'NUMERIC', propertyKeyword: 'position' },
  otherProperties,
];

/** The name of the model, for people. Columns have it by their tables. */
const modelName: AttributeEntry = {
  name: tellingAttributes.modelName,
  kind: 'STRING',
  propertyKeyword: 'modelName',
};

export const ownAttributes = {
  bucketLevel: [...ofAll, modelName, { name: 'QZV Model Link', kind: 'STRING', propertyKeyword: 'modelLink' }],
  collectionLevel: [...ofAll, modelName, { name: 'QZV View Script', kind: 'STRING', propertyKeyword: 'viewScript' }],
  relationshipLevel: ofAll,
  fieldLevel: [
    ...ofAll.filter(({ propertyKeyword }) => propertyKeyword !== 'position'),
    { name: 'Column Position', kind: 'NUMERIC', propertyKeyword: 'columnPosition' },
    { name: 'Data Type', kind: 'STRING', propertyKeyword: 'collibraDataType' },
    { name: 'Technical Data Type', kind: 'STRING', propertyKeyword: 'type' },
    { name: 'QZV Technical Type', kind: 'STRING', propertyKeyword: 'technicalType' },
    { name: 'QZV Reference', kind: 'STRING', propertyKeyword: 'refNamePath' },
    // The dictionary stores the opposite: whether a column may be empty.
    { name: 'Is Nullable', kind: 'BOOLEAN', propertyKeyword: 'required' },
    { name: 'Is Primary Key', kind: 'BOOLEAN', propertyKeyword: 'primaryKey' },
  ],
} as const satisfies Readonly<Record<string, readonly AttributeEntry[]>>;

export type Level = keyof typeof ownAttributes;

export const levelOfKind: Readonly<Record<AssetKind, Level>> = {
  container: 'bucketLevel',
  entity: 'collectionLevel',
  view: 'collectionLevel',
  attribute: 'fieldLevel',
  foreignKey: 'relationshipLevel',
  foreignMaster: 'relationshipLevel',
  graphConnection: 'relationshipLevel',
  mapping: 'relationshipLevel',
};
