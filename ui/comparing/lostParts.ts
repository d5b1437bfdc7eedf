import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedSides } from './comparedFile.ts';

/**
 * Names what couldn't be read from the two versions. It counts as no difference and is in no merged model, so nobody
 * would notice that it is gone.
 */
export const showLostParts = ({ left, right }: ComparedSides): Thunk<Promise<void>> =>
  async function showLostPartsAction(dispatch) {
    const names = [left, right].flatMap(({ title, lost = [] }) => lost.map(({ name }) => `${title}: ${name}`));
    if (names.length === 0) return;
    await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___ITEMS_LOST_TITLE'),
        message: getText('COMPARING___ITEMS_LOST', { names: shortenList(names).join('\n') }),
      }),
    );
  };
