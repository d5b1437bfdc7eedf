/*
 * Finds the flat list of property descriptors for an item, given its category and, for fields, its
 * type. A request goes to one of two memoized lookups, with or without system tabs, and each of
 * them keeps a map of finished lists per target. On a miss, collectProperties picks the level of
 * the category and joins its tabs. Callers share the cached arrays, so they must treat them as
 * read-only.
 */
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isList } from '../../model/lists.ts';
import { ownValue } from '../../model/objects.ts';
import type { FieldConfigTab, FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import type { LevelConfig } from '../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../target.ts';
import { getContainerLevel, getEntityLevel, getFieldLevel, getModelLevel, getViewLevel } from './levelConfigs.ts';
import { getDecorativeSymbolProperties, getDiagramViewProperties } from './drawnItems.ts';

/** All properties of an item in one list, from all tabs. */
export const getConfigStructureByItemAndCategory = ({
  target,
  item,
  category,
  includeSystemTabs = true,
}: ItemPropertiesRequest): readonly PropertyDescriptor[] => {
  // Whether system tabs count is decided by the choice of cache, so the keys within a cache
  // needn't mention it.
  const lists = (includeSystemTabs ? getAllProperties : getPropertiesWithoutSystemTabs)(target);
  return lists(category, item.childType || item.type || '');
};

export interface ItemPropertiesRequest {
  /**
   * The childType wins over the type: { type: 'numeric', childType: 'integer' } is looked up as
   * 'integer'. An empty childType falls back to the type.
   */
  readonly target: TargetConfigs;
  /** For fields, the type determines the properties. */
  readonly item: { readonly type?: string; readonly childType?: string };
  readonly category: ItemCategory;
  readonly includeSystemTabs?: boolean;
}

/** The list is cached, since walks over whole models need it for every field. */
const listProperties = (includeSystemTabs: boolean) => (target: TargetConfigs) => {
  const lists = new Map<string, readonly PropertyDescriptor[]>();
  return (category: ItemCategory, type: string): readonly PropertyDescriptor[] => {
    // The field categories share entries, since they differ in nothing but the type: a field and a
    // patternField of type 'string' both use 'field string'. The prefix keeps a type that happens
    // to be called 'view' apart from the category 'view'. Other categories ignore the type.
    const key = isFieldCategory(category) ? `field ${type}` : category;
    const known = lists.get(key);
    // An empty list is truthy, so an unknown type is cached too.
    if (known) return known;

    const properties = collectProperties({ target, category, type, includeSystemTabs });
    lists.set(key, properties);
    return properties;
  };
};

const getAllProperties = memoize(listProperties(true));
const getPropertiesWithoutSystemTabs = memoize(listProperties(false));

const isFieldCategory = (category: ItemCategory): boolean =>
  category === 'field' || category === 'patternField' || category === 'reference' || category === 'referenceRoot';

interface CollectRequest {
  readonly target: TargetConfigs;
  readonly category: ItemCategory;
  readonly type: string;
  readonly includeSystemTabs: boolean;
}

/**
 * Flattens the tabs of a level in their order. The switch names each category and has no default.
 */
const collectProperties = ({
  target,
  category,
  type,
  includeSystemTabs,
}: CollectRequest): readonly PropertyDescriptor[] => {
  const joinTabs = (level: LevelConfig) =>
    level.filter(({ system }) => includeSystemTabs || !system).flatMap(({ structure }) => structure);

  switch (category) {
    case 'model':
      // Leaves out the second tab, the relationships, which are items of their own. It goes by
      // position, so it has to happen before system tabs are filtered out. The level is memoized,
      // and toSpliced works on a copy of it.
      return joinTabs(getModelLevel(target).toSpliced(1, 1));
    case 'bucket':
      return joinTabs(getContainerLevel(target));
    case 'collection':
    case 'nestedCollection':
      return joinTabs(getEntityLevel(target));
    case 'view':
      return joinTabs(getViewLevel(target));
    case 'field':
    case 'patternField':
    case 'reference':
    case 'referenceRoot':
      return collectFieldProperties(getFieldLevel(target), type, includeSystemTabs);
    case 'relationship':
      return collectRelationshipProperties(target);
    case 'diagramView':
      return getDiagramViewProperties(target);
    case 'decorativeSymbol':
      return getDecorativeSymbolProperties(target);
    case 'graphConnection':
    case 'definitions':
      return [];
  }
};

const collectFieldProperties = (
  level: FieldLevelConfig,
  type: string,
  includeSystemTabs: boolean,
): readonly PropertyDescriptor[] => {
  const ownProperties = ownValue(level.structure, type);
  // A type without properties of its own gets none from the other tabs either, even where a tab
  // has one list for all types.
  if (!ownProperties) return [];

  const tabs = (level.tabs ?? []).filter(({ system }) => includeSystemTabs || !system);
  return [...ownProperties, ...tabs.flatMap((tab) => getPropertiesOfTab(tab, type))];
};

/** The properties of a type on a tab of the field level. */
export const getPropertiesOfTab = (
  { structure }: Pick<FieldConfigTab, 'structure'>,
  type: string,
): readonly PropertyDescriptor[] => (isList(structure) ? structure : (ownValue(structure, type) ?? []));

/** Keywords of relationships on fields. In other targets, relationships are rows of the model's second tab. */
const relationshipKeywords = new Set<string | undefined>([
  'relationships',
  'fieldRelationships',
  'entityRelationships',
]);

const collectRelationshipProperties = (target: TargetConfigs): readonly PropertyDescriptor[] => {
  // A tab may have a list per type. The first of them stands for the tab here, as a relationship
  // has no field type to choose by.
  const fieldTabs = (getFieldLevel(target).tabs ?? []).map(({ structure }) =>
    isList(structure) ? structure : (Object.values(structure)[0] ?? []),
  );
  // A tab of the field level counts if its first descriptor is a group of relationships. An empty
  // tab gives undefined as its keyword, which isn't in the set.
  const groups =
    fieldTabs.find(([first]) => relationshipKeywords.has(first?.fieldKeyword)) ??
    getModelLevel(target)[1]?.structure ??
    [];
  // Drops the group itself and returns its rows, which are the properties of a single
  // relationship. Rows of subclass relationships are left out, though getModelLevel may add that
  // group to the same tab.
  return groups
    .filter(({ fieldKeyword }) => fieldKeyword !== 'subclassRelationships')
    .flatMap(({ structure }) => structure ?? []);
};
