/*
 * Builds an entity in memory first, then brings it into the store through a run of dispatches. The
 * helpers at the end return new objects and touch no state: fields are added to the template, then
 * names are coupled. After that the order matters, since the entity must be in the model before it
 * can be placed in a container, have its name checked or get a box. The entry point for the window
 * wraps the general one, supplying the container and diagram and selecting the result.
 */
import { checkFeature, checkNestingFeature } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { mapProperties } from '../../../model/treeWalks.ts';
import { withContainerKeys } from '../../../modelling/edits/containerKeyFields.ts';
import { getDefaultType, isArray } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getNewEntity } from '../../../modelling/items/newEntities.ts';
import { getArrayItem, getField } from '../../../modelling/items/newFields.ts';
import type { Point } from '../../../model/layout.ts';
import { canEntityBeCoupled } from '../../../modelling/names/nameCoupling.ts';
import { isSource } from '../../../modelling/references/definitionSources.ts';
import { entitiesAdded, modelReplaced } from '../../store/mainModel.ts';
import type { OptionsState } from '../../store/options.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { placeInContainer } from '../../../modelling/entities/membership.ts';
import { addBox } from '../diagramViews/addBox.ts';
import { fitContainers } from '../diagramViews/fitContainers.ts';
import { applyNamingOptions } from '../../../modelling/names/coupledNames.ts';
import { checkNamesOf } from '../names/renameItem.ts';
import { setSelectedObject } from '../selection/selectObjects.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import { findSelectedContainer } from '../containers/selectedContainer.ts';

/**
 * Every part is optional, so a call without arguments makes an entity with a new id, outside any
 * container.
 */
export interface NewEntity {
  readonly id?: Id;
  readonly bucketId?: Id | undefined;
  /** Where its box goes, on the diagram that it is added in. */
  readonly position?: Point | undefined;
  /** The diagram view that it is added in. */
  readonly diagramId?: Id | undefined;
  /** The entity is about to become the child of another one. */
  readonly isNested?: boolean;
}

/** Adds an entity as the target begins one, with its box and as many fields as the person wants new ones to have. */
export const addEntity = ({ id: givenId, bucketId, position, diagramId, isNested }: NewEntity = {}): Thunk<Id> =>
  function addEntityAction(dispatch, getState) {
    // The id is settled before the first dispatch because the placement, the name check, the box
    // and the return value all refer to it.
    const id = givenId ?? getNewGuid();
    const { mainModel, options } = getState();
    const target = getTarget(getState());
    // Only a nested entity can be virtual. It then starts without extra fields: with a default of
    // 3 the count still becomes 0, and addFields hands the entity back as it came.
    const isVirtual = isNested && checkNestingFeature(target, 'isVirtual');
    const fieldCount = isVirtual ? 0 : options.general.defaultAttributeCountWhenCreateEntity;

    // Read this from the inside out: the template comes first, then its fields, then their names.
    // Coupling comes last so that it reaches the added fields too.
    const created = coupleFields(
      target,
      options,
      addFields(
        target,
        getNewEntity({ target, id, isNested, siblings: mainModel.collections ?? [], model: mainModel }),
        fieldCount,
      ),
    );
    // Entities and fields have separate switches for the naming convention, so a target can turn
    // off one and keep the other.
    const entity = checkFeature(target, 'disableNamingConvention.entityLevel')
      ? created
      : applyNamingOptions(created, 'collectionName', options.namingConvention);
    dispatch(entitiesAdded({ items: [entity] }));
    if (bucketId) {
      // The state is read again here, because the mainModel from the start of the action does not
      // hold the new entity. Placement and container keys are worked out on one model and reach
      // the store as a single replacement.
      const model = placeInContainer(getState().mainModel, [id], bucketId);
      dispatch(modelReplaced({ model: withContainerKeys({ target, model }, [id]) }));
    }

    dispatch(checkNamesOf('collection', [id]));

    // Without a position the spread adds nothing, and the box is passed on with its id alone. The
    // containers are fitted afterwards, when the new box is there to be counted.
    dispatch(addBox({ box: { id, ...position }, bucketId, diagramId }));
    dispatch(fitContainers());
    return id;
  };

/** What a person means by "new entity": in the selected container, on the diagram in front, ready to be named. */
export const addEntityFromUi = ({ position }: { readonly position?: Point } = {}): Thunk =>
  function addEntityFromUiAction(dispatch, getState) {
    const { diagramId } = getShownDiagram(getState());
    const id = dispatch(addEntity({ bucketId: findSelectedContainer(getState()), position, diagramId }));

    dispatch(setSelectedObject({ category: 'collection', path: [id], focusNameField: true }));
  };

const coupleFields = (target: TargetConfigs, { namingConvention }: OptionsState, entity: Entity): Entity => {
  if (checkFeature(target, 'disableNamingConvention.fieldLevel')) return entity;

  const couple = (field: Field): Field =>
    canEntityBeCoupled(field, 'field') ? applyNamingOptions(field, 'name', namingConvention) : field;
  return { ...entity, properties: mapProperties(entity.properties, couple) };
};

/** New fields go into the place that the entity's template keeps for them, if it has one. */
const addFields = (target: TargetConfigs, entity: Entity, count: number): Entity => {
  // A negative count from the options is treated like zero, and a target with the apiTarget
  // feature keeps the template's fields as they are.
  if (count <= 0 || checkFeature(target, 'apiTarget')) return entity;

  const properties = entity.properties ?? [];
  // If no property is a source, findIndex gives -1 and properties[-1] is undefined. The fields
  // then go directly into the entity instead of into a holder.
  const place = properties.findIndex(isSource);
  const holder = properties[place];
  return holder
    ? { ...entity, properties: properties.with(place, withNewFields(target, holder, count)) }
    : withNewFields(target, entity, count);
};

const withNewFields = <Item extends TreeItem>(target: TargetConfigs, item: Item, count: number): Item => {
  // The list is copied, so the pushes below never change the array of the item that was passed in.
  const fields: Field[] = [...(item.properties ?? [])];
  const type = getDefaultType(target);
  for (let added = 0; added < count; added += 1) {
    // Each named field gets the fields so far as its siblings. With a count of 2 on an empty item,
    // the first sees none and the second sees the first. Items of an array are made without
    // siblings.
    fields.push(
      isArray(target, item.type ?? '')
        ? getArrayItem({ target, type })
        : getField({ target, type, siblings: [...fields] }),
    );
  }
  return { ...item, properties: fields };
};
