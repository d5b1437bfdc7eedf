import { escapeExpression } from '../../common/escape.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { omit } from '../../model/objects.ts';
import { isArray, isChoice } from '../fieldTypes/fieldTypes.ts';
import { getHeldType } from '../typeMapping/findType.ts';
import { getEntityModelConfig } from './defaults.ts';
import { getCheckedName } from '../names/uniqueNames.ts';

/** The field in the role that its new parent gives to its children. */
export const convertFieldToMatchParentDataType = (target: TargetConfigs, parent: TreeItem, field: Field): Field => {
  if (isChoice(parent)) return convertFieldToSubSchemaItem(field);
  if (isArray(target, getHeldType(target, parent))) return convertFieldToArrayItem(field);

  return field.arrayItem || field.subschema
    ? convertArrayItemToField({ target, item: field, siblings: parent.properties })
    : field;
};

export const convertFieldToArrayItem = (field: Field): Field =>
  field.arrayItem ? field : { ...omit(withoutName(field), ['subschema']), arrayItem: true };

const convertFieldToSubSchemaItem = (field: Field): Field =>
  field.subschema ? field : { ...omit(withoutName(field), ['arrayItem', 'required']), subschema: true };

/** Items and alternatives have no names. The name is kept as a caption, so that it can be restored. */
const withoutName = (field: Field): Field => ({
  ...omit(field, ['name', 'code', 'isPatternField', 'sampleName']),
  ...(field.name && { displayName: field.name }),
});

/** A field with a name that none of its new siblings has. */
export const convertArrayItemToField = ({
  target,
  item,
  siblings,
}: {
  readonly target: TargetConfigs;
  readonly item: Field;
  readonly siblings: readonly Field[] | undefined;
}): Field => {
  const name = item.name || item.displayName || String(getEntityModelConfig(target, 'field')?.['name'] ?? '');

  return {
    ...omit(item, ['arrayItem', 'subschema', 'displayName']),
    name: getCheckedName({ name, fieldKeyword: 'name', siblings }),
  };
};

export const convertToPatternField = (field: Field, siblings?: readonly Field[]): Field => {
  if (field.isPatternField) return field;

  return { ...respell(field, siblings, (name) => `^${escapeExpression(name)}$`), isPatternField: true };
};

export const convertPatternToRegularField = (field: Field, siblings?: readonly Field[]): Field =>
  omit(
    respell(field, siblings, (name) => toPlainName(name.replace(/^\^/, '').replace(/\$$/, ''))),
    ['isPatternField', 'sampleName'],
  );

/** Changes both names: the business name, and the technical one that schemas have. */
const respell = (field: Field, siblings: readonly Field[] | undefined, spell: (name: string) => string): Field =>
  (['name', 'code'] as const).reduce((changed, fieldKeyword) => {
    const name = field[fieldKeyword];
    return name
      ? { ...changed, [fieldKeyword]: getCheckedName({ name: spell(name), fieldKeyword, siblings }) }
      : changed;
  }, field);

/** A pattern that matches only one name is replaced by that name. Any other stays as it was written. */
const toPlainName = (expression: string): string => {
  const name = expression.replaceAll(/\\(.)/g, '$1');

  return escapeExpression(name) === expression ? name : expression;
};
