/*
 * Puts the host, the store and a set of editing, file and search operations on the global object,
 * where scripts outside the bundle can reach them. `startPage` loads it by a dynamic import, only
 * in the mode `measuring`, and after the features have started but before the app is rendered. The
 * operations are handed over as they are, not bound to the store: `undo`, for example, takes
 * effect only when it is given to `store.dispatch`.
 */
import { searchFor } from '../browser/find/findActions.ts';
import { findInFiles } from '../browser/find/findInFiles.ts';
import { multipleReplaceItemValues } from '../browser/find/replace.ts';
import { filesChosen } from '../browser/navigationPane.ts';
import { compareFiles } from '../comparing/compareFiles.ts';
import { runCommand } from '../frame/commands/commands.ts';
import { removeObjects } from '../editing/items/removeObjects.ts';
import { addRelationship } from '../editing/relationships/addRelationship.ts';
import { addEntityFromUi } from '../editing/entities/addEntity.ts';
import { changeItemProperty } from '../editing/items/changeItemProperty.ts';
import { addField } from '../editing/fields/addFields.ts';
import { removeFieldsInSlices } from '../editing/fields/removeFields.ts';
import { setSelectedObject, setSelectedObjects } from '../editing/selection/selectObjects.ts';
import { renameItem } from '../editing/names/renameItem.ts';
import { mergeBranch } from '../git/actions/merging.ts';
import { openLocalRepository } from '../git/repository.ts';
import type { Host } from '../host/host.ts';
import { runImport } from '../importing/runImport.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import { undo } from '../store/history.ts';
import type { WindowStore } from '../store/store.ts';
import { exportWorkbook } from '../workbooks/exportWorkbook.ts';

/**
 * Each member takes its type from the real function, so scripts that are type-checked notice when
 * a signature changes. A new operation needs a line here and one in `operations`; the compiler
 * complains if either is missing.
 */
interface Operations {
  readonly addEntityFromUi: typeof addEntityFromUi;
  readonly addRelationship: typeof addRelationship;
  readonly removeObjects: typeof removeObjects;
  readonly runCommand: typeof runCommand;
  readonly setSelectedObject: typeof setSelectedObject;
  readonly setSelectedObjects: typeof setSelectedObjects;
  readonly removeFieldsInSlices: typeof removeFieldsInSlices;
  readonly addField: typeof addField;
  readonly changeItemProperty: typeof changeItemProperty;
  readonly compareFiles: typeof compareFiles;
  readonly exportWorkbook: typeof exportWorkbook;
  readonly filesChosen: typeof filesChosen;
  readonly findInFiles: typeof findInFiles;
  readonly mergeBranch: typeof mergeBranch;
  readonly multipleReplaceItemValues: typeof multipleReplaceItemValues;
  readonly openLocalRepository: typeof openLocalRepository;
  readonly openProject: typeof openProject;
  readonly renameItem: typeof renameItem;
  readonly runImport: typeof runImport;
  readonly saveProject: typeof saveProject;
  readonly searchFor: typeof searchFor;
  readonly undo: typeof undo;
}

/**
 * The shorthand makes the name of each function its public key. Renaming one therefore renames
 * what scripts have to call.
 */
const operations: Operations = {
  addEntityFromUi,
  addRelationship,
  removeObjects,
  runCommand,
  setSelectedObject,
  removeFieldsInSlices,
  addField,
  changeItemProperty,
  compareFiles,
  exportWorkbook,
  filesChosen,
  findInFiles,
  mergeBranch,
  multipleReplaceItemValues,
  openLocalRepository,
  openProject,
  renameItem,
  runImport,
  saveProject,
  searchFor,
  setSelectedObjects,
  undo,
};

/**
 * It has to be `var`: a global `let` or `const` would not become a property of `globalThis`. The
 * `undefined` in the type makes users check for it first.
 */
declare global {
  /** What the bench and the tests of the whole window work with. Only builds made for measuring have it. */
  var measuring: { readonly host: Host; readonly store: WindowStore; readonly operations: Operations } | undefined;
}

/**
 * A second call replaces the whole object, so references taken from the earlier one keep the old
 * store.
 */
export const offerForMeasuring = (inside: { readonly host: Host; readonly store: WindowStore }): void => {
  globalThis.measuring = { ...inside, operations };
};
