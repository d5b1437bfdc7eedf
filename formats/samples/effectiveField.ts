import type { Field, TreeItem } from '../../model/field.ts';
import { isBlank, omit, pick } from '../../model/objects.ts';
import { isReference } from '../../modelling/navigation.ts';
import { groupChildren } from '../jsonSchema/children.ts';
import { findDefinition } from '../jsonSchema/findDefinition.ts';
import { isNoneOfOthers } from '../jsonSchema/noneOfOthers.ts';
import { getKindOfValue } from '../jsonSchema/readType.ts';
import { getStandardType } from '../jsonSchema/standardTypes.ts';
import { deleteWrongValues } from '../jsonSchema/validValues.ts';
import { getSchemaName } from '../jsonSchema/writing.ts';
import type { Sampling } from './sampling.ts';

/** A field as one document has it: of one type, without references, choices and conditions. */
export interface EffectiveField {
  readonly field: TreeItem;
  /** The definitions that the way to its children leads through. */
  readonly entered: readonly TreeItem[];
  /** It stands inside of its own definition, or of too many, and so has no children. */
  readonly isCut?: boolean;
  /** The alternatives that the document must not be of. */
  readonly avoided?: readonly TreeItem[];
}

/** Whether the document has grown so large that no more definitions are entered, and no more arrays filled. */
export const isExhausted = ({ spent }: Sampling): boolean => spent.fields > 20_000 || spent.letters > 1_000_000;

/** Of definitions inside of each other. */
const deepest = 40;

export const getEffectiveField = (marked: TreeItem, entered: readonly TreeItem[], around: Sampling): EffectiveField => {
  around.spent.fields += 1;
  const item = deleteWrongValues(marked);
  if (isReference(item)) return enterDefinition(item, entered, around);

  const { named, items, choices, conditionals } = groupChildren(around.target, item);
  const isPlain = choices.length === 0 && conditionals.length === 0;
  if (isPlain) return { field: item, entered };

  const resolve = (branch: Field): EffectiveField => getEffectiveField(branch, entered, around);
  const own: TreeItem = { ...item, properties: [...named, ...items] };
  const alternatives = choices.map(({ choice: kind, properties = [] }) => ({
    kind,
    all: properties.filter((alternative) => !isNoneOfOthers(alternative)).map(resolve),
  }));
  const chosen = alternatives.flatMap(({ kind, all }) => {
    if (kind === 'not' || kind === 'allOf') return kind === 'not' ? [] : all;
    const fitting = all.filter(({ field, isCut }) => !isCut && canBeOfBoth(field, item, around));
    const distinct = kind === 'oneOf' ? withoutSwallowed(fitting, around) : fitting;
    return pickAlternative(distinct.length > 0 ? distinct : fitting) ?? all[0] ?? [];
  });
  const branches = [...chosen, ...conditionals.flatMap((conditional) => pickBranches(conditional, own).map(resolve))];
  const merged = branches.reduce((field, branch) => merge(field, branch.field), own);
  const others = alternatives.flatMap(({ kind, all }) =>
    kind === 'not' || kind === 'oneOf' ? all.filter((each) => !chosen.includes(each)) : [],
  );
  const avoided = [...others.map(({ field }) => field), ...branches.flatMap((branch) => branch.avoided ?? [])].slice(
    0,
    100,
  );

  return {
    field: avoided.reduce(avoid, merged),
    avoided,
    entered: [...new Set([...entered, ...branches.flatMap((branch) => branch.entered)])],
    isCut: branches.some(({ isCut }) => isCut),
  };
};

const enterDefinition = (reference: TreeItem, entered: readonly TreeItem[], around: Sampling): EffectiveField => {
  const definition = findDefinition(reference, around);
  const own = pick(reference, ['id', 'name', 'code', 'required', 'arrayItem', 'encrypt']);
  if (!definition) return { field: { ...reference, type: 'any' }, entered };
  const isTooMuch = entered.length > (isExhausted(around) ? 0 : deepest);
  if (isTooMuch || entered.some(({ id }) => id === definition.id)) {
    const isEmptyValid = !definition.properties?.some(({ required, choice }) => required || choice);
    return {
      field: { ...definition, ...own, properties: [] },
      entered,
      isCut: !isEmptyValid || isReference(definition),
    };
  }

  const content = getEffectiveField(definition, [...entered, definition], around);
  return { ...content, field: { ...content.field, ...own } };
};

/** The first alternative that has something to show. */
const pickAlternative = (alternatives: readonly EffectiveField[]): EffectiveField | undefined =>
  alternatives.find(({ field }) => field.properties?.length) ??
  alternatives.find(({ field }) => field.type !== 'any') ??
  alternatives[0];

/** An object that asks for nothing takes the documents of other objects too, and those are then of two alternatives. */
const withoutSwallowed = (alternatives: readonly EffectiveField[], { target }: Sampling): readonly EffectiveField[] => {
  const isObject = (field: TreeItem) => getStandardType(target, field).type === 'object';
  const takesAll = alternatives.find(
    ({ field, avoided = [] }) =>
      isObject(field) &&
      field.additionalProperties !== false &&
      isBlank(field['minProperties']) &&
      avoided.length === 0 &&
      !field.properties?.some(({ required }) => required),
  );
  if (!takesAll) return alternatives;

  const known = new Set(takesAll.field.properties?.map(getSchemaName));
  const canDiffer = (field: TreeItem) =>
    !isObject(field) || field.properties?.some((child) => known.has(getSchemaName(child)));
  return alternatives.filter((each) => each === takesAll || canDiffer(each.field));
};

const canBeOfBoth = (one: TreeItem, other: TreeItem, { target }: Sampling): boolean => {
  const kinds = [one, other].map((item) =>
    item.type === 'multiple' ? undefined : getStandardType(target, item).type?.replace('integer', 'number'),
  );

  return kinds.includes(undefined) || kinds[0] === kinds[1];
};

/** The document meets the condition if its own fields allow the values that the condition asks for. */
const pickBranches = ({ properties = [] }: Field, owner: TreeItem): readonly Field[] => {
  const branch = (keyword: string) => properties.filter(({ conditional }) => conditional === keyword);
  const canBeMet = (branch('if')[0]?.properties ?? []).every((asked) => {
    const own = owner.properties?.find((field) => getSchemaName(field) === getSchemaName(asked));
    const [wanted, allowed] = [getOnlyValues(asked), own ? getOnlyValues(own) : []];
    return wanted.length === 0 || allowed.length === 0 || wanted.some((value) => allowed.includes(value));
  });

  return canBeMet ? [...branch('if'), ...branch('then')] : branch('else');
};

const getOnlyValues = ({ const: constant, enum: entries }: TreeItem): readonly unknown[] =>
  isBlank(constant) ? (Array.isArray(entries) ? entries : []) : [constant];

/** A field that meets what both say: it takes from the branch what it doesn't say itself. */
const merge = <Item extends TreeItem>(field: Item, branch: TreeItem): Item => {
  const isUntyped = (item: TreeItem) => ['any', 'conditionalItem', 'multiple'].includes(item.type ?? '');
  const takesType = isUntyped(field) && (!isUntyped(branch) || (field.type === 'any' && branch.type === 'multiple'));
  const filled = Object.entries(field).filter(([, value]) => !isBlank(value));
  const [own, asked] = [getOnlyValues(field), getOnlyValues(branch)];
  const common = own.filter((value) => asked.includes(value));

  const children = [...(field.properties ?? [])];
  const places = new Map(children.map((child, place) => [getSchemaName(child), place]));
  for (const child of branch.properties ?? []) {
    const place = child.arrayItem ? -1 : (places.get(getSchemaName(child)) ?? -1);
    const namesake = children[place];
    if (!namesake) children.push(child);
    else if (namesake.type === 'any' && isReference(child))
      children[place] = { ...child, ...pick(namesake, ['required']) };
    else
      children[place] =
        isReference(namesake) || isReference(child) ? keepRequired(namesake, child) : merge(namesake, child);
  }

  return {
    ...omit(branch, ['name', 'code', 'childType', 'mode', 'subschema', 'multipleTypes']),
    ...(Object.fromEntries(filled) as Item),
    ...(takesType && pick(branch, ['type', 'childType', 'mode', 'multipleTypes'])),
    ...(common.length > 0 && { enum: common }),
    ...(branch['required'] === true && { required: true }),
    ...(children.length > 0 && { properties: children }),
  };
};

const keepRequired = (field: Field, other: Field): Field => (other.required ? { ...field, required: true } : field);

/** Leaves out one optional field that the other alternative can't be without, so that the document isn't of both. */
const avoid = (field: TreeItem, other: TreeItem): TreeItem => {
  const children = field.properties ?? [];
  const needed = (other.properties ?? []).filter(({ required }) => required).map(getSchemaName);
  const present = children.filter((child) => needed.includes(getSchemaName(child)));
  const spare = present.length === needed.length ? present.findLast(({ required }) => !required) : undefined;

  return spare ? { ...field, properties: children.filter((child) => child !== spare) } : field;
};

/** A field of any type as one of the type that its values, its limits or its children suggest. */
export const guessType = (field: TreeItem): TreeItem => {
  const [value] = [...getOnlyValues(field), field['sample'], ...[field['examples']].flat(), field['default']].filter(
    (each) => !isBlank(each),
  );
  const [child] = field.properties ?? [];
  const has = (...keywords: string[]) => keywords.some((keyword) => !isBlank(field[keyword]));
  const byLimits = has('minimum', 'maximum', 'multipleOf') ? 'number' : has('minItems') ? 'array' : 'string';
  const byChildren = child && (child.arrayItem ? 'array' : 'object');

  return {
    ...omit(field, ['childType']),
    type: byChildren ?? (value === undefined ? byLimits : getKindOfValue(value)),
  };
};
