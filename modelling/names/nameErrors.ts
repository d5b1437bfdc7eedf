import { checkDependency, type DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import {
  getContainerLevel,
  getEntityLevel,
  getPropertiesOfType,
  getViewLevel,
} from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { validate } from '../../config/values/checks/validate.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { eachEntity } from '../../model/modelWalk.ts';
import { omit } from '../../model/objects.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { isCrossTargetDefinition } from '../references/referenceKinds.ts';

export type NamedCategory = Extract<ItemCategory, 'bucket' | 'collection' | 'field' | 'view'>;

/** Checks one value by its descriptor. What it gives back is the error, or `false` when there is none. */
export type ValidateProperty = (request: {
  readonly descriptor: PropertyDescriptor;
  readonly value: unknown;
  readonly item: NamedItem;
  readonly category: NamedCategory;
  readonly context: DependencyContext;
}) => boolean | string;

interface NameCheck {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The target's own rules when left out. */
  readonly validateProperty?: ValidateProperty;
}

interface NamedItem {
  readonly id: string;
  readonly [property: string]: unknown;
}

/** The error of one of an item's names, under its keyword. Empty when nothing is known about that name. */
export const getNameValidationError = ({
  item,
  category,
  fieldKeyword,
  target,
  model,
  validateProperty = checkByRules(target),
}: NameCheck & {
  readonly item: NamedItem;
  readonly category: NamedCategory;
  readonly fieldKeyword: string;
}): Readonly<Record<string, boolean | string>> => {
  const context = { target, model };
  const descriptor = getNameDescriptors(target, category, item).find(
    ({ fieldKeyword: keyword, dependency }) =>
      keyword === fieldKeyword && (!dependency || checkDependency({ condition: dependency, item, context })),
  );
  if (!descriptor) return {};

  return { [fieldKeyword]: validateProperty({ descriptor, value: item[fieldKeyword], item, category, context }) };
};

const checkByRules =
  (target: TargetConfigs): ValidateProperty =>
  ({ descriptor, value, item, category }) => {
    const mark = validate({ target, descriptor, data: item, value, category })[descriptor.fieldKeyword ?? ''] ?? false;
    return typeof mark === 'object' ? mark.some(Boolean) : mark;
  };

/** Marks the invalid names of all entities, containers and fields. Those of views are checked as they are edited. */
export const validateNamesOfEntities = async (check: NameCheck): Promise<Model> => {
  const { model } = check;
  const polyglot = Map.groupBy(model.vodaravoDefinitions?.properties ?? [], (definition) =>
    isCrossTargetDefinition(definition, model),
  );
  // The names of polyglot definitions belong to their own model, and are checked there.
  const checked = model.vodaravoDefinitions && {
    ...model,
    vodaravoDefinitions: { ...model.vodaravoDefinitions, properties: polyglot.get(true) ?? [] },
  };
  const errorsOf = (item: NamedItem, category: NamedCategory): Errors => {
    const businessName = category === 'collection' ? 'collectionName' : 'name';
    return getNameValidationError({ ...check, item, category, fieldKeyword: item['code'] ? 'code' : businessName });
  };

  const validated = await eachEntity(
    checked ?? model,
    {
      field: (field) => {
        const error = mergeErrors(field.error, errorsOf(field, 'field'));
        return error ? { ...field, error } : omit(field, ['error']);
      },
      collection: (entity) => withValidationErrors(entity, errorsOf(entity, 'collection')),
      bucket: (bucket) => withValidationErrors(bucket, errorsOf(bucket, 'bucket')),
    },
    { withDefinitionDifferences: true },
  );

  const { vodaravoDefinitions } = validated;
  if (!vodaravoDefinitions) return validated;
  const properties = [...(vodaravoDefinitions.properties ?? []), ...(polyglot.get(false) ?? [])];
  return { ...validated, vodaravoDefinitions: { ...vodaravoDefinitions, properties } };
};

type Errors = Readonly<Record<string, unknown>>;

/** New results replace old ones of the same name. What is no error isn't kept. */
const mergeErrors = (old: Errors | undefined, found: Errors): Errors | undefined => {
  const errors = Object.entries({ ...old, ...found }).filter(([, error]) => error);

  return errors.length > 0 ? Object.fromEntries(errors) : undefined;
};

const withValidationErrors = <Item extends NamedItem & { readonly quorvelanMeta?: object }>(
  item: Item,
  found: Errors,
): Item => {
  const { quorvelanMeta = {} } = item;
  const validationErrors = mergeErrors(Reflect.get(quorvelanMeta, 'validationErrors') as Errors | undefined, found);
  if (validationErrors) return { ...item, quorvelanMeta: { ...quorvelanMeta, validationErrors } };

  return 'validationErrors' in quorvelanMeta
    ? { ...item, quorvelanMeta: omit(quorvelanMeta, ['validationErrors']) }
    : item;
};

/** Names stand on the first tab. */
const getNameDescriptors = (
  target: TargetConfigs,
  category: NamedCategory,
  item: NamedItem,
): readonly PropertyDescriptor[] => {
  switch (category) {
    case 'field':
      return getPropertiesOfType(target, typeOf(item));
    case 'collection':
      return getEntityLevel(target)[0]?.structure ?? [];
    case 'bucket':
      return getContainerLevel(target)[0]?.structure ?? [];
    case 'view':
      return getViewLevel(target)[0]?.structure ?? [];
  }
};
