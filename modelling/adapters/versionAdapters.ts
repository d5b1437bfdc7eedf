import coerce from 'semver/functions/coerce.js';
import gt from 'semver/functions/gt.js';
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
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { mapFields } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, omit, ownValue, pick, textOf, withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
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
  const { defaultsValue, parentChildMap } = target.fieldConfiguration;

  return mapFields(model, (field) => {
    const { type, childType } = former.get(field.id) ?? field;
    const named = (field.childType !== childType && field.childType) || (field.type !== type && field.type) || '';
    const family = ownValue(parentChildMap.childOf, named);
    return family ? { ...ownValue(defaultsValue, named), ...field, type: family, childType: named } : field;
  });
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
}

type ApplyRule<Rule> = <Item extends object>(item: Item, rule: Rule, surroundings: Surroundings) => Item;

/** Applies the rules level by level, each to what the level above has left. */
const applyRules = <Rule>(
  { target, model }: ModelOfTarget,
  rules: RulesByLevel<Rule> = {},
  apply: ApplyRule<Rule>,
): Model => {
  const changeBy =
    (level: AdapterLevel, around: Model) =>
    <Item extends object>(item: Item, parent: object = around): Item =>
      (rules[level] ?? []).reduce((changed, rule) => apply(changed, rule, { model: around, parent }), item);

  const own = changeBy('model', model)(model);
  const { buckets, collections, views, relationships } = own;
  const withItems = withChanges(own, {
    ...(buckets && { buckets: mapList(buckets, (item) => changeBy('container', own)(item)) }),
    ...(collections && { collections: mapList(collections, (item) => changeBy('entity', own)(item)) }),
    ...(views && { views: mapList(views, (item) => changeBy('view', own)(item)) }),
    ...(relationships &&
      rules.relationship && {
        relationships: mapList(relationships, (item) => changeWhole(target, item, changeBy('relationship', own))),
      }),
  });
  if (!rules.field && !rules.multipleTypes) return withItems;

  const changeField = changeBy('field', withItems);
  const changeType = changeBy('multipleTypes', withItems);
  return mapFields(withItems, (field, { parent }) =>
    isTypeOf(field, parent) ? changeType(field, parent) : changeField(field, parent),
  );
};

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

const addProperty: ApplyRule<AddRule> = (item, { key, value, from }, { model, parent }) =>
  from && !meets(item, from, { model, parent })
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
    if (!meets(item, from, context)) return item;

    const converted = convert ? (conversions[convert](item as AdaptedItem & Field, target) as typeof item) : item;
    return Object.entries(to ?? {}).reduce((changed, [key, source]) => {
      const from = isRecord(source) ? textOf(source['source']) : undefined;
      return changeAlongPath(changed, { path: key, source: from }, (_, read) =>
        from === undefined ? source : read(from),
      );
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
