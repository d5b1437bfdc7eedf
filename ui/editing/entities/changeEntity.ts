import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeById } from '../../../model/lists.ts';
import { fitToSnippet } from '../../../modelling/edits/fitToSnippet.ts';
import { sortEntities } from '../../../modelling/entities/entityLists.ts';
import { isArray } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getNewField } from '../../../modelling/items/fieldsInPlace.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from '../fields/editFields.ts';
import { withoutFields } from '../../../modelling/edits/withoutField.ts';
import { changeItemProperty, type PropertyChange } from '../items/changeItemProperty.ts';

/** Sets a property of an entity, and lets the entity have the fields that the new value asks for. */
export const changeEntityProperty = (change: PropertyChange): Thunk =>
  function changeEntityPropertyAction(dispatch, getState) {
    const [id = ''] = (change.selected ?? getState().selection.selectedObject).path;
    dispatch(changeItemProperty(change));
    dispatch(editFields([[id]], (editing) => fitToSnippet(editing, id, change.fieldKeyword)));
  };

/** An entity is a document or a list. The fields that it had as the one make no sense in the other. */
export const changeTypeOfEntity = ({ id, type }: { readonly id: Id; readonly type: string }): Thunk =>
  function changeTypeOfEntityAction(dispatch, getState) {
    const entity = indexById(getState().mainModel.collections).get(id);
    if (!entity || entity.type === type) return;

    dispatch(
      editFields([[id]], ({ target, model }) => {
        const { properties = [] } = entity;
        const emptied = withoutFields(
          { target, model },
          properties.map((field) => [id, field.id]),
        );
        const begin = (changed: Entity): Entity => {
          const typed = { ...changed, type };
          return isArray(target, type)
            ? { ...typed, properties: [getNewField({ target, parentField: typed })] }
            : typed;
        };
        return { ...emptied, collections: changeById(emptied.collections ?? [], id, begin) };
      }),
    );
  };

/** Sorts the entities of a container by the names that the window shows. Those nested in others keep their places. */
export const sortEntitiesOfContainer = ({ bucketId }: { readonly bucketId: Id }): Thunk =>
  function sortEntitiesOfContainerAction(dispatch, getState) {
    const { mainModel, options } = getState();
    const { collections = [] } = mainModel;
    const isTechnical = options.namingConvention.displayName === 'technical';
    const sorted = sortEntities({ entities: collections.filter(isOutermost), bucketId, isTechnical }).values();
    const reordered = collections.map((entity) => (isOutermost(entity) ? (sorted.next().value ?? entity) : entity));

    if (reordered.some((entity, index) => entity !== collections[index])) {
      dispatch(modelPropertiesChanged({ collections: reordered }));
    }
  };

const isOutermost = ({ parentCollection }: Entity): boolean => !parentCollection;
