import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import type { ComparedSides } from './comparedFile.ts';

/** What a version can't be opened with is no difference, and in no merged model: nobody would notice that it is gone. */
export const tellLostParts = ({ left, right }: ComparedSides): Thunk<Promise<void>> =>
  async function tellLostPartsAction(dispatch) {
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
