/*
 * Adds entries to, or takes them from, a property of a field that lists other fields by their id.
 * Both thunks run inside editFields on the parent of the field, find the row that holds the list
 * by following propertyPath, and return a changed copy of it. Entries are read through one helper,
 * so a property that isn't set yet behaves like an empty list.
 */
import { getPropertyConfig } from '../../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import { changeGroupItem, type GroupStep } from '../../../model/groupItems.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { getPropertyKeyDefaultData } from '../../../modelling/entities/indexes.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from './editFields.ts';
import { changeField } from './fieldTree.ts';

interface KeyProperty {
  /** Of the field whose property lists other fields. */
  readonly path: IdPath;
  readonly fieldKeyword: string;
  /** The groups and blocks that the property stands in, from the field down. */
  readonly propertyPath?: readonly GroupStep[] | undefined;
}

/** Adds fields to a property that lists fields, with what the property presets for each. */
export const addFieldKeyProperty = ({
  path,
  fieldKeyword,
  propertyPath = [],
  selectedFields,
}: KeyProperty & { readonly selectedFields: readonly IdPath[] }): Thunk =>
  editFields([path.slice(0, -1)], ({ target, model }) =>
    changeField(model, path, (field) => {
      // The descriptors depend on the target and on the field itself, so they are looked up for
      // the field as it is during the edit.
      const descriptors = getConfigStructureByItemAndCategory({ target, item: field, category: 'field' });
      const types = getPropertyConfig(descriptors, [...propertyPath.map(({ key }) => key), fieldKeyword])?.types;

      return changeGroupItem(field, propertyPath, (row) => {
        const keys = getKeys(row[fieldKeyword]);
        const present = new Set(keys.map(({ keyId }) => keyId));
        // A selected path counts by the last id of its reference root path. With a present and a
        // and b selected, only b is added, and what a's entry holds stays untouched.
        const added = selectedFields
          .map((selected) => getReferenceRootPath(model, selected).at(-1) ?? '')
          .filter((id) => !present.has(id));
        return { ...row, [fieldKeyword]: [...keys, ...added.map((id) => getPropertyKeyDefaultData(id, types))] };
      });
    }),
  );

/**
 * The entry goes by its place in the list, not by its id, so keyIndex must come from the list as
 * it is now. An index beyond the end removes nothing.
 */
export const removeFieldKeyProperty = ({
  path,
  fieldKeyword,
  propertyPath,
  keyIndex,
}: KeyProperty & { readonly keyIndex: number }): Thunk =>
  editFields([path.slice(0, -1)], ({ model }) =>
    changeField(model, path, (field) =>
      changeGroupItem(field, propertyPath, (row) => ({
        ...row,
        [fieldKeyword]: getKeys(row[fieldKeyword]).toSpliced(keyIndex, 1),
      })),
    ),
  );

const getKeys = (value: unknown): readonly { readonly keyId?: Id }[] => (Array.isArray(value) ? value : []);
