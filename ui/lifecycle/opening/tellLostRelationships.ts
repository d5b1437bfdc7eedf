/*
 * Warns of relationships that the open model lacks, in one message box with a shortened list of
 * names, and resolves once that box is answered.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';

/** The file still has them, until somebody saves the model. */
export const tellLostRelationships = (lost: readonly RelationshipRecord[] = []): Thunk<Promise<void>> =>
  async function tellLostRelationshipsAction(dispatch) {
    if (lost.length === 0) return;
    // An empty name gives way to the id, too: a name of '' with the id "r1" is listed as "r1".
    const names = shortenList(lost.map(({ name, id }) => name || id)).join('\n');
    await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText(undefined, 'MODAL_WINDOW___RELATIONSHIPS_LOST_TITLE'),
        message: getText(undefined, 'MODAL_WINDOW___RELATIONSHIPS_LOST', { names }),
      }),
    );
  };
