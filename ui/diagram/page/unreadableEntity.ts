import { toPlainError } from '../../../common/messages/plainError.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { closeProject } from '../../lifecycle/closeModel.ts';
import type { Thunk } from '../../store/store.ts';

/**
 * Says that an entity isn't shown as a whole, so that nobody takes it for that. Undoing may help, or opening the model
 * again.
 */
export const reportUnreadableEntity = (entityName: string, error: unknown): Thunk<Promise<void>> =>
  async function reportUnreadableEntityAction(dispatch, _getState, { host }) {
    const { message, stack } = toPlainError(error);
    const title = getText('CENTRAL_PANE___RENDER_ENTITY_ERROR_TITLE', { entityName });
    host.main.push('log:write', { kind: 'error', title, data: { message, stack, entityName } });

    const choice = await dispatch(
      showMessageBox({
        type: 'error',
        title,
        message: getText('CENTRAL_PANE___RENDER_ENTITY_ERROR_MESSAGE', { entityName }),
        details: stack ?? message,
        buttons: {
          closeModel: getText('MODAL_WINDOW___CLOSE'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    if (choice === 'closeModel') await dispatch(closeProject());
  };
