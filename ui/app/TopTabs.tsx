import { useEffect, useRef } from 'react';
import { shallowEqual } from 'react-redux';
import { getTargetText } from '../../config/texts/getText.ts';
import { isModelChanged } from '../store/openFile.ts';
import { getOpenTabs } from '../store/openTabs.ts';
import type { TabType } from '../store/tabObjects.ts';
import { afterTyping } from '../host/typing.tsx';
import { closeTab, openTab, showModelPage } from '../editing/tabs/tabActions.ts';
import { Icon, type IconName } from '../look/Icon.tsx';
import { matchesShortcut, withShortcut } from '../frame/commands/shortcuts.ts';
import { isDialogOpen } from '../frame/dialogs/dialogs.ts';
import { useWindowDispatch, useWindowState, useWindowStore, useWording } from '../frame/hooks.tsx';
import { isMac } from '../frame/isMac.tsx';
import { walk } from '../frame/walk.tsx';

const icons: Readonly<Record<TabType, IconName>> = {
  collection: 'table2',
  view: 'eye',
  graphConnection: 'spline',
  diagramView: 'workflow',
};

/** The model's own tab, and one for each object that was opened. */
export const TopTabs = () => {
  const dispatch = useWindowDispatch();
  const modelName = useWindowState(({ mainModel }) => mainModel.modelName);
  const isUnsaved = useWindowState(isModelChanged);
  const { topTabs, shown, modelPage } = useWindowState(getOpenTabs, shallowEqual);
  useTabKeys();

  return (
    <div className="band">
      <div
        className="tabs top-tabs"
        role="tablist"
        onKeyDown={(event) => walk(event, [...event.currentTarget.querySelectorAll<HTMLElement>('.tab')])}
        onWheel={({ currentTarget, deltaY }) => currentTarget.scrollBy({ left: deltaY })}
      >
        <Tab
          icon="waypoints"
          name={modelName}
          isShown={!shown}
          isUnsaved={isUnsaved}
          onShow={() => dispatch(showModelPage(modelPage))}
        />
        {topTabs.map(({ id, type, name }) => (
          <Tab
            key={id}
            icon={icons[type]}
            name={name}
            isShown={id === shown?.id}
            onShow={() => dispatch(openTab({ id }))}
            onClose={() => dispatch(closeTab(id))}
          />
        ))}
      </div>
    </div>
  );
};

/** These close a tab everywhere. Left to the browser, they would close the whole application. */
const closingKeys = ['Ctrl+W', 'Ctrl+F4', 'Ctrl+Shift+W'];

/** To the tab on the left or right, as in a browser. */
const neighbourKeys = { 'Ctrl+PageUp': -1, 'Ctrl+PageDown': 1 };

const useTabKeys = () => {
  const { dispatch, getState } = useWindowStore();
  useEffect(() => {
    const pressKey = (event: KeyboardEvent) => {
      if (isDialogOpen(getState())) return;
      const isPressed = (keys: string) => matchesShortcut(event, keys, isMac);
      const { shown, topTabs, modelPage } = getOpenTabs(getState());
      const [, step] = Object.entries(neighbourKeys).find(([keys]) => isPressed(keys)) ?? [];
      if (step) {
        event.preventDefault();
        event.stopPropagation();
        // The first tab is the model's own.
        const ids = [undefined, ...topTabs.map(({ id }) => id)];
        const id = ids[(ids.indexOf(shown?.id) + step + ids.length) % ids.length];
        if (ids.length > 1) afterTyping(() => dispatch(id === undefined ? showModelPage(modelPage) : openTab({ id })));
      } else if (shown && closingKeys.some(isPressed)) afterTyping(() => dispatch(closeTab(shown.id)));
    };
    // Before lists, which go a page further with these keys.
    addEventListener('keydown', pressKey, { capture: true });
    return () => removeEventListener('keydown', pressKey, { capture: true });
  }, [dispatch, getState]);
};

/** The focus goes on to the tab that is in front then. */
const closeByKey = ({ parentElement: tabs }: HTMLElement, onClose: () => void) => {
  onClose();
  requestAnimationFrame(() => tabs?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus());
};

interface TabProps {
  readonly icon: IconName;
  readonly name: string;
  readonly isShown: boolean;
  readonly isUnsaved?: boolean;
  readonly onShow: () => void;
  readonly onClose?: () => void;
}

/** The middle button closes it, as in a browser; with the keyboard it is Delete. */
const Tab = ({ icon, name, isShown, isUnsaved, onShow, onClose }: TabProps) => {
  const element = useRef<HTMLDivElement>(null);
  // Where there are more tabs than room, the one in front is always among those in sight.
  useEffect(() => {
    if (isShown) element.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }, [isShown]);

  return (
    <div
      ref={element}
      className="tab"
      role="tab"
      title={name}
      aria-selected={isShown}
      aria-keyshortcuts={onClose && 'Delete'}
      tabIndex={isShown ? 0 : -1}
      onClick={onShow}
      onAuxClick={({ button }) => button === 1 && onClose?.()}
      onKeyDown={(event) => {
        if (event.key === 'Enter' || event.key === ' ') onShow();
        else if (event.key === 'Delete' && onClose) {
          if (!event.repeat) closeByKey(event.currentTarget, onClose);
        } else return;
        // Delete means the tab, not what is selected in it.
        event.preventDefault();
      }}
    >
      <Icon name={icon} />
      <span className="name">{name}</span>
      {isUnsaved && <UnsavedMark />}
      {onClose && <CloseButton onClose={onClose} />}
    </div>
  );
};

const UnsavedMark = () => {
  const text = getTargetText(useWording(), 'MODAL_WINDOW___UNSAVED_CHANGES');
  return <span className="unsaved-mark" role="img" aria-label={text} title={text} />;
};

/** For the pointer only: a tab can't hold a second thing that has the focus. The keyboard has Delete. */
const CloseButton = ({ onClose }: { readonly onClose: () => void }) => (
  <span
    className="tool"
    aria-hidden
    title={withShortcut(getTargetText(useWording(), 'MODAL_WINDOW___CLOSE'), 'Ctrl+W', isMac)}
    onClick={(event) => {
      event.stopPropagation();
      onClose();
    }}
  >
    <Icon name="x" />
  </span>
);
