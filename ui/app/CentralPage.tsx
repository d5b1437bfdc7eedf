/*
 * Shows one page of the tab in front, or of the model when no tab is in front, with a row of page
 * buttons below it if there is more than one. The choice isn't kept here: a press dispatches an
 * action, and the page is then derived again from the store. For a diagram view, the target's own
 * tab definitions can rename or disable a button.
 */
import { shallowEqual } from 'react-redux';
import type { BottomTab } from '../../config/target.ts';
import { findText, type TextKey } from '../../config/texts/getText.ts';
import { getOpenTabs } from '../store/openTabs.ts';
import { openTab, showModelPage } from '../editing/tabs/tabActions.ts';
import { Filled } from '../frame/Filled.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../frame/hooks.tsx';
import { walk } from '../frame/walk.tsx';
import { findViewTabs, getPages, type Page } from '../frame/places.tsx';

/** What the tab in front shows, and the choice between its pages where there are several. */
export const CentralPage = () => {
  const dispatch = useWindowDispatch();
  const { shown, modelPage } = useWindowState(getOpenTabs, shallowEqual);
  // Without a tab in front, the pages are those of the type 'model'.
  const pages = useWindowState((state) => getPages(state, shown?.type ?? 'model'), shallowEqual);
  const viewTabs = useWindowState((state) => (shown?.type === 'diagramView' ? findViewTabs(state) : undefined));
  // Looks for the page that the tab names, or for modelPage if the tab names none. If that name
  // isn't among the pages, the first one is shown. With no pages at all, the result is undefined
  // and Filled gets no view.
  const page = pages.find(({ name }) => name === (shown?.page ?? modelPage)) ?? pages[0];

  // With a tab in front, the same id is opened again with another page, so the choice belongs to
  // that tab. Otherwise the choice is the model's.
  const show = ({ name }: Page) => dispatch(shown ? openTab({ id: shown.id, page: name }) : showModelPage(name));
  // The key joins tab and page, so a change of either mounts the view anew. The keys for walking
  // are read from the buttons at the time of the event and leave out disabled ones.
  return (
    <div className="central-page">
      <Filled key={`${shown?.id} ${page?.name}`} View={page?.View} />
      {pages.length > 1 && (
        <div
          className="floating page-tabs"
          role="tablist"
          onKeyDown={(event) => walk(event, [...event.currentTarget.querySelectorAll<HTMLElement>(':enabled')])}
        >
          {pages.map((each) => (
            <PageTab
              key={each.name}
              page={each}
              tab={viewTabs?.find(({ tabKeyword }) => tabKeyword === each.name)}
              isShown={each === page}
              onShow={() => show(each)}
            />
          ))}
        </div>
      )}
    </div>
  );
};

interface PageTabProps {
  readonly page: Page;
  /** What the target says of it. */
  readonly tab: BottomTab | undefined;
  readonly isShown: boolean;
  readonly onShow: () => void;
}

/**
 * Only the shown page's button is in the tab order; the others are reached by walking. The name
 * from the target is first tried as a text key and, if no text is found, shown as it is. The
 * page's own text serves when the target gives no name.
 */
const PageTab = ({ page, tab, isShown, onShow }: PageTabProps) => {
  const text = findText(useWording(), (tab?.name as TextKey | undefined) ?? page.text) ?? tab?.name;
  return (
    <button
      type="button"
      className="toolbar-item"
      role="tab"
      title={text}
      aria-selected={isShown}
      tabIndex={isShown ? 0 : -1}
      disabled={tab?.disabled}
      onClick={onShow}
    >
      {text}
    </button>
  );
};
