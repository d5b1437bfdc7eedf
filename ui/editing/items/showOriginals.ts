/*
 * Offers a choice when something is pasted whose original is in the open model but missing from
 * the diagram view in front. One function finds such originals; the other asks whether to show
 * them, paste a copy or do nothing. Showing adds them to the view, moves their boxes near the
 * given position if there is one, and selects them.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Point } from '../../../model/layout.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import { getNameById } from '../../../modelling/names/getNameById.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { getShownDiagram } from '../../store/openTabs.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { addToDiagramView, getMembersOfSelection } from '../diagramViews/members.ts';
import { moveBoxesToFreePlaces } from '../diagramViews/moveBoxesToFreePlaces.ts';
import { isItemThere, selectAndSeek } from '../selection/selectObjects.ts';

/** What was copied and is in the open model, but not in the diagram view in front: it may be meant to be seen there. */
export const findHiddenOriginals = (state: WindowState): readonly SelectedItem[] => {
  const { mainModel, clipboard } = state;
  const view = indexById(mainModel.diagramViews).get(getShownDiagram(state).diagramId ?? '');
  // Without a diagram view in front, the lookup with an empty id finds nothing and there is
  // nothing to offer. A copy from a model of another target has no originals here either.
  if (!view || clipboard.model?.appTarget !== mainModel.appTarget) return [];

  // Entities and buckets are listed separately in a view; one set answers for both.
  const shown = new Set([...(view.entities ?? []), ...(view.buckets ?? [])]);
  return clipboard.items.filter(
    (item) => canBeShown.has(item.category) && !shown.has(item.path[0] ?? '') && isItemThere(mainModel, item),
  );
};

/**
 * Fields, relationships and other categories are left to the ordinary paste, even when they were
 * copied together with a collection.
 */
const canBeShown: ReadonlySet<SelectedItem['category']> = new Set(['bucket', 'collection', 'view']);

interface HiddenOriginals {
  readonly hidden: readonly SelectedItem[];
  /**
   * Where the boxes should go. Without it they stay where adding them to the view puts them.
   */
  readonly position?: Point | undefined;
  /**
   * Runs when the person chooses a copy, so the caller decides how that paste is done.
   */
  readonly pasteCopy: Thunk;
}

export const showOriginalsOrPaste = ({ hidden, position, pasteCopy }: HiddenOriginals): Thunk<Promise<void>> =>
  async function showOriginalsOrPasteAction(dispatch, getState) {
    const target = getTarget(getState());
    // A missing name becomes an empty text, which keeps the list free of undefined.
    const names = hidden.map(({ path: [id = ''] }) => getNameById(getState().mainModel, id) ?? '');
    const choice = await dispatch(
      showMessageBox({
        title: getTargetText(target, 'MAIN_MENU___PASTE'),
        message: getTargetText(target, 'MODAL_WINDOW___PASTE_IN_ERDV_MESSAGE', {
          names: shortenList(names).join(', '),
        }),
        buttons: {
          show: getTargetText(target, 'MODAL_WINDOW___SHOW_IN_DIAGRAM'),
          copy: getTargetText(target, 'MODAL_WINDOW___PASTE_COPY'),
          cancel: getTargetText(target, 'MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    // Cancelling matches neither case and leaves model and view as they are.
    if (choice === 'show') dispatch(showOriginals(hidden, position));
    if (choice === 'copy') dispatch(pasteCopy);
  };

const showOriginals = (items: readonly SelectedItem[], position: Point | undefined): Thunk =>
  function showOriginalsAction(dispatch, getState) {
    // Read afresh, since the message box was open in the meantime and the diagram in front may be
    // another one.
    const { diagramId } = getShownDiagram(getState());
    if (!diagramId) return;
    const members = getMembersOfSelection(getState().mainModel, items);
    // The members have to be in the view before their boxes can be moved there and the items
    // sought.
    dispatch(addToDiagramView(diagramId, members));
    if (position) dispatch(moveBoxesToFreePlaces({ ids: members.entities, diagramId, near: position }));
    dispatch(selectAndSeek(items));
  };
