import { mapSliced, type Sliced } from '../../../common/breathe.ts';
import { checkFeature } from '../../../config/features/features.ts';
import { getPropertiesOfType } from '../../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { findValidForm } from '../../../config/values/checks/samples.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getAssociatedId } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { isBlank, omit, pick, withChanges } from '../../../model/objects.ts';
import { convertMultipleToRegularField } from '../../convert/multipleTypes.ts';
import { convertNonRequiredAsNull } from '../../convert/optionalAsNull.ts';
import { hasDefaultsOfColumns, isPresentMoment, readTruth, withoutQuotes } from '../../fieldTypes/defaultValues.ts';
import {
  checkIsTypeScalar,
  getParentType,
  isComplexType,
  isMultipleStructureField,
  typeOf,
} from '../../fieldTypes/fieldTypes.ts';
import { isJsonRootType, isJsonType } from '../../fieldTypes/jsonTypes.ts';
import { validateFieldPropertyByKeyword } from '../../fieldTypes/validateField.ts';
import { getChoice, getSubschema } from '../../items/newFields.ts';
import { getJsonKind } from '../../typeMapping/convertTypes.ts';
import { getHeldType } from '../../typeMapping/findType.ts';

/** Changes fields, whose types have been converted before, to the forms that the target's features allow. */
export function* fitFields(target: TargetConfigs, model: Model): Sliced<Model> {
  const isNullable = checkFeature(target, 'reverseMissedJsonPropertyAsNull');
  const steps = listSteps(target, model);
  return yield* mapItems(model, (item) =>
    steps.reduce(
      (fitted, step) => replaceChildren(fitted, step),
      isNullable ? convertNonRequiredAsNull(item, { target, model }) : item,
    ),
  );
}

/** Changes all that has fields. */
export function* mapItems(model: Model, change: <Item extends TreeItem>(item: Item) => Item): Sliced<Model> {
  const { collections = [], views = [], definitions } = model;
  return {
    ...model,
    collections: yield* mapSliced(collections, change),
    views: mapList(views, change),
    ...(definitions && { definitions: change(definitions) }),
  };
}

/** Returns the fields that replace a field. Undefined when it stays as it is. */
type Step = (field: Field, parent: TreeItem) => readonly Field[] | undefined;

const listSteps = (target: TargetConfigs, model: Model): readonly Step[] => [
  ...(checkFeature(target, 'disableMultipleTypes') ? [chooseFirstType(target)] : []),
  ...(checkFeature(target, 'disableMultipleNonScalarTypes') ? [chooseAmongTypes(target)] : []),
  ...(checkFeature(target, 'enableArrayItemName') ? [nameArrayItem] : []),
  dropChildrenOfValue(target),
  fitDefault(target, model),
  fitSample(target),
];

const replaceChildren = <Item extends TreeItem>(item: Item, step: Step): Item => {
  const { properties, definitions } = item;
  if (!properties) return item;

  const children = mapList(properties, (field) => replaceChildren(field, step));
  const replaced = children.map((field) => step(field, item));
  return withChanges<TreeItem>(item, {
    properties: replaced.some(Boolean) ? children.flatMap((field, at) => replaced[at] ?? field) : children,
    ...(definitions && { definitions: replaceChildren(definitions, step) }),
  }) as Item;
};

/** Fields inside of a JSON text may keep several types. */
const chooseFirstType =
  (target: TargetConfigs): Step =>
  (field, parent) => {
    if (field.type !== 'multiple' || isJsonType(target, getHeldType(target, parent))) return undefined;

    return [chooseFirst(field)];
  };

const chooseFirst = (field: Field): Field => {
  const [first, second = first] = field.multipleTypes ?? [];
  return convertMultipleToRegularField(field, first?.type === 'null' ? second : first);
};

const chooseAmongTypes =
  (target: TargetConfigs): Step =>
  (field, parent) => {
    const { id, multipleTypes = [] } = field;
    if (field.type !== 'multiple' || !multipleTypes.some((each) => isComplexType(target, typeOf(each))))
      return undefined;

    if (checkFeature(target, 'disableChoices')) return [chooseFirst(field)];
    // As alternatives of the list, they would say that all of its items are alike.
    if (field.arrayItem) {
      const properties = field.properties?.flatMap((each) =>
        isMultipleStructureField(each) ? (each.properties ?? []) : each,
      );
      return [{ ...field, ...(properties && { properties }) }];
    }

    const isValue = field.subschema === true || parent.type === 'definitions';
    // Several types may have been converted to the same one.
    const distinct = [...Map.groupBy(multipleTypes, typeOf).values()].flatMap((same) => same.slice(0, 1));
    const properties = distinct.map((alternative): Field => {
      const single = { ...convertMultipleToRegularField(field, alternative), id: alternative.id };
      const subschemaId = getAssociatedId('subschema', alternative.id);
      // The alternatives of a field are documents that contain it. Those of a definition or a subschema are values.
      if (isValue) return { ...omit(single, ['name', 'code', 'definitionRefs']), id: subschemaId, subschema: true };
      return { ...getSubschema({ target, id: subschemaId }), properties: [single] };
    });
    // "oneOf" refuses what matches two alternatives: documents without the field, and values whose types are one in JSON,
    // such as texts and bytes.
    const areApart =
      (isValue || field.required === true) &&
      new Set(distinct.map((each) => getJsonKind(target, each))).size === distinct.length;
    return [{ ...getChoice(target, areApart ? 'oneOf' : 'anyOf', id), ...pick(field, ['name', 'code']), properties }];
  };

const nameArrayItem: Step = (field, { name, properties = [] }) => {
  if (!field.arrayItem || field.name) return undefined;

  const place = properties.findIndex(({ id }) => id === field.id);
  return [{ ...field, name: field.displayName || `${name || 'array'}_item${place > 0 ? place + 1 : ''}` }];
};

/** Removes the children of a document or an array that became a text, where the target has no closer type. */
const dropChildrenOfValue =
  (target: TargetConfigs): Step =>
  (field) => {
    if (!field.properties?.length) return undefined;

    const type = getHeldType(target, field);
    const hasSubtypes = Object.hasOwn(target.fieldConfiguration.parentChildMap.subtypes, typeOf(field));
    const holdsFields = !checkIsTypeScalar(target, type) || isJsonRootType(target, type) || hasSubtypes;
    return holdsFields || target.fieldConfiguration.defaultsValue[type]?.['properties']
      ? undefined
      : [omit(field, ['properties'])];
  };

/**
 * Gives defaults the form that they have in the target. SQL expressions, which others don't compute, are removed, and "now"
 * is translated where possible.
 */
const fitDefault =
  (target: TargetConfigs, model: Model): Step =>
  (field, parent) => {
    const { default: value } = field;
    if (typeof value !== 'string') return undefined;
    const truth = getParentType(target, typeOf(field)) === 'boolean' ? readTruth(value) : undefined;
    const plain = truth ?? (hasDefaultsOfColumns(target) ? value : withoutQuotes(value));
    if (plain !== value) return [{ ...field, default: plain }];
    if (!isCall.test(value) && !isPresentMoment(value)) return undefined;
    // Only some SQL dialects know now(), but all know the standard's CURRENT_TIMESTAMP.
    if (/^now\(\)$/i.test(value) && checkFeature(target, 'enableForwardEngineering.ddl')) {
      return [{ ...field, default: 'CURRENT_TIMESTAMP' }];
    }

    const marks = validateFieldPropertyByKeyword({ target, model, path: [], field, parent, fieldKeyword: 'default' });
    const isText = typeOf(field) === 'string';
    const isNow = isPresentMoment(value);
    if (!Object.values(marks).some(Boolean) && !(isText && isNow)) return undefined;

    const knowsNow = getPropertiesOfType(target, typeOf(field)).some(({ fieldKeyword }) => fieldKeyword === 'now');
    return [{ ...omit(field, ['default']), ...(isNow && knowsNow && { now: true }) }];
  };

const isCall = /^[\w.]+\(.*\)$/;

/** Adapts samples of dates to targets that store a time as well, or no time. */
const fitSample =
  (target: TargetConfigs): Step =>
  (field) => {
    const { sample, ...others } = field;
    if (isBlank(sample)) return undefined;

    const fitted = findValidForm({ target, field, value: sample });
    return fitted === sample ? undefined : [fitted === undefined ? others : { ...others, sample: fitted }];
  };
