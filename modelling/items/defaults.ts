import { checkDependency, type DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { generateIdForStructureInputs } from '../../config/descriptors/childDefaults.ts';
import type { DependencyCondition } from '../../config/descriptors/dependencyCondition.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { memoize } from '../../common/memoize.ts';
import { mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { ItemCategory, NewItemKind } from '../../model/itemKinds.ts';
import { isBlank, isRecord, omit, ownValue, pick, recordOrEmpty } from '../../model/objects.ts';

export type Values = Readonly<Record<string, unknown>>;

/**
 * The default values of a new item. Undefined when the target has no such items.
 * @param item what is known of the item already: some defaults depend on its values, on other defaults, or on the model
 */
export const getEntityModelConfig = (
  target: TargetConfigs,
  kind: NewItemKind,
  item: object = {},
  context: DependencyContext = {},
): Values | undefined => {
  const ofKind = target.modelConfigJSON[kind];
  if (!ofKind) return undefined;

  const { level, category } = places[kind];
  const given = { item, context: { target, ...context } };
  const values = resolveAtAnyDepth(ofKind, given);
  const ofLevel = getLevelDefaults(target, level, { ...given, item: { ...values, ...item } });
  if (isBlank(ofLevel)) return values;

  const structure = getConfigStructureByItemAndCategory({ target, item, category });
  // The model and its relationships share a level, and a choice has none of a field's properties.
  const own = pick(
    ofLevel,
    structure.flatMap(({ fieldKeyword }) => fieldKeyword ?? []),
  );
  return { ...generateIdForStructureInputs({ item: own, structure, dropMismatched: true }), ...values };
};

interface Given {
  readonly item: object;
  readonly context: DependencyContext;
}

const getLevelDefaults = (target: TargetConfigs, level: string, given: Given): Values => {
  const ofLevel = target.groupInputConfigJSON?.[level];

  return isRecord(ofLevel) ? resolveAtAnyDepth(ofLevel, given) : {};
};

const resolveAtAnyDepth = (defaults: Values, given: Given): Values => {
  const resolve = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(resolve);
    return isRecord(value) ? resolveAtAnyDepth(value, given) : value;
  };

  return mapValues(resolveValueDependency(defaults, given), resolve);
};

/** A default may be a list of entries with conditions: the first one whose condition the item meets counts. */
const resolveValueDependency = (defaults: Values, { item, context }: Given): Values => {
  const keywords = getDependentKeywords(defaults);
  if (keywords.length === 0) return defaults;

  return keywords.reduce(
    (resolved: Values, keyword) => {
      const { dependencies, defaultValue } = defaults[keyword] as DependentValue;
      const known = { ...resolved, ...item };
      const entry = dependencies.find(({ dependency }) =>
        checkDependency({ condition: dependency, item: known, context }),
      );
      const value = entry ? entry.value : defaultValue;
      return value === undefined ? resolved : { ...resolved, [keyword]: value };
    },
    omit(defaults, keywords),
  );
};

interface DependentValue {
  readonly dependencies: readonly { readonly dependency: DependencyCondition; readonly value: unknown }[];
  readonly defaultValue?: unknown;
}

/** The keywords whose defaults depend on other values. */
export const getDependentKeywords = memoize((defaults: Values): readonly string[] =>
  Object.entries(defaults).flatMap(([key, value]) =>
    isRecord(value) && Array.isArray(value['dependencies']) ? key : [],
  ),
);

/**
 * The target's defaults for a block, or for the first row of a group. They are found as a kind of item of their own, or
 * among the values of the level.
 */
export const getStructuredDefaults = ({
  target,
  category,
  keywords,
  item,
}: {
  readonly target: TargetConfigs;
  readonly category: ItemCategory;
  readonly keywords: readonly string[];
  /** The item that the block belongs to. */
  readonly item: object;
}): { readonly ofKind: Values; readonly ofLevel: Values } => {
  const find = (defaults: Values): Values =>
    keywords.reduce((outer, keyword) => recordOrEmpty([ownValue(outer, keyword)].flat()[0]), defaults);
  const level = Object.values(places).find((each) => each.category === category)?.level ?? '';

  return {
    ofKind: find(target.modelConfigJSON),
    ofLevel: find(getLevelDefaults(target, level, { item, context: { target } })),
  };
};

/**
 * Applies the presets of the descriptors whose conditions hold for the item. Given values are kept, defaults are
 * replaced, and a blank preset removes the property.
 */
export const applyPresets = ({
  values,
  given,
  descriptors,
  context,
}: {
  readonly values: Values;
  readonly given: object;
  readonly descriptors: readonly PropertyDescriptor[];
  readonly context: DependencyContext | undefined;
}): Values => {
  const preset: Record<string, unknown> = { ...values };
  for (const { fieldKeyword, defaultValue, dependency } of presetsOf(descriptors)) {
    if (fieldKeyword === undefined || Object.hasOwn(given, fieldKeyword)) continue;
    if (dependency && !checkDependency({ condition: dependency, item: preset, context })) continue;

    if (isBlank(defaultValue)) Reflect.deleteProperty(preset, fieldKeyword);
    else preset[fieldKeyword] = defaultValue;
  }

  return preset;
};

/** Hardly any of a type's descriptors has a preset, and imports create thousands of fields. */
const presetsOf = memoize((descriptors: readonly PropertyDescriptor[]) =>
  descriptors.filter((descriptor) => Object.hasOwn(descriptor, 'defaultValue')),
);

interface Place {
  /** The key under which the target has the defaults of first rows and blocks. */
  readonly level: string;
  readonly category: ItemCategory;
}

const field: Place = { level: 'fieldLevel', category: 'field' };
const relationship: Place = { level: 'modelLevel', category: 'relationship' };

const places: Readonly<Record<NewItemKind, Place>> = {
  model: { level: 'modelLevel', category: 'model' },
  bucket: { level: 'containerLevel', category: 'bucket' },
  collection: { level: 'entityLevel', category: 'collection' },
  nestedCollection: { level: 'entityLevel', category: 'collection' },
  view: { level: 'viewLevel', category: 'view' },
  field,
  patternField: field,
  multipleField: field,
  subschema: field,
  arrayItem: field,
  choice: field,
  conditional: field,
  relationship,
  graphConnection: relationship,
  user: { level: 'modelLevel', category: 'model' },
};
