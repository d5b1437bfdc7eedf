import { roomierLayoutsReset } from '../../editing/diagramViews/roomierLayouts.ts';
import { sightReset } from '../../editing/diagramViews/sight.ts';
import { runHook } from '../../frame/hook.ts';
import { contextMenuClosed } from '../../frame/menus/contextMenu.ts';
import { selectionReset } from '../../store/selection.ts';
import { readOnlyModeChanged } from '../../frame/readOnlyMode.ts';
import { showActivity } from '../../frame/activity.ts';
import type { Document } from '../../../model/document.ts';
import { getDocument } from '../../store/document.ts';
import { historyDropped } from '../../store/history.ts';
import { layoutChanged } from '../../store/layout.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import type { Thunk } from '../../store/store.ts';
import { modelShown } from '../hooks.ts';
import { fileOpened, type OpenFileState } from '../../store/openFile.ts';
import { restoreUiSettings } from '../uiSettings/uiSettings.ts';
import { changeNamingConventionTarget } from '../../editing/names/namingConvention.ts';

export interface ShownDocument {
  readonly document: Document;
  readonly file?: Pick<OpenFileState, 'path' | 'changedAt' | 'source' | 'ignoredChange' | 'saved' | 'backup'>;
  /** What the person had open in it when they last worked on it. */
  readonly uiSettings?: unknown;
  readonly isReadOnly?: boolean;
  /** Whether no file has the model yet, so that it is work to save. */
  readonly isUnsaved?: boolean;
}

/** Puts a document in the place of the open one, and with it all that the window remembers of a model. */
export const showDocument = ({
  document,
  file = {},
  uiSettings,
  isReadOnly = false,
  isUnsaved = file.backup !== undefined,
}: ShownDocument): Thunk =>
  function showDocumentAction(dispatch, getState) {
    const { model, layout } = document;
    dispatch(modelReplaced({ model }));
    dispatch(layoutChanged({ layout }));
    const compMode = model.compMode ? 'compMode' : undefined;
    dispatch(readOnlyModeChanged(isReadOnly ? 'historyMode' : compMode));
    void dispatch(changeNamingConventionTarget);
    dispatch(selectionReset());
    dispatch(contextMenuClosed());
    dispatch(sightReset());
    dispatch(roomierLayoutsReset());
    dispatch(runHook(modelShown, undefined));
    dispatch(historyDropped());
    dispatch(restoreUiSettings(uiSettings));
    dispatch(showActivity('modelView'));
    dispatch(fileOpened({ ...file, ...(!isUnsaved && { saved: getDocument(getState()) }) }));
  };
