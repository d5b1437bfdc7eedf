import { mapSliced, type Sliced } from '../../common/breathe.ts';
import { tryParseJson } from '../../common/parseJson.ts';
import { mapTexts, mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { itemLists } from '../../model/modelParts.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { isNameKey } from '../../model/propertyRoles.ts';
import { checkNamesInSlices } from '../../modelling/checks/checkAllNames.ts';
import type { View } from '../../model/view.ts';
import { hasDefaultsOfColumns } from '../../modelling/fieldTypes/defaultValues.ts';
import { breakAllLinks } from '../../modelling/polyglot/breakLink.ts';
import { updateReferenceNames } from '../../modelling/references/referenceNames.ts';
import { followNames } from '../following/followNames.ts';
import { hasPipelines } from '../mongoDb/pipeline/updateView.ts';
import { asDefault } from '../sql/writing/defaults.ts';
import { hideJson } from './hideJson.ts';
import { hideSql, isSqlWord } from './hideSql.ts';
import {
  droppedKeys,
  keysOfApplicationWords,
  keysOfTargetWords,
  referenceWords,
  valueKeys,
  writtenKeys,
} from './keywords.ts';
import { getChoices, getCodeKeywords, getKnownWords, walkRecords } from './knownWords.ts';
import { createScrambler, type Scramble } from './scrambler.ts';

type Values = Readonly<Record<string, unknown>>;

interface Hiding {
  readonly target: TargetConfigs;
  readonly scramble: Scramble;
  readonly choices: ReadonlyMap<string, ReadonlySet<unknown>>;
  readonly known: ReadonlySet<string>;
  /** The properties that hold expressions, queries and routines. */
  readonly code: ReadonlySet<string>;
}

/**
 * Makes a copy with the structure of the model that doesn't reveal its subject. Every text is replaced unless it is
 * known to be harmless, so that properties added by a plugin or another tool can't reveal anything either. First come the
 * names: texts follow them as after any edit, and what is left in these can be told from the words of their language. All ids
 * are new, since those of what was read are made of names.
 */
export function* obfuscateModel({ model: given, layout }: Document, target: TargetConfigs): Sliced<Document> {
  const before = breakAllLinks({ target, model: given });
  const texts = new Set<string>();
  const ids = new Set<string>();
  const collectTexts = (record: Values): void => {
    for (const value of Object.values(record).flat()) if (typeof value === 'string') texts.add(value);
    if (typeof record['id'] === 'string') ids.add(record['id']);
  };
  collectTexts(before);
  yield* mapSliced(Object.values(before).flat(), (part) => walkRecords(part, collectTexts));
  const scramble = createScrambler(texts, isSqlWord);
  const hiding = {
    target,
    scramble,
    choices: getChoices(target),
    known: getKnownWords(target),
    code: getCodeKeywords(target),
  };
  // Ids that were written by hand may be names.
  const hideInLayout = (text: string, key: string) =>
    (ids.has(text) && !isGeneratedId(text)) || writtenKeys.has(key) ? scramble(text) : text;

  const named = (yield* mapParts(before, (part) => hideNames(part, hiding))) as Model;
  yield;
  const followed = followNames({
    target,
    model: hasPipelines(target) ? withFieldsOfViews(named, before) : named,
    before,
  });
  yield;
  const hidden = yield* mapParts(followed, (part) => hideRecord(part, hiding));
  const renew = createIdRenewal();
  const renewed = (yield* mapParts(hidden, renew)) as Model;
  return {
    model: yield* checkNamesInSlices(target, updateReferenceNames(renewed)),
    layout: renew(mapTexts(omit(layout, ['collapsedNodes']), hideInLayout)),
  };
}

/** A pipeline would get further stages for new names of its fields. Where it names them, they are hidden with all else. */
const withFieldsOfViews = (model: Model, { views }: Model): Model => {
  const known = indexById(views);
  const keepFields = (view: View): View => ({ ...view, properties: known.get(view.id)?.properties ?? [] });
  return { ...model, ...(model.views && { views: model.views.map(keepFields) }) };
};

/** The same record with other names, at any depth. */
const hideNames = (part: Values, hiding: Hiding): Values => {
  const hide = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(hide);
    return isRecord(value) ? hideNames(value, hiding) : value;
  };
  return mapValues(part, (value, key) =>
    isNameKey(key) && typeof value === 'string' ? hideName(value, { key, record: part, hiding }) : hide(value),
  );
};

const hideName = (name: string, { key, record, hiding: { scramble, choices } }: Place): string => {
  if (name === '' || name === '_id' || choices.get(key)?.has(name)) return name;
  if (!record['isPatternField']) return scramble(name);
  // With other words in it, the expression might be invalid, and patterns may only differ in their signs.
  const [, word = name] = /^\^(\w+)\$$/.exec(name) ?? [];
  return `^${scramble(word.replaceAll(/[^\p{L}\p{N}]/gu, (sign) => String(sign.codePointAt(0))))}$`;
};

/** Creates a function that gives each id a new one, also where several are joined, and where records are kept by them. */
const createIdRenewal = () => {
  const renewed = new Map<string, Id>();
  const renewIn = (text: string): string =>
    text.replaceAll(generatedId, (id) => {
      const renewedId = renewed.get(id.toLowerCase()) ?? getNewGuid();
      renewed.set(id.toLowerCase(), renewedId);
      return renewedId;
    });
  const renewAll = (value: unknown): unknown => {
    if (typeof value === 'string') return renewIn(value);
    if (Array.isArray(value)) return value.map(renewAll);
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([key, each]) => [renewIn(key), renewAll(each)]));
  };
  return <Value>(value: Value): Value => renewAll(value) as Value;
};

const generatedId = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi;
/** Lines of diagrams have the ids of both ends. */
const isGeneratedId = (text: string): boolean => text !== '' && text.replaceAll(generatedId, '') === '';
const harmless = /^(#[\da-f]{3,8}|rgba?\([\d\s.,]+\)|\[\d+\])$/i;

/** Runs item by item, since a large model takes seconds. */
function* mapParts(model: Values, change: (part: Values) => Values): Sliced<Values> {
  const lists: Record<string, readonly Values[]> = {};
  for (const key of itemLists) {
    const list = model[key];
    if (Array.isArray(list)) lists[key] = yield* mapSliced(list as readonly Values[], change);
  }
  return { ...change({ ...model, ...mapValues(lists, () => []) }), ...lists };
}

const hideRecord = (record: Values, hiding: Hiding): Values => {
  const hidden: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(record)) {
    if (droppedKeys.has(key)) continue;
    if (isForeign(key, value, hiding)) {
      hidden[key.replace(/(?<=^x-).*/, (name) => hiding.scramble(name))] = hideJson(value, hiding.scramble);
      continue;
    }
    const place = { key, record, hiding };
    const replaced = valueKeys.has(key) ? hideData(value, place) : hideValue(value, place);
    if (replaced !== undefined) hidden[key] = replaced;
  }
  return hidden;
};

/** Whether a property was added by another tool or a schema's author. Its keys may be names, and its numbers data. */
const isForeign = (key: string, value: unknown, { known }: Hiding): boolean =>
  !known.has(key) &&
  (key.startsWith('x-') || [value].flat().some((each) => isRecord(each) && !('id' in each || 'keyId' in each)));

/** Replaces texts among data. Dates and numbers are removed, since made-up words can't replace them. */
const hideData = (value: unknown, place: Place): unknown => {
  const { key, record, hiding } = place;
  if (Array.isArray(value)) {
    const hidden = value.flatMap((each) => hideData(each, place) ?? []);
    // An empty list of allowed values would allow nothing.
    return hidden.length > 0 || value.length === 0 ? hidden : undefined;
  }
  if (typeof value !== 'string' || value === '') return value === '' ? value : undefined;
  const isComputed = key === 'default' && hasDefaultsOfColumns(hiding.target) && asDefault(value) !== value;
  if (isComputed) return hideSql(value, hiding.scramble);
  const isPlainText = ['string', 'char'].includes(String(record['type'])) && !record['format'];
  const hidden = hiding.scramble(value);
  return isPlainText && !(Number(record['length']) < hidden.length) ? hidden : undefined;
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

const hideText = (text: string, place: Place): string => {
  const { key, hiding } = place;
  const { scramble, choices, known, code } = hiding;
  if (isNameKey(key)) return hideName(text, place);
  if (text === '' || text === '_id' || keysOfApplicationWords.has(key) || choices.get(key)?.has(text)) return text;
  if (keysOfTargetWords.has(key) && known.has(text)) return text;
  // With other words in it, the expression might be invalid.
  if (key === 'pattern') return '.*';
  if (writtenKeys.has(key)) return scramble(text);

  if (isGeneratedId(text) || harmless.test(text)) return text;
  // A made-up address could be somebody's.
  if (key === '$ref' || key === 'link') return scramble(text.replace(/^\w+:\/+/, ''), referenceWords);
  const json = /^\s*[[{]/.test(text) ? tryParseJson(text) : undefined;
  if (json) return JSON.stringify(hideJson(json, scramble));
  if (text.startsWith('$')) return String(hideJson(text, scramble));
  return code.has(key) || /statement|expression|query|condition/i.test(key) ? hideSql(text, scramble) : scramble(text);
};
