import { memoize } from '../../common/memoize.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, omit, withChanges } from '../../model/objects.ts';

type Values = Readonly<Record<string, unknown>>;

interface Migration {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly draft: JsonSchemaDraft;
}

/**
 * Converts a model to another draft of JSON Schema. Properties that the draft writes differently are rewritten, and
 * those that it lacks are removed, since scripts would still write what the window doesn't show any more. The same
 * model is returned when nothing changes.
 */
export const migrateJsonSchemaSpec = ({ target, model, draft }: Migration): Model => {
  const dropUnknown = <Item extends TreeItem>(item: Item, category: 'collection' | 'field'): Item => {
    const descriptors = getDraftsByKeyword(getConfigStructureByItemAndCategory({ target, item, category }));
    // Older drafts have these among their dependencies: only the pane lacks a place for them.
    const isLost = (key: string) =>
      key !== 'dependentSchemas' && isUnknown(descriptors.get(key), Reflect.get(item, key), draft);
    return omit(item, Object.keys(item).filter(isLost));
  };
  const { collections } = model;
  const withEntities = withChanges(model, {
    ...(collections && { collections: mapList(collections, (entity) => dropUnknown(entity, 'collection')) }),
  });

  return mapFields(withEntities, (field) => dropUnknown(rewordForDraft(field, draft), 'field'));
};

interface Variant extends PropertyDescriptor {
  readonly drafts: readonly JsonSchemaDraft[];
}

/** The properties that only some drafts have, or that have a variant for each of them. */
const getDraftsByKeyword = memoize((descriptors: readonly PropertyDescriptor[]) => {
  const variants = descriptors.flatMap((descriptor): readonly Variant[] => {
    const { dependency } = descriptor;
    return dependency && 'jsonSchemaSpec' in dependency ? [{ ...descriptor, drafts: dependency.jsonSchemaSpec }] : [];
  });
  return Map.groupBy(variants, ({ fieldKeyword }) => fieldKeyword);
});

const isUnknown = (variants: readonly Variant[] | undefined, value: unknown, draft: JsonSchemaDraft): boolean => {
  if (!variants) return false;
  const variant = variants.find(({ drafts }) => drafts.includes(draft));
  // A value that no draft offers was entered by hand, and is kept in any draft.
  return !variant || (!offers(variant, value) && variants.some((other) => offers(other, value)));
};

const offers = ({ options = [] }: PropertyDescriptor, value: unknown): boolean =>
  (options as readonly unknown[]).includes(value);

/** The limits, constants and examples of a field as the draft says them. */
export const rewordForDraft = <Item extends object>(field: Item, draft: JsonSchemaDraft): Item => {
  const values = field as Values;
  const isOldest = draft === 'draft-04';
  const changes = {
    ...(isOldest ? joinBounds(values) : splitBounds(values)),
    ...(isOldest ? toOldestValues(values) : toExamples(values)),
  };
  const gone = Object.keys(changes).filter((key) => changes[key] === undefined);

  return omit(withChanges(field, omit(changes, gone) as Partial<Item>), gone);
};

const bounds = [
  { limit: 'minimum', exclusive: 'exclusiveMinimum', isTighter: (value: number, other: number) => value >= other },
  { limit: 'maximum', exclusive: 'exclusiveMaximum', isTighter: (value: number, other: number) => value <= other },
] as const;

/** The oldest draft only marks a limit as exclusive, so the tighter one of two limits is enough. */
const joinBounds = (values: Values): Values =>
  Object.assign(
    {},
    ...bounds.map(({ limit, exclusive, isTighter }): Values => {
      const inclusiveLimit = values[limit];
      const exclusiveLimit = values[exclusive];
      if (typeof exclusiveLimit !== 'number') return {};
      return typeof inclusiveLimit !== 'number' || isTighter(exclusiveLimit, inclusiveLimit)
        ? { [limit]: exclusiveLimit, [exclusive]: true }
        : { [exclusive]: undefined };
    }),
  );

const splitBounds = (values: Values): Values =>
  Object.assign(
    {},
    ...bounds.map(({ limit, exclusive }): Values => {
      if (typeof values[exclusive] !== 'boolean') return {};
      return values[exclusive] && !isBlank(values[limit])
        ? { [limit]: undefined, [exclusive]: values[limit] }
        : { [exclusive]: undefined };
    }),
  );

/** A constant is an enumeration of one value, and the first example is the sample. */
const toOldestValues = ({ const: constant, enum: choices, examples, sample }: Values): Values => ({
  ...(!isBlank(constant) && isBlank(choices) && { enum: [constant] }),
  ...(Array.isArray(examples) && examples.length > 0 && isBlank(sample) && { sample: examples[0] }),
});

const toExamples = ({ examples, sample }: Values): Values =>
  !isBlank(sample) && isBlank(examples) ? { examples: [sample] } : {};
