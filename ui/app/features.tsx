/*
 * Fills the registries of the frame by side effects alone: it exports nothing, and importing it
 * once is enough. Commands come as whole lists, dialogs as pairs of a definition and its
 * component, places and pages under a name. The frame's registries thus need no import of the
 * features themselves. Nothing here touches a store or the page, so all of it can run before
 * either exists.
 */
import { browserCommands } from '../browser/browserCommands.ts';
import { menuCommands } from '../browser/menus/menuCommands.ts';
import { ObjectBrowser } from '../browser/ObjectBrowser.tsx';
import { SchemaPage } from '../browser/schema/SchemaPage.tsx';
import { canHaveInternalDefinitions, hasModelDefinitions } from '../browser/schema/schemaRows.ts';
import { diagramCommands } from '../diagram/page/diagramCommands.ts';
import { DiagramPage } from '../diagram/page/DiagramPage.tsx';
import { registerDialog } from '../frame/dialogs/dialogViews.tsx';
import { fileDialog } from '../frame/dialogs/files/chooseFiles.ts';
import { FileDialog } from '../frame/dialogs/files/FileDialog.tsx';
import { messageBox } from '../frame/dialogs/messageBox.ts';
import { MessageBox } from '../frame/dialogs/MessageBox.tsx';
import { newModelDialog } from '../lifecycle/newModel/newModelDialog.ts';
import { NewModelDialog } from '../lifecycle/newModel/NewModelDialog.tsx';
import { proxyLogin } from '../proxyLogin/proxyLogin.ts';
import { ProxyLogin } from '../proxyLogin/ProxyLogin.tsx';
import { textPrompt } from '../frame/dialogs/textPrompt.ts';
import { TextPrompt } from '../frame/dialogs/TextPrompt.tsx';
import { lifecycleCommands } from '../lifecycle/lifecycleCommands.ts';
import { waitingNotice } from '../lifecycle/opening/waitingNotice.ts';
import { WaitingNotice } from '../lifecycle/opening/WaitingNotice.tsx';
import { pluginCommands } from '../plugins/pluginCommands.ts';
import { pluginManager } from '../plugins/pluginManager.ts';
import { PluginManager } from '../plugins/PluginManager.tsx';
import { fieldPicker } from '../properties/editors/fieldPicker.ts';
import { FieldPicker } from '../properties/editors/FieldPicker.tsx';
import { textEditor } from '../properties/editors/textEditor.ts';
import { TextEditor } from '../properties/editors/TextEditor.tsx';
import { containerForm } from '../editing/containers/containerForm.ts';
import { ContainerForm } from '../properties/ContainerForm.tsx';
import { PropertiesPane } from '../properties/PropertiesPane.tsx';
import { registerCommands } from '../frame/commands/commands.ts';
import { editingCommands } from '../editing/editingCommands.ts';
import { shellCommands } from './windowCommands.ts';
import { helpCommands } from '../help/helpCommands.ts';
import { registerPage, registerPlace } from '../frame/places.tsx';

/**
 * What each feature brings to the window: commands, panes and pages (`registerPlace`, `registerPage` in `places.tsx`), the
 * views of its dialogs. The only file of the shell that knows the features; a new one adds its lines here.
 */
registerCommands(shellCommands);
// A list that isn't registered leaves its commands unknown to the registry, even where a menu
// names their ids.
registerCommands(lifecycleCommands);
registerCommands(editingCommands);
registerCommands(browserCommands);
registerCommands(menuCommands);
registerCommands(pluginCommands);
registerCommands(diagramCommands);
registerCommands(helpCommands);

// The definition comes from a `.ts` file and the component from a `.tsx` file. Code that opens a
// dialog can import the first without loading the view, and this pairing brings the two together.
registerDialog(messageBox, MessageBox);
registerDialog(textPrompt, TextPrompt);
registerDialog(fileDialog, FileDialog);
registerDialog(newModelDialog, NewModelDialog);
registerDialog(waitingNotice, WaitingNotice);
registerDialog(textEditor, TextEditor);
registerDialog(fieldPicker, FieldPicker);
registerDialog(containerForm, ContainerForm);
registerDialog(pluginManager, PluginManager);
registerDialog(proxyLogin, ProxyLogin);

// Places are found by these strings, so a change of one has to be made wherever the place is shown
// as well.
registerPlace('objectBrowser', ObjectBrowser);
registerPlace('propertiesPane', PropertiesPane);

// `of` lists the kinds of object that a page is for. The model has this page and
// `modeldefinitions`, a diagram view has only this one.
registerPage({ name: 'diagram', text: 'CENTRAL_PANE___TAB_DIAGRAM', of: ['model', 'diagramView'], View: DiagramPage });
// For a view or a graph connection this is the only page; a collection has `internaldefinitions`
// besides.
registerPage({
  name: 'schema',
  text: 'CENTRAL_PANE___TAB_SCHEMA',
  of: ['collection', 'view', 'graphConnection'],
  View: SchemaPage,
});
// Shares its component with `schema`, so the name of the page is what distinguishes the two.
// `isVisible` narrows `of` further: being a collection is not enough.
registerPage({
  name: 'internaldefinitions',
  text: 'CENTRAL_PANE___TAB_INTERNAL_DEFINITIONS',
  of: ['collection'],
  isVisible: canHaveInternalDefinitions,
  View: SchemaPage,
});
// The third use of `SchemaPage`, here for the model itself, and subject to `hasModelDefinitions`.
registerPage({
  name: 'modeldefinitions',
  text: 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS',
  of: ['model'],
  isVisible: hasModelDefinitions,
  View: SchemaPage,
});
