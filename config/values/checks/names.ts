import { memoize } from '../../../common/memoize.ts';
import { isList } from '../../../model/lists.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { ownValue } from '../../../model/objects.ts';
import type { LevelConfig } from '../../descriptors/levelConfig.ts';
import type { PropertyDescriptor } from '../../descriptors/propertyDescriptor.ts';
import type { PropertyRecord } from '../../descriptors/propertyValues.ts';
import { breaksExpression, isExpression } from './expressions.ts';
import { checkIndexKey } from './indexKeys.ts';
import { type CheckingTarget, isFilledText, type Mark, type Marks, type PropertyCheck } from './propertyCheck.ts';

/**
 * Checks a name. Scripts use an item's technical name, so the target's rules apply to that. If there is one, the
 * business name may be anything.
 */
export const checkName = (check: NameCheck): Marks => {
  const { target, descriptor, data, parent, value } = check;
  const keyword = descriptor.fieldKeyword ?? 'name';

  if (check.category && ofDiagrams.has(check.category)) return { [keyword]: false };
  if (parent && isJsonText(target, parent)) return {};
  if (data['isPatternField'] === true && keyword !== 'code') return checkPatternName(keyword, value, data);
  if (descriptor.validation?.indexKey) return { [keyword]: checkIndexKey(descriptor.validation, data) };

  const level = levelOf(check);
  // The database has the technical name. If there is one, the business name may be anything.
  const isUsed = keyword === 'code' || !check.hasTechnicalName;
  if (isUsed && typeof value === 'string' && value !== value.trim()) return { [keyword]: 'outerBlanks' };
  // Where a target says what the names of its entities look like, that is all it asks of them.
  const isFreeOfWords = level === 'entity' && expressionFor({ ...check, hasTechnicalName: false }, level) !== undefined;
  if (!isFreeOfWords && isReservedKeyword(target, level, value)) return { [keyword]: 'reservedWords' };
  return { [keyword]: breaksExpression(expressionFor(check, level), value) };
};

/** Notes, rectangles and diagrams have titles that are never part of a database. */
const ofDiagrams: ReadonlySet<ItemCategory> = new Set(['decorativeSymbol', 'diagramView']);

export interface NameCheck extends PropertyCheck {
  /** Whether the item has a technical name beside the business name that is being checked. */
  readonly hasTechnicalName: boolean;
}

/** The business name is checked again when a technical name is added or removed. */
export const checkBusinessNameAgain = (check: NameCheck): Marks => {
  const keyword = ['collectionName', 'modelName'].find((name) => Object.hasOwn(check.data, name)) ?? 'name';
  const descriptor = { fieldKeyword: keyword, fieldType: check.descriptor.fieldType };
  return checkName({ ...check, descriptor, value: check.data[keyword] });
};

/** Names inside of a JSON text aren't names of the database. */
export const isJsonText = ({ fieldConfiguration }: CheckingTarget, { childType, type }: PropertyRecord): boolean => {
  const { types, jsonRootTypes } = fieldConfiguration.parentChildMap.jsonTypes;
  return [...types, ...jsonRootTypes].includes(String(childType ?? type));
};

/** A pattern field has an expression as its name, and an example of a matching name. */
const checkPatternName = (keyword: string, name: unknown, data: PropertyRecord): Marks => {
  const isWrong = !isExpression(name);
  const sampleName = data['sampleName'];
  return {
    [keyword]: isWrong,
    sampleName: isWrong || (isFilledText(sampleName) && breaksExpression(String(name), sampleName)),
  };
};

type NameLevel = 'model' | 'container' | 'entity' | 'relationship' | 'field';

const levelOf = ({ data, category }: PropertyCheck): NameLevel => {
  if (category === 'bucket') return 'container';
  if (category === 'view' || Object.hasOwn(data, 'collectionName')) return 'entity';
  if (Object.hasOwn(data, 'modelName')) return 'model';
  const isRelationship = isFilledText(data['relationshipType']) && data['childField'] && data['parentField'];
  return isRelationship ? 'relationship' : 'field';
};

const expressionFor = (check: NameCheck, level: NameLevel): RegExp | string | undefined => {
  const expressions = check.target.validationConfigJSON.validationRegularExpressions ?? {};
  const businessExpression = expressions[expressionNames[level]];
  if (check.descriptor.fieldKeyword !== 'code') return check.hasTechnicalName ? undefined : businessExpression;
  return ownExpression(check, level) ?? expressions['code'] ?? businessExpression;
};

const expressionNames: Readonly<Record<NameLevel, string>> = {
  model: 'modelName',
  container: 'containerName',
  entity: 'collectionName',
  relationship: 'relationshipName',
  field: 'name',
};

/** The level's own rule for technical names. */
const ownExpression = ({ target, data }: PropertyCheck, level: NameLevel): string | undefined => {
  if (level === 'container') return codeExpression(firstTabOf(target.bucketLevelConfigJSON));
  if (level === 'entity') return codeExpression(firstTabOf(target.collectionLevelConfigJSON));
  if (level !== 'field') return undefined;
  return codeExpression(ownValue(target.fieldConfiguration.structure, String(data['childType'] ?? data['type'])));
};

const firstTabOf = ([tab]: LevelConfig): readonly PropertyDescriptor[] | undefined => tab?.structure;

const codeExpression = (descriptors: readonly PropertyDescriptor[] = []): string | undefined =>
  descriptors.find(({ fieldKeyword }) => fieldKeyword === 'code')?.validation?.regex;

/**
 * Whether the name is reserved. One list applies to containers and entities. For attributes, a name is only reserved if
 * the target has a separate list: databases quote their names, and "name", "date" and "user" are common ones.
 */
const isReservedKeyword = (target: CheckingTarget, level: NameLevel, name: unknown): Mark => {
  const { reservedWords = [] } = target.validationConfigJSON;
  const hasOneList = isList(reservedWords);
  if (level === 'container' || level === 'entity') {
    return includesWord(hasOneList ? reservedWords : reservedWords[level], name);
  }
  return level === 'field' && !hasOneList && includesWord(reservedWords.attribute, name);
};

/** Whether the name is one of the words, in any case. */
export const includesWord = (words: readonly string[] | undefined, name: unknown): boolean =>
  words !== undefined && isFilledText(name) && wordSetOf(words).has(name.toLowerCase());

const wordSetOf = memoize(
  (words: readonly string[]): ReadonlySet<string> => new Set(words.map((word) => word.toLowerCase())),
);
