import type { PropertyDescriptor, TemplateOptions } from '../../config/descriptors/propertyDescriptor.ts';
import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { textOrEmpty } from '../../model/objects.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import { markFieldsByName } from '../editing/containers/markFieldsByName.ts';
import type { Thunk } from '../store/store.ts';
import { changeProperty, type PropertyEdit } from './editProperty.ts';

/** A container can't name fields of its entities by their ids. It keeps the names that lead there: "/customer/id". */
export const isNamePath = ({ fieldType, templateOptions = {} }: PropertyDescriptor): boolean =>
  fieldType === 'detailshashed' &&
  [templateOptions.delimiter, templateOptions.multiple, templateOptions.setFieldPropertyByPath].some(Boolean);

/** The names on the way from an entity down to a field. What a reference leads to has none of its own. */
export const getNamesOnPath = (model: Model, path: IdPath, nameOf: (item: TreeItem) => string): readonly string[] =>
  path.flatMap((_, index) => {
    const item = getItemByPath(model, path.slice(0, index + 1));
    const above = getItemByPath(model, path.slice(0, index));
    return index === 0 || !item || isReference(above) ? [] : [nameOf(item)];
  });

export const writeNamePaths = (
  namePaths: readonly (readonly string[])[],
  { delimiter = '/', front = true }: TemplateOptions = {},
): string => namePaths.map((names) => (front ? delimiter : '') + names.join(delimiter)).join(',');

const readNamePath = (text: string, { delimiter = '/' }: TemplateOptions = {}): readonly string[] =>
  (text.startsWith(delimiter) ? text.slice(delimiter.length) : text).split(delimiter).filter(Boolean);

interface NamePathEdit extends Omit<PropertyEdit, 'value'> {
  readonly previous: unknown;
  readonly namePaths: readonly (readonly string[])[];
}

/** Some properties also mark the field that they name, in every entity of the container. */
export const changeNamePaths = ({ previous, namePaths, ...edit }: NamePathEdit): Thunk =>
  function changeNamePathsAction(dispatch) {
    const { owner, descriptor } = edit;
    const { templateOptions } = descriptor;
    dispatch(changeProperty({ ...edit, value: writeNamePaths(namePaths, templateOptions) }));

    const fieldKeyword = templateOptions?.setFieldPropertyByPath;
    if (!fieldKeyword || templateOptions.multiple) return;
    dispatch(
      markFieldsByName({
        bucketId: owner.selected.path[0] ?? '',
        namePath: namePaths[0] ?? [],
        previousNamePath: readNamePath(textOrEmpty(previous), templateOptions),
        fieldKeyword,
        value: true,
        emptyValue: false,
      }),
    );
  };
