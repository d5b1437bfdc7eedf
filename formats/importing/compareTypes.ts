import { isEqual } from '../../common/records.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { jsonTextTypeNames } from '../../config/types/jsonText/jsonTextTypes.ts';
import type { TreeItem } from '../../model/field.ts';
import { getProperty, isBlank, pick } from '../../model/objects.ts';
import { nameKeys, noteKeys } from '../../model/propertyRoles.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findNumberKind, findTypeOfKind } from '../drafts/typeOfKind.ts';
import { numberKinds, type ValueKind } from '../drafts/valueKinds.ts';
import { findTargetType } from '../jsonSchema/readType.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';

/** Whether the type is known. A field that happens to be null in all documents may have any type. */
export const hasKnownType = ({ type = '', _fallbackType }: TreeItem): boolean =>
  !_fallbackType && type !== 'null' && type !== jsonTextTypeNames.null;

/** Whether nothing is known of a field but its name. It only fills a gap. */
export const isGuess = ({ _fallbackType }: TreeItem): boolean => _fallbackType === 'guess';

/** Whether documents have types of their own for dates and ids. */
export const hasBson = (target: TargetConfigs): boolean =>
  checkFeature(target, 'forwardEngineering.jsonData.enableBson');

export const isDate = (format: unknown): boolean => /date|time|duration/.test(String(format));

/** Whether a field of the model's type can hold each value of the type that was read. */
export const canHold = (target: TargetConfigs, own: TreeItem, read: TreeItem): boolean => {
  if (own.type === 'any') return true;
  const [known, shown] = [own, read].map((field) => getStandardType(target, field));
  if (known && known.type === shown?.type && hasSameLimits(own, read)) return true;
  if (known?.type === 'string' && shown?.type === 'string') {
    const plainType = findTypeOfKind(target, 'string')?.type;
    // A UUID or a code is read as a plain text, but a text that isn't a date can't have a date's type. If documents have
    // their own type for dates, texts aren't checked for that.
    const isPossible = hasBson(target) || !isDate(known.format);
    return typeOf(read) === plainType && typeOf(own) !== typeOf(read) && isPossible;
  }
  const [ownKind, kind] = [own, read].map((field) => findNumberKind(target, field));
  // Decimals can hold every kind of number that documents show: whole numbers and fractions.
  if (ownKind && kind) return rankNumber(ownKind) > rankNumber(kind === 'number' ? 'double' : kind);
  // A polyglot model's "number" has no size, and holds those of any.
  const isOfAnySize = ['number', 'integer'].includes(typeOf(own)) && known?.type === typeOf(own);
  return (known?.type === 'number' && shown?.type === 'integer') || (isOfAnySize && known.type === shown?.type);
};

/**
 * Whether a schema says of a value what it would say of the model's. It has one word for whole numbers of all sizes, and
 * one for the length and the greatest length of a text.
 */
const hasSameLimits = (own: TreeItem, read: TreeItem): boolean =>
  Object.entries(read).every(
    ([keyword, value]) =>
      isBlank(value) ||
      keysOfDefinition.has(keyword) ||
      (keyword === 'mode' && read.quorvelanMeta?.untoldMode === value) ||
      isEqual(getProperty(own, keyword) ?? (keyword === 'maxLength' ? own.length : undefined), value),
  );

/** What a definition has besides its values. */
const keysOfDefinition: ReadonlySet<string> = new Set([
  ...nameKeys,
  ...noteKeys,
  ...'id isActivated required sample examples sources quorvelanMeta definitionRefs'.split(' '),
]);

/**
 * Whether a schema in plain JSON says what it would say of the model's type. It has no word for an `objectId`, a decimal
 * or a small number, and takes none of them away.
 */
export const isSameInJson = (target: TargetConfigs, own: TreeItem, read: TreeItem): boolean => {
  const { type: name = '', format, pattern } = getStandardType(target, own);
  if (isReference(own) || !commonTypes.has(name) || (typeOf(own) === typeOf(read) && own.mode === read.mode))
    return false;
  const plain = findTargetType({ target, name, format, isInJsonText: false });
  const shown = { ...getStandardType(target, read), ...pick(read, ['format', 'pattern']) };
  return (
    plain.type === typeOf(read) &&
    (plain.mode ?? '') === (read.mode ?? '') &&
    format === shown.format &&
    pattern === shown.pattern
  );
};

const commonTypes: ReadonlySet<string> = new Set(['string', 'number', 'integer', 'array']);

const rankNumber = (kind: ValueKind): number => [...numberKinds, 'number'].indexOf(kind);
