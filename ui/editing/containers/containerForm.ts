/*
 * Decides whether a new container can be added straight away or whether a dialog must first ask
 * for its properties. The target's configuration settles this: its own container form if it has
 * one, otherwise the required properties without a preset. An empty list of properties means that
 * there is nothing to ask. Both ways end in the same action, which adds the container on the
 * diagram in front.
 */
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { getContainerLevel } from '../../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import type { Point } from '../../../model/layout.ts';
import { addContainerFromUi } from './addContainer.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getConfigByKeyword } from '../../../config/descriptors/search.ts';
import { localizeTab } from '../../../config/levels/localize.ts';
import { getEntityModelConfig } from '../../../modelling/items/defaults.ts';

export interface ContainerFormRequest {
  /** The name first. */
  readonly properties: readonly PropertyDescriptor[];
  /** The initial values of the properties. */
  readonly values: Values;
}

type Values = Readonly<Record<string, unknown>>;

export const containerForm = defineDialog<ContainerFormRequest, Values>('containerForm');

/**
 * A required property of another kind is not asked for, and doesn't make the dialog open by
 * itself.
 */
const askedKinds: ReadonlySet<string> = new Set(['text', 'numeric', 'select']);

/** Properties that every container of the target must have, and that have no preset value. */
const getRequiredFields = (target: TargetConfigs): readonly PropertyDescriptor[] =>
  getContainerLevel(target)
    .flatMap(({ structure }) => structure)
    .filter(
      ({ fieldKeyword = '', fieldType, multi, requiredProperty, defaultValue }) =>
        requiredProperty &&
        !multi &&
        defaultValue === undefined &&
        askedKinds.has(fieldType) &&
        fieldKeyword !== 'name',
    );

/** Adds a container. Where the target needs to know more than its name, it asks first. */
export const createContainer = ({ position }: { readonly position?: Point } = {}): Thunk =>
  function createContainerAction(dispatch, getState) {
    const target = getTarget(getState());
    const properties = getAskedProperties(target);
    // Without data the new container has no given name, so its name field gets the focus once it
    // is selected.
    const add = (data?: Values): unknown => dispatch(addContainerFromUi({ position, ...(data && { data }) }));
    if (properties.length === 0) {
      add();
      return;
    }
    // The empty name comes last to replace a preset one, so the person begins with a blank field.
    const values = { ...getEntityModelConfig(target, 'bucket', {}, { model: getState().mainModel }), name: '' };
    // A dialog that is closed without an answer gives no data, and then nothing is added.
    void dispatch(openDialog(containerForm, { properties, values })).then((data) => data && add(data));
  };

/**
 * A form of the target's own takes precedence, even over required properties that it leaves out.
 * Otherwise the name is put in front of the required ones: with 'region' required the result is
 * name and region, with none required it is empty and no dialog opens.
 */
const getAskedProperties = (target: TargetConfigs): readonly PropertyDescriptor[] => {
  const form = target.modalConfigJSON?.['container'];
  if (form) return localizeTab(target, { tabName: form.modalName, structure: form.structure }).structure;

  const required = getRequiredFields(target);
  const name = getConfigByKeyword(getContainerLevel(target), 'name');
  return name && required.length > 0 ? [{ ...name, requiredProperty: true }, ...required] : required;
};
