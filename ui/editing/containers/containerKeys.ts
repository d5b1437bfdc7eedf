import type { Container } from '../../../model/container.ts';
import type { Field } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import {
  getContainerLevelKeyConfig,
  getFieldContainerLevelKeyProperties,
  type ContainerKeyConfig,
} from '../../../modelling/convert/containerKeys.ts';
import { changeFieldType } from '../../../modelling/convert/fieldType.ts';
import { getDefaultType, typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getField, getPatternField } from '../../../modelling/items/newFields.ts';
import { replaceFieldPaths } from '../../../modelling/paths/rewritePaths.ts';
import { containerReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields, type FieldEditing } from '../fields/editFields.ts';
import { changeField, insertFields } from '../../../modelling/edits/fieldTree.ts';
import { withoutField } from '../../../modelling/edits/withoutField.ts';

interface KeyChange {
  readonly bucketId: Id;
  /** The key's keyword with "Name" or "Type" behind it. */
  readonly fieldKeyword: string;
  /** Empty to take the key away. */
  readonly value: string;
}

/**
 * Changes the name or the type of a key that all entities of a container share, in the container and in each of them.
 */
export const changeContainerKey = ({ bucketId, fieldKeyword, value }: KeyChange): Thunk =>
  function changeContainerKeyAction(dispatch, getState) {
    const { buckets, collections = [] } = getState().mainModel;
    const before = indexById(buckets).get(bucketId);
    if (!before) return;

    const container = { ...before, [fieldKeyword]: value };
    dispatch(containerReplaced(container));
    const ids = collections.filter((entity) => entity.bucketId === bucketId).map(({ id }) => id);
    dispatch(
      editFields(
        ids.map((id) => [id]),
        (editing) =>
          ids.reduce(
            (model, id) => applyKey({ ...editing, model }, id, { container, before, fieldKeyword }),
            editing.model,
          ),
      ),
    );
  };

interface KeyOfContainer {
  readonly container: Container;
  readonly before: Container;
  readonly fieldKeyword: string;
}

const applyKey = (
  { target, model }: FieldEditing,
  entityId: Id,
  { container, before, fieldKeyword }: KeyOfContainer,
): Model => {
  const key = getContainerLevelKeyConfig(target).find(
    (each) => fieldKeyword.slice(0, -'Name'.length) === each.fieldKeyword,
  );
  if (!key) return model;

  const value = container[fieldKeyword];
  const field = indexById(model.collections)
    .get(entityId)
    ?.properties?.find((each) => isKeyField(each, key));
  if (!value) return field ? withoutKeyField({ target, model }, entityId, field, key) : model;

  const isType = fieldKeyword.endsWith('Type');
  // The first type of a key says nothing yet: the key is there once it has a name.
  if (isType && !before[fieldKeyword]) return model;

  const chosenType = container[`${key.fieldKeyword}Type`];
  const type = typeof chosenType === 'string' && chosenType ? chosenType : getDefaultType(target);
  const data = getFieldContainerLevelKeyProperties({ target, container, key, type });
  if (!field) {
    const made = key.entityType ? getPatternField({ target, type, data }) : getField({ target, type, data });
    return insertFields(model, { parentPath: [entityId], index: 0 }, [made]);
  }
  return changeField(model, [entityId, field.id], (present) => {
    const typed = typeOf(present) === type ? present : changeFieldType({ target, field: present, type });
    return isType ? { ...typed, ...data } : { ...present, name: String(value) };
  });
};

const isKeyField = (field: Field, { fieldKeyword }: ContainerKeyConfig): boolean =>
  field.containerLevelKey === true && field[fieldKeyword] === true;

/** Where the key stands above all other fields, those stay, and whatever leads to them goes on doing so. */
const withoutKeyField = (
  { target, model }: Pick<FieldEditing, 'target' | 'model'>,
  entityId: Id,
  field: Field,
  { propertiesRoot }: ContainerKeyConfig,
): Model => {
  const path = [entityId, field.id];
  const kept = propertiesRoot ? (field.properties ?? []) : [];
  if (kept.length === 0) return withoutField({ target, model }, path);

  const emptied = changeField(model, path, (key) => ({ ...key, properties: [] }));
  const lifted = insertFields(emptied, { parentPath: [entityId] }, kept);
  const moves = kept.map(({ id }) => ({ oldPath: [...path, id], newPath: [entityId, id] }));
  return withoutField({ target, model: replaceFieldPaths(target, lifted, moves) }, path);
};
