/*
 * Rewrites a tree from the leaves up, so that a field without a usable default ends up required
 * with null as its default. Scalar fields get null as one more type, while references and complex
 * types are mostly wrapped in a choice between a null branch and a value branch. Wrapping puts two
 * new levels above a field, and getPathWithNullChoices adds the same two to a path from before.
 */
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import { isComplexType, isSubschema, isTechnicalType, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getChoice, getField, getSubschema } from '../items/newFields.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { addFieldToMultiple } from './multipleTypes.ts';

interface Context {
  readonly target: TargetConfigs;
  readonly model: Model;
}

/**
 * Makes optional fields required and nullable, for targets whose records always have all their fields. The same field
 * gives the same ids each time, so that a derived model finds its items again.
 */
export const convertNonRequiredAsNull = <Item extends TreeItem>(item: Item, context: Context): Item => {
  const { properties, definitions } = item;
  // Children are converted before the field itself may be wrapped. The parent passed on is the
  // unconverted item, so checks on it see its old type.
  const convert = (field: Field): Field => convertField(convertNonRequiredAsNull(field, context), item, context);

  return {
    ...item,
    ...(properties && { properties: properties.map(convert) }),
    ...(definitions && { definitions: convertNonRequiredAsNull(definitions, context) }),
  };
};

/** The path of a field after the conversion, which has put some fields into a choice. */
export const getPathWithNullChoices = (path: IdPath, isThere: (id: Id) => boolean): IdPath =>
  path.flatMap((id) => {
    // The role names here must stay the same as in convertFieldToChoiceWithNull, or old paths no
    // longer find their fields.
    const choiceId = getAssociatedId('choice', id);
    return isThere(choiceId) ? [choiceId, getAssociatedId('value branch', id), id] : [id];
  });

const convertField = (field: Field, parent: TreeItem, { target, model }: Context): Field => {
  // Values of the reference itself override those of its definition.
  const { default: preset, required } = {
    ...(isReference(field) && getDefinitionByReference(field, model, 'shown')),
    ...field,
  };
  // A default of 0 or false counts as a value too, so such a field stays optional and doesn't
  // become nullable.
  if (preset !== undefined && preset !== null && preset !== '') return { ...field, required: false };

  const type = typeOf(field);
  const isConstruct = isSubschema(field) || (isTechnicalType(type) && type !== 'multiple' && type !== 'reference');
  if (required || isConstruct || field.arrayItem) return field;

  return { ...resolveNotRequiredAsNull(target, field, parent), default: null, required: true };
};

const resolveNotRequiredAsNull = (target: TargetConfigs, field: Field, parent: TreeItem): Field => {
  // Without a choice around it, the field keeps its place here, and convertField still makes it
  // required.
  if (isReference(field)) return isSubschema(parent) ? field : convertFieldToChoiceWithNull(target, field);
  if (isComplexType(target, typeOf(field))) {
    return parent.type === 'definitions' ? field : convertFieldToChoiceWithNull(target, field);
  }
  if (field.type === 'null') return field;

  const hasNull = field.multipleTypes?.some(({ type }) => type === 'null');
  const multiple = hasNull ? field : addFieldToMultiple(target, field, 'null');
  // Alternatives that were just added have random ids, which are replaced by derived ones. An
  // optional string becomes null, then string, and both ids derive from the field's id.
  const hadId = new Set(field.multipleTypes?.map(({ id }) => id));
  // The default has to be of the first type.
  const multipleTypes = multiple.multipleTypes
    ?.toSorted((left, right) => Number(right.type === 'null') - Number(left.type === 'null'))
    .map((item) => (hadId.has(item.id) ? item : { ...item, id: getAssociatedId(`type ${typeOf(item)}`, field.id) }));
  return { ...multiple, multipleTypes };
};

/**
 * The field keeps its own id inside the value branch, so the choice needs another one.
 */
const convertFieldToChoiceWithNull = (target: TargetConfigs, field: Field): Field => {
  const names = pick(field, ['name', 'code']);
  const idOf = (role: string): string => getAssociatedId(role, field.id);
  const nothing = getField({ target, type: 'null', id: idOf('null field'), data: { ...names, required: true } });

  return {
    ...getChoice(target, 'oneOf', idOf('choice')),
    ...names,
    properties: [
      { ...getSubschema({ target, id: idOf('null branch') }), properties: [nothing] },
      { ...getSubschema({ target, id: idOf('value branch') }), properties: [{ ...field, required: true }] },
    ],
  };
};
