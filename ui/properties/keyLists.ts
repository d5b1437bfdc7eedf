import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getNewGuid, type IdPath } from '../../model/ids.ts';
import { isRecord, isTextList, textOrEmpty } from '../../model/objects.ts';
import { getPropertyKeyDefaultData } from '../../modelling/entities/indexes.ts';
import { isFoundByKey } from '../../modelling/keys/keyFieldNames.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { getFieldId, type KeyPart } from '../../modelling/pane/keyParts.ts';
import { getFields, type FieldsRequest } from '../../modelling/picking/modelFields.ts';
import {
  addCompositeChildFields,
  addCompositeParentFields,
  moveCompositeField,
  removeCompositeChildField,
  removeCompositeParentField,
} from '../editing/relationships/ends.ts';
import { hasCompositeRelationshipConstraint } from '../editing/relationships/warnings.ts';
import { type FieldPickerRequest, getDisabledItems } from '../frame/fieldPicker/fieldPicker.ts';
import type { Thunk } from '../store/store.ts';
import { changeProperty, type Direction } from './editProperty.ts';
import { getEnd, type Owner, type Values } from './owner.ts';

/** A list of fields that make up a key, an index or an end of a relationship, and what can be done to it. */
export interface KeyList {
  readonly parts: readonly KeyPart[];
  /** For an end of a relationship that joins several fields: the field of the other end at each place. */
  readonly partners?: readonly (IdPath | undefined)[];
  readonly add: (paths: readonly IdPath[]) => Thunk;
  /** Adds a part that no field stands for, such as an expression. Only where the target takes such parts. */
  readonly addTyped?: (name: string) => Thunk;
  readonly remove: (index: number) => Thunk;
  readonly move: (index: number, direction: Direction) => Thunk;
  /** Changes a part's own properties, such as its order, where parts have any. */
  readonly change: (index: number, change: Values) => Thunk;
}

export const getKeyList = (owner: Owner, descriptor: PropertyDescriptor, value: unknown): KeyList => {
  const { fieldKeyword } = descriptor;
  const isEnd = fieldKeyword === 'parentField' || fieldKeyword === 'childField';
  return isEnd && owner.selected.category === 'relationship'
    ? getEndFields(owner, fieldKeyword)
    : getKeyParts(owner, descriptor, value);
};

/** Both ends change together: the fields at one place refer to each other. */
const getEndFields = (owner: Owner, end: 'parentField' | 'childField'): KeyList => {
  const relationshipId = owner.selected.path[0] ?? '';
  const isParent = end === 'parentField';
  const paths = getEnd(owner, end);
  const others = getEnd(owner, isParent ? 'childField' : 'parentField');
  return {
    parts: paths.map((path) => ({ id: path.at(-1) ?? '', values: {} })),
    ...(Math.max(paths.length, others.length) > 1 && { partners: paths.map((_, index) => others[index]) }),
    add: (paths) =>
      function addCompositeFieldsAction(dispatch) {
        const relationshipType = textOrEmpty(owner.values['relationshipType']);
        if (isParent && dispatch(hasCompositeRelationshipConstraint({ paths, relationshipType }))) return;
        dispatch((isParent ? addCompositeParentFields : addCompositeChildFields)({ relationshipId, paths }));
      },
    remove: (index) => (isParent ? removeCompositeParentField : removeCompositeChildField)({ relationshipId, index }),
    move: (index, direction) => moveCompositeField({ relationshipId, end, index, direction }),
    change: () => () => undefined,
  };
};

const getKeyParts = (owner: Owner, descriptor: PropertyDescriptor, value: unknown): KeyList => {
  const parts: readonly Values[] = Array.isArray(value) ? value.filter(isRecord) : [];
  const replace = (changed: readonly Values[]): Thunk => changeProperty({ owner, descriptor, value: changed });
  const isOfContainer = descriptor.fieldType === 'bucketTagInput';
  const { allowCustomValue, checkbox } = descriptor.templateOptions ?? {};
  return {
    parts: parts.map((values) => ({ id: getFieldId(values), values })),
    add: (paths) =>
      function addKeyPartsAction(dispatch, getState) {
        const { mainModel: model } = getState();
        const listed = new Set(parts.map(printPlace));
        const added = paths
          .map((each): Values => {
            const path = getReferenceRootPath(model, each);
            const { keyId, ...presets } = getPropertyKeyDefaultData(path.at(-1) ?? '', descriptor.types);
            // A container's key names fields of several entities, so it needs the whole way to each.
            if (isOfContainer) return { ...presets, id: getNewGuid(), path };
            return { keyId, ...presets, ...(!isFoundByKey(model, path) && { path }) };
          })
          // An index may have a field twice, in two ways. A key can't.
          .filter((part) => !descriptor.isCompositeKey || !listed.has(printPlace(part)));
        if (added.length > 0) dispatch(replace([...parts, ...added]));
      },
    ...((allowCustomValue || checkbox) && {
      addTyped: (name: string) => replace([...parts, { id: getNewGuid(), name }]),
    }),
    remove: (index) => replace(parts.toSpliced(index, 1)),
    move: (index, direction) => {
      const other = direction === 'up' ? index - 1 : index + 1;
      const part = parts[index];
      const neighbour = parts[other];
      return replace(part && neighbour ? parts.with(index, neighbour).with(other, part) : parts);
    },
    change: (index, change) => replace(parts.with(index, { ...parts[index], ...change })),
  };
};

/**
 * What a key can be made of. That of a container may only take fields at the top of their entities, and the container as
 * a whole.
 */
export const offerKeyParts = (
  request: FieldsRequest,
  descriptor: PropertyDescriptor,
): Pick<FieldPickerRequest, 'entityIds' | 'roots' | 'canPick' | 'disabledItems'> => {
  const { root, topLevel } = (descriptor.fieldType === 'bucketTagInput' && descriptor.templateOptions) || {};
  const disabledItems = [...getDisabledItems(descriptor), ...(topLevel ? [{ type: 'nested' }] : [])];
  if (!root) return { entityIds: request.entityIds ?? [], disabledItems };
  return {
    roots: getFields(request),
    canPick: ({ source }) => ('collectionName' in source ? undefined : true),
    disabledItems,
  };
};

/** Two uses of a definition in one entity have the same field, each at its own path. */
const printPlace = (part: Values): string => (isTextList(part['path']) ? part['path'].join() : getFieldId(part));

export interface PartProperty {
  readonly keyword: string;
  readonly options: readonly string[];
}

/** What can be chosen for each part: one list is that of its order or kind. */
export const getPartProperties = ({ types }: PropertyDescriptor): readonly PartProperty[] => {
  if (Array.isArray(types))
    return [{ keyword: 'type', options: types.map((type: unknown) => String(isRecord(type) ? type['name'] : type)) }];

  return Object.entries(types ?? {}).flatMap(([keyword, property]: [string, unknown]) => {
    const options = isRecord(property) ? property['options'] : undefined;
    return Array.isArray(options) ? [{ keyword, options: options.map(String) }] : [];
  });
};
