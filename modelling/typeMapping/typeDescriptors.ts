import { memoizeWith } from '../../common/memoize.ts';
import type { FieldLevelConfig } from '../../config/descriptors/fieldLevelConfig.ts';
import type { NeutralType, TypeDescriptor } from '../../config/descriptors/typeDescriptor.ts';
import type { TreeItem } from '../../model/field.ts';
import { getProperty, omit } from '../../model/objects.ts';

type Values = Readonly<Record<string, unknown>>;

export interface DescribedType {
  readonly schema: Values;
  readonly defaultValues: Values;
}

/** The target's type that fits a neutral description best. Undefined when none fits. */
export const findTypeByDescriptor = (
  input: NeutralType,
  descriptors: readonly TypeDescriptor[],
): DescribedType | undefined => {
  const scored = descriptors
    .map((descriptor) => ({ descriptor, score: getScore(input, descriptor) }))
    .toSorted((left, right) => right.score - left.score);
  const best = scored[0]?.score ?? 0;
  const tied = scored.filter(({ score }) => score === best).map(({ descriptor }) => descriptor);

  const chosen = chooseByCapacity(input, tied) ?? (best > 0 ? tied[0] : undefined);
  return chosen && { schema: chosen.schema, defaultValues: chosen.defaultValues ?? {} };
};

/** The share of keys that are equal. A descriptor with further keys fits less. */
const getScore = (input: NeutralType, descriptor: TypeDescriptor): number => {
  const keys = Object.keys(omit(descriptor, ['schema']));
  const agreeing = keys.filter((key) => descriptor[key] === input[key]).length;

  return agreeing / Math.max(keys.length, Object.keys(input).length, 1);
};

const chooseByCapacity = (
  { capacity, mode }: NeutralType,
  tied: readonly TypeDescriptor[],
): TypeDescriptor | undefined => {
  if (capacity === undefined) return undefined;

  const withMode = mode ? tied.filter((descriptor) => descriptor.mode) : [];
  const candidates = withMode.length > 0 ? withMode : tied.filter((descriptor) => descriptor.capacity !== undefined);
  const found = findTypeByCapacity(capacity, candidates);
  // Prefers the kind of number that was asked for among types of the same size. A whole number would otherwise become a
  // floating one if that is listed first.
  return candidates.find((each) => each.capacity === found?.capacity && each.mode === mode) ?? found;
};

/** The type with the exact size, or else the next larger one. If all are too small, the last. */
const findTypeByCapacity = (wanted: number, candidates: readonly TypeDescriptor[]): TypeDescriptor | undefined => {
  let [best] = candidates;
  for (const candidate of candidates.slice(1)) {
    const bestSize = best?.capacity ?? Number.NaN;
    const size = candidate.capacity ?? Number.NaN;
    if (bestSize === wanted) break;
    if (size === wanted || bestSize < wanted || (size > wanted && size - wanted < bestSize - wanted)) best = candidate;
  }

  return best;
};

/** The type of an item in another target, found by the descriptions that both targets have of their types. */
export const findItemTypeByDescriptor = ({
  from,
  to,
  item,
}: {
  readonly from: FieldLevelConfig;
  readonly to: FieldLevelConfig;
  readonly item: TreeItem;
}): Values | undefined =>
  listTranslations(to, from).find(({ signs }) => signs.every(([key, value]) => getProperty(item, key) === value))
    ?.schema;

/**
 * For each type that one target describes, the properties that identify it and the type in the other target. The best
 * matches come first.
 */
const listTranslations = memoizeWith((to: FieldLevelConfig, from: FieldLevelConfig) => {
  const sizeOf = (schema: Values): number => Object.keys(schema).length;

  return (from.typeDescriptors ?? [])
    .toSorted((left, right) => sizeOf(right.schema) - sizeOf(left.schema))
    .flatMap((descriptor) => {
      const neutral = omit(descriptor, ['schema', 'defaultValues']);
      const fitting = (to.typeDescriptors ?? []).filter((each) => holdsAll(neutral, each));
      const type = String(descriptor.schema['type']);
      const hasDefault = to.parentChildMap.defaults[from.parentChildMap.childOf[type] ?? type] !== undefined;
      const match = findTypeByDescriptor(neutral, hasDefault ? fitting : (to.typeDescriptors ?? []));
      if (!match) return [];
      const schema = { ...match.defaultValues, ...match.schema };
      // A type with a format or a size is narrower, and comes later: a text of any length isn't a single character.
      const narrowness = Number('format' in schema) + Number('size' in descriptor);
      return [
        { signs: Object.entries(asItem(from, descriptor.schema)), schema, narrowness, size: sizeOf(match.schema) },
      ];
    })
    .toSorted((left, right) => left.narrowness - right.narrowness || right.size - left.size);
});

/**
 * Whether a type has room for all values of another one: whole numbers would cut off weights and prices. The default
 * type may have no description, and is always a better choice than that.
 */
const holdsAll = (wanted: NeutralType, { mode, capacity }: TypeDescriptor): boolean =>
  (wanted.mode === undefined || mode !== undefined) && (capacity ?? Infinity) >= (wanted.capacity ?? 0);

const asItem = ({ parentChildMap }: FieldLevelConfig, schema: Values): Values => {
  const { type, ...others } = schema;
  const parentType = typeof type === 'string' ? parentChildMap.childOf[type] : undefined;

  return parentType ? { childType: type, ...others, type: parentType } : schema;
};
