import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { generateIdForStructureInputs } from '../../config/descriptors/childDefaults.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { ChoiceKind, Field, ReferenceType } from '../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../model/ids.ts';
import { mergeDeep, omit, pick } from '../../model/objects.ts';
import { relationshipLinkKeys } from '../../model/propertyRoles.ts';
import { getChildType, isDocument } from '../fieldTypes/fieldTypes.ts';
import { applyPresets, getDependentKeywords, getEntityModelConfig, type Values } from './defaults.ts';
import { getCheckedName } from '../names/uniqueNames.ts';

export interface NewField {
  readonly target: TargetConfigs;
  readonly type: string;
  /** A new id is made when this is left out. */
  readonly id?: Id;
  /** Siblings whose names the new field must not have. */
  readonly siblings?: readonly Field[];
  /** Values that take precedence over all defaults. */
  readonly data?: Values;
  /** What the conditions of defaults depend on. */
  readonly context?: DependencyContext;
}

export const getField = ({ id = getNewGuid(), siblings, ...field }: NewField): Field => {
  const values = getFieldByType(field);

  return { id, ...values, name: getCheckedName({ name: values.name ?? '', fieldKeyword: 'name', siblings }) };
};

export const getPatternField = ({ data, ...field }: NewField): Field =>
  getField({
    ...field,
    data: { ...getEntityModelConfig(field.target, 'patternField'), isPatternField: true, ...data },
  });

/** Items of an array are identified by their place, so they have no name. */
export const getArrayItem = ({ id = getNewGuid(), data, ...field }: Omit<NewField, 'siblings'>): Field => {
  const defaults = getEntityModelConfig(field.target, 'arrayItem') ?? {};
  const values = getFieldByType({ ...field, data: { ...defaults, ...data } });

  return { id, ...omit(values, ['name', 'code']), ...pick(defaults, ['name']), arrayItem: true };
};

/** One alternative of a choice. */
export const getSubschema = ({
  target,
  type = 'document',
  id = getNewGuid(),
  data,
}: Partial<NewField> & {
  readonly target: TargetConfigs;
}): Field => {
  const childType = getChildType(target, type) ?? type;
  const values = getFieldByType({ target, type: childType });
  const content = isDocument(target, childType)
    ? { type: values.type, ...(values.childType && { childType: values.childType }), properties: [] }
    : omit(values, ['name', 'code', 'dependencies']);

  return { id, subschema: true, isActivated: true, ...getEntityModelConfig(target, 'subschema'), ...data, ...content };
};

export const getChoice = (target: TargetConfigs, choice: ChoiceKind, id: Id = getNewGuid()): Field => ({
  isActivated: true,
  ...getEntityModelConfig(target, 'choice'),
  id,
  type: 'choice',
  choice,
  properties: [],
});

/** If, then, else: three schemas that can be filled, but neither removed nor added to. */
export const getConditionalItem = (target: TargetConfigs, id: Id = getNewGuid()): Field => ({
  ...getEntityModelConfig(target, 'conditional'),
  id,
  name: '<conditional>',
  type: 'conditional',
  isActivated: true,
  properties: (['if', 'then', 'else'] as const).map((branch) => ({
    id: getNewGuid(),
    name: branch,
    type: 'conditionalItem',
    conditional: branch,
    properties: [],
    quorvelanMeta: { disableDelete: true },
  })),
});

/** A document that points to a document of another collection. */
export const getDbRef = (field: Omit<NewField, 'type'>): Field => {
  const { target } = field;
  const reference = getField({ ...field, type: 'document' });
  const part = (name: string, type: string): Field => getField({ target, type, data: { name, required: true } });
  const id = part('$id', 'objectId');
  const database = part('$db', 'string');
  const collection = part('$ref', 'string');

  return { ...reference, dbRef: true, properties: [collection, id, database] };
};

export interface NewReference {
  /** The names of the definition, after its scope: "#model/definitions/address". */
  readonly $ref: string;
  readonly refIdPath: IdPath;
  readonly refType: ReferenceType;
  readonly id?: Id;
  readonly name?: string;
  readonly siblings?: readonly Field[];
  readonly required?: boolean;
  readonly data?: Values;
}

/** Named like its definition, unless it gets a name of its own. */
export const getReference = (reference: NewReference): Field => {
  const { $ref, refIdPath, refType, id = getNewGuid(), siblings, required, data } = reference;
  const ownName = $ref.split('/').at(-1) ?? '';

  return {
    id,
    type: 'reference',
    name: reference.name ?? getCheckedName({ name: ownName, fieldKeyword: 'name', siblings }),
    isActivated: true,
    $ref,
    refType,
    refIdPath,
    ref: refIdPath.at(-1),
    ...(required !== undefined && { required }),
    ...data,
  };
};

/** Everything that a new field has except its id. */
export const getFieldByType = ({
  target,
  type,
  data = {},
  context,
}: Omit<NewField, 'id' | 'siblings'>): FieldValues => {
  const ofType = target.fieldConfiguration.defaultsValue[type] ?? withParentType(target, type);
  const defaults = getEntityModelConfig(target, 'field', { ...ofType, ...data }) ?? {};
  // A default that depends on the field's other values takes precedence over that of its type.
  const dependent = pick(defaults, getDependentKeywords(target.modelConfigJSON.field ?? defaults));
  const values = mergeDeep({ isActivated: true }, defaults, ofType, dependent, data);
  const descriptors = getConfigStructureByItemAndCategory({
    target,
    item: values,
    category: 'field',
    includeSystemTabs: false,
  });
  const preset = applyPresets({
    values,
    given: { ...dependent, ...data },
    descriptors,
    context: { target, ...context },
  });
  const field = connectsEntitiesOnly(target) ? omit(preset, foreignKeys) : preset;

  return { type, ...generateIdForStructureInputs({ item: field, structure: descriptors }) };
};

export interface FieldValues {
  readonly type: string;
  readonly childType?: string;
  readonly name?: string;
  readonly [property: string]: unknown;
}

/** Sets a type as fields store it: the types of plugins belong to a family. */
export const withParentType = (
  { fieldConfiguration }: TargetConfigs,
  type: string,
): { readonly type: string; readonly childType?: string } => {
  const parentType = fieldConfiguration.parentChildMap.childOf[type];

  return parentType ? { type: parentType, childType: type } : { type };
};

export const connectsEntitiesOnly = (target: TargetConfigs): boolean =>
  checkFeature(target, 'relationships.connectOnEntityLevel') &&
  !checkFeature(target, 'relationships.connectOnFieldLevel');

const foreignKeys = [...relationshipLinkKeys, 'parentRelationships'];
