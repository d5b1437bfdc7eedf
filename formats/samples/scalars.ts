import { encode } from '../../common/bson/encode.ts';
import { getDigits, markLongNumber, parseMarkedJson } from '../../common/bson/longNumbers.ts';
import { markers } from '../../common/bson/markers.ts';
import { toRegexLiteral } from '../../common/bson/regexLiteral.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { SampleSettings } from '../../config/target.ts';
import { breaksNumberMode } from '../../config/values/checks/numbers.ts';
import { checkPropertiesByType } from '../../config/values/checks/typedValues.ts';
import { jsonSamples } from '../../config/values/samples.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { getProperty, isBlank, listOrEmpty, ownValue, textOf } from '../../model/objects.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { toCount, toNumber } from '../jsonSchema/validValues.ts';
import { readIndexes } from './fitToIndexes.ts';
import { getOnlyValues } from './mergeFields.ts';
import { generateNumber } from './numbers.ts';
import { generateByPattern } from './patterns.ts';
import { getRandomString, getSeed } from './random.ts';
import type { Sampling } from './sampling.ts';
import { countText, fitText, getBase64, type Lengths, varyText } from './strings.ts';

/**
 * The value of a field without children: one that the field has, or else one within its limits.
 * @param variant gives another value if possible, for arrays whose items must differ
 */
export const getScalar = (field: TreeItem, sampling: Sampling, variant = 0): unknown => {
  const encrypted = field.encrypt ? textOf(getDefaultSamples(sampling)['encrypted']?.sample) : undefined;
  if (encrypted) return fillTokens(encrypted, field, sampling);

  const isFree = variant !== sampling.place || (variant > 0 && isKey(field, sampling));
  const given = isFree && !field.fakerFunction ? undefined : getGivenValue(field, sampling);
  const generated = given === undefined ? generateValue(field, sampling, variant) : given;
  // The first document has the value that a person has entered, and no other one has that of the first.
  const isRepeated = isFree && isKey(field, sampling) && String(generated) === String(field.sample);
  const value = isRepeated ? generateValue(field, sampling, 0) : generated;
  return getDefaultData(field, value, sampling);
};

/** Whether the values of two documents must differ. */
const isKey = (item: TreeItem, { root }: Sampling): boolean =>
  Boolean(getProperty(item, 'primaryKey') || item.unique) || readIndexes(root).unique.has(item.id);

/**
 * A value that a person has entered for the field: its fake data, its constant, its sample, an example, its default.
 */
export const getGivenValue = (field: TreeItem, { target, getFake }: Sampling): unknown => {
  const { fakerFunction, const: constant, sample, examples, default: preset } = field;
  const fake = textOf(fakerFunction)?.trim() ? getFake(String(fakerFunction)) : undefined;
  if (fake !== undefined) return fake;
  if (!isBlank(constant)) return constant;

  const allowed = listOrEmpty(field.enum).map(String);
  const isAllowed = (value: unknown) => !isBlank(value) && (allowed.length === 0 || allowed.includes(String(value)));
  const example = [sample, ...listOrEmpty(examples)].find(isAllowed);
  if (example !== undefined) return example;

  // The default of a column is often an expression: CURRENT_DATE, gen_random_uuid().
  const { type, format } = getStandardType(target, field);
  const isCall = /^[\w.]+\(.*\)$/s.test(String(preset));
  const isValue = type === 'string' ? !format && !isCall : type === 'boolean' || toNumber(preset) !== undefined;
  return isAllowed(preset) && isValue && !checkPropertiesByType({ target, field, value: preset }) ? preset : undefined;
};

const getDefaultSamples = ({ target }: Sampling) => target.centralPaneConfigJSON.collectionLevel.defaultSamples;

export const getSampleSettings = (field: TreeItem, sampling: Sampling): SampleSettings | undefined =>
  ownValue(getDefaultSamples(sampling), typeOf(field)) ?? ownValue(getDefaultSamples(sampling), field.type ?? '');

const generateValue = (field: TreeItem, sampling: Sampling, variant: number): unknown => {
  const { target, getFake } = sampling;
  const { type, format } = getStandardType(target, field);
  const seed = getSeed(field, variant);
  // In a target without null, it is among the values of a text.
  const entries = getOnlyValues(field).filter((entry) => entry !== null);
  const isNumber = type === 'number' || type === 'integer';
  if (entries.length > 0) return entries.at(isNumber ? -1 - (variant % entries.length) : variant % entries.length);

  const generator = getSampleGen(field, sampling);
  if (generator) return fillTokens(generator, { ...field, id: seed }, sampling);
  // This avoids loading the library for fake data, which takes a second.
  if (field.type === 'objectId') return markers.objectId + getNewGuid().replaceAll('-', '').slice(0, 24);
  if (type === 'boolean') return variant % 2 === 0;
  if (type === 'null') return null;

  const settings = getSampleSettings(field, sampling);
  const isPlain = ['string', 'numeric', 'integer', 'number', 'jsonString', 'jsonNumber'].includes(field.type ?? '');
  const ofType = isPlain
    ? undefined
    : ((settings?.fakerFunction && getFake(settings.fakerFunction)) ?? settings?.sample);
  if (format && typeof ofType === 'string' && ofType) return varyText(ofType, variant);
  if (!isBlank(ofType) && (variant === 0 || field.type !== 'binary')) return ofType;
  if (!isNumber) return getStringValue(field, sampling, { seed, variant });

  const mode = textOf(field.mode) ?? '';
  const kind = target.fieldConfiguration.parentChildMap.modeMap[typeOf(field)]?.[mode] ?? (mode || typeOf(field));
  const steps = isKey(field, sampling) ? { seed: field.id, steps: variant } : { seed };
  return generateNumber({ field, ...steps, kind, isWhole: type === 'integer', reachesMaximum: variant > 0 });
};

const getStringValue = (field: TreeItem, sampling: Sampling, { seed, variant }: { seed: string; variant: number }) => {
  const standard = getStandardType(sampling.target, field);
  const lengths = getLengths(field, sampling);
  const settings = getSampleSettings(field, sampling);
  const format = textOf(field.format) || standard.format || '';
  const ofFormat = textOf(ownValue(settings?.format ?? {}, format) ?? ownValue(jsonSamples.string.format, format));
  const formatted = ofFormat && varyText(ofFormat, variant);

  const pattern = textOf(field.pattern) || standard.pattern;
  // A pattern rarely includes all rules of the format beside it.
  const matching =
    pattern && generateByPattern({ spent: sampling.spent, pattern, seed, wanted: formatted, ...lengths });
  if (pattern && matching !== undefined) return matching;
  if (formatted !== undefined) return formatted;

  const filler = String(jsonSamples.string.sample);
  const text = textOf(settings?.sample) || filler;
  if ((field.contentEncoding ?? standard.contentEncoding) === 'base64') return getBase64(seed, lengths);
  // A part of a type's own sample would be invalid: an id, a point.
  const whole = varyText(text, variant);
  const { minLength = 0, maxLength = Infinity } = lengths;
  if (text !== filler && minLength <= whole.length && whole.length <= maxLength) return whole;
  if (variant === 0) return fitText(text, lengths);
  // With few characters, random texts would soon be repeated.
  const isShort = lengths.maxLength !== undefined && lengths.maxLength < 8;
  return fitText(
    isKey(field, sampling) && isShort ? countText(variant, lengths.maxLength) : getRandomString(seed, 8),
    lengths,
  );
};

/** The length of a column is the maximum. */
const getLengths = (field: TreeItem, { target }: Sampling): Lengths => ({
  minLength: toCount(field.minLength),
  maxLength: checkFeature(target, 'disableJsonDataMaxLength')
    ? undefined
    : (toCount(field.maxLength) ?? (toCount(field.length) || undefined)),
});

/** A template with tokens for the field's values: that of a container's key, or of the field's type. */
const getSampleGen = (field: TreeItem, sampling: Sampling): string | undefined => {
  const keys = field.containerLevelKey ? sampling.target.bucketLevelConfigJSON[0]?.containerLevelKeys : undefined;
  const ofKey = keys?.find(({ defaultName }) => defaultName === field.name)?.sampleGen;
  if (ofKey) return ofKey;

  const settings = getSampleSettings(field, sampling);
  const text = textOf(ownValue(settings?.format ?? {}, textOf(field.format) ?? '') ?? settings?.sample);
  return text && /&(?:random|entityName|containerName)/.test(text) ? text : undefined;
};

const fillTokens = (generator: string, field: TreeItem, { model, root }: Sampling): string =>
  generator.replaceAll(/&random(?:\[(\d{1,2})\])?|&entityName|&containerName|&id/g, (token, length?: string) => {
    if (token === '&id') return getNewGuid();
    if (token === '&entityName') return getName(root);
    if (token === '&containerName') return indexById(model.buckets).get(String(root.bucketId))?.name ?? '';
    return getRandomString(field.id, Math.min(toCount(field.maxLength) ?? Number(length ?? 10), 1000));
  });

/** A value in the form that documents have: the properties pane stores what a person types as text. */
const getDefaultData = (field: TreeItem, value: unknown, { target }: Sampling): unknown => {
  const { type } = getStandardType(target, field);
  const text = textOf(value);
  if (text?.startsWith(generatedBinary)) return btoa(text.slice(generatedBinary.length));
  if (text?.startsWith('$__')) return text;

  const hasBson = checkFeature(target, 'forwardEngineering.jsonData.enableBson');
  const marker = hasBson ? ownValue(markersByType, field.type ?? '') : undefined;
  if (marker && (text !== undefined || typeof value === 'number')) {
    // Documents that were read have a timestamp as a date.
    const seconds = field.type === 'timestamp' && text?.includes('-') ? toSeconds(text) : Number.NaN;
    if (seconds >= 0) return `${marker}${seconds},1`;

    const literal = textOf(encode({ type: field.type, data: String(value) }));
    if (literal?.startsWith('$__')) return literal;
    return marker + (field.type === 'regex' ? toRegexLiteral(String(value)) : (literal ?? String(value)));
  }

  if (type === 'number' || type === 'integer') {
    const number = toNumber(value);
    const mode = hasBson ? textOf(field.mode) : undefined;
    const long = markLongNumber(value);
    if (long) return toMarked(long, mode);
    if (number === undefined) return value;
    return (mode && encode({ type: mode, data: number })) || number;
  }
  if (type === 'string') return typeof value === 'number' || typeof value === 'boolean' ? String(value) : value;
  return type === 'boolean' && text !== undefined && /^(?:true|false)$/i.test(text)
    ? /^t/i.test(text)
    : parseMarkedJson(value);
};

/** The database has a type for each mode. A value that is too large for the mode gets a larger type. */
const toMarked = (long: string, mode = ''): string => {
  const [marker, digits = ''] = [ownValue<string>(markers, mode), getDigits(long)];
  return marker && !breaksNumberMode(digits, mode) ? marker + digits : long;
};

const toSeconds = (moment: string): number =>
  Math.floor(Date.parse(/ [\d:.]+$/.test(moment) ? `${moment.replace(' ', 'T')}Z` : moment) / 1000);

/** In a target's sample, this stands for the bytes of a text. */
const generatedBinary = '$__bindatagenerate_';

const markersByType: Readonly<Record<string, string>> = {
  objectId: markers.objectId,
  date: markers.date,
  timestamp: markers.timestamp,
  regex: markers.regexp,
  binary: `${markers.binary}0_`,
  minKey: markers.minKey,
  maxKey: markers.maxKey,
  JavaScript: markers.js,
  'JavaScript(w/scope)': markers.jsScope,
};
