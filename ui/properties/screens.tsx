/*
 * Ties the pane's components to the window: one component for the place of the properties pane,
 * and one for each of the two dialog forms.
 */
import { containerForm } from '../editing/containers/containerForm.ts';
import { lookupForm } from '../editing/fields/addJoins.ts';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { ContainerForm } from './ContainerForm.tsx';
import { LookupForm } from './LookupForm.tsx';
import { PropertiesPane } from './PropertiesPane.tsx';

export const screens: Screens = {
  places: { propertiesPane: PropertiesPane },
  dialogs: [dialogView(containerForm, ContainerForm), dialogView(lookupForm, LookupForm)],
};
