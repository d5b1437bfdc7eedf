/**
 * What the dictionary calls the kinds of things that a model is made of. It brings most of these names itself; those
 * that it lacks are created before the first model is published.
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
 * Where data comes from is told by mapping specifications, in a domain of their own. That needs a feature of the
 * dictionary, stewardship, which brings these types: they are never created.
 */
export const stewardship = { assetType: assetTypes.mapping, domainType: 'Mapping Domain' } as const;

export const getMappingDomainName = (domain: string): string => `${domain} Mappings`;

export const isLineage = (kind: AssetKind | RelationKind | ComplexRelationKind): boolean =>
  kind === 'mapping' || kind === 'containerLineage';

/** Each leads from its source to its target, which may be the part or the whole. */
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
  /** From the container of a polyglot model to that of a model which derives from it. */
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
  /** The end at which the whole stands; at the other stand its parts. Lineage has none. */
  readonly whole: 'source' | 'target' | undefined;
}

export type RelationKind = keyof typeof relationTypes;

/** A complex relation joins three assets: both ends, and the one that tells what joins them. */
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
  /** What a column is filled from. */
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
  /** The kind of asset at each leg, and the leg's role. */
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
  /** JSON. */
  | 'SCRIPT';

export interface AttributeType {
  readonly name: string;
  readonly kind: AttributeKind;
  /** Of lists. */
  readonly allowedValues?: readonly string[];
}

/** An attribute of an asset that is a property of the model's object. */
export interface AttributeEntry extends AttributeType {
  readonly propertyKeyword: string;
}

/** Its keyword stands for all properties that have no attribute of their own. */
export const otherProperties: AttributeEntry = {
  name: 'QZV Properties',
  kind: 'SCRIPT',
  propertyKeyword: 'otherProperties',
};

/** Types of this name are the application's own. Nobody else writes their attributes. */
export const ownPrefix = 'QZV ';

/** By these, an asset is found again when its object has another name, and left out when it has none any more. */
export const tellingAttributes = {
  id: 'QZV Identifier',
  model: 'QZV Model',
  modelName: 'QZV Model Name',
  removed: 'QZV Removed',
} as const;

/** People write theirs in the dictionary, too. */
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

/** For people. Columns have it from their tables. */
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
    // The dictionary stores whether a column may be empty.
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
