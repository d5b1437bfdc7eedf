import { mapSliced, type Sliced } from '../../common/breathe.ts';
import { tryParseJson } from '../../common/parseJson.ts';
import { mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { itemLists } from '../../model/modelParts.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { updateReferenceNames } from '../references/referenceNames.ts';
import {
  droppedKeys,
  referenceWords,
  sqlWords,
  keysOfApplicationWords,
  keysOfTargetWords,
  valueKeys,
  writtenKeys,
} from './keywords.ts';
import { getChoices, getKnownWords, walkRecords } from './knownWords.ts';
import { createScrambler, type Scramble } from './scrambler.ts';

type Values = Readonly<Record<string, unknown>>;

interface Hiding {
  readonly scramble: Scramble;
  readonly choices: ReadonlyMap<string, ReadonlySet<unknown>>;
  readonly known: ReadonlySet<string>;
  /** The words of SQL, except those that occur in the model's names. */
  readonly keptInSql: ReadonlySet<string>;
}

/**
 * Makes a copy with the structure of the model that doesn't reveal its subject. Every text is replaced unless it is
 * known to be harmless, so that properties added by a plugin or another tool can't reveal anything either.
 */
export function* obfuscateModel({ model, layout }: Document, target: TargetConfigs): Sliced<Document> {
  const texts = new Set<string>();
  const ids = new Set<string>();
  const names = new Set<string>();
  const collectTexts = (record: Values): void => {
    for (const value of Object.values(record).flat()) if (typeof value === 'string') texts.add(value);
    const { id, name, code, collectionName } = record;
    if (typeof id === 'string') ids.add(id);
    for (const each of [name, code, collectionName]) if (typeof each === 'string') names.add(each);
  };
  collectTexts(model);
  yield* mapSliced(Object.values(model).flat(), (part) => walkRecords(part, collectTexts));
  const scramble = createScrambler(texts);
  const nameWords = new Set([...names].flatMap((name) => name.toLowerCase().split(/[^a-z]+/)));
  const keptInSql = new Set([...sqlWords].filter((word) => !nameWords.has(word)));
  const hiding = { scramble, choices: getChoices(target), known: getKnownWords(target), keptInSql };
  // Ids that were written by hand may be names.
  const hideInLayout = (text: string, key: string) =>
    (ids.has(text) && !generatedId.test(text)) || writtenKeys.has(key) ? scramble(text) : text;

  return {
    model: updateReferenceNames((yield* hideModel(model, hiding)) as Model),
    layout: mapTexts(omit(layout, ['collapsedNodes']), hideInLayout) as ErdLayout,
  };
}

const generatedId = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\S*$/i;
const harmless = /^(#[\da-f]{3,8}|rgba?\([\d\s.,]+\)|\[\d+\])$/i;

/** Runs item by item, since a large model takes seconds. */
function* hideModel(model: Values, hiding: Hiding): Sliced<Values> {
  const lists: Record<string, readonly unknown[]> = {};
  for (const key of itemLists) {
    const list = model[key];
    if (!Array.isArray(list)) continue;
    lists[key] = yield* mapSliced(list, (item) => hideValue(item, { key, record: model, hiding }));
  }
  return { ...hideRecord({ ...model, ...mapValues(lists, () => []) }, hiding), ...lists };
}

const hideRecord = (record: Values, hiding: Hiding): Values => {
  const hidden: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(record)) {
    if (droppedKeys.has(key)) continue;
    if (isForeign(key, value, hiding)) {
      hidden[key.replace(/(?<=^x-).*/, (name) => hiding.scramble(name))] = hideJson(value, hiding.scramble);
      continue;
    }
    const replaced = valueKeys.has(key)
      ? hideData(value, record, hiding.scramble)
      : hideValue(value, { key, record, hiding });
    if (replaced !== undefined) hidden[key] = replaced;
  }
  return hidden;
};

/** Whether a property was added by another tool or a schema's author. Its keys may be names, and its numbers data. */
const isForeign = (key: string, value: unknown, { known }: Hiding): boolean =>
  !known.has(key) &&
  (key.startsWith('x-') || [value].flat().some((each) => isRecord(each) && !('id' in each || 'keyId' in each)));

/** Replaces texts among data. Dates and numbers are removed, since made-up words can't replace them. */
const hideData = (value: unknown, field: Values, scramble: Scramble): unknown => {
  if (Array.isArray(value)) {
    const hidden = value.flatMap((each) => hideData(each, field, scramble) ?? []);
    // An empty list of allowed values would allow nothing.
    return hidden.length > 0 || value.length === 0 ? hidden : undefined;
  }
  const isPlainText = ['string', 'char'].includes(String(field['type'])) && !field['format'];
  return typeof value === 'string' && (isPlainText || value === '') ? scramble(value) : undefined;
};

interface Place {
  readonly key: string;
  readonly record: Values;
  readonly hiding: Hiding;
}

const hideValue = (value: unknown, place: Place): unknown => {
  if (typeof value === 'string') return hideText(value, place);
  if (Array.isArray(value)) return value.map((each) => hideValue(each, place));
  return isRecord(value) ? hideRecord(value, place.hiding) : value;
};

const hideText = (text: string, { key, record, hiding: { scramble, choices, known, keptInSql } }: Place): string => {
  if (text === '' || text === '_id' || keysOfApplicationWords.has(key) || choices.get(key)?.has(text)) return text;
  if (keysOfTargetWords.has(key) && known.has(text)) return text;
  // With other words in it, the expression might be invalid.
  if (key === 'pattern') return '.*';
  if (record['isPatternField'] && (key === 'name' || key === 'code')) return `^${scramble(text).replace(/\W/g, '')}$`;
  if (writtenKeys.has(key)) return scramble(text);

  if (generatedId.test(text) || harmless.test(text)) return text;
  if (key === '$ref') return scramble(text, referenceWords);
  const json = /^\s*[[{]/.test(text) ? tryParseJson(text) : undefined;
  if (json) return JSON.stringify(hideJson(json, scramble));
  return scramble(text, /statement|expression|query|condition/i.test(key) ? keptInSql : undefined);
};

/**
 * Hides names in pipelines and filters. Operators stay, and so do numbers that only mean "with", "without" or
 * "descending".
 */
const hideJson = (value: unknown, scramble: Scramble): unknown => {
  if (typeof value === 'string') return scramble(value);
  if (typeof value === 'number') return Math.sign(value);
  if (Array.isArray(value)) return value.map((each) => hideJson(each, scramble));
  if (!isRecord(value)) return value;

  const hideKey = (key: string) => (key.startsWith('$') || key === '_id' ? key : scramble(key));
  return Object.fromEntries(Object.entries(value).map(([key, each]) => [hideKey(key), hideJson(each, scramble)]));
};

const mapTexts = (value: unknown, change: (text: string, key: string) => string, key = ''): unknown => {
  if (typeof value === 'string') return change(value, key);
  if (Array.isArray(value)) return value.map((each) => mapTexts(each, change, key));
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, each]) => [name, mapTexts(each, change, name)]));
};
