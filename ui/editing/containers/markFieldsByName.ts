import type { Field } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { getFieldPathByNamePath } from '../../../modelling/names/namePaths.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from '../fields/editFields.ts';
import { changeField } from '../../../modelling/edits/fieldTree.ts';

interface NamedMark {
  readonly bucketId: Id;
  /** The names that lead to the field, the same in each entity. */
  readonly namePath: readonly string[];
  readonly previousNamePath?: readonly string[];
  readonly fieldKeyword: string;
  readonly value: unknown;
  /** What the field that had the mark before gets. */
  readonly emptyValue: unknown;
}

/** Marks one field in every entity of a container, found by its names: a container can't name fields by their ids. */
export const markFieldsByName = (mark: NamedMark): Thunk =>
  function markFieldsByNameAction(dispatch, getState) {
    const { bucketId, namePath, previousNamePath = [], fieldKeyword, value, emptyValue } = mark;
    const { mainModel, options } = getState();
    const isTechnical = options.namingConvention.displayName === 'technical';
    const isSame = namePath.join('\n') === previousNamePath.join('\n');

    const changes = (mainModel.collections ?? [])
      .filter((entity) => entity.bucketId === bucketId)
      .flatMap(({ id, properties }) => {
        const find = (names: readonly string[]): IdPath => getFieldPathByNamePath(names, properties, isTechnical);
        const previous = isSame ? [] : [{ path: find(previousNamePath), newValue: emptyValue }];
        return [{ path: find(namePath), newValue: value }, ...previous].flatMap(({ path, newValue }) =>
          path.length > 0 ? [{ path: [id, ...path], newValue }] : [],
        );
      });
    dispatch(
      editFields(
        changes.map(({ path }) => path.slice(0, -1)),
        ({ model }) =>
          changes.reduce(
            (changed, { path, newValue }) =>
              changeField(changed, path, (field): Field => ({ ...field, [fieldKeyword]: newValue })),
            model,
          ),
      ),
    );
  };
