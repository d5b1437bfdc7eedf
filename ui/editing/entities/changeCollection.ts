/*
 * Changes entities in three ways: by setting a property, by switching the type and by sorting a
 * container. The first two go through editFields, whose callback receives a model and returns the
 * changed one, with fields removed one at a time by withoutField. Sorting replaces only the list
 * of collections.
 */
import { checkDependency } from '../../../config/descriptors/checkDependency.ts';
import { getEntityLevel } from '../../../config/levels/levelConfigs.ts';
import { getSnippet, getSnippetFields } from '../../../config/registry/snippets.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeById } from '../../../model/lists.ts';
import { sortEntities } from '../../../modelling/entities/entityLists.ts';
import { isArray } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getNewField } from '../../../modelling/items/fieldsInPlace.ts';
import { getFieldByProperties } from '../../../modelling/items/templateFields.ts';
import { modelPropertiesChanged } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields, type FieldEditing } from '../fields/editFields.ts';
import { withoutField } from '../../../modelling/edits/withoutField.ts';
import { changeItemProperty, type PropertyChange } from '../items/changeItemProperty.ts';

/** Sets a property of an entity, and lets the entity have the fields that the new value asks for. */
export const changeCollectionProperty = (change: PropertyChange): Thunk =>
  function changeCollectionPropertyAction(dispatch, getState) {
    // A selection given with the change wins over the one in the window.
    const [id = ''] = (change.selected ?? getState().selection.selectedObject).path;
    // The property is written before the fields are fitted, since the conditions of the snippet
    // are checked against the entity with its new value.
    dispatch(changeItemProperty(change));
    dispatch(editFields([[id]], (editing) => fitToSnippet(editing, id, change.fieldKeyword)));
  };

/** Fields are told apart by their names: one that the entity has already stays as it is. */
const fitToSnippet = ({ target, model }: FieldEditing, id: Id, changedKeyword: string): FieldEditing['model'] => {
  const entity = indexById(model.collections).get(id);
  const context = { target, model };
  // Several descriptors may share a keyword under different conditions, so the first one whose
  // condition holds for this entity is taken. Only the first tab of the entity level is searched.
  const descriptor = getEntityLevel(target)[0]?.structure.find(
    ({ fieldKeyword, dependency }) =>
      fieldKeyword === changedKeyword &&
      (!dependency || checkDependency({ condition: dependency, item: entity, context })),
  );
  // Most edits can end here: without a snippet for the property, the same model goes back and no
  // field is touched.
  if (!entity || !descriptor?.snippetDependency) return model;

  const snippet = getSnippet(target, descriptor.snippetDependency.name);
  const templates = getSnippetFields({ snippet, entity, context });
  const names = new Set(templates.map(({ name }) => name));
  const { properties = [] } = entity;
  const present = new Set(properties.map(({ name }) => name));

  // Each removal works on the model that the previous one returned, so their effects add up.
  const fitting = properties
    .filter(({ name }) => !names.has(name ?? ''))
    .reduce((changed, field) => withoutField({ target, model: changed }, [id, field.id]), model);
  // The index is the template's place in the snippet and travels with the field, to be used for
  // the insertion below.
  const missing = templates.flatMap((template, index) =>
    present.has(template.name)
      ? []
      : getFieldByProperties({ target, templates: [template], parent: entity, context }).map((field) => ({
          field,
          index,
        })),
  );
  // Missing fields go in by rising index, so each place already counts those inserted before it.
  // With templates at and orderId and an entity holding buyer and orderId, buyer is removed and at
  // goes in at 0, which gives at, orderId.
  return {
    ...fitting,
    collections: changeById(fitting.collections ?? [], id, (changed) => ({
      ...changed,
      properties: missing.reduce(
        (fields, { field, index }) => fields.toSpliced(index, 0, field),
        changed.properties ?? [],
      ),
    })),
  };
};

/** An entity is a document or a list. What it held as the one makes no sense in the other. */
export const changeTypeOfCollection = ({ id, type }: { readonly id: Id; readonly type: string }): Thunk =>
  function changeTypeOfCollectionAction(dispatch, getState) {
    const entity = indexById(getState().mainModel.collections).get(id);
    // Without this check, choosing the type that the entity already has would empty it.
    if (!entity || entity.type === type) return;

    dispatch(
      editFields([[id]], ({ target, model }) => {
        const { properties = [] } = entity;
        const emptied = properties.reduce(
          (changed, field) => withoutField({ target, model: changed }, [id, field.id]),
          model,
        );
        // The type is set before the first item is made, because getNewField reads it from its
        // parent. An array starts with one item; other types start with what is left after the
        // removal.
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
export const changeCollectionsOrder = ({ bucketId }: { readonly bucketId: Id }): Thunk =>
  function changeCollectionsOrderAction(dispatch, getState) {
    const { mainModel, options } = getState();
    const { collections = [] } = mainModel;
    const isTechnical = options.namingConvention.displayName === 'technical';
    const sorted = sortEntities({ entities: collections.filter(isOutermost), bucketId, isTechnical }).values();
    // The sorted entities are dealt out one by one to the slots of outermost ones. With C, a
    // nested n and A in the list, the sorted A and C give A, n, C. If the sorted ones run out, an
    // entity keeps its slot.
    const reordered = collections.map((entity) => (isOutermost(entity) ? (sorted.next().value ?? entity) : entity));

    // Entities are compared by identity, so a list that is in order already causes no dispatch.
    if (reordered.some((entity, index) => entity !== collections[index])) {
      dispatch(modelPropertiesChanged({ collections: reordered }));
    }
  };

const isOutermost = ({ parentCollection }: Entity): boolean => !parentCollection;
