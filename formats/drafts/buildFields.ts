/*
 * Turns drafts of fields into the fields of a target's model. `buildFields` orders the drafts and
 * settles their names, then `buildField` branches by kind into a choice, a reference, several
 * types or a single value, and children come back through the same functions. The `Building` is
 * copied with small changes on the way down, but its record of values and its callbacks are shared
 * by the levels, so findings and warnings gather in one place. Where the target has no type for a
 * kind, another type stands in and the field is marked.
 */
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Field } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { omit, pick } from '../../model/objects.ts';
import { withNote } from '../../model/systemData.ts';
import { markUnsized } from '../../modelling/columnTypes/unsizedColumns.ts';
import { getMultipleShredProperties } from '../../modelling/convert/multipleTypes.ts';
import { getDefaultType, isExistingType, typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getPropertiesOfMultipleTypes } from '../../modelling/fieldTypes/multipleTypes.ts';
import { getEntityModelConfig } from '../../modelling/items/defaults.ts';
import { getArrayItem, getChoice, getField, getReference, getSubschema } from '../../modelling/items/newFields.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { createRefText } from '../../modelling/references/definitions.ts';
import type { ReadWarning } from '../reading/reader.ts';
import { type FieldDraft, withValues } from './draft.ts';
import { fillField } from './fieldValues.ts';
import { findJsonTypeOfKind, findTypeOfKind, type KindType } from './typeOfKind.ts';
import { isNumberKind, type ValueKind } from './valueKinds.ts';

export interface Building {
  readonly target: TargetConfigs;
  readonly schemaDraft: JsonSchemaDraft;
  /** The ids of the model and of its definitions. */
  readonly definitionsPath: IdPath;
  readonly isAlphabetical: boolean;
  /** Nesting stays, whatever the target allows, because normalization comes next and takes it apart. */
  readonly keepsNesting: boolean;
  readonly warn: (warning: ReadWarning) => void;
  readonly reduceChoice: (name: string) => void;
  /** The values that documents have, by the ids of the fields. */
  readonly valuesFound: Record<Id, readonly unknown[]>;
  /** The names that lead to the fields, for warnings. */
  readonly path: readonly string[];
  /**
   * Set below a field whose type holds JSON. Types are then looked for among the JSON types first.
   */
  readonly isInJson?: boolean;
}

/** The fields of a document or an entity, as the target has them. No two have the same name. */
export const buildFields = (building: Building, drafts: readonly FieldDraft[]): readonly Field[] => {
  // Made anew for each list, so names have to differ among siblings but may return on another
  // level.
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings: [] });
  // Comes before sorting and naming, because the fields of a choice that is taken apart join the
  // siblings and must be ordered and made unique with them.
  const allowed = drafts.flatMap((draft) => withoutForbiddenChoice(building, draft));
  const ordered = building.isAlphabetical ? allowed.toSorted(byName) : allowed;

  return ordered.map((draft) =>
    buildField(building, draft.name === undefined ? draft : { ...draft, name: makeUnique(draft.name) }),
  );
};

/** Choices have no name, and come last. */
const byName = (left: FieldDraft, right: FieldDraft): number =>
  Number(left.name === undefined) - Number(right.name === undefined) ||
  (left.name ?? '').localeCompare(right.name ?? '', 'en');

const withoutForbiddenChoice = (building: Building, draft: FieldDraft): readonly FieldDraft[] => {
  const { target, path } = building;
  if (draft.kind !== 'choice' || building.keepsNesting || !checkFeature(target, 'disableChoices')) return [draft];

  const name = path.join('.');
  building.reduceChoice(name);
  building.warn({ message: getTargetText(target, 'READING___CHOICE_REDUCED', { name }), skipped: 'choice' });
  // Just the first alternative survives, and its fields move up to where the choice stood. Of the
  // alternatives {a} and {b}, `a` remains. Choices among those fields are treated the same way.
  return (draft.children?.[0]?.children ?? []).flatMap((child) => withoutForbiddenChoice(building, child));
};

const buildField = (above: Building, { choices = [], ...draft }: FieldDraft): Field => {
  const field = buildPlainField(above, draft);
  // Several types that shrink to one pass through here twice with the same id. The inner call
  // comes first, and its values stay.
  if (draft.valuesFound) above.valuesFound[field.id] ??= draft.valuesFound;
  if (choices.length === 0) return field;

  const path = draft.name === undefined ? above.path : [...above.path, draft.name];
  // The choices of a draft are built apart from its children and stand after them.
  return { ...field, properties: [...(field.properties ?? []), ...buildFields({ ...above, path }, choices)] };
};

const buildPlainField = (above: Building, draft: FieldDraft): Field => {
  const building = draft.name === undefined ? above : { ...above, path: [...above.path, draft.name] };
  const { kind } = draft;
  if (kind === 'choice') return buildChoice(building, draft);
  if (kind === 'reference') return buildReference(building, draft);
  // An `any` with known alternatives stays one field if the target has that type; otherwise the
  // alternatives are built as several types.
  const lacksAny = kind === 'any' && draft.children && !isExistingType(building.target, 'any');
  if (kind === 'multiple' || lacksAny) return buildMultiple(building, draft);

  return buildValue(building, draft, kind);
};

const buildValue = (building: Building, draft: FieldDraft, kind: ValueKind): Field => {
  const { target, schemaDraft, path } = building;
  const { id, name, children = [], values = {} } = draft;
  const found = findType(building, draft, kind);
  // Without a type for the kind, text is tried next, and then the default of the target.
  const type = found?.type ?? findTypeOfKind(target, 'string')?.type ?? getDefaultType(target);
  const created =
    name === undefined
      ? getArrayItem({ target, type, id, data: found?.values })
      : getField({ target, type, id, data: { ...found?.values, name } });
  // New documents of a model are closed. Documents that were read may have more fields than were found, unless the
  // source says otherwise.
  const known = kind === 'document' ? { additionalProperties: true, ...values } : values;
  const filled = markUnsized(target, fillField({ target, schemaDraft, field: created, values: known }), values);
  // `null` and `any` count as known just if the target keeps them apart from text. Where null
  // becomes the type used for strings, that type says nothing about the real values, so the field
  // gets a fallback mark.
  const isTypeKnown =
    !draft.isEmpty && ((kind !== 'null' && kind !== 'any') || findType(building, {}, 'string')?.type !== type);
  const given = draft.isAlwaysThere ? withNote(filled, 'isAlwaysThere', true) : filled;
  // An explicit `isTypeUntold`, even `false`, takes precedence over `isEmpty`.
  const noted = (draft.isTypeUntold ?? draft.isEmpty) ? withNote(given, 'untoldType', typeOf(given)) : given;
  const field = draft.isGuess || !isTypeKnown ? { ...noted, _fallbackType: draft.isGuess ? 'guess' : true } : noted;
  if (kind !== 'document' && kind !== 'array') return field;

  if (!found) {
    const message = getTargetText(target, 'READING___CHILDREN_LEFT_OUT', { name: path.join('.') });
    if (children.length > 0) building.warn({ message, skipped: 'nested structure' });
    return field;
  }
  // Taken from the type just found, not inherited from above.
  const below = { ...building, isInJson: found.holdsJson };
  // Items lose their names, which makes them array items, and they keep their order without a
  // check for uniqueness.
  const items = (): readonly Field[] => children.map((item) => buildField(below, { ...item, name: undefined }));
  return { ...field, properties: kind === 'array' ? items() : buildFields(below, children) };
};

const findType = (
  building: Building,
  { type, notation, children }: Partial<FieldDraft>,
  kind: ValueKind,
): KindType | undefined => {
  const { target, isInJson, keepsNesting } = building;
  // Comes before the type of the draft: while nesting is kept, the kind itself is the type of a
  // field with children.
  if (keepsNesting && children?.length) return { type: kind };
  if (type) return { type };

  return (isInJson ? findJsonTypeOfKind(target, kind) : undefined) ?? findTypeOfKind(target, kind, notation);
};

const buildChoice = (building: Building, { id, choice = 'oneOf', children = [] }: FieldDraft): Field => {
  const { target, schemaDraft, isInJson } = building;
  const type = isInJson ? findJsonTypeOfKind(target, 'document')?.type : undefined;
  const buildSubschema = (draft: FieldDraft): Field => {
    // An alternative that isn't a document is built like a nameless item, so the mark of an array
    // item has to come off again.
    if (draft.kind !== 'document') return { ...omit(buildField(building, draft), ['arrayItem']), subschema: true };

    const { values = {}, children = [] } = draft;
    // The fields beside the choice are only other names for it.
    const data = { additionalProperties: true, ...pick(values, ['displayName']) };
    const field = getSubschema({ target, type, id: draft.id, data });
    return { ...fillField({ target, schemaDraft, field, values }), properties: buildFields(building, children) };
  };

  return { ...getChoice(target, choice, id), properties: children.map(buildSubschema) };
};

/**
 * Takes over just the few values that belong to the place of use. The description is kept under
 * another name, as that of the reference.
 */
const buildReference = ({ definitionsPath }: Building, { id, name, definition, values = {} }: FieldDraft): Field => {
  const reference = getReference({
    id,
    name,
    $ref: createRefText('model', [definition?.name ?? '']),
    refType: 'model',
    refIdPath: [...definitionsPath, definition?.id ?? ''],
    data: {
      ...pick(values, ['required', 'primaryKey', 'isPatternField', 'sampleName']),
      ...(typeof values['description'] === 'string' && { refDescription: values['description'] }),
    },
  });

  return name === undefined ? { ...omit(reference, ['name']), arrayItem: true } : reference;
};

const buildMultiple = (building: Building, draft: FieldDraft): Field => {
  const { target, schemaDraft } = building;
  const { id = getNewGuid(), name, values = {} } = draft;
  const alternatives = getAllowedAlternatives(building, draft);
  const [first = { kind: 'any' }] = alternatives;
  // The name is already the last step of the path, and `buildField` adds it again. For `b` in `a`
  // the path goes back from a, b to a.
  const inside = { ...building, path: name === undefined ? building.path : building.path.slice(0, -1) };
  // With one alternative left this is an ordinary field, which keeps the id, name and values of
  // the whole. With none it becomes `any`.
  if (alternatives.length < 2) return buildField(inside, withValues({ ...first, id, name }, values));

  const built = alternatives.map((alternative) => buildField(inside, { ...alternative, name }));
  const own = name === undefined ? { arrayItem: true } : { name };
  const whole = { isActivated: true, ...getEntityModelConfig(target, 'multipleField'), ...own, id, type: 'multiple' };
  const multipleTypes = built.map((field) => omit(field, getMultipleShredProperties(target, whole)));
  // The children of the alternatives are gathered into one list, because the field as a whole has
  // a single `properties`.
  const properties = getPropertiesOfMultipleTypes({
    target,
    multipleTypes,
    properties: built.flatMap((field) => field.properties ?? []),
  });

  return {
    ...fillField({ target, schemaDraft, field: whole, values }),
    multipleTypes,
    ...(properties && { properties }),
  };
};

/**
 * One alternative for each type that the target has for them. If the target allows only one, the one that loses least.
 */
const getAllowedAlternatives = (building: Building, { children = [] }: FieldDraft): readonly FieldDraft[] => {
  const { target, path, keepsNesting } = building;
  const typeOfDraft = (draft: FieldDraft): string =>
    findType(building, draft, draft.kind as ValueKind)?.type ?? draft.kind;
  // If null and text get the same type, the target has no null of its own. Null alternatives then
  // drop out, and "string or null" is just a string.
  const hasNull = typeOfDraft({ kind: 'null' }) !== typeOfDraft({ kind: 'string' });
  const meant = children.filter(({ kind }) => hasNull || kind !== 'null');
  // Grouping by the target's type keeps two alternatives from ending up as the same type.
  const distinct = [...Map.groupBy(meant, typeOfDraft)].flatMap(([type, same]) => {
    // Dates among other texts are texts, and several kinds of numbers are any numbers.
    const text = same.find(({ kind }) => kind === 'string');
    const [first = { kind: 'any' }, ...others] = same;
    const number = { ...first, kind: 'number' } as const;
    // Different kinds of numbers in one group become `number`, provided that this still leads to
    // the type of the group. Otherwise the first kind stays.
    const isMixed = others.some(({ kind }) => kind !== first.kind) && same.every(({ kind }) => isNumberKind(kind));
    return text ?? (isMixed && typeOfDraft(number) === type ? number : first);
  });

  const nested = distinct.find(({ kind }) => kind === 'document' || kind === 'array');
  const isForbidden =
    checkFeature(target, 'disableMultipleTypes') ||
    (nested !== undefined && (keepsNesting || checkFeature(target, 'disableMultipleNonScalarTypes')));
  if (!isForbidden) return distinct;

  // Null goes first, so "number or null" becomes a number without a warning.
  const filled = distinct.filter(({ kind }) => kind !== 'null');
  if (filled.length < 2) return filled;

  // A document or array is kept before a text, because its children would be lost otherwise.
  // Without either, a string takes the place of the rest, as for a number beside a boolean.
  const kept: FieldDraft = nested ?? filled.find(({ kind }) => kind === 'string') ?? { kind: 'string' };
  const types = filled.map(({ kind }) => kind);
  building.warn({
    message: getTargetText(target, 'READING___TYPES_REDUCED', { name: path.join('.'), types, type: kept.kind }),
  });
  return [kept];
};
