/*
 * Turns a table of short tuples, sorted by rule group, into the list of built-in rules for the
 * objects of a model. Each tuple carries a judge, which gets a subject and the rule's limit, and
 * returns a boolean or a text that explains the failure. Judges that can find several faults
 * collect them as texts and let one helper decide between that text and a pass. Several judges
 * pass when they have nothing to compare with, such as no glossary or a field that isn't found.
 * The last step puts the group before the keyword and fills in the defaults, which a tuple's
 * fourth part may override.
 */
import { memoize } from '../../common/memoize.ts';
import { includesWord } from '../../config/values/checks/names.ts';
import type { AnyItem, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { getProperty, isBlank, isRecord } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { duplicateMark } from '../../modelling/checks/checkNames.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../modelling/navigation.ts';
import { isWhole } from '../../modelling/relationships/rules.ts';
import { readName, toKey, type NamePart } from './glossary.ts';
import { getBusinessName, getTechnicalName, type Rule, type RuleGroup, type Subject } from './rule.ts';

type Judge = Rule['validate'];
type Entry = readonly [keyword: string, ruleName: string, validate: Judge, more?: Partial<Rule>];

const error = { severity: 'error' } as const;
/** For conventions that not every team has. */
const off = { checked: false } as const;

/**
 * No faults join to an empty text, which is falsy and so becomes true, while "a" and "b" become
 * "a, b".
 */
const listOrPass = (faults: readonly string[]): string | true => faults.join(', ') || true;

const hasNoReservedWord: Judge = (subject) => {
  const { reservedWords = [] } = subject.target.validationConfigJSON;
  const level = reservedLevels[subject.type];
  // The target has either one list for all types or a record with a list per level. With a record,
  // a type without a level, such as a model or relationship, gets no list and passes.
  const reserved = 'length' in reservedWords ? reservedWords : level && reservedWords[level];
  const words = getTechnicalName(subject)
    .toLowerCase()
    .split(' ')
    .map((word) => word.trim());
  // Words are compared one by one, so "order items" is checked as "order" and "items".
  return !reserved || listOrPass(words.filter((word) => includesWord(reserved, word)));
};

const reservedLevels: Partial<Record<Subject['type'], 'container' | 'entity' | 'attribute'>> = {
  bucket: 'container',
  collection: 'entity',
  view: 'entity',
  field: 'attribute',
};

/**
 * Whether the item has no marks in the properties pane: for names that are taken or not allowed, and for values that
 * violate the target's rules.
 */
const hasNoMarks: Judge = ({ item }) => {
  // Both sources map a property's keyword to its mark, and either may be missing.
  const marks = [item.error, item.quorvelanMeta?.validationErrors].filter(isRecord).flatMap(Object.entries);
  const describe = ([keyword, mark]: readonly [string, unknown]): string => {
    const value = item[keyword] ?? '';
    // An object or list would be too long to show, so only its keyword appears. A plain value is
    // quoted, as in `code: "a b"`.
    const text = typeof value === 'object' ? keyword : `${keyword}: ${JSON.stringify(value)}`;
    return mark === duplicateMark ? `${text} (duplicate)` : text;
  };
  // A mark may be one value or a list of them. An empty list or one with only falsy values isn't a
  // fault.
  return listOrPass(marks.filter(([, mark]) => [mark].flat().some(Boolean)).map(describe));
};

/**
 * With `satisfies`, the type stays a tuple of exactly three parts, so `[...described, off]` can
 * put its options in the fourth place.
 */
const described = ['description', 'Has a description', ({ item }) => !isBlank(item.description)] satisfies Entry;
const filled: Entry = ['content', 'Has attributes', ({ item }) => Boolean(item.properties?.length)];
const sound: Entry = ['values', 'Name and values are valid', hasNoMarks, error];

/**
 * The technical name falls back to the business name, so the checks for reserved words and length
 * also work without a code. Only the last rule looks at the code itself.
 */
const ofNamed: readonly Entry[] = [
  sound,
  ['reservedWords', 'Name has no reserved word', hasNoReservedWord, error],
  [
    'nameLength',
    'Name has at most this many characters',
    (subject, most) => getTechnicalName(subject).length <= most,
    { inputValue: 63 },
  ],
  ['technicalName', 'Has a technical name', ({ item }) => !isBlank(item.code), off],
];

/**
 * Without a glossary the subject passes. Otherwise the judge gets the terms of the business name,
 * not of the technical one.
 */
const byGlossary =
  (judge: (parts: readonly NamePart[], subject: Subject) => boolean | string): Judge =>
  (subject) =>
    !subject.glossary || judge(readName(subject.glossary, getBusinessName(subject)), subject);

const followsCodes = byGlossary((parts, { item }) => {
  // A word without a term, or whose term has no code, stands for itself.
  const codes = parts.map(({ words, term }) => term?.code || words);
  const squeeze = (name: string) => toKey(name).replaceAll(' ', '');
  // Case and signs don't count: if "customer date" has the codes "cust" and "dt", then "CUST-DT"
  // passes, and "customer_dt" fails with the expected "cust_dt" as its explanation. A blank code
  // passes here, since another rule asks for one.
  return isBlank(item.code) || squeeze(String(item.code)) === squeeze(codes.join(' ')) || codes.join('_');
});

/**
 * The set covers the whole model, so it is memoized rather than built for each container.
 */
const getUsedContainers = memoize(
  (model: Model) => new Set(listEntitiesAndViews(model).map(({ bucketId }) => bucketId)),
);

/**
 * Either end counts as related. A model without relationships gives an empty set, so there no
 * entity passes.
 */
const getRelated = memoize(
  (model: Model) =>
    new Set(
      model.relationships?.flatMap(({ parentCollection, childCollection }) => [parentCollection, childCollection]),
    ),
);

const keyFlags = ['primaryKey', 'compositePrimaryKey', 'partitionKey', 'compositePartitionKey'];
const isKey = (field: AnyItem): boolean => keyFlags.some((flag) => field[flag] === true);
/**
 * Goes down into nested attributes, so a key at any depth of `properties` is enough.
 */
const hasKey = ({ properties = [] }: AnyItem): boolean => properties.some((field) => isKey(field) || hasKey(field));

const followsPropertyRule: Judge = ({ item, model, propRule }) => {
  if (!propRule) return true;
  // A reference has the type of its definition, and all other properties that it doesn't have itself.
  const typed: AnyItem = (isReference(item) && getDefinitionByReference(item, model, 'shown')) || item;

  return listOrPass(
    Object.entries(propRule.properties).flatMap(([keyword, wanted]) => {
      // The wanted type may match the type, the child type or the mode. For other keywords the
      // item's own value comes before the definition's, and a missing one counts as false, so that
      // a rule can demand `false`.
      const values =
        keyword === 'type' ? [typed.type, typed.childType, typed.mode] : [item[keyword] ?? typed[keyword] ?? false];
      // A rule may want one value or several: `["date", "timestamp"]` accepts both, and a failure
      // reads "type: date or timestamp".
      const allowed = [wanted].flat();
      return values.some((value) => allowed.includes(value)) ? [] : [`${keyword}: ${allowed.join(' or ')}`];
    }),
  );
};

interface KeyList {
  readonly name: string;
  readonly keyword: string;
  readonly parts: readonly unknown[];
}

/** Targets have different names for indexes and keys, but all are rows with a list of fields. */
const listKeys = ({ item }: Subject): readonly KeyList[] =>
  Object.entries(item).flatMap(([keyword, rows]) => {
    // Takes keywords that contain "index" or "indxs", but "primaryKey" and "uniqueKey" only as the
    // whole word. Values that aren't lists are left out.
    if (!/index|indxs|^(primary|unique)Key$/i.test(keyword) || !Array.isArray(rows)) return [];
    return rows.filter(isRecord).flatMap((row, index) => {
      // A row may hold its fields in several lists, which are joined in the order of its
      // properties.
      const parts = Object.entries(row).flatMap(([key, list]) =>
        /key|expression/i.test(key) && Array.isArray(list) ? list : [],
      );
      // A row without a name is called by its place, such as "primaryKey 2".
      const name = String(row['name'] || row['indxName'] || row['constraintName'] || `${keyword} ${index + 1}`);
      // Rows without parts stay in the list, because the rule for empty keys has to report them.
      return [{ name, keyword, parts }];
    });
  });

const hasNoTwins: Judge = (subject) => {
  const describe = (part: unknown) =>
    isRecord(part) ? [part['path'] ?? part['keyId'] ?? part['value'], part['type']] : part;
  // Rows without parts would all look like twins, so they are left out. The group's key contains
  // the keyword and the parts in order: an index isn't the twin of a primary key, and (a, b)
  // differs from (b, a).
  const groups = Map.groupBy(
    listKeys(subject).filter(({ parts }) => parts.length > 0),
    ({ keyword, parts }) => JSON.stringify([keyword, parts.map(describe)]),
  );
  return listOrPass(
    [...groups.values()].filter(({ length }) => length > 1).map((twins) => twins.map(({ name }) => name).join(' = ')),
  );
};

const getEnds = ({ item, model }: Subject, end: 'parentField' | 'childField'): readonly (Field | undefined)[] =>
  getFieldPaths((item as RelationshipRecord)[end]).map((path) => {
    const field = getItemByPath(model, path);
    // A reference is replaced by its definition, which holds the type to compare.
    return (field && isReference(field) ? getDefinitionByReference(field, model, 'shown') : field) as Field | undefined;
  });

const joinsSameTypes: Judge = (subject) => {
  const parents = getEnds(subject, 'parentField');
  const children = getEnds(subject, 'childField');
  return listOrPass(
    parents.flatMap((parent, index) => {
      const child = children[index];
      const types = parent && child ? [parent, child].map(describeType) : [];
      // Ends are paired by position. If one of a pair isn't found, both types are undefined and
      // equal, so the pair passes; otherwise a fault reads like "varchar(20) ≠ int".
      return types[0] === types[1] ? [] : [types.join(' ≠ ')];
    }),
  );
};

/** "varchar(20)". */
const describeType = (field: Field): string => {
  // Missing details and zeros are dropped: precision 10 with scale 2 gives "(10, 2)", but with
  // scale 0 it gives "(10)", the same as without a scale.
  const details = ['mode', 'length', 'precision', 'scale']
    .map((keyword) => getProperty(field, keyword))
    .filter(Boolean);
  return (field.childType || field.type) + (details.length > 0 ? `(${details.join(', ')})` : '');
};

/**
 * The constraints group has no object types of its own, so its rules must name them.
 */
const ofEntities = { types: ['collection'] } as const;

/**
 * A keyword must be unique only within its group, since the group comes before it:
 * "entity.content" and "view.content" are different rules.
 */
const entries: Readonly<Record<RuleGroup, readonly Entry[]>> = {
  glossary: [
    [
      'knownWords',
      'All words of the name are in the glossary',
      byGlossary((parts) => listOrPass(parts.flatMap(({ words, term }) => (term ? [] : [words])))),
    ],
    [
      'synonyms',
      'Name uses terms, not their synonyms',
      byGlossary((parts) =>
        listOrPass(parts.flatMap(({ words, term, isSynonym }) => (isSynonym ? [`${words} → ${term?.name}`] : []))),
      ),
    ],
    ['codes', 'Technical name consists of the codes of its terms', followsCodes],
    [
      'classTerm',
      'Attribute name ends in a class term',
      byGlossary((parts) => parts.at(-1)?.term?.isClassTerm === true),
      { ...off, types: ['field'] },
    ],
  ],
  model: [sound, described],
  container: [
    ...ofNamed,
    described,
    ['content', 'Is not empty', ({ item, model }) => getUsedContainers(model).has(item.id)],
  ],
  entity: [
    ...ofNamed,
    described,
    filled,
    [
      'size',
      'Has at most this many attributes',
      ({ item }, most) => (item.properties?.length ?? 0) <= most,
      { inputValue: 100 },
    ],
    ['container', 'Lies in a container', ({ container }) => container !== undefined, off],
    ['related', 'Has a relationship', ({ item, model }) => getRelated(model).has(item.id), off],
  ],
  view: [...ofNamed, described, filled],
  attribute: [
    ...ofNamed,
    [...described, off],
    ['depth', 'Is nested at most this deep', ({ names = [] }, most) => names.length <= most, { inputValue: 6 }],
    ['properties', 'Follows the attribute properties rules', followsPropertyRule, error],
  ],
  constraints: [
    ['primaryKey', 'Entity has a primary key', ({ item }) => hasKey(item), ofEntities],
    [
      'emptyKeys',
      'Each index and key has attributes',
      (subject) => listOrPass(listKeys(subject).flatMap(({ name, parts }) => (parts.length > 0 ? [] : [name]))),
      { ...ofEntities, ...error },
    ],
    ['twins', 'No two indexes have the same attributes', hasNoTwins, ofEntities],
  ],
  relationship: [
    ['ends', 'Has both of its ends', ({ item, model }) => isWhole(item as RelationshipRecord, model), error],
    ['types', 'Joins attributes of the same type', joinsSameTypes],
    [...described, off],
  ],
  annotation: [['content', 'Has a text', ({ item }) => item.type === 'rectangle' || !isBlank(item['value'])]],
};

/** The rules with their default options. */
export const builtInRules: readonly Rule[] = Object.entries(entries).flatMap(([group, list]) =>
  list.map(([keyword, ruleName, validate, more]): Rule => ({
    ruleKeyword: `${group}.${keyword}`,
    ruleGroup: group as RuleGroup,
    ruleName,
    validate,
    checked: true,
    severity: 'warning',
    ...more,
  })),
);
