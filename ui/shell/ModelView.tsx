/*
 * Lays out the open model, with a side pane at either edge and the tabs, toolbar and page between
 * them. The side panes and the bottom panel are looked up by name, so this layout imports none of
 * the features that fill them.
 */
import { CentralPage } from './CentralPage.tsx';
import { Filled } from './Filled.tsx';
import { useWindowState } from './hooks.tsx';
import type { SidePane } from './panes/panes.ts';
import { Splitter } from './panes/Splitter.tsx';
import { findPlace } from './places.tsx';
import { Toolbar } from './toolbar/Toolbar.tsx';
import { TopTabs } from './TopTabs.tsx';

/** The open model: its objects, the page in front, and the properties of what is selected. */
export const ModelView = () => {
  const isToolbarVisible = useWindowState(({ panes }) => panes.isToolbarVisible);
  // May be missing, in which case no bottom panel is drawn.
  const BottomPanel = findPlace('bottomPanel');
  return (
    <>
      <Side pane="objectBrowser" />
      <main className="centre">
        <Splitter pane="objectBrowser" />
        <div className="pane page">
          <TopTabs />
          {isToolbarVisible && <Toolbar />}
          <CentralPage />
        </div>
        {BottomPanel && <Filled View={BottomPanel} />}
        <Splitter pane="propertiesPane" />
      </main>
      <Side pane="propertiesPane" />
    </>
  );
};

/**
 * Reads the visibility of its own pane only. A hidden pane is unmounted, so state that its
 * components hold in React is lost.
 */
const Side = ({ pane }: { readonly pane: SidePane }) => {
  const isVisible = useWindowState(({ panes }) => panes[pane].isVisible);
  return (
    isVisible && (
      <aside className={`pane ${pane}-place`}>
        <Filled View={findPlace(pane)} />
      </aside>
    )
  );
};
