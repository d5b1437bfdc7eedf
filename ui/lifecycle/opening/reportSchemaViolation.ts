import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';

/**
 * Says where the open model has something that its target doesn't know in this form. It is open all the same: only
 * there can a person mend it.
 */
export const reportSchemaViolation = (): Thunk<Promise<void>> =>
  async function reportSchemaViolationAction(dispatch, getState) {
    const { session } = getState().openFile;
    // What compiles schemas is large, and no window needs it before it shows a model.
    const { findSchemaViolation } = await import('../../../formats/modelFile/findSchemaViolation.ts');
    // The model may have been edited, or marked by its checks, since then: it is still the one that was opened.
    if (getState().openFile.session !== session) return;

    const violation = findSchemaViolation(getState().mainModel, getTarget(getState()));
    if (!violation) return;
    const { constraintName, place, description } = violation;
    await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('CENTRAL_PANE___DOCUMENT_VALIDATION_ERROR'),
        message: getText('CENTRAL_PANE___SCHEMA_VIOLATION', { constraintName, place, description }),
      }),
    );
  };
