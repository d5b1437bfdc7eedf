import { isRecord } from '../../model/objects.ts';
import { operatorsOnFields, optionsOfOperators, recordsOfOptions, unitsOfTime } from './keywords.ts';
import type { Scramble } from './scrambler.ts';

/**
 * Hides names and values in pipelines, filters and other JSON. Operators and their options stay, and so do numbers that only
 * mean "with", "without" or "descending".
 */
export const hideJson = (value: unknown, scramble: Scramble): unknown => hide(value, { scramble, hasOptions: false });

interface Place {
  readonly scramble: Scramble;
  /** Whether the keys may be options of an operator, and not fields. */
  readonly hasOptions: boolean;
  /** Whether the fields here have options. */
  readonly haveOptions?: boolean;
}

const hide = (value: unknown, place: Place): unknown => {
  const { scramble, hasOptions, haveOptions = false } = place;
  if (typeof value === 'string') return saysNothing.test(value) ? value : scramble(value);
  if (typeof value === 'number') return Math.sign(value);
  if (Array.isArray(value)) {
    // Limits must rise.
    const isOfNumbers = value.length > 1 && value.every((each) => typeof each === 'number');
    return value.map((each, index) => (isOfNumbers ? index + 1 : hide(each, place)));
  }
  if (!isRecord(value)) return value;

  return Object.fromEntries(
    Object.entries(value).map(([key, each]) => {
      if (key.startsWith('$')) return [key, hide(each, { scramble, hasOptions: !operatorsOnFields.has(key) })];
      const isOption = hasOptions && optionsOfOperators.has(key);
      const hidden = hide(each, {
        scramble,
        hasOptions: haveOptions || (isOption && recordsOfOptions.has(key)),
        haveOptions: isOption && key === 'output',
      });
      return [isOption || key === '_id' ? key : scramble(key), hidden];
    }),
  );
};

/** Variables, types, units, formats of dates, and what stages are told to do. */
const saysNothing = new RegExp(
  String.raw`^(?:\$\$(?:ROOT|CURRENT|NOW|CLUSTER_TIME|REMOVE|DESCEND|PRUNE|KEEP|this|value)|(?:%[A-Za-z]|[^\p{L}\p{N}%])*|` +
    `double|string|object|array|binData|objectId|bool|date|null|regex|int|timestamp|long|decimal|number|` +
    `replace|merge|insert|fail|discard|keepExisting|textScore|linear|locf|unbounded|current|${unitsOfTime})$`,
  'u',
);
