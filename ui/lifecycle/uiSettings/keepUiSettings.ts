import { haveSameItems } from '../../../model/lists.ts';
import type { WindowState } from '../../store/state.ts';
import type { WindowStore } from '../../store/store.ts';
import { listShown } from './uiSettings.ts';
import { saveUiSettings } from './uiSettingsFile.ts';

/** Whoever unfolds a tree or pages through tabs causes one write, not dozens. */
const pause = 300;

interface KeepUiSettings {
  readonly store: Pick<WindowStore, 'dispatch' | 'getState' | 'subscribe'>;
  readonly onKept: () => void;
}

/**
 * Saves how the open model is shown whenever that has changed, however the window ends. Until it is saved, the returned
 * function says so.
 */
export const keepUiSettings = ({ store, onKept }: KeepUiSettings): ((state: WindowState) => boolean) => {
  const { dispatch, getState, subscribe } = store;
  let kept = pickShown(getState());
  let timer: ReturnType<typeof setTimeout> | undefined;

  const keep = async (): Promise<void> => {
    const saved = pickShown(getState());
    await dispatch(saveUiSettings());
    timer = undefined;
    if (saved.session === kept.session) kept = saved;
    keepLater();
    onKept();
  };
  const keepLater = (): void => {
    const now = pickShown(getState());
    // Another model is shown as it was kept.
    if (now.session !== kept.session) kept = now;
    if (!haveSameItems(now.shown, kept.shown)) timer ??= setTimeout(() => void keep(), pause);
  };
  subscribe(keepLater);
  return (state) => {
    const { session, shown } = pickShown(state);
    return state.mainModel.id !== '' && session === kept.session && !haveSameItems(shown, kept.shown);
  };
};

const pickShown = (state: WindowState) => ({ session: state.openFile.session, shown: listShown(state) });
