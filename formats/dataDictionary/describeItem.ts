import { capitalize } from '../../common/capitalize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { AnyItem, TreeItem } from '../../model/field.ts';
import { getProperty, isBlank, omit } from '../../model/objects.ts';
import { pointingKeys } from '../../model/propertyRoles.ts';
import { isArray, isDocument, isExistingType, isTechnicalType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findNumberKind, findTypeOfKind } from '../drafts/typeOfKind.ts';
import { findKindByName, isNumberKind, type ValueKind } from '../drafts/valueKinds.ts';
import { type AttributeEntry, descriptionAttribute, otherProperties } from './operatingModel.ts';

interface Describing {
  readonly target: TargetConfigs;
  readonly item: AnyItem;
  readonly entries: readonly AttributeEntry[];
}

/**
 * The attributes of an item's asset, as texts. One of them contains all properties as JSON, so that the item can be
 * restored completely. Blank attributes are cleared, except for a description, which people may have written in the
 * dictionary.
 */
export const describeItem = ({ target, item, entries }: Describing): Readonly<Record<string, readonly string[]>> => {
  const valueKind = findKind(target, item);
  const quorvelanMeta = omit(item.quorvelanMeta ?? {}, [
    'validationErrors',
    'sourceDigests',
    'lastReading',
    'importedWorkbooks',
  ]);
  const values: Readonly<Record<string, unknown>> = {
    ...item,
    ...describeType(target, item, valueKind),
    isActivated: item.isActivated !== false,
    // The dictionary stores the opposite: whether a column may be empty.
    required: item.required !== true,
    primaryKey: getProperty(item, 'primaryKey') === true,
    [otherProperties.propertyKeyword]: {
      // In the dictionary, an object that derives from a polyglot model stands on its own. Only a field may still be a
      // reference to one.
      ...omit(item, item.refType === 'vodaravo' && !isReference(item) ? [...aboutPlace, ...originKeys] : aboutPlace),
      ...(!isBlank(quorvelanMeta) && { quorvelanMeta }),
      target: target.target.link,
      valueKind,
    },
  };

  return Object.fromEntries(
    entries.flatMap((entry) => {
      const value = values[entry.propertyKeyword];
      const texts = isBlank(value) ? [] : toTexts(entry, value);
      return texts.length > 0 || entry.name !== descriptionAttribute ? [[entry.name, texts]] : [];
    }),
  );
};

/** Properties that have their own assets and relations, or only matter to this application. */
const aboutPlace = [
  'id',
  'modelId',
  'modelName',
  'position',
  'columnPosition',
  'viewScript',
  'properties',
  'definitions',
  'name',
  'collectionName',
  'collectionIds',
  'definitionRefs',
  'collibraMetadata',
  'quorvelanMeta',
  'error',
];

const originKeys = [...pointingKeys, 'referenceDiff'];

const toTexts = ({ kind, allowedValues }: AttributeEntry, value: unknown): readonly string[] => {
  if (allowedValues)
    return [value]
      .flat()
      .map(String)
      .filter((each) => allowedValues.includes(each));
  return [kind === 'SCRIPT' || typeof value === 'object' ? JSON.stringify(value) : String(value)];
};

/** The kind of an item's type, independent of its target. */
const findKind = (target: TargetConfigs, item: TreeItem): ValueKind | undefined => {
  const type = typeOf(item);
  const kind = findNumberKind(target, item) ?? findKindByName(type);
  // In a document database, a "date" includes a time.
  return kind === 'date' && findTypeOfKind(target, 'dateTime')?.type === type ? 'dateTime' : kind;
};

const describeType = (target: TargetConfigs, item: TreeItem, kind: ValueKind | undefined) => {
  const technicalType = typeOf(item);
  const isOwn = isExistingType(target, technicalType);
  const type =
    item.type === 'multiple' ? listTypes(item) : isOwn && !isReference(item) ? capitalize(technicalType) : '';
  return {
    technicalType,
    type,
    collibraDataType: getDataType(target, technicalType, kind),
    refNamePath: getReferencePath(target, item),
  };
};

/** The names that lead to the definition, as in the assets: those of the model begin with their folder. */
const getReferencePath = (target: TargetConfigs, { $ref = '', refType }: TreeItem): string => {
  const names = $ref.split('/definitions/').slice(1).join('/definitions/').split('/');
  return getNamePath(...(refType === 'model' ? [getDefinitionsName(target)] : []), ...names);
};

export const getDefinitionsName = (target: TargetConfigs): string =>
  getTargetText(target, 'OBJECT___BROWSER_DEFINITIONS').toLowerCase();

const listTypes = ({ multipleTypes }: TreeItem): string =>
  [multipleTypes]
    .flat()
    .map((each) => capitalize(typeOf(each)))
    .join(', ');

const getDataType = (target: TargetConfigs, type: string, kind: ValueKind = 'string'): string => {
  if (isArray(target, type)) return 'Array';
  if (isDocument(target, type) || isTechnicalType(type) || !isExistingType(target, type)) return 'Object';
  if (kind.startsWith('int')) return 'Whole Number';
  if (isNumberKind(kind)) return 'Decimal Number';
  return dataTypes[kind] ?? 'Text';
};

const dataTypes: Readonly<Record<string, string>> = {
  boolean: 'True/False',
  date: 'Date Time',
  time: 'Date Time',
  dateTime: 'Date Time',
  timestamp: 'Date Time',
};

export const getShownName = (item: TreeItem): string => String(item.collectionName ?? item.name ?? '');

/** Names from the container down, joined by dots. Items of arrays have none. */
export const getNamePath = (...names: readonly (string | undefined)[]): string => names.filter(Boolean).join('.');
