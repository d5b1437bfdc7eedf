/** The values of features that a target doesn't set. All ordinary features are listed here. */
export const defaultFeatures = {
  // Fields and types
  disablePatternField: false,
  disableMultipleTypes: false,
  disableMultipleNonScalarTypes: true,
  velmarixHasRequiredPatternField: false,
  disableChoices: false,
  useChoicesAsStructureTypes: false,
  enhancedChoices: false,
  enableJsonType: false,
  useJsonTypesWithComplexTypes: false,
  enableArrayItemName: false,
  disableChildren: false,
  validateMultipleDefaultByFirstType: false,
  hideDisabledAttributeTypes: false,
  showReferenceDefinitionNameInsteadOfType: false,
  restrictNestedFieldsAsPrimaryKey: true,
  fieldLevelEncryption: false,
  partitionKeys: { disableDelete: false, availableDataTypes: false },
  disableJsonDataMaxLength: false,

  // Entities, containers, names and views
  nestedCollections: false,
  enableArrayCollections: false,
  views: false,
  initNewModelWithDefaultBucket: false,
  tabsOrder: [],
  disableNamingConvention: false,
  openModelDefinitionsTabIfNoCollections: false,
  logicalDataDictionaryModel: false,

  // Relationships and graphs
  graphDB: false,
  allowGraphAndERDiagrams: false,
  disableRelationships: false,
  relationships: {
    connectOnEntityLevel: false,
    connectOnFieldLevel: false,
    hasData: false,
    compositeRelationships: false,
    definitionRelationships: false,
    entityNameSeparator: '_',
  },
  supportInferRelationships: false,
  discoverRelationships: false,

  // Definitions
  disableDefinitions: { internal: false, external: false },
  erdDefinitions: { enabled: false, propertyNames: [] },
  definitionSources: { multipleSources: false },
  externalDefinitionsFromTargetSchema: false,
  disableReplaceByAttributes: false,
  disablePickFromFieldList: false,

  // Diagrams and display
  enableErdToggle: false,
  displayOptions: { hideNonNullableAttributes: false },
  disableJsonPreview: false,

  // Forward engineering
  enableForwardEngineering: {
    jsonDocument: true,
    jsonSchema: true,
    excel: true,
    plugin: false,
    ddl: false,
    apiSchema: true,
    dbt: false,
    archimate: true,
  },
  forwardEngineering: { jsonSchema: { keepParentType: false }, jsonData: { enableBson: false } },
  FEScriptCommentsSupported: false,

  // Reverse engineering
  enableReverseEngineering: true,
  disableReverseEngineering: false,
  reverseMissedJsonPropertyAsNull: false,
  enableReverseEngineeringDetectionSchemaByContent: false,
  enableREQueryAndSortCriteria: false,
  enableReversingDateTypeAsISODate: false,
  enableFetchSystemEntitiesCheckbox: false,
  enableReFromViewPipeline: false,
  reverseSchemaIntoOneColumn: false,
  collapseEntityAttributesInRE: false,
  enableUsingIndexInSort: false,

  // Derived models, normalization and interchange
  disableDenormalization: false,
  enableComplexTypesNormalization: false,
  vodaravo: { disableDeriveFromVodaravoModel: false, disableConvertToVodaravoModel: false },
  jsonSchemaSpec: null,
  disableCollibraDataDictionary: false,
} as const;
