import { browserCommands } from '../browser/browserCommands.ts';
import { ObjectBrowser } from '../browser/ObjectBrowser.tsx';
import { registerDialog } from '../dialogs/dialogViews.tsx';
import { fileDialog } from '../dialogs/files/chooseFiles.ts';
import { FileDialog } from '../dialogs/files/FileDialog.tsx';
import { messageBox } from '../dialogs/messageBox.ts';
import { MessageBox } from '../dialogs/MessageBox.tsx';
import { newModelDialog } from '../dialogs/newModel/newModelDialog.ts';
import { NewModelDialog } from '../dialogs/newModel/NewModelDialog.tsx';
import { textPrompt } from '../dialogs/textPrompt.ts';
import { TextPrompt } from '../dialogs/TextPrompt.tsx';
import { lifecycleCommands } from '../lifecycle/lifecycleCommands.ts';
import { fieldPicker } from '../properties/editors/fieldPicker.ts';
import { FieldPicker } from '../properties/editors/FieldPicker.tsx';
import { textEditor } from '../properties/editors/textEditor.ts';
import { TextEditor } from '../properties/editors/TextEditor.tsx';
import { PropertiesPane } from '../properties/PropertiesPane.tsx';
import { registerCommands } from './commands/commands.ts';
import { editingCommands } from './commands/editingCommands.ts';
import { shellCommands } from './commands/shellCommands.ts';
import { registerPlace } from './places.tsx';

/**
 * What each feature brings to the window: commands, panes and pages (`registerPlace`, `registerPage` in `places.tsx`), the
 * views of its dialogs. The only file of the shell that knows the features; a new one adds its lines here.
 */
registerCommands(shellCommands);
registerCommands(lifecycleCommands);
registerCommands(editingCommands);
registerCommands(browserCommands);

registerDialog(messageBox, MessageBox);
registerDialog(textPrompt, TextPrompt);
registerDialog(fileDialog, FileDialog);
registerDialog(newModelDialog, NewModelDialog);
registerDialog(textEditor, TextEditor);
registerDialog(fieldPicker, FieldPicker);

registerPlace('objectBrowser', ObjectBrowser);
registerPlace('propertiesPane', PropertiesPane);
