import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { LostItem } from '../../../formats/modelFile/repairs/repairDocument.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';

interface Loss {
  readonly lost?: readonly LostItem[] | undefined;
  /** The file as the person knows it: several may be read at once. */
  readonly file: string;
}

/** Names the items that couldn't be read. The file still has them, until somebody saves the model. */
export const showLostItems = ({ lost = [], file }: Loss): Thunk<Promise<void>> =>
  async function showLostItemsAction(dispatch) {
    if (lost.length === 0) return;
    const names = shortenList(lost.map(({ name }) => name)).join('\n');
    await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___ITEMS_LOST_TITLE'),
        message: getText('MODAL_WINDOW___ITEMS_LOST', { file, names }),
      }),
    );
  };
