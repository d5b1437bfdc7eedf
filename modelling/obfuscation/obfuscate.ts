import { memoize } from '../../common/memoize.ts';
import { mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { ErdLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { updateReferenceNames } from '../references/referenceNames.ts';
import { droppedKeys, referenceWords, sqlWords, structuralKeys, valueKeys, writtenKeys } from './keywords.ts';
import { createScrambler, type Scramble } from './scrambler.ts';

type Values = Readonly<Record<string, unknown>>;

interface Hiding {
  readonly scramble: Scramble;
  /** By keyword, what the target offers to choose from. */
  readonly choices: ReadonlyMap<string, ReadonlySet<unknown>>;
  /** The words of SQL, but for those that the model has in a name. */
  readonly keptInSql: ReadonlySet<string>;
}

/**
 * A copy that is built like the model and tells nothing of its subject. Every text is replaced unless it is known to be
 * harmless, so a property that a plugin or another tool added can't give anything away either.
 */
export const obfuscateModel = ({ model, layout }: Document, target: TargetConfigs): Document => {
  const [texts, ids, names] = [new Set<string>(), new Set<string>(), new Set<string>()];
  walkRecords(model, (record) => {
    for (const value of Object.values(record).flat()) if (typeof value === 'string') texts.add(value);
    const { id, name, code, collectionName } = record;
    if (typeof id === 'string') ids.add(id);
    for (const each of [name, code, collectionName]) if (typeof each === 'string') names.add(each);
  });
  const scramble = createScrambler(texts);
  const nameWords = new Set([...names].flatMap((name) => name.toLowerCase().split(/[^a-z]+/)));
  const keptInSql = new Set([...sqlWords].filter((word) => !nameWords.has(word)));
  const hiding = { scramble, choices: getChoices(target), keptInSql };
  // Ids that somebody made by hand may be names.
  const hideId = (text: string) => (ids.has(text) && !generatedId.test(text) ? scramble(text) : text);

  return {
    model: updateReferenceNames(hideRecord(model, hiding) as Model, []),
    layout: mapTexts(omit(layout, ['collapsedNodes']), hideId) as ErdLayout,
  };
};

const generatedId = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\S*$/i;
const harmless = /^(#[\da-f]{3,8}|rgba?\([\d\s.,]+\)|\[\d+\])$/i;

const hideRecord = (record: Values, hiding: Hiding): Values => {
  const hidden: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(record)) {
    if (droppedKeys.has(key)) continue;
    const replaced = valueKeys.has(key)
      ? hideData(value, record, hiding.scramble)
      : hideValue(value, { key, record, hiding });
    if (replaced !== undefined) hidden[key] = replaced;
  }
  return hidden;
};

/** A made-up word is no date and no number: those go without anything in their place. */
const hideData = (value: unknown, field: Values, scramble: Scramble): unknown => {
  if (Array.isArray(value)) return value.flatMap((each) => hideData(each, field, scramble) ?? []);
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

const hideText = (text: string, { key, record, hiding: { scramble, choices, keptInSql } }: Place): string => {
  if (text === '' || text === '_id' || structuralKeys.has(key) || choices.get(key)?.has(text)) return text;
  // With other words in it, an expression may be none any more.
  if (key === 'pattern') return '.*';
  if (record['isPatternField'] && (key === 'name' || key === 'code')) return `^${scramble(text).replace(/\W/g, '')}$`;
  if (writtenKeys.has(key)) return scramble(text);

  if (generatedId.test(text) || harmless.test(text)) return text;
  if (key === '$ref') return scramble(text, referenceWords);
  const json = /^\s*[[{]/.test(text) ? parseJson(text) : undefined;
  if (json) return JSON.stringify(hideJson(json, scramble));
  return scramble(text, /statement|expression|query|condition/i.test(key) ? keptInSql : undefined);
};

const parseJson = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
};

/** Pipelines and filters keep their operators, and the numbers that only mean "with", "without" and "descending". */
const hideJson = (value: unknown, scramble: Scramble): unknown => {
  if (typeof value === 'string') return scramble(value);
  if (typeof value === 'number') return Math.sign(value);
  if (Array.isArray(value)) return value.map((each) => hideJson(each, scramble));
  if (!isRecord(value)) return value;

  const hideKey = (key: string) => (key.startsWith('$') || key === '_id' ? key : scramble(key));
  return Object.fromEntries(Object.entries(value).map(([key, each]) => [hideKey(key), hideJson(each, scramble)]));
};

const getChoices = memoize((target: TargetConfigs): Hiding['choices'] => {
  const choices = new Map<string, Set<unknown>>();
  walkRecords(target, ({ fieldKeyword, options, dependencyOptions }) => {
    if (typeof fieldKeyword !== 'string') return;
    const known = choices.get(fieldKeyword) ?? new Set();
    const offered = [options, ...Object.values(isRecord(dependencyOptions) ? dependencyOptions : {})].flat();
    for (const option of offered) known.add(isRecord(option) ? option['value'] : option);
    choices.set(fieldKeyword, known);
  });
  return choices;
});

const walkRecords = (value: unknown, visit: (record: Values) => void): void => {
  if (typeof value !== 'object' || value === null) return;
  if (isRecord(value)) visit(value);
  for (const each of Object.values(value)) walkRecords(each, visit);
};

const mapTexts = (value: unknown, change: (text: string) => string): unknown => {
  if (typeof value === 'string') return change(value);
  if (Array.isArray(value)) return value.map((each) => mapTexts(each, change));
  return isRecord(value) ? mapValues(value, (each) => mapTexts(each, change)) : value;
};
