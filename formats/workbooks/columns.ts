import { memoize } from '../../common/memoize.ts';
import type { ConfigTab } from '../../config/descriptors/levelConfig.ts';
import type { DescriptorOption, PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getOptionValue } from '../../config/descriptors/search.ts';
import { checkFeature, checkNestingFeature } from '../../config/features/features.ts';
import { getDiagramViewProperties } from '../../config/levels/drawnItems.ts';
import { getConfigStructureByItemAndCategory, getPropertiesOfTab } from '../../config/levels/itemProperties.ts';
import {
  getContainerLevel,
  getEntityLevel,
  getFieldLevel,
  getModelLevel,
  getViewLevel,
} from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { getChildType, isTechnicalType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { hasRelationshipLevels } from '../../modelling/relationships/rules.ts';
import { modelSheets, type ModelSheet } from './sheetNames.ts';

/** A property as a column. */
export interface Column {
  readonly title: string;
  readonly keyword: string;
  /** The record of the item that contains the property. */
  readonly parentObject?: string | undefined;
  /** The tab of the properties pane. Nothing for columns that every workbook has. */
  readonly tab?: string | undefined;
  /** For fields: the types that have the property. */
  readonly types?: ReadonlySet<string>;
  /**
   * The descriptors of the property, several if types have different inputs for it. None for columns that only
   * workbooks have.
   */
  readonly descriptors: readonly PropertyDescriptor[];
  /** Whether an import ignores the column, because other sheets or the application determine its values. */
  readonly isIgnored?: boolean;
  /** Whether the property is about how a diagram view draws an object, and so belongs to the layout. */
  readonly isOfBox?: boolean;
}

/** The text of a choice in a cell. */
export const getChoiceValue = (option: DescriptorOption): string => String(getOptionValue(option));

export const attributeSheets: ReadonlySet<ModelSheet> = new Set([
  'entityAttributes',
  'viewAttributes',
  'relationshipAttributes',
  'definitions',
]);

/** The sheets of a target, with all their possible columns. */
export const getAllColumns = memoize(
  (target: TargetConfigs): ReadonlyMap<ModelSheet, readonly Column[]> =>
    new Map(
      modelSheets
        .filter((sheet) => hasSheet(target, sheet))
        .map((sheet) => [
          sheet,
          withOwnTitles(attributeSheets.has(sheet) ? listFieldColumns(target) : listColumns(target, sheet)),
        ]),
    ),
);

const hasSheet = (target: TargetConfigs, sheet: ModelSheet): boolean => {
  if (sheet === 'views' || sheet === 'viewAttributes') return checkFeature(target, 'views.enabled');
  if (sheet === 'relationshipAttributes') return checkFeature(target, 'relationships.hasData');
  return sheet !== 'relationships' || !checkFeature(target, 'disableRelationships');
};

const systemColumn = (title: string, keyword: string, isIgnored = false): Column => ({
  title,
  keyword,
  descriptors: [],
  ...(isIgnored && { isIgnored }),
});

const guid = systemColumn('GUID', 'id');

const listColumns = (target: TargetConfigs, sheet: ModelSheet): readonly Column[] => {
  const properties = getTabs(target, sheet).flatMap((tab) =>
    tab.structure.filter(isShownAsColumn).map((descriptor) => toColumn(descriptor, tab)),
  );
  const merged = mergeColumns([...properties, ...(sheet === 'entities' ? listLimitColumns(target) : [])]);
  if (sheet === 'relationships' && hasRelationshipLevels(target))
    return [guid, ...merged, systemColumn('Level', 'level')];
  // The query contains this value, but scripts also need it separately.
  if (sheet === 'views' && !merged.some(({ keyword }) => keyword === 'viewOn'))
    return [guid, ...merged, systemColumn('View on', 'viewOn')];
  return sheet === 'diagramViews'
    ? [
        guid,
        ...merged,
        systemColumn('Entity ID', 'entityId'),
        systemColumn('Entity name', 'entityName'),
        ...listBoxColumns(target),
      ]
    : [guid, ...merged];
};

/**
 * Entities get these limits from schemas. The properties pane shows them only for fields that are documents, so the
 * descriptors are those of such fields.
 */
const listLimitColumns = (target: TargetConfigs): readonly Column[] => {
  const level = getFieldLevel(target);
  const hasDocuments = getTabs(target, 'entities').some(({ structure }) =>
    structure.some(({ fieldKeyword }) => fieldKeyword === 'additionalProperties'),
  );
  const ofDocuments = hasDocuments ? level.structure[getChildType(target, 'document') ?? 'document'] : undefined;
  return (ofDocuments ?? [])
    .filter(({ fieldKeyword = '' }) => entityLimits.has(fieldKeyword))
    .map((descriptor) => toColumn(descriptor, { tabName: level.tabName }));
};

const entityLimits: ReadonlySet<string> = new Set(['minProperties', 'maxProperties', 'propertyNames']);

/** The properties pane shows these with the object, for the diagram in front. */
const listBoxColumns = (target: TargetConfigs): readonly Column[] =>
  getEntityLevel(target).flatMap((tab) =>
    tab.structure
      .filter(({ changeAction = '' }) => keptInLayout.has(changeAction))
      .map((descriptor) => ({ ...toColumn(descriptor, tab), isOfBox: true })),
  );

/** The tabs of the properties pane for the objects of a sheet. */
const getTabs = (target: TargetConfigs, sheet: ModelSheet): readonly ConfigTab[] => {
  switch (sheet) {
    case 'model':
      // The second tab is about relationships, which have their own sheet.
      return getModelLevel(target).toSpliced(1, 1);
    case 'containers':
      return getContainerLevel(target);
    case 'entities':
      return getEntityLevel(target).map((tab, index) =>
        index === 0 && checkNestingFeature(target, 'hasMultipleParents')
          ? { ...tab, structure: tab.structure.filter(({ fieldKeyword }) => fieldKeyword !== 'parentCollection') }
          : tab,
      );
    case 'views':
      return getViewLevel(target);
    case 'relationships':
      return [
        {
          tabName: getTargetText(target, 'PROPERTIES_PANE___TAB_DETAILS'),
          structure: getConfigStructureByItemAndCategory({ target, item: {}, category: 'relationship' }),
        },
      ];
    case 'diagramViews':
      return [
        {
          tabName: getTargetText(target, 'PROPERTIES_PANE___TAB_DETAILS'),
          structure: getDiagramViewProperties(target),
        },
      ];
    default:
      return [];
  }
};

const isShownAsColumn = ({ fieldKeyword, fieldType, hidden, changeAction = '' }: PropertyDescriptor): boolean =>
  Boolean(fieldKeyword) &&
  !hidden &&
  !kindsWithoutValue.has(fieldType) &&
  !keptElsewhere.has(fieldKeyword ?? '') &&
  !keptInLayout.has(changeAction);

const kindsWithoutValue: ReadonlySet<string> = new Set(['dynamic', 'empty', 'title', 'multipleLabel', 'referencePath']);

/** Properties that have their own rows and sheets, texts that the pane generates, and links to other models. */
const keptElsewhere: ReadonlySet<string> = new Set([
  'properties',
  'relationships',
  'subclassRelationships',
  'refPath',
  'vodaravoModelPaths',
]);

const keptInLayout: ReadonlySet<string> = new Set([
  'changeCollectionOption',
  'changeCollectionColorOption',
  'changeModelColorOption',
]);

const toColumn = (descriptor: PropertyDescriptor, { tabName, customTab }: Omit<ConfigTab, 'structure'>): Column => {
  const { fieldKeyword: keyword = '', propertyNameFull, fieldName, parentObject } = descriptor;
  const title = propertyNameFull || fieldName || keyword;
  return {
    title: customTab ? `${tabName}.${title}` : title,
    keyword,
    parentObject,
    tab: tabName,
    descriptors: [descriptor],
  };
};

/** The relationships' own sheet, and the keys of the entities, have the same values. */
const ignoredKeywords: ReadonlySet<string> = new Set([
  'foreignCollection',
  'foreignField',
  'relationshipName',
  'relationshipType',
  'cardinality',
]);

const keyOf = ({ keyword, parentObject = '' }: Column): string => `${parentObject}/${keyword}`;

/** Merges properties that differ by type or condition, but are the same for a person who fills them in. */
const mergeColumns = (columns: readonly Column[]): readonly Column[] =>
  [...Map.groupBy(columns, keyOf).values()].flatMap((same) => {
    const [first] = same;
    if (!first) return [];
    const types = same.flatMap((column) => [...(column.types ?? [])]);
    return {
      ...first,
      descriptors: [...new Set(same.flatMap(({ descriptors }) => descriptors))],
      ...(types.length > 0 && { types: new Set(types) }),
    };
  });

/** Makes titles unique, since spreadsheets and people identify columns by them. */
const withOwnTitles = (columns: readonly Column[]): readonly Column[] => {
  const taken = new Set<string>();
  return columns.map((column) => {
    const { title, keyword, parentObject } = column;
    const free =
      [title, `${title} (${keyword})`, `${title} (${parentObject}.${keyword})`].find(
        (each) => !taken.has(each.toLowerCase()),
      ) ?? title;
    taken.add(free.toLowerCase());
    return free === title ? column : { ...column, title: free };
  });
};

/** The types that contain data, and so have properties that can be chosen. */
export const getDataTypes = (target: TargetConfigs): readonly string[] =>
  Object.keys(getFieldLevel(target).structure).filter((type) => !isTechnicalType(type) && !type.startsWith('___'));

const listFieldColumns = (target: TargetConfigs): readonly Column[] => {
  const level = getFieldLevel(target);
  const details = { tabName: level.tabName };
  const dataTypes = getDataTypes(target);
  // The titles come from the types that contain data.
  const properties = [...new Set([...dataTypes, ...Object.keys(level.structure)])].flatMap((type) =>
    [
      ...(level.structure[type] ?? []).filter(isShownAsColumn).map((descriptor) => toColumn(descriptor, details)),
      ...(level.tabs ?? []).flatMap((tab) =>
        getPropertiesOfTab(tab, type)
          .filter(isShownAsColumn)
          .map((descriptor) => toColumn(descriptor, tab)),
      ),
    ].map((column) => ({
      ...column,
      types: new Set([type]),
      ...(typeKeywords.has(column.keyword) && { keyword: 'type' }),
      ...(ignoredKeywords.has(column.keyword) && { isIgnored: true }),
    })),
  );
  const own = mergeColumns(properties);
  const names = own.filter(({ keyword }) => keyword === 'name');
  const others = own.filter(({ keyword }) => keyword !== 'name');
  const known = new Set(own.map(({ keyword }) => keyword));
  return inUsualOrder([
    guid,
    ...names,
    systemColumn('Entity ID', 'entityId'),
    systemColumn('Entity name', 'entityName'),
    ...others,
    ...fieldFlags.filter(({ keyword }) => !known.has(keyword)),
  ]);
};

const typeKeywords: ReadonlySet<string> = new Set(['type', 'childType']);

/** These say what a field is, beside its type. Without them, a row makes another field. */
export const fieldFlags: readonly Column[] = [
  systemColumn('Is Pattern attribute', 'isPatternField'),
  { ...systemColumn('Multiple types', 'multipleTypes'), types: new Set(['multiple']) },
  systemColumn('Reference Id Path', 'refIdPath'),
  systemColumn('Primary Key', 'primaryKey'),
  systemColumn('Conditional item', 'conditional'),
  systemColumn('$ref', '$ref'),
  systemColumn('Choice', 'choice'),
  systemColumn('Reference type', 'refType'),
];

/** Places each column directly behind the one that is named with it here. */
const neighbours: readonly (readonly [keyword: string, after: string])[] = [
  ['code', 'entityName'],
  ['type', 'code'],
  ['mode', 'type'],
  ['subtype', 'type'],
  ['required', 'type'],
  ['primaryKey', 'required'],
  ['description', 'primaryKey'],
];

const inUsualOrder = (columns: readonly Column[]): readonly Column[] => {
  const ordered = [...columns];
  for (const [keyword, after] of neighbours) {
    const from = ordered.findIndex((column) => column.keyword === keyword);
    if (from < 0 || !ordered.some((column) => column.keyword === after)) continue;
    const moved = ordered.splice(from, 1);
    ordered.splice(ordered.findIndex((column) => column.keyword === after) + 1, 0, ...moved);
  }
  return ordered;
};
