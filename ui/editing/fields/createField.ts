import { asFirstOfAlternative, listNamesakes } from '../../../modelling/edits/sameFields.ts';
import { assertNever } from '../../../common/assertNever.ts';
import { checkFeature } from '../../../config/features/features.ts';
import { getSnippetByType } from '../../../config/registry/snippets.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { ChoiceKind, Field, TreeItem } from '../../../model/field.ts';
import { getNewGuid, type Id, type IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { textOf } from '../../../model/objects.ts';
import { getDependencyContext } from '../../../modelling/dependencyContext.ts';
import {
  getChildType,
  getDefaultType,
  isArray,
  isChoice,
  isDocument,
  typeOf,
} from '../../../modelling/fieldTypes/fieldTypes.ts';
import { convertFieldToMatchParentDataType } from '../../../modelling/items/convertRole.ts';
import type { Values } from '../../../modelling/items/defaults.ts';
import { withRoomForFractions } from '../../../modelling/columnTypes/unsizedColumns.ts';
import { getNewField } from '../../../modelling/items/fieldsInPlace.ts';
import {
  getChoice,
  getConditionalItem,
  getDbRef,
  getPatternField,
  getSubschema,
} from '../../../modelling/items/newFields.ts';
import { getFieldByProperties } from '../../../modelling/items/templateFields.ts';
import { canEntityBeCoupled } from '../../../modelling/names/nameCoupling.ts';
import type { OptionsState } from '../../store/options.ts';
import { applyNamingOptions } from '../../../modelling/names/coupledNames.ts';
import { getParent } from '../../../modelling/edits/fieldTree.ts';

/** What is to be made. A plain field takes the role that its parent gives: array item, subschema or named field. */
export type NewFieldKind =
  | (Filling & { readonly kind: 'field' | 'patternField'; readonly type?: string | undefined })
  | (Filling & { readonly kind: 'choice'; readonly choice: ChoiceKind })
  | { readonly kind: 'dbRef' | 'conditional' };

interface Filling {
  /** Values that win over all defaults. */
  readonly data?: Values | undefined;
  /** The field will get children of its own, so it begins without any. */
  readonly isEmpty?: boolean | undefined;
}

export interface FieldCreation {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly options: OptionsState;
  readonly parentPath: IdPath;
  readonly id?: Id | undefined;
}

/** A new field for a place, complete with the children that its kind and type begin with. */
export const createField = (creation: FieldCreation, request: NewFieldKind): Field => {
  const { target, model, parentPath, id = getNewGuid(), options } = creation;
  const parent = { id: '', ...getParent(model, parentPath), properties: listNamesakes(model, parentPath) };
  const made = makeField({ ...creation, id, parent }, request);
  // One that refers to another, or is a copy, is told its size.
  const hasSize = 'data' in request && request.data?.['precision'] !== undefined;
  const field = hasSize ? made : withRoomForFractions(target, made);
  const complete = 'isEmpty' in request && request.isEmpty ? field : addFirstChildren(creation, field);
  const hasConvention =
    !checkFeature(target, 'disableNamingConvention.fieldLevel') && canEntityBeCoupled(complete, 'field');

  const named = hasConvention ? applyNamingOptions(complete, 'name', options.namingConvention) : complete;
  return asFirstOfAlternative(model, parentPath, named);
};

type Making = Omit<FieldCreation, 'id'> & { readonly id: Id; readonly parent: TreeItem };

const makeField = (making: Making, request: NewFieldKind): Field => {
  const { target, model, parentPath, parent, id } = making;
  const siblings = parent.properties;
  const context = getDependencyContext({ target, model, path: [...parentPath, id] });

  switch (request.kind) {
    case 'field':
      return isChoice(parent)
        ? getSubschema({ target, id, type: request.type ?? getSubschemaType(making), data: request.data })
        : getNewField({ target, parentField: parent, id, type: request.type, data: request.data, context });
    case 'patternField':
      return getPatternField({
        target,
        type: request.type ?? getDefaultType(target),
        id,
        siblings,
        data: request.data,
        context,
      });
    case 'choice':
      return {
        ...getChoice(target, request.choice, id),
        ...(!request.isEmpty && { properties: getFirstSubschemas(making) }),
        ...request.data,
      };
    case 'dbRef':
      return convertFieldToMatchParentDataType(target, parent, getDbRef({ target, id, siblings }));
    case 'conditional':
      return fillBranches(target, getConditionalItem(target, id));
    default:
      return assertNever(request);
  }
};

/** The alternatives of a document describe that same document. */
const getSubschemaType = ({ target, model, parentPath, parent }: Making): string => {
  // The choice is there already, or it is being made just now.
  const owner = isChoice(parent) ? getParent(model, parentPath.slice(0, -1)) : parent;
  // An alternative describes its owner as a whole: no array could be of one that is a text.
  if (owner && isArray(target, typeOf(owner))) return typeOf(owner);
  const documentType = getChildType(target, 'document') ?? 'document';

  return !owner || owner.type === 'object' || isDocument(target, typeOf(owner)) ? documentType : getDefaultType(target);
};

/** A choice begins with two alternatives, since one alone is no choice. */
const getFirstSubschemas = (making: Making): readonly Field[] => {
  const { target } = making;
  const type = getSubschemaType(making);
  const data = isDocument(target, type) ? { additionalProperties: true } : {};

  return [getSubschema({ target, type, data }), getSubschema({ target, type, data })];
};

const fillBranches = (target: TargetConfigs, conditional: Field): Field => ({
  ...conditional,
  properties: conditional.properties?.map((branch) => ({
    ...branch,
    properties: [getNewField({ target, parentField: branch })],
  })),
});

/**
 * Gives an array its first item, and a type with a snippet the fields of that. Arrays in views get none: their items
 * stand in the entity that they show.
 */
export const addFirstChildren = (
  { target, model, parentPath }: Pick<FieldCreation, 'target' | 'model' | 'parentPath'>,
  field: Field,
): Field => {
  const isInView = indexById(model.views).has(parentPath[0] ?? '');
  const needsItem = isArray(target, typeOf(field)) && !isInView && !field.properties?.length;

  return addFieldsBySnippet(target, needsItem ? { ...field, properties: [createFirstItem(target, field)] } : field);
};

export const createFirstItem = (target: TargetConfigs, array: Field): Field => {
  const item = addFieldsBySnippet(target, getNewField({ target, parentField: array }));

  // Without its first item, a join would have nothing to join.
  return typeOf(array) === 'joinSubquery' ? { ...item, quorvelanMeta: { disableDelete: true } } : item;
};

/** Adds the fields that the target prescribes for a type and subtype. They may make it a type that has children. */
export const addFieldsBySnippet = (
  target: TargetConfigs,
  field: Field,
  subtype = textOf(field.subType) ?? field.subtype,
): Field => {
  const { parentType, properties: templates } = getSnippetByType({ target, type: typeOf(field), subtype });
  const fields = getFieldByProperties({ target, templates, parent: field });
  if (fields.length === 0 && !parentType) return field;

  return {
    ...field,
    ...(parentType && { type: parentType, childType: typeOf(field) }),
    properties: [...(field.properties ?? []), ...fields],
  };
};
