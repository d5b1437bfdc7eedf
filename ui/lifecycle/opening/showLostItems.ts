import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { LostItem } from '../../../formats/modelFile/repairs/repairDocument.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';

interface Loss {
  readonly lost?: readonly LostItem[] | undefined;
  readonly unsound?: readonly string[] | undefined;
  /** The file as the person knows it: several may be read at once. */
  readonly file: string;
}

/**
 * Names the items that couldn't be read, and those that fit nothing else in the model. The file still has the former,
 * until somebody saves the model.
 */
export const showLostItems = ({ lost = [], unsound = [], file }: Loss): Thunk<Promise<void>> =>
  async function showLostItemsAction(dispatch) {
    const show = async (kind: 'LOST' | 'UNSOUND', all: readonly string[]): Promise<void> => {
      if (all.length === 0) return;
      const title = getText(`MODAL_WINDOW___ITEMS_${kind}_TITLE`);
      const message = getText(`MODAL_WINDOW___ITEMS_${kind}`, { file, names: shortenList(all).join('\n') });
      await dispatch(showMessageBox({ type: 'warning', title, message }));
    };
    await show(
      'LOST',
      lost.map(({ name }) => name),
    );
    await show('UNSOUND', unsound);
  };
