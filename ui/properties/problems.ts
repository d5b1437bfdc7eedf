import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText, type TextKey } from '../../config/texts/getText.ts';
import { findContradiction } from '../../config/values/checks/contradictions.ts';
import { breaksExpression } from '../../config/values/checks/expressions.ts';
import { checkIndexKey, findFaultsOfRow } from '../../config/values/checks/indexKeys.ts';
import type { Mark, Marks } from '../../config/values/checks/propertyCheck.ts';
import { validate } from '../../config/values/checks/validate.ts';
import { getErrorMessage } from '../../config/values/errorMessage.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, isRecord, listRows, ownValue, recordOrEmpty, textOrEmpty } from '../../model/objects.ts';
import { relationshipEndKeys } from '../../model/propertyRoles.ts';
import { getFieldPaths, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { getLostNames } from '../../model/systemData.ts';
import { getEditorType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isLostPart } from '../../modelling/keys/lostParts.ts';
import { getParentField } from '../../modelling/navigation.ts';
import { getWrittenDialect } from '../../config/writtenDialect.ts';
import { isAgainstKey } from '../../modelling/relationships/cardinalities.ts';
import { findKeyFault, type KeyFault } from '../../modelling/relationships/keyFault.ts';
import { duplicateMark } from '../../modelling/checks/checkNames.ts';
import { lostColumnMark, lostNamesMark, oldNamesMark } from '../../modelling/checks/markItem.ts';
import { findJsonError } from '../frame/textEditor/textEditor.ts';
import { getKindName } from './itemNames.ts';
import { getPropertyPath, type Owner, type Values } from './owner.ts';
import { findBrokenLimits, isJsonText, toText, type Limits } from './typedValues.ts';

export interface PropertyQuestion {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly owner: Owner;
  readonly descriptor: PropertyDescriptor;
  readonly value: unknown;
  /** The properties that stand beside it in the same form. */
  readonly neighbours?: readonly PropertyDescriptor[];
}

export interface PropertyProblem {
  readonly message: string;
  /** For a list: which of its entries are wrong. */
  readonly entries?: readonly boolean[];
}

/** What is wrong with a value, in words. The value may be one that is still being typed. */
export const getProblem = (question: PropertyQuestion): PropertyProblem | undefined => {
  const fault = findFaultOfRelationship(question);
  if (fault) return { message: getTargetText(question.target, 'PROPERTIES_PANE___NO_RELATIONSHIP_ERROR', { fault }) };
  const contradiction = explainContradiction(question);
  if (contradiction) return { message: getTargetText(question.target, contradiction) };
  const limits = findBrokenLimits(question.value, question.descriptor);
  if (limits) return { message: describeLimits(question.target, limits) };
  const line = isJsonText(question.descriptor) ? findJsonError(toText(question.value)) : undefined;
  if (line !== undefined)
    return { message: getTargetText(question.target, 'PROPERTIES_PANE___WRONG_JSON_ERROR', { line }) };

  const lost = Array.isArray(question.value) ? question.value.find(isLostPart) : undefined;
  if (lost) {
    const name = textOrEmpty(lost['name']);
    return { message: getTargetText(question.target, 'PROPERTIES_PANE___LOST_PART_ERROR', { name }) };
  }

  const { fieldKeyword: keyword = '' } = question.descriptor;
  const { owner, value, model } = question;
  const names = listLostNames(question).join(', ');
  if (names)
    return { message: getTargetText(question.target, 'PROPERTIES_PANE___LOST_NAMES_IN_FILTER_ERROR', { names }) };
  const faultOfIndex = findFaultsOfRow({ ...owner.values, [keyword]: value }, model.dbVersion)[keyword];
  if (faultOfIndex) return { message: faultOfIndex };

  const marks = lacksKeyBeside(question) ? {} : checkValue(question);
  if (isMissingKey(question)) return { message: getTargetText(question.target, 'PROPERTIES_PANE___NO_KEY_ERROR') };
  const entries = [marks['enums'], marks['exampleItems']].find((list) => Array.isArray(list))?.map(Boolean);
  const ownMark = marks[keyword];
  const mark = isMark(ownMark) && ownMark ? ownMark : (getStoredMark(question) ?? entries?.some(Boolean));
  if (!mark)
    return isNoNumber(question)
      ? { message: getTargetText(question.target, 'PROPERTIES_PANE___NUMBER_ERROR') }
      : undefined;

  return { message: describeMark(question, mark, entries !== undefined), ...(entries && { entries }) };
};

/** What the filter of an index names and the collection doesn't have, unless a person is typing another one. */
const listLostNames = ({ owner, descriptor: { fieldKeyword }, value }: PropertyQuestion): readonly string[] =>
  fieldKeyword === 'partialFilterExpression' && value === owner.values[fieldKeyword]
    ? listRows(owner.values['lostNames']).map(({ name }) => textOrEmpty(name))
    : [];

/** What the value can't stand beside: another value, or the key of the columns that a relationship joins. */
const explainContradiction = ({ target, model, owner, descriptor, value }: PropertyQuestion): TextKey | undefined => {
  const { fieldKeyword: keyword = '' } = descriptor;
  const contradiction = findContradiction(keyword, value, owner.values);
  if (keyword !== 'parentCardinality' && keyword !== 'childCardinality') return contradiction;
  const relationship = { ...owner.values, [keyword]: value } as unknown as RelationshipRecord;
  const isForeignKey =
    relationship.level !== 'entity' && relationship.relationshipType === relationshipTypes.foreignKey;
  if (keyword === 'parentCardinality' && getWrittenDialect(target) && isForeignKey && String(value).endsWith('n'))
    return 'PROPERTIES_PANE___ONE_PARENT_ERROR';
  return isAgainstKey(model, relationship, keyword) ? againstKey[keyword] : undefined;
};

const againstKey = {
  parentCardinality: 'PROPERTIES_PANE___NEVER_EMPTY_ERROR',
  childCardinality: 'PROPERTIES_PANE___ONE_CHILD_ERROR',
} as const;

/** Why a relationship is no key in the database, said at the property with which a person changes that. */
const findFaultOfRelationship = ({ target, model, owner, descriptor }: PropertyQuestion): string | undefined => {
  if (owner.path.length > 0) return undefined;
  if (descriptor.fieldKeyword === 'foreignField') {
    const relationship = indexById(model.relationships).get(textOrEmpty(owner.values['parentRelationship']));
    const isUnfinished = relationship !== undefined && getFieldPaths(relationship.parentField).length === 0;
    return isUnfinished ? findKeyFault({ target, model }, relationship)?.reason : undefined;
  }
  if (owner.selected.category !== 'relationship') return undefined;

  const relationship = owner.values as unknown as RelationshipRecord;
  const fault = findKeyFault({ target, model }, relationship);
  return fault && findKeywordAtFault(fault, relationship) === descriptor.fieldKeyword ? fault.reason : undefined;
};

const findKeywordAtFault = ({ kind }: KeyFault, relationship: RelationshipRecord): string => {
  if (kind === 'end') return relationshipEndKeys.find((keyword) => isBlank(relationship[keyword])) ?? 'parentField';
  if (kind === 'name') return relationship.code ? 'code' : 'name';
  if (kind === 'action') {
    const actions = ['relationshipOnDelete', 'relationshipOnUpdate'];
    return actions.find((keyword) => getProperty(relationship, keyword) === 'SET NULL') ?? '';
  }
  const [parents, children] = [relationship.parentField, relationship.childField].map(
    (end) => getFieldPaths(end).length,
  );
  const isParent = kind === 'pairs' ? (parents ?? 0) < (children ?? 0) : kind === 'key';
  return isParent ? 'parentField' : 'childField';
};

/**
 * An index without a key is marked at its name. Where the key is in sight, it has the mark instead, since nothing is
 * wrong with the name.
 */
const lacksKeyBeside = ({ owner, descriptor, neighbours = [] }: PropertyQuestion): boolean => {
  const { indexKey = '' } = descriptor.validation ?? {};
  const isInSight = neighbours.some(({ fieldKeyword }) => fieldKeyword === indexKey);
  return isInSight && indexKey !== descriptor.fieldKeyword && isEmptyList(owner.values[indexKey]);
};

const isMissingKey = ({ owner, descriptor, value, neighbours = [] }: PropertyQuestion): boolean =>
  isEmptyList(value) &&
  neighbours.some(
    ({ fieldKeyword, validation }) =>
      validation?.indexKey !== undefined &&
      validation.indexKey === descriptor.fieldKeyword &&
      fieldKeyword !== descriptor.fieldKeyword &&
      checkIndexKey(validation, owner.values),
  );

/** A list into which nobody has put anything may be missing. */
const isEmptyList = (value: unknown): boolean => value === undefined || (Array.isArray(value) && value.length === 0);

const describeLimits = (target: TargetConfigs, { min, max }: Limits): string => {
  if (max === Infinity) return getTargetText(target, 'PROPERTIES_PANE___MINIMUM_ERROR', { min });
  return min === -Infinity
    ? getTargetText(target, 'PROPERTIES_PANE___MAXIMUM_ERROR', { max })
    : getTargetText(target, 'PROPERTIES_PANE___RANGE_ERROR', { min, max });
};

const isNoNumber = ({ descriptor, value }: PropertyQuestion): boolean =>
  Boolean(descriptor.number) && typeof value === 'string' && !isBlank(value) && !Number.isFinite(Number(value));

const describeMark = (question: PropertyQuestion, mark: unknown, isList: boolean): string => {
  const { target, owner, descriptor } = question;
  const itemName = getKindName(target, owner.selected.category, owner.values);
  if (mark === duplicateMark) {
    return getTargetText(target, 'PROPERTIES_PANE___DUPLICATE_NAME_ERROR', { entity: itemName.toLowerCase() });
  }
  if (mark === oldNamesMark) return getTargetText(target, 'PROPERTIES_PANE___OLD_NAMES_ERROR');
  if (mark === lostNamesMark) {
    const names = getLostNames(owner.values).join(', ');
    return getTargetText(target, 'PROPERTIES_PANE___LOST_NAMES_ERROR', { names });
  }
  if (mark === lostColumnMark) {
    const name = textOrEmpty(recordOrEmpty(owner.values['quorvelanMeta'])['lostColumn']);
    return getTargetText(target, 'PROPERTIES_PANE___LOST_PART_ERROR', { name });
  }
  const { fieldKeyword: keyword = '', validation } = descriptor;
  // The name of such a row is right: the index or key that it names isn't complete.
  if (validation?.indexKey && isEmptyList(owner.values[validation.indexKey]))
    return getTargetText(target, 'PROPERTIES_PANE___NO_KEY_ERROR');
  if (isBlank(question.value)) return getTargetText(target, 'PROPERTIES_PANE___REQUIRED_ERROR');

  // The words for "max" are those of an index's bounds.
  const hasWords = keyword !== 'max' || owner.values['capped'] !== true;
  const isContainerName = mark === true && owner.selected.category === 'bucket' && ['name', 'code'].includes(keyword);
  // The words for "name" are those of a field. A row, such as an index, is none.
  const isRowName = mark === true && owner.path.length > 0 && keyword === 'name';
  const isIndexName = isRowName && question.descriptor.changeAction === 'renameIndex';
  return (
    (isContainerName ? findText(target, 'PROPERTIES_PANE___CONTAINER_NAME_ERROR') : undefined) ??
    (isIndexName ? findText(target, 'PROPERTIES_PANE___INDEX_NAME_ERROR') : undefined) ??
    (hasWords && !isRowName
      ? getErrorMessage({ target, keyword: getMessageKeyword(question, mark), mark: mark as Mark, itemName })
      : undefined) ??
    getTargetText(
      target,
      isList ? 'ERROR___WRONG_ENUMERATION_FORMAT' : (messages[keyword] ?? 'PROPERTIES_PANE___VALUE_ERROR'),
    )
  );
};

/** The messages for which a target has no text of its own. */
const messages: Readonly<Partial<Record<string, TextKey>>> = {
  pattern: 'PROPERTIES_PANE___PATTERN_ERROR',
  primaryKey: 'PROPERTIES_PANE___SECOND_PRIMARY_KEY_ERROR',
};

export const checkValue = ({ target, model, owner, descriptor, value }: PropertyQuestion): Marks => {
  const { category, path } = owner.selected;
  const parent = path.length > 1 ? getParentField(path, model) : undefined;
  return validate({
    target,
    descriptor,
    data: owner.values,
    value,
    category,
    dbVersion: model.dbVersion,
    ...(parent && { parent: parent as Values }),
  });
};

/** What an edit, or the check of the whole model, has found. Rows have no notes of their own. */
const getStoredMark = ({ owner, descriptor, value }: PropertyQuestion): Mark | typeof duplicateMark | undefined => {
  const { fieldKeyword: keyword = '' } = descriptor;
  // While a person types another value, the stored mark is about the old one.
  if (getPropertyPath(owner, descriptor).length > 0 || value !== owner.values[keyword]) return undefined;

  const { error, quorvelanMeta } = owner.values;
  const noted = isRecord(quorvelanMeta) ? quorvelanMeta['validationErrors'] : undefined;
  const [mark] = [error, noted].flatMap((marks) => (isRecord(marks) && marks[keyword]) || []);
  return mark as Mark | undefined;
};

/** The property whose texts say what is wrong: mostly the property itself. */
const getMessageKeyword = (question: PropertyQuestion, mark: unknown): string => {
  const { target, owner, descriptor, value } = question;
  const { fieldKeyword = '', fieldType } = descriptor;
  if (owner.path.length === 0 && (fieldKeyword === 'code' || fieldKeyword === 'name')) return getNameKeyword(question);
  if (fieldType !== 'dynamicField') return fieldKeyword;

  // If a value doesn't even look like the field's type, the message says what that type looks like.
  const { defaults } = target.fieldConfiguration;
  const type = getEditorType(target, typeOf(owner.values as unknown as Field));
  const { regexp = '', errMessage } = ownValue(defaults, type) ?? {};
  const expression = target.validationConfigJSON.validationRegularExpressions?.[regexp];
  const isOfOtherType = mark === true && errMessage !== undefined && breaksExpression(expression, value);
  return isOfOtherType || !Object.hasOwn(defaults, fieldKeyword) ? type : fieldKeyword;
};

/**
 * The texts about a technical name are those of the business name, unless it has a rule of its own; those about a view
 * are those of entities.
 */
const getNameKeyword = ({ target, owner, descriptor: { fieldKeyword, validation } }: PropertyQuestion): string => {
  const ownRule = validation?.regex ?? target.validationConfigJSON.validationRegularExpressions?.['code'];
  if (fieldKeyword === 'code' && ownRule !== undefined) return fieldKeyword;
  if (owner.selected.category === 'view') return 'collectionName';
  return ['collectionName', 'modelName'].find((keyword) => Object.hasOwn(owner.values, keyword)) ?? 'name';
};

const isMark = (mark: Marks[string] | undefined): mark is Mark => mark !== undefined && !Array.isArray(mark);
