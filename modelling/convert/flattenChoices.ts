import { isEqual } from '../../common/records.ts';
import type { ChoiceKind, Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id } from '../../model/ids.ts';
import { getProperty, omit, pick } from '../../model/objects.ts';
import { isSubschema, typeOf } from '../fieldTypes/fieldTypes.ts';
import { isReference } from '../navigation.ts';

export interface Flattening {
  /** What a reference shows, for alternatives that are definitions. */
  readonly resolve: (item: TreeItem) => TreeItem;
  /** Choices that stay, where only conditions have no place. */
  readonly isKept?: (field: Field) => boolean;
  /** A field for the values of two that have different types. Without one, the first of both stays. */
  readonly joinTypes?: (one: Field, other: Field) => Field | undefined;
  /** Alternatives may be definitions that contain each other. Those that have been entered are added. */
  readonly passed?: Set<Id>;
}

/**
 * Fields with all that their choices and conditions say of the same object beside them, for targets that have none. A
 * row or a document has only one of several alternatives, so their fields are optional. What several of them call the
 * same is one field that has room for each. Those that stand beside the choices come before any of these.
 */
export const flattenChoices = (given: readonly Field[], flattening: Flattening): readonly Field[] => {
  const { isKept = () => false, passed = new Set<Id>() } = flattening;
  const fields = given.flatMap(listConditions);
  if (fields.every((field) => !isOfChoice(field) || isKept(field))) return given;

  const flat = fields.map((field) =>
    isOfChoice(field) && !isKept(field) ? listInside(field, { ...flattening, passed }) : [field],
  );
  const isBeside = (own: readonly Field[], index: number): boolean => own[0] === fields[index];
  const names = new Set(flat.flatMap((own, index) => (isBeside(own, index) ? (own[0]?.name ?? []) : [])));
  const inChoices = Map.groupBy(
    flat.flatMap((own, index) => (isBeside(own, index) ? [] : own)),
    ({ name }) => name,
  );
  // Several fields may have the same definition.
  const below = (): Flattening => ({ ...flattening, passed: new Set(passed) });
  return flat.flatMap((own, index) =>
    isBeside(own, index)
      ? own.map((field) => withFieldsOfChoices(field, inChoices.get(field.name) ?? [], below()))
      : own.flatMap((field) => {
          if (!field.name) return [field];
          if (names.has(field.name)) return [];
          names.add(field.name);
          const [first = field, ...others] = inChoices.get(field.name) ?? [];
          const join = (one: Field, other: Field): Field =>
            joinNamesakes(one, other, {
              ...flattening,
              choice: fields[index]?.choice === 'allOf' && own.includes(other) ? 'allOf' : 'anyOf',
            });
          return [dissolveJoined(others.reduce(join, first), below())];
        }),
  );
};

/**
 * Schemas have several conditions side by side in "allOf", also beside other parts. None of them says anything of the
 * others' documents.
 */
const listConditions = (field: Field): readonly Field[] => {
  if (field.choice !== 'allOf' || field.name) return [field];

  const parts = (field.properties ?? []).map((part) => {
    const { conditions = [], others = [] } = Object.groupBy((part.properties ?? []).flatMap(listConditions), (each) =>
      each.type === 'conditional' ? 'conditions' : 'others',
    );
    const left = conditions.length === 0 ? [part] : others.length === 0 ? [] : [{ ...part, properties: others }];
    return { conditions, left };
  });
  const conditions = parts.flatMap((part) => part.conditions);
  const left = parts.flatMap((part) => part.left);
  if (conditions.length === 0) return [field];
  return [...conditions, ...(left.length > 0 ? [{ ...field, properties: left }] : [])];
};

/** A document that stands beside the choices, with the fields that only these have in it. */
const withFieldsOfChoices = (own: Field, others: readonly Field[], flattening: Flattening): Field => {
  const isSame = (other: Field): boolean => typeOf(flattening.resolve(other)) === typeOf(own);
  const alternatives = own.name && !isReference(own) ? others.filter(isSame) : [];
  if (!alternatives.some((each) => flattening.resolve(each).properties?.some(({ name }) => name))) return own;

  const { properties = [] } = own;
  const choice: Field = { id: own.id, type: 'choice', choice: 'anyOf', properties: alternatives.map(toAlternative) };
  const names = new Set(properties.map(({ name }) => name));
  const missing = flattenChoices([choice], omit(flattening, ['isKept'])).filter(({ name }) => name && !names.has(name));
  return missing.length === 0
    ? own
    : { ...own, properties: [...properties, ...missing.map((field) => ({ ...field, required: false }))] };
};

/** The field of two alternatives that have the same name. Documents become a choice, which is dissolved in its turn. */
const joinNamesakes = (one: Field, other: Field, joining: Flattening & { readonly choice: ChoiceKind }): Field => {
  const { resolve, choice, joinTypes } = joining;
  if (isReference(one) && one.ref === other.ref && one.$ref === other.$ref) return one;
  const [content, otherContent] = [resolve(one), resolve(other)];
  const isSameType = typeOf(content) === typeOf(otherContent) && typeOf(content) !== 'multiple';
  const joined = isSameType && !isReference(content) ? undefined : joinTypes?.(one, other);
  // A column has one type.
  if (!isSameType && !joined) return one;
  const [item, otherItem] = [content, otherContent].map(({ properties }) => properties?.find((each) => each.arrayItem));
  if (item && otherItem && !joined && !isReference(one))
    return { ...one, properties: [joinNamesakes(item, otherItem, joining)] };
  const place = pick(one, ['id', 'name', 'code', 'arrayItem', 'isActivated', 'required']);
  if (![content, otherContent].some((each) => each.properties?.length || (joined && isReference(each))))
    return joined ? { ...joined, ...place } : choice === 'allOf' ? one : withWiderLimits(one, other);

  const id = getAssociatedId(choice, one.id);
  const known = one.properties?.find((each) => each.id === id);
  const alternatives = known?.properties ?? [toAlternative(one)];
  const properties = [
    ...(joined?.properties ?? []),
    { id, type: 'choice', choice, properties: [...alternatives, toAlternative(other)] },
  ];
  const own = joined ?? (isReference(one) ? pick(content, ['type', 'childType']) : one);
  return { ...own, ...place, properties } as Field;
};

/**
 * Where choices stay, that of joined documents would stay, too. It is only of use if it refers to definitions, or tells
 * types apart.
 */
const dissolveJoined = (field: Field, flattening: Flattening): Field => {
  const [first, ...others] = field.properties ?? [];
  const isJoined = first && ['anyOf', 'allOf'].some((choice) => first.id === getAssociatedId(choice, field.id));
  if (!flattening.isKept || !isJoined || others.length > 0 || first.properties?.some(isReference)) return field;
  return { ...field, properties: flattenChoices([first], omit(flattening, ['isKept'])) };
};

const toAlternative = (field: Field): Field =>
  ({
    ...omit<Field>(field, ['name', 'code', 'required', 'arrayItem']),
    id: getAssociatedId('alternative', field.id),
    subschema: true,
  }) as Field;

/** The first of both, with limits that the values of the other keep, too. */
const withWiderLimits = (one: Field, other: Field): Field => {
  const wider = limits.flatMap((keyword): readonly (readonly [string, unknown])[] => {
    const [value, second] = [getProperty(one, keyword), getProperty(other, keyword)];
    if (isEqual(value, second)) return [];
    if (typeof value === 'number' && typeof second === 'number')
      return unjoined.has(keyword) ? [] : [[keyword, (/min/i.test(keyword) ? Math.min : Math.max)(value, second)]];
    const isList = Array.isArray(value) && Array.isArray(second) && value.length > 0 && second.length > 0;
    return isList ? [[keyword, [...new Set([...value, ...second])]]] : [];
  });
  const differing = limits.filter((keyword) => !isEqual(getProperty(one, keyword), getProperty(other, keyword)));
  const unlimited = ['hasMaxLength', '_hasNoSize'].filter((mark) =>
    [one, other].some((each) => getProperty(each, mark)),
  );
  const marks = unlimited.map((mark) => [mark, true] as const);
  return { ...omit<Field>(one, differing), ...Object.fromEntries([...wider, ...marks]) } as Field;
};

/** No value of these holds for both. */
const unjoined: ReadonlySet<string> = new Set(['const', 'multipleOf']);

const limits =
  'mode length minLength maxLength precision scale minimum maximum minItems maxItems exclusiveMinimum exclusiveMaximum multipleOf pattern format enum const'.split(
    ' ',
  );

type Walk = Flattening & Required<Pick<Flattening, 'passed'>>;

const listInside = (field: Field, walk: Walk): readonly Field[] => {
  if (field.choice === 'not' || field.conditional === 'if') return [];

  const id = (isReference(field) && (field.ref ?? field.$ref)) || field.id;
  if (walk.passed.has(id)) return [];
  walk.passed.add(id);
  const parts = (walk.resolve(field).properties ?? []).map((each): readonly Field[] => {
    const isValue = field.choice && !each.properties && !isReference(each);
    // The alternatives of an item or of a field with a name are its values.
    if (isValue || field.arrayItem)
      return field.name || field.arrayItem
        ? [{ ...omit(each, ['subschema']), ...pick(field, ['name', 'code', 'arrayItem']) }]
        : [];
    return field.choice || isOfChoice(each) ? listInside(each, walk) : [each];
  });
  const isOptional = field.type === 'conditional' || (field.type === 'choice' && field.choice !== 'allOf');
  if (!isOptional) return parts.flat();

  const isNull = ({ type }: Field): boolean => type === 'null';
  const isInAll = ({ name }: Field): boolean =>
    field.choice !== undefined &&
    parts.every((part) => part.some((each) => each.name === name && each.required && !isNull(each)));
  // "Null or a text" is a text.
  return parts
    .flat()
    .toSorted((one, other) => Number(isNull(one)) - Number(isNull(other)))
    .map((each) => (isInAll(each) ? each : { ...each, required: false }));
};

/** A choice, a condition, or a part of one. It may also stand for a named value, or for an item of a list. */
const isOfChoice = (field: Field): boolean =>
  isSubschema(field) || field.conditional !== undefined || field.type === 'choice' || field.type === 'conditional';
