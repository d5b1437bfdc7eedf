/*
 * Warns that the open model has unsaved changes and offers to save it on the spot. The notice
 * names the path of the model in the repository and goes away when the window state no longer
 * reports changes.
 */
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { saveProject } from '../../lifecycle/saving/saveModel.ts';
import { Icon } from '../../look/Icon.tsx';
import { isModelChanged } from '../../store/openFile.ts';
import { findPathInRepository } from '../openModel.ts';

/** Git sees only what is saved. Without a word, the newest work would be missing in a commit. */
export const UnsavedModel = () => {
  const dispatch = useWindowDispatch();
  // Undefined both when nothing is unsaved and when no path in the repository is found, and in
  // either case no notice is drawn.
  const path = useWindowState((state) => (isModelChanged(state) ? findPathInRepository(state) : undefined));
  return (
    path !== undefined && (
      <p className="notice">
        <Icon name="triangleAlert" className="icon warning" />
        <span>{getText(undefined, 'GIT_CONTEXT_ACTIONS_COMMIT__UNSAVED_CHANGES', { path })}</span>
        <button type="button" className="button push" onClick={() => void dispatch(saveProject())}>
          {getText(undefined, 'TOOLBAR___SAVE')}
        </button>
      </p>
    )
  );
};
