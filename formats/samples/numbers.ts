import { toWholeNumber } from '../../config/values/checks/numbers.ts';
import type { TreeItem } from '../../model/field.ts';
import { getProperty, isBlank, ownValue } from '../../model/objects.ts';
import { toNumber } from '../jsonSchema/validValues.ts';
import { createRandom } from './random.ts';

interface NumberRequest {
  readonly field: TreeItem;
  readonly seed: string;
  /** How many steps to add to the seed's number. Keys are numbered in this way, since random ones might be the same. */
  readonly steps?: number;
  readonly isWhole: boolean;
  /** Whether the maximum itself may occur. Numbers are usually rounded down, but items that must differ may need it. */
  readonly reachesMaximum: boolean;
  /** The field's mode or type, with the name that most targets use. */
  readonly kind?: string;
}

/** A number within the field's limits, and a multiple of its step. A long one is a text of its digits. */
export const generateNumber = ({
  field,
  seed,
  steps = 0,
  isWhole,
  reachesMaximum,
  kind = '',
}: NumberRequest): number | string => {
  const lower = getLimit(field, 'minimum', 'exclusiveMinimum');
  const upper = getLimit(field, 'maximum', 'exclusiveMaximum');
  const [least, most] = ownValue(rangesByKind, kind) ?? [-100, 100];
  let min = lower?.value ?? least;
  let max = upper?.value ?? most;
  const gap = min - max;
  if (gap > 0 && upper) min = max - gap;
  if (gap > 0 && lower) max = min + gap;

  const step = isWhole ? toWholeStep(getStep(field)) : getStep(field);
  if (isWhole && Math.max(Math.abs(min), Math.abs(max)) > Number.MAX_SAFE_INTEGER) {
    const first = toBound(lower, 1n) ?? BigInt(Math.ceil(min));
    const last = toBound(upper, -1n) ?? BigInt(Math.floor(max));
    return generateLongNumber({ first, last, step: BigInt(step), place: createRandom(seed)(), steps });
  }

  const first = Math.floor((createRandom(seed)() * (max - min + (reachesMaximum ? step : 0)) + min) / step);
  // Behind the end of its range, it continues from the start.
  const isPast = steps > 0 && (upper || least >= 0) && (first + steps) * step > max;
  const lowest = Math.ceil(min / step);
  const size = Math.floor((max - min) / step) + 1;
  const count = isPast ? lowest + ((first + steps - lowest) % size) : first + steps;
  const fits = (value: number): boolean =>
    (!lower || value > lower.value || (value === lower.value && !lower.isExclusive)) &&
    (!upper || value < upper.value || (value === upper.value && !upper.isExclusive)) &&
    (!isWhole || Number.isInteger(value));
  // Rounding down may lead below the minimum.
  const near = offsets.map((offset) => multiply(count + offset, step)).filter(fits);
  // Most validators calculate in binary, where 0.07 isn't a multiple of 0.01.
  const best = near.find((value) => Number.isInteger(value / step)) ?? near[0];
  if (best !== undefined) return best;

  const hasStep = isWhole || !isBlank(field.multipleOf) || !isBlank(field.divisibleBy);
  return hasStep ? multiply(count, step) : (min + max) / 2;
};

const toBound = (limit: Limit | undefined, inside: bigint): bigint | undefined => {
  const whole = limit && toWholeNumber(String(limit.given).trim());
  return whole !== undefined && limit?.isExclusive ? whole + inside : whole;
};

interface LongRange {
  readonly first: bigint;
  readonly last: bigint;
  readonly step: bigint;
  /** The place in the range, from 0 up to 1. */
  readonly place: number;
  readonly steps: number;
}

const generateLongNumber = ({ first, last, step, place, steps }: LongRange): string => {
  const lowest = first / step + (first > 0n && first % step > 0n ? 1n : 0n);
  const size = last / step - (last < 0n && last % step < 0n ? 1n : 0n) - lowest + 1n;
  if (size < 1n) return String(first);

  const offset = (BigInt(Math.floor(place * 2 ** 32)) * size) / 2n ** 32n + BigInt(steps);
  return String((lowest + (offset % size)) * step);
};

const offsets = [0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5];

/** Multiplies without the rounding errors of binary fractions, and without -0. */
const multiply = (count: number, step: number): number => Number((count * step).toPrecision(15)) + 0;

/** Types that can't hold all numbers from -100 to 100. */
const rangesByKind: Readonly<Record<string, readonly [number, number]>> = {
  bit: [0, 2],
  tinyint: [0, 100],
  byte: [0, 100],
  serial: [1, 100],
  smallserial: [1, 100],
  bigserial: [1, 100],
  counter: [0, 100],
};

interface Limit {
  readonly value: number;
  readonly given: unknown;
  readonly isExclusive: boolean;
}

const getLimit = (field: TreeItem, inclusiveKey: string, exclusiveKey: string): Limit | undefined => {
  const inclusive = toNumber(getProperty(field, inclusiveKey));
  const exclusive = toNumber(getProperty(field, exclusiveKey));
  const sign = inclusiveKey === 'minimum' ? 1 : -1;
  if (exclusive !== undefined && (inclusive === undefined || exclusive * sign >= inclusive * sign)) {
    return { value: exclusive, given: getProperty(field, exclusiveKey), isExclusive: true };
  }

  return inclusive === undefined
    ? undefined
    : {
        value: inclusive,
        given: getProperty(field, inclusiveKey),
        isExclusive: getProperty(field, exclusiveKey) === true,
      };
};

const getStep = (field: TreeItem): number => {
  const multiple = toNumber(field.multipleOf) || 1;
  const divisor = toNumber(field.divisibleBy) || 1;
  const areWhole = Number.isInteger(multiple) && Number.isInteger(divisor);

  return Math.abs(areWhole ? (multiple * divisor) / greatestDivisor(multiple, divisor) : multiple);
};

/** The smallest whole multiple of a step, by its decimal digits. */
const toWholeStep = (step: number): number => {
  const scaled = Math.round(step * 1e9);

  return Number.isInteger(step) ? step : scaled / greatestDivisor(scaled, 1e9) || 1;
};

const greatestDivisor = (one: number, other: number): number =>
  other === 0 ? one : greatestDivisor(other, one % other);
