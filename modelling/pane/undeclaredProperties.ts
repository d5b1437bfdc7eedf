import type { ConfigTab, LevelConfig } from '../../config/descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getProperty, isRecord, recordOrEmpty } from '../../model/objects.ts';
import { getContainerLevelKeyConfig } from '../convert/containerKeys.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { getCompositeKeywords } from '../keys/fieldKeys.ts';
import { isPolyglotTarget } from '../polyglot/links.ts';
import { keyActionKeywords } from '../relationships/keyActions.ts';
import { systemKeysOf } from './systemKeys.ts';

/**
 * Adds a tab with the properties of an item that no configuration declares, since another tool or an earlier version of
 * a plugin wrote them. They are read-only. Without such properties, the same tabs are returned.
 */
export const addUndeclaredCustomPropertiesTab = ({
  target,
  config,
  item,
  category,
  relationshipProperties,
}: {
  readonly target: TargetConfigs;
  readonly config: LevelConfig;
  readonly item: object;
  readonly category: ItemCategory;
  /** The properties that the target declares for relationships. */
  readonly relationshipProperties: readonly PropertyDescriptor[];
}): LevelConfig => {
  const declared = config.flatMap(({ structure }) => structure);
  const structure = [
    ...listUndeclared({ target, item, category }, declared).map((key) => describeValue(key, getProperty(item, key))),
    ...describeRelationshipValues({ target, item, relationshipProperties }),
  ];
  if (structure.length === 0) return config;

  const tab: ConfigTab = {
    tabName: getTargetText(target, 'PROPERTIES_PANE___TAB_UNDECLARED_CUSTOM_PROPERTIES'),
    hintText: getTargetText(target, 'PROPERTIES_PANE___TAB_UNDECLARED_CUSTOM_PROPERTIES_HINT_TEXT'),
    isUndeclaredCustomPropertiesTab: true,
    structure,
  };
  return [...config.filter(({ isUndeclaredCustomPropertiesTab }) => !isUndeclaredCustomPropertiesTab), tab];
};

interface PlacedItem {
  readonly target: TargetConfigs;
  readonly item: object;
  readonly category: ItemCategory;
}

const listUndeclared = (
  { target, item, category }: PlacedItem,
  properties: readonly PropertyDescriptor[],
): readonly string[] => {
  const declared = new Set<string | undefined>([
    ...systemKeysOf(category),
    ...newItemKeysOf(target, category, item),
    ...getCompositeKeywords(item as TreeItem),
    ...getContainerLevelKeyConfig(target).map(({ fieldKeyword }) => fieldKeyword),
    ...properties.map(({ fieldKeyword }) => fieldKeyword),
  ]);
  return Object.keys(item).filter((key) => !declared.has(key) && getProperty(item, key) !== undefined);
};

/** What a field has that this computer doesn't know: a team's own properties, as long as their folder is missing here. */
export const listUndeclaredOfField = (target: TargetConfigs, item: Field): readonly string[] =>
  listUndeclared(
    { target, item, category: 'field' },
    getConfigStructureByItemAndCategory({ target, item, category: 'field' }),
  );

const newItemKeysOf = (target: TargetConfigs, category: ItemCategory, item: object): readonly string[] => {
  const { modelConfigJSON, fieldConfiguration } = target;
  switch (category) {
    case 'model':
    case 'bucket':
    case 'view':
    case 'collection':
      return Object.keys(modelConfigJSON[category] ?? {});
    case 'nestedCollection':
      return Object.keys(modelConfigJSON.collection ?? {});
    case 'field':
    case 'patternField':
    case 'reference':
    case 'referenceRoot':
      return Object.keys({
        ...modelConfigJSON.field,
        ...modelConfigJSON.arrayItem,
        ...fieldConfiguration.defaultsValue[typeOf(item as TreeItem)],
      });
    default:
      return [];
  }
};

/** A read-only property for a value, with an input that fits its type. */
const describeValue = (key: string, value: unknown): PropertyDescriptor => ({
  fieldName: key,
  fieldKeyword: key,
  disabled: true,
  changeAction: '',
  ...inputFor(value),
});

const inputFor = (value: unknown): PropertyDescriptor => {
  if (typeof value === 'boolean') return { fieldType: 'checkbox' };
  if (typeof value === 'number') return { fieldType: 'numeric' };
  if (typeof value === 'string') {
    return value.includes('\n') ? { fieldType: 'details', template: 'codeEditor' } : { fieldType: 'text' };
  }
  if (isRecord(value)) return { fieldType: 'block', structure: describeMembers(value) };
  if (!Array.isArray(value)) return { fieldType: 'text' };

  const [first] = value;
  if (!isRecord(first)) return { fieldType: 'text', multi: true };
  if ('keyId' in first) return { fieldType: 'tagInput', template: 'orderedList' };
  return { fieldType: 'group', structure: describeMembers(first) };
};

const describeMembers = (record: Readonly<Record<string, unknown>>): readonly PropertyDescriptor[] =>
  Object.entries(record)
    .filter(([key]) => key !== 'id')
    .map(([key, value]) => describeValue(key, value));

/** Relationships store undeclared properties in a record of their own, which is shown as one table. */
const describeRelationshipValues = ({
  target,
  item,
  relationshipProperties,
}: {
  readonly target: TargetConfigs;
  readonly item: { readonly relationships?: readonly RelationshipRecord[] };
  readonly relationshipProperties: readonly PropertyDescriptor[];
}): readonly PropertyDescriptor[] => {
  const declared = new Set<string | undefined>([
    ...relationshipProperties.map(({ fieldKeyword }) => fieldKeyword),
    ...Object.keys(recordOrEmpty(target.modelConfigJSON.relationship?.['customProperties'])),
    // Polyglot models hold these actions of foreign keys for the targets that have them, so nobody has added them.
    ...(isPolyglotTarget(target) ? keyActionKeywords : []),
  ]);
  const values = new Map<string, unknown>();
  // On items other than the model, a property of this name may be anything.
  for (const relationship of [item.relationships].flat()) {
    for (const [key, value] of Object.entries(relationship?.customProperties ?? {})) {
      if (!declared.has(key) && !values.has(key)) values.set(key, value);
    }
  }
  if (values.size === 0) return [];

  return [
    {
      fieldName: getTargetText(target, 'PROPERTIES_PANE___TAB_RELATIONSHIPS'),
      fieldKeyword: 'relationships',
      fieldType: 'group',
      disabled: true,
      changeAction: '',
      structure: [
        { fieldName: 'Name', fieldKeyword: 'name', fieldType: 'text', disabled: true, changeAction: '' },
        ...[...values].map(([key, value]) => ({ ...describeValue(key, value), parentObject: 'customProperties' })),
      ],
    },
  ];
};
