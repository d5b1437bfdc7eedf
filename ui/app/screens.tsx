/*
 * Declares the views that belong to the shell: the dialogs that features share, and the activity
 * that shows the model. `allScreens.tsx` finds the object by the name of the file, and `startPage`
 * registers it before it connects to the host. Dialogs are listed as pairs of definition and
 * component.
 */
import { selectionDialog } from '../frame/checkTree/selectionDialog.ts';
import { SelectionDialog } from '../frame/checkTree/SelectionDialog.tsx';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import { fileDialog } from '../frame/dialogs/files/chooseFiles.ts';
import { FileDialog } from '../frame/dialogs/files/FileDialog.tsx';
import { messageBox } from '../frame/dialogs/messageBox.ts';
import { MessageBox } from '../frame/dialogs/MessageBox.tsx';
import { textPrompt } from '../frame/dialogs/textPrompt.ts';
import { TextPrompt } from '../frame/dialogs/TextPrompt.tsx';
import { fieldPicker } from '../frame/fieldPicker/fieldPicker.ts';
import { FieldPicker } from '../frame/fieldPicker/FieldPicker.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { textEditor } from '../frame/textEditor/textEditor.ts';
import { TextEditor } from '../frame/textEditor/TextEditor.tsx';
import { ModelView } from './ModelView.tsx';

/**
 * The export has to be called `screens`, as the glob import asks for that name. The id `modelView`
 * must match the one in `features.ts`.
 */
export const screens: Screens = {
  dialogs: [
    dialogView(messageBox, MessageBox),
    dialogView(textPrompt, TextPrompt),
    dialogView(textEditor, TextEditor),
    dialogView(fieldPicker, FieldPicker),
    dialogView(fileDialog, FileDialog),
    dialogView(selectionDialog, SelectionDialog),
  ],
  activities: [{ id: 'modelView', icon: 'waypoints', tooltip: 'ACTIVITY_BAR_DATA_MODEL_TOOLTIP', View: ModelView }],
};
