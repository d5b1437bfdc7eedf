import { containerForm } from '../editing/containers/containerForm.ts';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { ContainerForm } from './ContainerForm.tsx';
import { fieldPicker } from './editors/fieldPicker.ts';
import { FieldPicker } from './editors/FieldPicker.tsx';
import { textEditor } from './editors/textEditor.ts';
import { TextEditor } from './editors/TextEditor.tsx';
import { PropertiesPane } from './PropertiesPane.tsx';

export const screens: Screens = {
  places: { propertiesPane: PropertiesPane },
  dialogs: [
    dialogView(textEditor, TextEditor),
    dialogView(fieldPicker, FieldPicker),
    dialogView(containerForm, ContainerForm),
  ],
};
