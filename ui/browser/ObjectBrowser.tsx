/*
 * Draws a band with the heading and buttons, a find band, and below them either the tree or the
 * models found in files. It keeps no state of its own: sorting and find results are read from
 * `navigationPane` in the window state, and the buttons change things through their `run`.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import { ActionButton } from '../frame/ActionButton.tsx';
import { useWindowState, useWording } from '../frame/hooks.tsx';
import './browser.css';
import { collapseTree, expandTree } from './collapseActions.ts';
import { FindBand } from './find/FindBand.tsx';
import { FoundModels } from './find/FoundModels.tsx';
import { objectsSorted } from './navigationPane.ts';
import { Tree } from './Tree.tsx';

/** The left pane: the open model as a tree, and what finds things in it. */
export const ObjectBrowser = () => {
  const wording = useWording();
  const isSorted = useWindowState(({ navigationPane }) => navigationPane.isSorted);
  // False in another find mode than `files`, and otherwise whatever `foundInFiles` holds. Results
  // left from a search in files therefore don't cover the tree once the mode has changed.
  const found = useWindowState(
    ({ navigationPane }) => navigationPane.findMode === 'files' && navigationPane.foundInFiles,
  );

  return (
    <>
      <div className="band">
        <h2>{getTargetText(wording, 'OBJECT___BROWSER')}</h2>
        <span className="push" />
        <ActionButton
          icon="arrowDownAZ"
          text={getTargetText(wording, 'MODAL_WINDOW___ALPHABETICAL_ORDER')}
          isPressed={isSorted}
          run={(dispatch) => dispatch(objectsSorted(!isSorted))}
        />
        <ActionButton icon="chevronsUpDown" text={getTargetText(wording, 'TOOLBAR___EXPAND_ALL')} run={expandTree} />
        <ActionButton
          icon="chevronsDownUp"
          text={getTargetText(wording, 'TOOLBAR___COLLAPSE_ALL')}
          run={collapseTree}
        />
      </div>
      <FindBand />
      {found ? <FoundModels {...found} /> : <Tree label={getTargetText(wording, 'OBJECT___BROWSER')} />}
    </>
  );
};
