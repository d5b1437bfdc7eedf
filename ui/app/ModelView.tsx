/*
 * Arranges the view of an open model: a side pane on either hand, and between them the tabs, the
 * optional toolbar and the central page, with a bottom panel if one is registered. The content of
 * the panes is looked up by place, so this code doesn't import it. Whether a pane or the toolbar
 * shows is read from the panes in the store, which the fallback for offering a name also changes.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import { usePaneKeys } from '../frame/panes/paneFocus.tsx';
import { useNameOffer } from '../frame/panes/useNameOffer.tsx';
import { CentralPage } from './CentralPage.tsx';
import { Filled } from '../frame/Filled.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../frame/hooks.tsx';
import { ContextMenu } from './ContextMenu.tsx';
import { isPaneShown, paneNames, togglePane, type SidePane } from '../frame/panes/panes.ts';
import { Splitter } from '../frame/panes/Splitter.tsx';
import { findPlace } from '../frame/places.tsx';
import { Toolbar } from './toolbar/Toolbar.tsx';
import { TopTabs } from './TopTabs.tsx';

/** The open model: its objects, the page in front, and the properties of what is selected. */
export const ModelView = () => {
  const isToolbarVisible = useWindowState(({ panes }) => panes.isToolbarVisible);
  const modelName = useWindowState(({ mainModel }) => mainModel.modelName);
  // Nothing may be registered for this place, in which case the panel is left out.
  const BottomPanel = findPlace('bottomPanel');
  const dispatch = useWindowDispatch();
  usePaneKeys();
  // Opens the pane again if neither a tree nor the diagram could offer to type a name.
  useNameOffer(() => {
    dispatch(togglePane('propertiesPane'));
    return false;
  });
  // A fragment adds no element of its own. A wrapper would put one more box between these parts
  // and the window's grid, whose columns App sets for this activity. The splitters sit in the
  // centre and not in the panes, so they are rendered even while a pane is hidden.
  return (
    <>
      <Side pane="objectBrowser" />
      <main className="centre">
        <h1 className="unseen">{modelName}</h1>
        <Splitter pane="objectBrowser" />
        <div className="pane page">
          <TopTabs />
          {isToolbarVisible && <Toolbar />}
          <CentralPage />
        </div>
        {BottomPanel && <Filled View={BottomPanel} />}
        <Splitter pane="propertiesPane" />
        <ContextMenu />
      </main>
      <Side pane="propertiesPane" />
    </>
  );
};

/**
 * A hidden pane is removed and not just covered, so local state of its content is lost and only
 * what the store holds survives until it shows again.
 */
const Side = ({ pane }: { readonly pane: SidePane }) => {
  // The selector gives a boolean, so changes in the panes that leave this one's visibility alone,
  // such as those of the other side, don't prompt a render here.
  const isVisible = useWindowState(({ panes }) => isPaneShown(panes, pane));
  const wording = useWording();
  return (
    isVisible && (
      <aside className={`pane ${pane}-place`} aria-label={getTargetText(wording, paneNames[pane])}>
        <Filled View={findPlace(pane)} />
      </aside>
    )
  );
};
