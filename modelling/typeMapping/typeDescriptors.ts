import { memoizeWith } from '../../common/memoize.ts';
import type { FieldLevelConfig } from '../../config/descriptors/fieldLevelConfig.ts';
import type { NeutralType, TypeDescriptor } from '../../config/descriptors/typeDescriptor.ts';
import type { TreeItem } from '../../model/field.ts';
import { omit } from '../../model/objects.ts';

type Values = Readonly<Record<string, unknown>>;

export interface DescribedType {
  readonly schema: Values;
  readonly defaultValues: Values;
}

/** The type of a target that fits a neutral description best. Nothing when none fits at all. */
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

/** The share of keys that agree. A descriptor that says more than was asked for fits less. */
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
  // A whole number doesn't become a floating one because that is listed first among the types of its size.
  return candidates.find((each) => each.capacity === found?.capacity && each.mode === mode) ?? found;
};

/** The exact size, else the next larger one. Where all are too small, the last. */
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

/** What an item's type is called in another target, by what both targets say about their types. */
export const findItemTypeByDescriptor = ({
  from,
  to,
  item,
}: {
  readonly from: FieldLevelConfig;
  readonly to: FieldLevelConfig;
  readonly item: TreeItem;
}): Values | undefined =>
  listTranslations(to, from).find(({ signs }) => signs.every(([key, value]) => item[key] === value))?.schema;

/** For each type that one target describes, how to tell it and what it is in the other. The best come first. */
const listTranslations = memoizeWith((to: FieldLevelConfig, from: FieldLevelConfig) => {
  const sizeOf = (schema: Values): number => Object.keys(schema).length;

  return (from.typeDescriptors ?? [])
    .toSorted((left, right) => sizeOf(right.schema) - sizeOf(left.schema))
    .flatMap((descriptor) => {
      const match = findTypeByDescriptor(omit(descriptor, ['schema', 'defaultValues']), to.typeDescriptors ?? []);
      if (!match) return [];
      const schema = { ...match.defaultValues, ...match.schema };
      // A format or a size narrows a type down: any text may stand for one character, but isn't one.
      const narrowness = Number('format' in schema) + Number('size' in descriptor);
      return [
        { signs: Object.entries(asItem(from, descriptor.schema)), schema, narrowness, size: sizeOf(match.schema) },
      ];
    })
    .toSorted((left, right) => left.narrowness - right.narrowness || right.size - left.size);
});

const asItem = ({ parentChildMap }: FieldLevelConfig, schema: Values): Values => {
  const { type, ...others } = schema;
  const parentType = typeof type === 'string' ? parentChildMap.childOf[type] : undefined;

  return parentType ? { childType: type, ...others, type: parentType } : schema;
};
