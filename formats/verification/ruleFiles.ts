import { boundedMatch } from '../../common/boundedMatch.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import { toKey } from './glossary.ts';
import { getValueByPropertyKeyword, type Rule } from './rule.ts';

/**
 * A rule for all attributes whose names end in certain words: `{ "name": "date", "properties": { "type": "date" } }`.
 */
export interface PropertyRule {
  readonly name: string;
  /** The correct value of each keyword, or a list of those. */
  readonly properties: Readonly<Record<string, unknown>>;
}

/** Reads a JSON list of rules, and returns them by the words of their names. */
export const readPropertyRules = (text: string): ReadonlyMap<string, PropertyRule> => {
  const rules: unknown = JSON.parse(text);
  const isRule = (rule: unknown): rule is PropertyRule =>
    isRecord(rule) && typeof rule['name'] === 'string' && isRecord(rule['properties']);
  if (!Array.isArray(rules) || !rules.every(isRule))
    throw new Error('It must be a list of rules, each with "name" and "properties".');
  return new Map(rules.map((rule) => [toKey(rule.name), rule]));
};

/** The rule for the longest end of the name that has one. */
export const findPropRuleOfEntity = (
  rules: ReadonlyMap<string, PropertyRule>,
  name: string,
): PropertyRule | undefined =>
  toKey(name)
    .split(' ')
    .map((_, start, words) => rules.get(words.slice(start).join(' ')))
    .find(Boolean);

export interface RegExpRule extends Rule {
  readonly regularExpression: string;
  /** The expression is invalid, so values are compared with its text. */
  readonly isInvalid: boolean;
}

const categories = ['model', 'container', 'entity', 'view', 'attribute', 'relationship', 'annotation'] as const;

/** Reads a JSON record with a list of rules for each category. The rules are sorted by their names. */
export const loadRegExpRulesConfigs = (text: string): readonly RegExpRule[] => {
  const file: unknown = JSON.parse(text);
  if (!isRecord(file))
    throw new Error(`It must have a list of rules for each of ${categories.join(', ')} that it judges.`);

  return categories
    .flatMap((category) =>
      [file[category]]
        .flat()
        .filter(isRecord)
        .map((entry) => toRegExpRule(category, entry)),
    )
    .toSorted((left, right) => left.ruleName.localeCompare(right.ruleName));
};

/** An object passes if the expression matches its value. It may be written as "/…/i". */
const toRegExpRule = (ruleGroup: (typeof categories)[number], entry: Readonly<Record<string, unknown>>): RegExpRule => {
  const regularExpression = textOf(entry['regularExpression']) ?? '';
  const propertyKeyword = textOf(entry['propertyKeyword']) ?? 'name';
  const ruleName = textOf(entry['ruleName']) ?? `${propertyKeyword}: ${regularExpression}`;
  const [, source = regularExpression, flags = ''] = /^\/(.*)\/([dgimsuy]*)$/s.exec(regularExpression) ?? [];
  const isInvalid = boundedMatch(source, '', flags) === undefined;

  return {
    ruleGroup,
    ruleName,
    ruleKeyword: textOf(entry['ruleKeyword']) ?? `${ruleGroup}: ${ruleName}`,
    checked: entry['checked'] !== false,
    severity: String(entry['severity']).toLowerCase() === 'error' ? 'error' : 'warning',
    regularExpression,
    isInvalid,
    validate: (subject) => {
      const value = String(getValueByPropertyKeyword(subject, propertyKeyword) ?? '');
      const isRight = isInvalid ? value === regularExpression : boundedMatch(source, value, flags);
      return (
        isRight || `${propertyKeyword}: "${value}"${isRight === undefined ? ' (the expression took too long)' : ''}`
      );
    },
  };
};
