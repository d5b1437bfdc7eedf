import coerce from 'semver/functions/coerce.js';
import gt from 'semver/functions/gt.js';
import { memoize } from '../../common/memoize.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import type {
  AdapterLevel,
  AddRule,
  ItemConversion,
  ModelAdapter,
  ModifyRule,
  RuleCondition,
  RulesByLevel,
} from '../../config/plugins/modelAdapters.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Definition, Field, ReferenceDiff, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, omit, ownValue, pick, textOf, withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { mapContent } from '../../model/treeWalks.ts';
import { spreadCustomProperties } from '../relationships/customProperties.ts';
import type { AdaptedItem } from './adaptedItem.ts';
import { convertArraysToRepeatedFields } from './arrays.ts';
import { changeAlongPath } from './changeAlongPath.ts';
import { convertCosmosDbIndexes, convertCosmosMongoDbIndexes } from './cosmosDbIndexes.ts';
import { deleteByAdapter } from './deleteRules.ts';
import {
  removeNullAllowedFromChoice,
  removeNullAllowedInChoices,
  removeNullFromOneOfChoice,
} from './nullableChoices.ts';
import { checkSourceByPath } from './sourcePaths.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';

interface Update {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** Called for each version whose rules failed. The model goes on without them. */
  readonly onFailure?: (error: unknown) => void;
}

/**
 * Updates a model to the version of its target's plugin. A model without a version counts as older than all. The same
 * model is returned when nothing had to change.
 */
export const updateModel = ({ target, model, onFailure }: Update): Model => {
  const { versions = [], adapter = {} } = target.adapterConfigJSON ?? {};
  const known = coerce(model.pluginInformation?.pluginVersion);

  return versions
    .filter((version) => !known || gt(version, known))
    .reduce((updated, version) => {
      try {
        return completeTypes(
          { target, model: applyAdapter({ target, model: updated }, adapter[version] ?? {}) },
          updated,
        );
      } catch (error) {
        onFailure?.(error);
        return updated;
      }
    }, model);
};

/**
 * A field has a type and the family of that type, while a rule sets one property at a time. So a rule only has to set
 * the new type, in either property: the other one is set here, with the defaults of the type that the field lacks.
 */
const completeTypes = ({ target, model }: ModelOfTarget, before: Model): Model => {
  if (model === before) return model;

  const former = new Map<Id, Field>();
  mapFields(before, (field) => {
    former.set(field.id, field);
    return field;
  });

  return mapFields(model, (field) => {
    const named = findFamily(target, former.get(field.id) ?? field, field);
    const defaults = named && ownValue(target.fieldConfiguration.defaultsValue, named.childType);
    return named ? { ...defaults, ...field, ...named } : field;
  });
};

/** The type that a field has got, and its family. */
const findFamily = ({ fieldConfiguration }: TargetConfigs, before: TreeItem, { type, childType }: TreeItem) => {
  const named = (childType !== before.childType && childType) || (type !== before.type && type) || '';
  const family = ownValue(fieldConfiguration.parentChildMap.childOf, named);
  return family ? { type: family, childType: named } : undefined;
};

export const applyAdapter = ({ target, model }: ModelOfTarget, adapter: ModelAdapter): Model =>
  Object.keys(adapter).reduce((adapted, step) => {
    switch (step) {
      case 'add':
        return applyRules({ target, model: adapted }, adapter.add, addProperty);
      case 'delete':
        return applyRules({ target, model: adapted }, adapter.delete, (item, rule) => deleteByAdapter(rule, item));
      case 'modify':
        return applyRules({ target, model: adapted }, adapter.modify, modifyProperties(target));
      default:
        return adapted;
    }
  }, model);

interface Surroundings {
  readonly model: Model;
  readonly parent: object;
  /** For what a reference has otherwise than its definition: what the definition says there. */
  readonly defined?: object | undefined;
}

type ApplyRule<Rule> = <Item extends object>(item: Item, rule: Rule, surroundings: Surroundings) => Item;

/** Applies the rules level by level, each to what the level above has left. */
const applyRules = <Rule>(
  { target, model }: ModelOfTarget,
  rules: RulesByLevel<Rule> = {},
  apply: ApplyRule<Rule>,
): Model => {
  const changeBy: ChangeBy =
    (level, around) =>
    (item, parent = around, defined) => {
      let base = defined;
      return (rules[level] ?? []).reduce((changed, rule) => {
        const result = apply(changed, rule, { model: around, parent, defined: base });
        base = base && apply(base, rule, { model: around, parent });
        return result;
      }, item);
    };

  const own = changeBy('model', model)(model);
  const withObjects = changeObjects({ target, model: own }, changeBy);
  const changeDifferences = createDifferenceChange({ target, model: withObjects, before: own }, changeBy);
  const { collections } = withObjects;
  const withDifferences = withChanges(withObjects, {
    ...(collections && { collections: mapList(collections, (entity) => changeDifferences(entity, 'entity')) }),
  });
  if (!rules.field && !rules.multipleTypes) return withDifferences;

  const changeField = changeBy('field', withObjects);
  const changeType = changeBy('multipleTypes', withObjects);
  return mapFields(withDifferences, (field, { parent }) => {
    const isObject = parent === withDifferences.vodaravoDefinitions && getLevelOfObject(field) !== undefined;
    if (isObject) return field;
    return changeDifferences(isTypeOf(field, parent) ? changeType(field, parent) : changeField(field, parent));
  });
};

/** Gives the function that applies the rules of a level to an item. */
type ChangeBy = (
  level: AdapterLevel,
  around: Model,
) => <Item extends object>(item: Item, parent?: object, defined?: object) => Item;

const changeObjects = ({ target, model }: ModelOfTarget, changeBy: ChangeBy): Model => {
  const change = <Item extends TreeItem>(level: AdapterLevel, item: Item): Item =>
    level === 'relationship'
      ? (changeWhole(target, item as RelationshipRecord, changeBy(level, model)) as Item)
      : // The others store all their values, whatever their definitions say.
        changeBy(level, model)(item, model, level === 'entity' ? findDefined(model, item.ref) : undefined);
  const changeDefinition = (definition: Definition): Definition => {
    const level = getLevelOfObject(definition);
    return level ? change(level, definition) : definition;
  };
  const { buckets, collections, views, relationships, vodaravoDefinitions: block } = model;
  return withChanges(model, {
    ...(buckets && { buckets: mapList(buckets, (item) => change('container', item)) }),
    ...(collections && { collections: mapList(collections, (item) => change('entity', item)) }),
    ...(views && { views: mapList(views, (item) => change('view', item)) }),
    ...(relationships && { relationships: mapList(relationships, (item) => change('relationship', item)) }),
    ...(block?.properties && {
      vodaravoDefinitions: withChanges(block, { properties: mapList(block.properties, changeDefinition) }),
    }),
  });
};

/**
 * Creates a function that applies the rules to what a reference has otherwise than its definition.
 * @param before the model before its objects were changed, since rules ask what their definitions said then
 */
const createDifferenceChange = (
  { target, model, before }: ModelOfTarget & { readonly before: Model },
  changeBy: ChangeBy,
) => {
  const changeField = changeBy('field', model);
  const changeDifferences = <Item extends TreeItem>(item: Item, level: AdapterLevel = 'field'): Item => {
    const { referenceDiff, ref = '' } = item;
    if (!referenceDiff) return item;
    const withDefined = (difference: TreeItem) => ({ ...findDefined(before, difference.id || ref), ...difference });
    const changed = changeBy(level, model)(referenceDiff as TreeItem, model, findDefined(before, ref));
    const below = mapContent(
      changed,
      (field, { parent = changed }) => {
        const result = changeField(field, withDefined(parent), findDefined(before, field.id));
        return changeDifferences(withChanges<Field>(result, findFamily(target, field, result) ?? {}));
      },
      { path: [], enters: 'definitions' },
    );
    return withChanges<TreeItem>(item, { referenceDiff: below as ReferenceDiff }) as Item;
  };
  return changeDifferences;
};

/** The levels of a derived model's objects, by what their definitions say of themselves. */
const levelsOfObjects: Readonly<Record<string, AdapterLevel>> = {
  bucket: 'container',
  collection: 'entity',
  view: 'view',
  relationship: 'relationship',
};

const getLevelOfObject = (definition: Definition): AdapterLevel | undefined =>
  ownValue(levelsOfObjects, definition.definitionEntityType ?? '');

/** What other models define, with all fields, by ids. */
const listDefined = memoize(({ id, vodaravoDefinitions, externalDefinitions }: Model): ReadonlyMap<Id, Field> => {
  const defined = new Map<Id, Field>();
  mapFields({ id, vodaravoDefinitions, externalDefinitions } as Model, (field) => {
    defined.set(field.id, field);
    return field;
  });
  return defined;
});

const findDefined = (model: Model, id: Id = ''): Field | undefined => (id ? listDefined(model).get(id) : undefined);

/** What a plugin adds to relationships stands apart in files, and rules find it beside the rest. */
const changeWhole = (
  target: TargetConfigs,
  relationship: RelationshipRecord,
  change: (item: object) => object,
): RelationshipRecord => {
  const { customProperties = {}, ...own } = relationship;
  const whole = { ...customProperties, ...own };
  const changed = change(whole);
  if (changed === whole) return relationship;

  const added = { ...omit(changed, Object.keys(own)) } as Readonly<Record<string, unknown>>;
  const kept = pick(changed, Object.keys(own)) as typeof own;
  return spreadCustomProperties(target, { ...kept, ...(!isBlank(added) && { customProperties: added }) });
};

const isTypeOf = (field: TreeItem, parent: TreeItem): boolean => {
  const { multipleTypes } = parent as { readonly multipleTypes?: readonly TreeItem[] };
  return multipleTypes?.includes(field) ?? false;
};

const addProperty: ApplyRule<AddRule> = (item, { key, value, from }, { model, parent, defined }) =>
  // The definition gets it.
  defined || (from && !meets(item, from, { model, parent }))
    ? item
    : changeAlongPath(item, { path: key }, (present) => (present === undefined ? value : present));

const meets = (item: object, condition: RuleCondition, context: Surroundings): boolean =>
  'sourcePath' in condition
    ? checkSourceByPath(condition.value, condition.sourcePath, item)
    : checkDependency({ condition, item, context });

const modifyProperties =
  (target: TargetConfigs): ApplyRule<ModifyRule> =>
  (item, rule, context) => {
    const { from, to, convert, parent: ofParent } = rule;
    // Rules are written by hand: one without a condition would change every item.
    if (typeof from !== 'object' || !from || !(isRecord(to) || convert)) return item;
    if (ofParent && !meets(context.parent, ofParent, context)) return item;
    const { defined } = context;
    if (!meets(defined ? { ...defined, ...item } : item, from, context)) return item;
    const isForDefinition = defined !== undefined && meets(defined, from, context);

    const converted = convert ? (conversions[convert](item as AdaptedItem & Field, target) as typeof item) : item;
    return Object.entries(to ?? {}).reduce((changed, [key, source]) => {
      const from = isRecord(source) ? textOf(source['source']) : undefined;
      return changeAlongPath(changed, { path: key, source: from }, (present, read) => {
        if (from !== undefined) return read(from);
        return isForDefinition && present === undefined ? present : source;
      });
    }, converted);
  };

const conversions: Readonly<Record<ItemConversion, (item: AdaptedItem & Field, target: TargetConfigs) => object>> = {
  cosmosDbIndexes: convertCosmosDbIndexes,
  cosmosMongoDbIndexes: convertCosmosMongoDbIndexes,
  arraysToRepeatedFields: (item) => {
    const properties = convertArraysToRepeatedFields(item);
    return properties ? { ...item, properties } : item;
  },
  removeArrayItemNameFromComplexUdt: (item) => {
    const displayName = item.displayName || item.name || item.code;
    return item.arrayItem ? withChanges<Field>(omit(item, ['name', 'code']), { displayName }) : item;
  },
  removeNullAllowedInChoices,
  removeNullAllowedFromChoice,
  removeNullFromOneOfChoice,
};
