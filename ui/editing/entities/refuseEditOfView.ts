/*
 * Decides whether an edit of a view's columns has to be refused, in two stages. The outer thunk
 * compares the edited model with the one in the store and gives undefined or a second thunk, which
 * tells the person once the caller dispatches it.
 */
import { getConfigByKeyword } from '../../../config/descriptors/search.ts';
import { getViewLevel } from '../../../config/levels/levelConfigs.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import type { Obstacle } from '../../../formats/sql/views/changeSelectList.ts';
import { findRefusedEdit } from '../../../formats/sql/views/updateQueriesAfterEdit.ts';
import type { Model } from '../../../model/model.ts';
import { toastShown } from '../../store/toast.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';

/**
 * The columns of a view are those of its query. If the query can't follow an edit of them, the running step is taken
 * back, and the person is told why. Nothing if it can.
 */
export const findRefusal = (edited: Model): Thunk<Thunk | undefined> =>
  function findRefusalAction(_dispatch, getState) {
    const target = getTarget(getState());
    // The store must still hold the model from before the edit. If the edited one were stored
    // already, both sides would be the same.
    const refused = findRefusedEdit({ target, model: edited, before: getState().mainModel });
    if (!refused) return undefined;

    const { view, obstacle } = refused;
    // The name that the target's view settings give to the query. It appears in the message and
    // tells the remedy which property to open.
    const property = getConfigByKeyword(getViewLevel(target), 'selectStatement')?.fieldName ?? '';
    // Warns the host as well if it runs unattended, where a toast may go unseen.
    return function refuseEditOfViewAction(dispatch, _getState, { host }) {
      const text = getText(reasons[obstacle], { property });
      host?.unattended?.warn(text);
      dispatch(toastShown({ text, isError: true, remedy: { item: { category: 'view', path: [view.id] }, property } }));
    };
  };

/**
 * Typed by `Obstacle`, so a new obstacle without a text here fails the type check.
 */
const reasons = {
  star: 'QUERY_OF_VIEW___STAR',
  unknown: 'QUERY_OF_VIEW___UNKNOWN',
  source: 'QUERY_OF_VIEW___SOURCE',
  combined: 'QUERY_OF_VIEW___COMBINED',
  distinct: 'QUERY_OF_VIEW___DISTINCT',
  places: 'QUERY_OF_VIEW___PLACES',
  grouped: 'QUERY_OF_VIEW___GROUPED',
  groupedByAll: 'QUERY_OF_VIEW___GROUPED_BY_ALL',
  needed: 'QUERY_OF_VIEW___NEEDED',
  last: 'QUERY_OF_VIEW___LAST',
} as const satisfies Readonly<Record<Obstacle, TextKey>>;
