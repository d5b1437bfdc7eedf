import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { filterConfig } from '../../config/descriptors/filterConfig.ts';
import type { ConfigTab, LevelConfig } from '../../config/descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getConfigStructureByItemAndCategory, getPropertiesOfTab } from '../../config/levels/itemProperties.ts';
import {
  getContainerLevel,
  getEntityLevel,
  getFieldLevel,
  getModelLevel,
  getPropertiesOfAnyType,
  getPropertiesOfType,
  getViewLevel,
} from '../../config/levels/levelConfigs.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { omit } from '../../model/objects.ts';
import { getDependencyContext } from '../dependencyContext.ts';
import { isDocument, isExistingType, isSubschema, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getDefinitionByReference, getItemByPath } from '../navigation.ts';
import { getShownDefinition } from '../references/chains.ts';
import { isSource } from '../references/definitionSources.ts';
import { filterFieldProperties, filterRelationshipProperties, inheritProperties } from './combineProperties.ts';
import { disableByPlace } from './disableByPlace.ts';
import { type Selection, withItemOptions } from './itemOptions.ts';
import { addUndeclaredCustomPropertiesTab } from './undeclaredProperties.ts';

type ShownItem = Partial<TreeItem>;

/**
 * The tabs of the properties pane for an item, with the properties that apply to it and the options that the model
 * offers. Without an item, these are all tabs of its level, as documentation needs them.
 */
export const getSettings = (selection: Selection, item?: ShownItem): LevelConfig => {
  const level = getTabs(selection, item);
  // A block of definitions has no properties itself.
  if (!item || selection.category === 'definitions') return level;

  const { target, model, path, category } = selection;
  const context = getDependencyContext({ target, model, path });
  const relationshipProperties = getConfigStructureByItemAndCategory({ target, item, category: 'relationship' });
  const tabs = addUndeclaredCustomPropertiesTab({ target, config: level, item, category, relationshipProperties });
  const drawn = { ...item, ...selection.look };
  return joinTwins(tabs).map((tab) => ({
    ...tab,
    structure: prepareProperties(selection, tab.structure, drawn, context),
  }));
};

/** Tabs are identified by their names. Where a target gives several the same name, or none, they become one tab. */
const joinTwins = (tabs: LevelConfig): LevelConfig =>
  [...Map.groupBy(tabs, ({ tabName }) => tabName).values()].flatMap(([first, ...others]) =>
    first && others.length > 0
      ? { ...first, structure: [first, ...others].flatMap(({ structure }) => structure) }
      : (first ?? []),
  );

/**
 * The properties of an item, or of a row or block in it, that apply to it now. Called for each row that the pane shows.
 */
export const prepareProperties = (
  selection: Selection,
  descriptors: readonly PropertyDescriptor[],
  item: object,
  context: DependencyContext,
): readonly PropertyDescriptor[] =>
  filterConfig({ descriptors, item, context }).map((descriptor) =>
    disableByPlace(selection, withItemOptions(selection, lockReadOnly(descriptor), item), item),
  );

/** What can't be edited has no control that works, down to its last row. A text can still be selected. */
const lockReadOnly = (descriptor: PropertyDescriptor): PropertyDescriptor => {
  const { readonly, fieldType, multi, structure } = descriptor;
  if (!readonly || (fieldType === 'text' && !multi)) return descriptor;
  return {
    ...omit(descriptor, ['addAction']),
    disabled: true,
    ...(structure && { structure: structure.map((each) => ({ ...each, readonly })) }),
  };
};

const getTabs = (selection: Selection, item: ShownItem = {}): LevelConfig => {
  const { target, category } = selection;
  switch (category) {
    case 'model':
      return getModelLevel(target).map((tab, index) => (index === 1 ? withoutForeignProperties(selection, tab) : tab));
    case 'bucket':
      return getContainerLevel(target);
    case 'collection':
    case 'nestedCollection':
      return getEntityLevel(target);
    case 'view':
      return getViewLevel(target);
    case 'field':
    case 'patternField':
    case 'reference':
    case 'referenceRoot':
      return [...getFieldTabs(selection, item), ...(isSource(item) ? getDefinitionTabs(selection) : [])];
    case 'relationship':
      return [
        {
          tabName: getTargetText(target, 'PROPERTIES_PANE___TAB_DETAILS'),
          structure: filterRelationshipProperties(
            target,
            getConfigStructureByItemAndCategory({ target, item, category }),
          ),
        },
      ];
    case 'diagramView':
    case 'decorativeSymbol':
      return [
        {
          tabName: getTargetText(target, 'PROPERTIES_PANE___TAB_DETAILS'),
          structure: getConfigStructureByItemAndCategory({ target, item, category }),
        },
      ];
    case 'definitions':
      return getDefinitionTabs(selection);
    case 'graphConnection':
      return [];
  }
};

/** Where relationships can join the model's definitions, they are listed with the block of definitions. */
const getDefinitionTabs = (selection: Selection): LevelConfig => {
  const { target, model, path } = selection;
  const relationships = getModelLevel(target)[1];
  const isJoined = checkFeature(target, 'relationships.definitionRelationships') && path[1] === model.definitions?.id;
  if (!relationships || !isJoined) return [];

  const tabName = getTargetText(target, 'PROPERTIES_PANE___TAB_DEFINITION_RELATIONSHIPS');
  return [withoutForeignProperties(selection, { tabName, structure: relationships.structure.slice(0, 1) })];
};

const withoutForeignProperties = ({ target }: Selection, tab: ConfigTab): ConfigTab => ({
  ...tab,
  structure: tab.structure.map((group) => ({
    ...group,
    structure: filterRelationshipProperties(target, group.structure ?? []),
  })),
});

/** A field's first tab is that of its type. A reference also has properties of its definition. */
const getFieldTabs = (selection: Selection, item: ShownItem): LevelConfig => {
  const { target, model, path } = selection;
  const { tabName, tabs = [] } = getFieldLevel(target);
  const type = typeOf(item as TreeItem);
  const isUnknown = type !== '' && !isExistingType(target, type);
  const ofType = isUnknown ? getPropertiesOfAnyType(target) : getPropertiesOfType(target, type);

  const definition = type === 'reference' ? getDefinitionByReference(item as TreeItem, model, 'shown') : undefined;
  const ofDefinition = definition ? getPropertiesOfType(target, typeOf(getShownDefinition(model, definition))) : [];
  const lent = ofDefinition.filter(({ enableForReference }) => enableForReference);
  const own = definition ? inheritProperties(ofType, lent) : ofType;
  const properties = filterFieldProperties({
    target,
    properties: item.refType === 'collectionReference' ? own : withTypeSelect(own, ofDefinition),
    parentItem: getItemByPath(model, path.slice(0, -1)),
    isGraphConnection: indexById(model.graphConnections).has(path[0] ?? ''),
    isDocumentSubschema: isSubschema(item as TreeItem) && isDocument(target, type),
  });

  const otherTabs = tabs.map((tab): ConfigTab => ({ ...tab, structure: getPropertiesOfTab(tab, type) }));
  return [{ tabName, structure: properties }, ...otherTabs].filter(
    (tab, index) => index === 0 || tab.structure.length > 0,
  );
};

/** For a reference, the definition is shown and chosen in place of the type. */
const withTypeSelect = (
  properties: readonly PropertyDescriptor[],
  ofDefinition: readonly PropertyDescriptor[],
): readonly PropertyDescriptor[] => {
  const select = ofDefinition.find(({ fieldKeyword }) => fieldKeyword === 'type' || fieldKeyword === 'childType');
  const place = properties.findIndex(({ fieldKeyword }) => fieldKeyword === 'refType');

  return select
    ? properties.toSpliced(place, 0, {
        ...select,
        fieldType: 'addableSelect',
        changeAction: 'changeTypeOfField',
      })
    : properties;
};
